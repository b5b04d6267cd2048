#pragma once
#include <memory>
#include <string_view>

#include "clips/recyclable.h"
#include "stage/bitmap.h"
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

namespace screens {

// Brings pictures onto the screen: in the right size, and into the places that the art keeps free for them. What isn't there is skipped.
class ScreenArt {
public:
    explicit ScreenArt(game::CorvaneContext& context) : context_(context) {}

    // Pictures are drawn for the screen of the device; this makes them fit the play area.
    void normalizeDobScale(stage::DisplayObject& picture) const;
    static void normalizeAvatarScale(stage::DisplayObject& avatar);
    std::shared_ptr<clips::RecyclableBitmap> makeNamedBitmap(std::string_view name, std::string_view imageKey, stage::Container* layer,
                                                             double x = 0, double y = 0) const;
    void center(stage::DisplayObject& object) const;  // in the play area

    // The picture of something that the player has ("ps_softCash"). The first one exchanges the child at this index, which it gives.
    stage::DisplayObject* updateHudImage(stage::Container* bar, std::string_view resource, std::size_t index = 0, bool large = false) const;
    void findResourceBitmapAndReplace(const stage::Container* bar, std::string_view holder, std::string_view resource) const;

    static void showDob(stage::DisplayObject* object, bool visible);
    static void showAndMoveDob(stage::DisplayObject* object, bool visible, double x, double y);
    static void showChildrenRecursive(bool show, stage::DisplayObject* object);  // and itself
    static void removeChild(std::string_view name, const stage::Container* container);
    static void setFrame(stage::Clip* clip, std::string_view label, bool play = false);  // if it has this one
    std::shared_ptr<reel::AnimList> fadeDob(const std::shared_ptr<stage::DisplayObject>& object, double from, double to) const;

    void showPlayfield() const;  // all of the map or the kitchen
    stage::Point getScreenResolution() const;

    // A blurred still of all that shows now, over the map or the kitchen and below the popups.
    void showSnapshot();
    void hideSnapshot();

private:
    game::CorvaneContext& context_;
    std::shared_ptr<stage::Bitmap> snapshot_;
};

}  // namespace screens
