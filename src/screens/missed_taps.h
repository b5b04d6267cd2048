#pragma once
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

#include "stage/stage.h"
#include "stage/tap.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// Quick fingers don't wait until what lies above something has gone. What they have tapped hears of it as soon as it lies free, unless
// something else has come there meanwhile, which these taps themselves haven't led to. They pay for nothing so, and give nothing away.
class MissedTaps {
public:
    using Layers = std::vector<std::shared_ptr<stage::Container>>;

    explicit MissedTaps(game::CorvaneContext& context);

    // The second half of a double tap isn't one more.
    void add(const stage::Tap& tap, const Layers& above);
    void addStroke(const stage::Tap& from, stage::Point to, const Layers& above);
    template <class Is>  // of a `stage::Tap`; whether there was one
    bool takeOut(Is is) {
        return std::erase_if(taps_, [&](const Missed& missed) { return is(missed.tap); }) > 0;
    }
    void clear() { taps_.clear(); }
    bool empty() const { return taps_.empty(); }
    std::vector<stage::Point> places() const;
    bool meanOnly(const Layers& parts) const;  // all of them something in there
    // `mayGoOn` is asked before each: else the others wait. Whoever has tapped since `openSince` knew that nothing lies above any more.
    void makeUp(
        const std::function<bool()>& mayGoOn = [] { return true; }, std::int64_t openSince = std::numeric_limits<std::int64_t>::max());

    void keepFinger(std::int64_t now, bool isLate = true);  // it is down, and what it has pressed has gone: it means what lies there now

private:
    struct Missed {
        stage::Tap tap;
        stage::Point to;  // where the finger has gone up
        std::weak_ptr<stage::DisplayObject> meant;
        bool isAlong;  // with another finger
    };
    std::optional<stage::Point> whereIsNow(const Missed& missed) const;  // what it means; nothing when that has gone, or is covered
    std::shared_ptr<stage::DisplayObject> meantBehind(const Layers& above, stage::Point place) const;

    game::CorvaneContext& context_;
    stage::Stage& stage_;
    std::vector<Missed> taps_;
};

}  // namespace screens
