#pragma once
#include <cstdint>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "stage/text_field.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}

namespace screens {

// An amount that rises from the upper left corner of what it comes from. Without an icon there is none.
struct Flyup {
    std::int32_t change = 0;
    std::string icon = {};
    const stage::DisplayObject* source = nullptr;
    std::int64_t wait = 0;
    stage::Argb textColor = 0x5067b0;
};

// Shows what the player has: counters that follow the player's values, and amounts that rise from where something was spent or earned.
// What is changed here changes at once; whoever changes it tells the server.
class ScalarDisplay : public base::Object {
public:
    static constexpr stage::Argb COLOR_DEFAULT = 0x5067b0, COLOR_WHITE = 0xffffff, COLOR_BLACK = 0, COLOR_RED = 0xff0000;
    static constexpr std::int32_t noLimit = std::numeric_limits<std::int32_t>::min();

    explicit ScalarDisplay(game::CorvaneContext& context);

    // Both give the new value, which isn't below `least`. The first one shows what is spent, the other one what is earned, unless
    // `updateTf` is off.
    std::int64_t changeScalar(std::string_view key, std::int32_t change, const stage::DisplayObject* source = nullptr,
                              std::int32_t least = noLimit, bool updateTf = true);
    std::int64_t changeScalarAdd(std::string_view key, std::int32_t change, const stage::DisplayObject* source = nullptr,
                                 std::int32_t least = noLimit, bool updateTf = true);
    // Shows what spending this would look like: the player keeps the value.
    void updateScalarText(std::string_view key, std::int32_t change, const stage::DisplayObject* source = nullptr,
                          std::int32_t least = noLimit);

    // Counters. One that is on the screen runs to a new value. `postfix` stands behind the value ("/30") and stays with the key.
    void connectTextField(std::string_view key, const std::shared_ptr<stage::TextField>& field, std::string_view postfix = {});
    void disconnectTextFields() { counters_.clear(); }
    // The counter shows an old value for so long: what it counts already has yet to be seen.
    [[nodiscard]] base::Hold keepStill(std::string_view key);

    void updateTextField(std::string_view key, std::optional<double> value = {}, const Flyup& flyup = {});  // no value: the player's

    static std::string getResourceImageId(std::string_view key);     // empty for what has no picture
    std::string getResourceDescription(std::string_view key) const;  // its name; empty likewise

    // These rise, or sink, for two seconds, also while the game is paused. The stacked one shows its number in the pictures of a row
    // of the sheet "Digits", with the icon below.
    std::shared_ptr<reel::AnimList> showFlyup(std::int32_t change, std::string_view icon, stage::Point position, std::int64_t wait = 0,
                                              bool up = true, stage::Argb textColor = COLOR_DEFAULT) const;
    std::shared_ptr<reel::AnimList> showFlyupStacked(std::int32_t change, std::string_view icon, stage::Point position,
                                                     std::int64_t wait = 0, bool up = true,
                                                     std::string_view digitColor = "dig_white") const;

private:
    std::int64_t valueAfter(std::string_view key, std::int32_t change, std::int32_t least) const;
    std::int64_t change(std::string_view key, std::int32_t amount, std::int32_t least, const Flyup& flyup);
    std::shared_ptr<reel::AnimList> rise(const std::shared_ptr<stage::DisplayObject>& object, std::int64_t wait, bool up,
                                         std::int64_t untilFade) const;
    std::string formatted(double value) const;
    void valueChanged(const std::string& event, const base::Value& change);

    struct Counter {
        std::weak_ptr<stage::TextField> field;
        std::string postfix;
        double shown = 0;
        std::shared_ptr<reel::AnimList> run = nullptr;
    };
    void show(Counter& counter, double value) const;
    void run(Counter& counter, double value) const;

    game::CorvaneContext& context_;
    std::map<std::string, Counter, std::less<>> counters_;
    std::map<std::string, std::string, std::less<>> postfixes_;
    std::map<std::string, base::Holds, std::less<>> still_;
};

}  // namespace screens
