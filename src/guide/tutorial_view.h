#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "stage/container.h"

namespace content {
struct TutorialStepVO;
}
namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

namespace guide {

class TutorialTouchControl;

// What a step looks like: the game darkens but for a hole, an arrow points at it, and somebody says what to do. Taps reach the game only
// through the hole.
//
// A step names what it points at. That may come late and slide in: the hole opens once it stands still, and the search begins again
// when it has gone or moved on. When a popup covers it, the step stands aside until the player has closed that.
//
// What the step waits for can be tapped as soon as it is there, though the hole shows only once it stands still. And lessons come while the
// player cooks: until he can have noticed one, it lets all taps through to the kitchen.
class TutorialView : public base::Object {
public:
    // `stuck` hears that it hasn't come for so long that the player had better go on without the tutorial.
    // `done` hears that what it pointed at has gone, say because the chef has taken it already.
    TutorialView(game::CorvaneContext& context, TutorialTouchControl& touchControl, base::Callback<void()> stuck,
                 base::Callback<void()> done);

    void startTutorialSequence();
    void startTutorialStep(const content::TutorialStepVO& step);
    void endTutorialStep(bool isLast = false);  // after that one what lies below hears taps at once
    void endTutorialSequence();
    bool isThere() const;                                            // what the step points at
    bool handleItemClicked(const stage::DisplayObject& item) const;  // the tap is what the step wants
    bool isScrim(const stage::DisplayObject& item) const { return &item == scrimLayer_.get(); }
    stage::Container* nextButton() const;  // null when it has none

private:
    bool watch();
    bool hasLeft() const;
    bool isCovered() const;
    void search();
    bool standsStill();
    void show();
    void hide();
    bool isNoticed() const { return shown_ && time() - shownAt_ >= stage::toNotice; }
    bool takesTaps() const;
    void tappedTooSoon() { shownAt_ = std::max(shownAt_, time() + stage::toLookUp - stage::toNotice); }
    stage::Point aim(stage::Point finger) const;
    bool isWanted(stage::Point place) const;
    bool meetsHighlighted(stage::Point place) const;
    std::optional<stage::Rect> findHole() const;
    void drawScrim(const std::optional<stage::Rect>& hole) const;
    void darken();
    void fadeIn(const std::shared_ptr<stage::Container>& layer) const;
    void addBorder(const stage::Rect& hole) const;
    void addArrow(const stage::Rect& hole) const;
    void addSpeech() const;
    std::int64_t time() const;

    game::CorvaneContext& context_;
    TutorialTouchControl& touchControl_;
    const base::Callback<void()> stuck_, done_;

    std::shared_ptr<reel::AnimList> animList_;
    std::shared_ptr<stage::Container> scrimLayer_, borderLayer_, speechLayer_;
    const content::TutorialStepVO* step_ = nullptr;
    std::weak_ptr<stage::DisplayObject> highlighted_, clickObject_;
    stage::Point place_;           // where the highlighted object was last seen
    std::int64_t stillSince_ = 0;  // it has stood there
    std::int64_t nextSearch_ = 0, waitsSince_ = 0;
    std::optional<std::int64_t> seenAt_;  // in this step
    std::int64_t shownAt_ = 0;            // this step
    bool shown_ = false, dark_ = false;
};

}  // namespace guide
