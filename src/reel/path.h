#pragma once
#include "reel/normalizer.h"
#include "stage/geometry.h"

// The tweens that move the list's display object, from where it stands when their wait is over. Positions are whole numbers.
//
//     Path::make(*alist, {400, 300}, {.dur = 500, .easing = EASE_BOTH});
namespace reel {

// Straight to a point.
class Path : public Normalizer {
public:
    stage::Point from, to;
    bool pan = false;                             // moves what a container shows through its scroll rectangle, not the container
    base::Callback<void(Path&)> startListener{};  // once before the first move: it may write `from`
    base::Callback<void(Path&)> moveListener{};   // after each move

    static std::shared_ptr<Path> make(AnimList& alist, stage::Point to, const StepOptions& options = {}, bool pan = false);

protected:
    virtual stage::Point at(double progress) const;
    void start() override;
    void apply() override;
    void finish() override { startListener = moveListener = nullptr; }
};

// Along a curve that leaves toward `first` and arrives from `second`.
class BezierPath : public Path {
public:
    stage::Point first, second;

    static std::shared_ptr<BezierPath> make(AnimList& alist, stage::Point first, stage::Point second, stage::Point to,
                                            const StepOptions& options = {});

private:
    stage::Point at(double progress) const override;
};

// Along a circle.
class CircularPath : public Path {
public:
    double angle = 0;  // where the centre lies, seen from the start: 0 to the right, 90 downward (upward for the other turn)
    double radius = 100;
    bool clockwise = true;
    double range = 360;  // degrees that it travels

    static std::shared_ptr<CircularPath> make(AnimList& alist, double angle, double radius, bool clockwise, double range,
                                              const StepOptions& options = {});

private:
    stage::Point at(double progress) const override;
};

}  // namespace reel
