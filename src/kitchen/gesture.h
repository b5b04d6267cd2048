#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "stage/display_object.h"

namespace frame {
struct Services;
}

namespace kitchen {

// Follows a finger over a canvas, or the mouse with its button down, and tells how it moves: step by step while it does, and at the end
// whether its turns were a gesture that somebody waits for.
class Gesture : public base::Object {
public:
    using Direction = std::string_view;
    static constexpr Direction UP = "Up", UP_RIGHT = "Up Right", RIGHT = "Right", DOWN_RIGHT = "Down Right", DOWN = "Down",
                               DOWN_LEFT = "Down Left", LEFT = "Left", UP_LEFT = "Up Left";

    explicit Gesture(const frame::Services& context) : context_(context) {}
    ~Gesture() override { destroy(); }

    void init(std::shared_ptr<stage::DisplayObject> canvas);
    void destroy();  // hears nothing more

    // The finger went this way and no other. Only the last eight turns count.
    void addGesture(base::Callback<void()> callback, std::vector<Direction> directions);
    // From one step to the next, in the canvas.
    using SegmentListener = base::Callback<void(stage::Point from, stage::Point to)>;
    void addSegment(SegmentListener callback);
    // In each frame how far back the last step is. At the end how far back the beginning is, and how many milliseconds.
    using FreeMovementListener = base::Callback<void(double dX, double dY, double deltaTime)>;
    void addFreeMovement(FreeMovementListener callback) { movements_.push_back(std::move(callback)); }

    void pause() { paused_ = true; }  // tells nothing on the way
    void resume() { paused_ = false; }

private:
    struct Definition {
        std::vector<Direction> directions;
        base::Callback<void()> callback;
    };

    void begin();
    void update();
    void end();
    void stepTo(stage::Point point, stage::Point back);
    stage::Point pointer() const;

    const frame::Services& context_;
    std::shared_ptr<stage::DisplayObject> canvas_;
    int timer_ = 0;
    bool drawing_ = false, paused_ = false;
    std::int64_t startTime_ = 0;
    stage::Point first_, last_;                    // where it began, and its last step
    std::optional<stage::Point> segmentStart_;     // none before the first step
    std::vector<Direction> turns_;
    std::vector<Definition> gestures_;
    std::vector<SegmentListener> segments_;
    std::vector<FreeMovementListener> movements_;
};

}  // namespace kitchen
