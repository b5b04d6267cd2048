/*
 * Moves an object, or the window of its scrollRect, along a line, a curve or a circle. start()
 * notes where it begins, and apply() asks the virtual at() for the point at the present progress,
 * so a new kind of path only needs its own at(). The straight path cuts to whole units, while the
 * other two round.
 */
#include "reel/path.h"

#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "stage/container.h"

namespace reel {
namespace {

stage::Point cut(stage::Point point) { return {std::trunc(point.x), std::trunc(point.y)}; }
stage::Point rounded(stage::Point point) { return {base::roundHalfUp(point.x), base::roundHalfUp(point.y)}; }

}  // namespace

std::shared_ptr<Path> Path::make(AnimList& alist, stage::Point to, const StepOptions& options, bool pan) {
    auto path = std::make_shared<Path>();
    path->to = cut(to);
    path->pan = pan;
    return add(alist, std::move(path), options);
}

void Path::start() {
    if (!alist->dob) return;
    const auto container = dynamic_cast<const stage::Container*>(&dob());
    // Panning needs a container with children and a scrollRect; otherwise the object itself moves.
    pan = pan && container && container->childCount() > 0 && container->scrollRect;
    // Read at the start and not when the path is made, so it begins where earlier steps have left
    // the object.
    from = pan ? stage::Point{container->scrollRect->x, container->scrollRect->y} : stage::Point{dob().x, dob().y};
    if (startListener) startListener(*this);
}

void Path::apply() {
    const stage::Point now = at(control);
    if (pan && dob().scrollRect) {
        dob().scrollRect->x = now.x;
        dob().scrollRect->y = now.y;
    } else {
        dob().x = now.x;
        dob().y = now.y;
    }
    if (moveListener) moveListener(*this);
}

// From 10 to 20 at 0.55 is 15.5, which is cut to 15.
stage::Point Path::at(double progress) const { return cut({(to.x - from.x) * progress + from.x, (to.y - from.y) * progress + from.y}); }

std::shared_ptr<BezierPath> BezierPath::make(AnimList& alist, stage::Point first, stage::Point second, stage::Point to,
                                             const StepOptions& options) {
    auto path = std::make_shared<BezierPath>();
    path->first = first;
    path->second = second;
    path->to = cut(to);
    return add(alist, std::move(path), options);
}

// A cubic Bézier curve: the four weights add up to 1. At 0 only `from` counts, at 1 only `to`, and
// at 0.5 they are 1/8, 3/8, 3/8 and 1/8.
stage::Point BezierPath::at(double c) const {
    const double rest = 1 - c, a = rest * rest * rest, b = 3 * c * rest * rest, d = 3 * c * c * rest, e = c * c * c;
    return rounded({a * from.x + b * first.x + d * second.x + e * to.x, a * from.y + b * first.y + d * second.y + e * to.y});
}

std::shared_ptr<CircularPath> CircularPath::make(AnimList& alist, double angle, double radius, bool clockwise, double range,
                                                 const StepOptions& options) {
    auto path = std::make_shared<CircularPath>();
    path->angle = angle;
    path->radius = radius;
    path->clockwise = clockwise;
    path->range = range;
    return add(alist, std::move(path), options);
}

stage::Point CircularPath::at(double progress) const {
    const auto toward = [this](double degrees) {
        // As y points down, growing degrees run clockwise. The minus for the other way also
        // mirrors `angle`: at 90 the centre lies below the start when clockwise, above it
        // otherwise.
        const double radians = (clockwise ? degrees : -degrees) * std::numbers::pi / 180;
        return stage::Point{radius * std::cos(radians), radius * std::sin(radians)};
    };
    // The centre lies `radius` away from the start in the direction of `angle`, and adding 180
    // points back, so progress 0 gives the start itself. Clockwise from (0, 0) with angle 0,
    // radius 100 and range 360, the centre is (100, 0) and progress 0.25 gives (100, -100).
    const stage::Point centre = toward(angle), now = toward(angle + 180 + range * progress);
    return rounded({from.x + centre.x + now.x, from.y + centre.y + now.y});
}

}  // namespace reel
