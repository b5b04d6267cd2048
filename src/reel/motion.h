#pragma once
#include <optional>

#include "reel/tweens.h"

// Steps that move the list's display object without knowing where it will end.
//
//     Move::make(*alist, 50, 270, {.dur = 2000});  // drifts up
namespace reel {

// At a speed in a direction: units a second; 0 degrees is right, 90 down, 180 left, 270 up. For ever without a duration.
class Move : public AnimBase {
public:
    stage::Point velocity, acceleration;  // units a second, and how much that grows each second
    std::optional<stage::Rect> bounds;    // of its parent; it ends where it would leave them

    static std::shared_ptr<Move> make(AnimList& alist, double spd, double dir, const StepOptions& options = {},
                                      stage::Point acceleration = {}, std::optional<stage::Rect> bounds = {});
    void setVelocity(double spd, double dir);

private:
    void start() override { last_ = stime + wait; }
    bool step() override;

    std::int64_t last_ = 0;
};

// Puts it somewhere, once.
class Pos : public AnimBase {
public:
    stage::Point to;
    static std::shared_ptr<Pos> make(AnimList& alist, stage::Point to, const StepOptions& options = {});

private:
    bool step() override;
};

// Keeps it on another object with the same parent, or on the "cursor". With `lag` it comes after, half of the way each frame.
class Follow : public AnimBase {
public:
    bool lag = false;
    static std::shared_ptr<Follow> make(AnimList& alist, std::shared_ptr<stage::DisplayObject> target, bool lag,
                                        const StepOptions& options = {});
    // Looks for the name when it starts, in this container or else on the whole stage.
    static std::shared_ptr<Follow> make(AnimList& alist, std::string target, bool lag, const StepOptions& options = {},
                                        std::shared_ptr<stage::Container> searchRoot = nullptr);

private:
    void start() override;
    bool step() override;
    void finish() override;

    std::string target_;
    std::shared_ptr<stage::DisplayObject> leader_;  // null for the pointer
    std::shared_ptr<stage::Container> searchRoot_;
};

// Turns it to where it goes: as it is drawn to the left, mirrored to the right.
class Facing : public AnimBase, public IHflip {
public:
    static std::shared_ptr<Facing> make(AnimList& alist, const StepOptions& options = {});
    void hflip() override;

private:
    bool animate() override;
    bool step() override;

    int lastX_ = 0;
    bool mirrored_ = false;
};

// Blurs it by the distance that it moves in a frame, divided by `div`, up to `max`.
class MotionBlur : public AnimBase {
public:
    double div = 1, max = 10;
    static std::shared_ptr<MotionBlur> make(AnimList& alist, double div, double max, const StepOptions& options = {});

private:
    void start() override;
    bool step() override;
    void finish() override;

    stage::Point last_;
    double blur_ = 0;
};

// Counts in a text field.
class Seek : public Tween<Seek> {
public:
    std::size_t zeros = 0;  // so many digits, with zeros in front; 0: as many as there are
    static std::string leadingZero(std::string text, std::size_t digits);

private:
    void apply() override;
};

}  // namespace reel
