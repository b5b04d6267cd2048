#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "frame/interfaces.h"
#include "stage/bitmap.h"
#include "stage/container.h"
#include "stage/text_field.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

// Display objects that are made ready for use in one call, on top of their layer if there is one. `makeScaled` is for the art of map
// and kitchen: it shows in units of the play area, however large its pictures are.
namespace clips {

struct RecyclableSprite {
    static std::shared_ptr<stage::Container> make(stage::Container* layer = nullptr, std::string_view name = {});
    static std::shared_ptr<stage::Container> makeScaled(const game::CorvaneContext& context, stage::Container* layer = nullptr,
                                                        std::string_view name = {});
    // Wraps an object that turns or grows around its middle from then on, or around another point of it: (-x, -y).
    static std::shared_ptr<stage::Container> addAnchor(const std::shared_ptr<stage::DisplayObject>& object);
    static std::shared_ptr<stage::Container> addAnchor(const std::shared_ptr<stage::DisplayObject>& object, int x, int y);
};

// Shows the picture that a store keeps under a key.
class RecyclableBitmap : public stage::Bitmap {
public:
    // `disposeBMPData`: the store may forget the picture when this ends.
    static std::shared_ptr<RecyclableBitmap> make(std::string_view imageKey, stage::Container* layer, frame::IBitmaps* store,
                                                  std::string_view name = {}, bool disposeBMPData = false);
    // Of the game's own pictures.
    static std::shared_ptr<RecyclableBitmap> makeScaled(const game::CorvaneContext& context, std::string_view imageKey,
                                                        stage::Container* layer = nullptr, std::string_view name = {},
                                                        bool disposeBMPData = false);
    ~RecyclableBitmap() override;

    std::string imageKey;
    stage::Rect room;  // that it was fitted into as an icon

private:
    frame::IBitmaps* store_ = nullptr;
    bool disposeBMPData_ = false;
};

// One filled figure, "rect" or "oval", that takes taps.
struct RecyclableShape : stage::Container {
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

// One blur, ready for an object: `popup->filters = blur.array;`
struct RecyclableBlur {
    std::vector<stage::Filter> array{stage::Filter::blur(0, 0)};
    void setBlur(double size) { array.front() = stage::Filter::blur(size, size); }
};

// Remembers the animation list that works for an object, until that has ended.
class RecycleRef {
public:
    std::shared_ptr<reel::AnimList> setAnimList(std::shared_ptr<reel::AnimList> list);  // gives it back
    std::shared_ptr<reel::AnimList> getAnimList() const;
    void destroyAnimList();  // one that this owns, or nobody

private:
    std::weak_ptr<reel::AnimList> list_;
};

}  // namespace clips
