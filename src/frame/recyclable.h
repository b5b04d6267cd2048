#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "frame/interfaces.h"
#include "stage/bitmap.h"
#include "stage/container.h"
#include "stage/text_field.h"

// Display objects that are made ready for use in one call, on top of their layer if there is one.
namespace frame {

struct RecyclableSprite {
    static std::shared_ptr<stage::Container> make(stage::Container* layer = nullptr, std::string_view name = {});
    // Wraps an object that turns or grows around its middle from then on, or around another point of it: (-x, -y).
    static std::shared_ptr<stage::Container> addAnchor(const std::shared_ptr<stage::DisplayObject>& object);
    static std::shared_ptr<stage::Container> addAnchor(const std::shared_ptr<stage::DisplayObject>& object, int x, int y);
};

// Shows the picture that a store keeps under a key.
class RecyclableBitmap : public stage::Bitmap {
public:
    // `disposeBMPData`: the store may forget the picture when this ends.
    static std::shared_ptr<RecyclableBitmap> make(std::string_view imageKey, stage::Container* layer, IBitmaps* store,
                                                  std::string_view name = {}, bool disposeBMPData = false);
    ~RecyclableBitmap() override;

    std::string imageKey;
    stage::Rect room;  // that it was fitted into as an icon

private:
    IBitmaps* store_ = nullptr;
    bool disposeBMPData_ = false;
};

struct RecyclableShape {
    // One filled figure, "rect" or "oval", that takes taps.
    static std::shared_ptr<stage::Container> make(stage::Container* layer, std::string_view type, stage::Argb color, double alpha,
                                                  int width, int height);
};

struct RecyclableTextField {
    // One line that is as wide as its text.
    static std::shared_ptr<stage::TextField> make(std::string_view text, stage::Argb color, double size, stage::Container* layer = nullptr,
                                                  std::string_view font = "Arial");
};

// A colour by hue (degrees; NaN for greys), saturation and brightness (0 to 1).
struct RecyclableHSB {
    double hue, saturation, brightness;

    static RecyclableHSB convertRGBtoHSB(stage::Argb rgb);
    static stage::Argb convertHSBtoRGB(double hue, double saturation, double brightness);
};

}  // namespace frame
