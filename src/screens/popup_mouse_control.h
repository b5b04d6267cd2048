#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "stage/clip.h"

namespace clips {
class ControlHarness;
}
namespace content {
struct BaseVO;
}
namespace game {
class CorvaneContext;
}

namespace screens {

class ClipEventHandler;

// Which parts of a popup answer to mouse and finger, and what the popup hears of it. On touch devices a tap that misses them all goes
// to the nearest one within 15 units. All of it ends when the popup closes.
class PopupMouseControl {
public:
    static constexpr double reach = 15;

    bool useNewEffects = false;             // see `ClipEventHandler::newButtonEffects`
    std::string defaultButton, nextButton;  // see `Page::setDefaultButton`

    PopupMouseControl(game::CorvaneContext& context, ClipEventHandler& popup) : context_(context), popup_(popup) {}

    void reset(const std::shared_ptr<clips::ControlHarness>& harness, const std::shared_ptr<stage::Container>& skin);  // for a new show

    enum class Tap { name, object };  // what the popup is told of a tap: `selectItem` or `selectItemObj`
    void connectButtonWithMovieClip(stage::Clip& button, Tap tap = Tap::name, bool hover = true);
    void connectTab(stage::Clip& tab);                                 // it looks chosen or not, whatever the finger does
    void connectItem(stage::DisplayObject& object, bool taps = true);  // a part that has no button's looks
    void disconnectItem(stage::DisplayObject& object);                 // or a button
    bool isTab(const stage::DisplayObject& object) const;
    // By name, at any depth; null when there is none.
    stage::Clip* connectButton(std::string_view name, stage::Container* container, Tap tap = Tap::name, bool hover = true);
    stage::Clip* removeConnectedButton(std::string_view name, stage::Container* container);

    void releaseButton();   // it is up again, wherever the finger is
    void showWhatCounts();  // by now, in each frame

    // A tap on the object counts for the row that it shows: `selectRowData`.
    void connectRowData(stage::DisplayObject& object, const content::BaseVO& row);
    void disconnectRowData(const stage::DisplayObject& object);
    stage::DisplayObject* getDisplayObjectByRowData(const content::BaseVO& row) const;  // null when there is none

private:
    enum class Kind { button, tab, item };
    struct Part {
        std::shared_ptr<stage::DisplayObject> object;
        Tap tap;
        bool taps;
        Kind kind;
    };
    void connect(const Part& part, bool hover);
    const Part* partOf(const stage::DisplayObject* object) const;
    void select(const Part& part);
    void tapped(stage::Event& event);
    void tappedBeside(stage::Event& event);
    void pressed(stage::Event& event);
    void over(stage::Event& event);
    void out(stage::Event& event);

    game::CorvaneContext& context_;
    ClipEventHandler& popup_;
    std::shared_ptr<clips::ControlHarness> harness_;
    std::shared_ptr<stage::Container> skin_;
    bool isHandled_ = false;  // the tap that climbs up to the popup
    std::vector<Part> parts_;
    std::vector<std::pair<std::shared_ptr<stage::DisplayObject>, const content::BaseVO*>> rows_;
};

using IPopupControl = PopupMouseControl;  // the same one for mouse and finger
using PopupMouseControlOptimized = PopupMouseControl;

}  // namespace screens
