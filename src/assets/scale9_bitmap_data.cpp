#include "assets/scale9_bitmap_data.h"

#include <cmath>

#include "stage/clip.h"
#include "stage/painter.h"

namespace assets {

Scale9BitmapData::Scale9BitmapData(const stage::Picture& source, double width, double height, const stage::Rect& centre) {
    if (!source) return;
    const auto inPixels = [&](double units) { return static_cast<int>(std::ceil(units * source.density)); };
    stage::Picture::operator=(whole(std::make_shared<stage::Pixels>(inPixels(width), inPixels(height)), source.density));
    const auto plate = stage::stretchedPicture(source, centre);
    plate->setWidth(width);
    plate->setHeight(height);
    const auto sheet = stage::Container::make();  // the size of what is drawn itself doesn't count
    sheet->addChild(plate);
    stage::drawInto(*pixels, *sheet, stage::Matrix::scaling(source.density, source.density));
}

}  // namespace assets
