#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "screens/missed_taps.h"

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
// Lessons come while the player cooks. Fingers that were on their way then meant the kitchen: until he can have noticed the lesson, taps
// don't end it, and the kitchen hears of them afterwards. Whoever taps ahead what the next step is about to point at has done it, and so
// has who had sent the chef there before. What he taps between two steps, or as the last one ends, counts after the lesson.
class TutorialView : public base::Object {
public:
    // `stuck` hears that it hasn't come for so long that the player had better go on without the tutorial.
    TutorialView(game::CorvaneContext& context, TutorialTouchControl& touchControl, base::Callback<void()> stuck);

    void startTutorialSequence();
    void startTutorialStep(const content::TutorialStepVO& step);
    void endTutorialStep();
    void endTutorialSequence();
    bool handleItemClicked(const stage::DisplayObject& item) const;  // the tap is what the step wants
    const stage::Container* nextButton() const;                      // null when it has none, or before the player has seen it

private:
    bool watch();
    bool isThere() const;
    bool hasLeft() const;
    bool isCovered() const;
    void search();
    bool standsStill();
    void show();
    void hide();
    void guideTap(stage::Event& event);
    bool isNextButton(const stage::DisplayObject& tapped) const;
    bool hasBegun() const;  // the player has seen it, or could have
    bool comesTooEarly(const stage::Event& event) const;
    bool goesOnTapping(const stage::Event& event) const;
    void miss(const stage::Tap& tap);
    void makeUpForTaps();
    void keepPlaces();
    bool repeatsKept(stage::Point place);
    bool isAhead(const stage::Tap& tap) const;
    bool wasOrdered() const;
    void goAhead();
    bool surprises() const;
    bool onlyExplains() const;  // it has a button "Next"
    bool nearlyMeetsHole(stage::Point finger) const;
    void tapInHole() const;
    bool liesBelow(const stage::DisplayObject& tapped) const;
    bool isWanted(const stage::DisplayObject* tapped, stage::Point place) const;
    bool meetsHighlighted(stage::Point place) const;
    std::optional<stage::Rect> findHole() const;
    void drawScrim(const std::optional<stage::Rect>& hole) const;
    void addBorder(const stage::Rect& hole) const;
    void addArrow(const stage::Rect& hole) const;
    void addSpeech() const;
    std::int64_t time() const;

    game::CorvaneContext& context_;
    TutorialTouchControl& touchControl_;
    const base::Callback<void()> stuck_;

    std::shared_ptr<reel::AnimList> animList_;
    std::shared_ptr<stage::Container> scrimLayer_, borderLayer_, speechLayer_;
    const content::TutorialStepVO* step_ = nullptr;
    std::weak_ptr<stage::DisplayObject> highlighted_, clickObject_;
    stage::Point place_;           // where the highlighted object was last seen
    std::int64_t stillSince_ = 0;  // it has stood there
    std::int64_t nextSearch_ = 0, waitsSince_ = 0;
    std::int64_t cameAt_ = 0;  // the lesson, with its first step
    screens::MissedTaps missedTaps_;
    std::vector<stage::Point> kept_;  // while the last lesson showed, and not tapped again since
    std::int64_t endedAt_ = 0, openSince_ = 0, missedAt_ = 0;
    stage::Tap answer_;         // to the last step: its second half says nothing to the next one, nor to what lies below
    std::int64_t shownAt_ = 0;  // this step
    bool isSecondTap_ = false;
    bool isPressed_ = false;  // the last finger has come down on the lesson,
    bool isOver_ = false;     // when its last step had been answered
    bool wasAhead_ = false;   // the player has done what the step wants before it could show that
    bool shown_ = false;
};

}  // namespace guide
