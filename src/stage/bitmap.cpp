#include "stage/bitmap.h"

#include "base/numbers.h"

namespace stage {

std::shared_ptr<Bitmap> Bitmap::make(Picture picture, Point corner) {
    const std::shared_ptr<Bitmap> bitmap(new Bitmap);
    bitmap->picture = std::move(picture);
    bitmap->corner = corner;
    return bitmap;
}

Rect Bitmap::ownBounds() const {
    if (!picture) return {};
    return {corner.x, corner.y, picture.width(), picture.height()};
}

bool Bitmap::ownHit(Point local) const { return ownBounds().contains(local) && (!tapsByPixel || ownAlpha(local) > 0); }

int Bitmap::ownAlpha(Point local) const {
    if (!ownBounds().contains(local)) return 0;
    const auto pixel = [&](double distance) { return static_cast<int>(distance * picture.density); };
    return picture.pixels->alphaAt(picture.x + pixel(local.x - corner.x), picture.y + pixel(local.y - corner.y));
}

std::shared_ptr<Shape> Shape::make() { return std::shared_ptr<Shape>(new Shape); }

std::optional<double> Shape::property(std::string_view name) const {
    if (name == "color") return drawing.colour();
    return DisplayObject::property(name);
}

bool Shape::setProperty(std::string_view name, double value) {
    if (name != "color") return DisplayObject::setProperty(name, value);
    drawing.recolour(static_cast<Argb>(base::toInt64(value)));
    return true;
}

}  // namespace stage
