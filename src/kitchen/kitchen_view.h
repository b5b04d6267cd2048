#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "stage/bitmap.h"
#include "stage/container.h"

namespace content {
struct LandVO;
}
namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

namespace kitchen {

// The room in which a level is played: its layers, the pictures of the land, the door behind which the guests sit, and the check marks
// that show where the chef is going.
class KitchenView {
public:
    explicit KitchenView(game::CorvaneContext& context);
    ~KitchenView();

    std::vector<std::string> buildAssetList() const;
    void init(stage::Container& screen);  // makes the layers
    void render(int checkMarks);          // and fills them with what belongs to the room itself

    using Layer = std::shared_ptr<stage::Container>;
    // From the bottom up. Effects and prototypes find them by their names.
    Layer layerBackground, layerCustomers, layerKitchenBack, layerPlayerAvatar, layerKitchenFront, twistLayer, alphaLayer, hudLayer,
        fxLayer, layerLootDrop, fullScreenLayer, checkLayer;

    void showAlphaLayer(bool show);  // dims everything below the display

    // Up: the guests are served. Part of the way down: the last ones are. Down: the level is over.
    enum class Door { notSet, up, partial, down };
    Door door() const { return door_; }
    void slideDoor(Door to, int duration = 1000);
    void showLastOrders();

    // One mark for each thing that the chef has yet to do. Without a place it hides.
    void refreshCheckMark(int idx, bool showNumber = false, std::optional<stage::Point> checkGlobalPos = {}, bool duplicate = false);
    void clearAllCheckmarks();
    void showDropped(stage::Point checkGlobalPos);  // the chef won't go there after all

private:
    Layer addLayer(const char* name);

    game::CorvaneContext& context_;
    Layer container_;
    std::shared_ptr<stage::Bitmap> doorPicture_;
    Door door_ = Door::notSet;
    std::vector<Layer> checkMarks_;
    std::shared_ptr<reel::AnimList> dimming_;
};

}  // namespace kitchen
