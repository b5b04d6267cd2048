#pragma once
#include <cstdint>
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"
#include "base/value.h"
#include "stage/text_field.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// Shows what the player has: counters that follow the player's values, and amounts that rise from where something was spent or earned.
// What is changed here changes at once; whoever changes it tells the server.
class ScalarDisplay : public base::Object {
public:
    static constexpr stage::Argb COLOR_DEFAULT = 0x5067b0, COLOR_WHITE = 0xffffff, COLOR_BLACK = 0, COLOR_RED = 0xff0000;
    static constexpr std::int32_t noLimit = std::numeric_limits<std::int32_t>::min();

    explicit ScalarDisplay(game::CorvaneContext& context);

    // Both give the new value, which isn't below `least`. The first one shows what is spent, the other one what is earned.
    std::int32_t changeScalar(std::string_view key, std::int32_t change, const stage::DisplayObject* source = nullptr,
                              std::int32_t least = noLimit);
    std::int32_t changeScalarAdd(std::string_view key, std::int32_t change, const stage::DisplayObject* source = nullptr,
                                 std::int32_t least = noLimit);

    // Counters. `postfix` stands behind the value ("/30") and stays with the key.
    void connectTextField(std::string_view key, const std::shared_ptr<stage::TextField>& field, std::string_view postfix = {});
    void disconnectTextFields() { fields_.clear(); }
    void updateTextField(std::string_view key) const;

    static std::string getResourceImageId(std::string_view key);  // empty for what has no picture
    void showFlyup(std::int32_t change, std::string_view imageKey, const stage::DisplayObject* source = nullptr, std::int64_t wait = 0,
                   stage::Argb colour = COLOR_DEFAULT) const;

private:
    std::int32_t change(std::string_view key, std::int32_t change, const stage::DisplayObject* source, std::int32_t least, bool showsGain);
    void valueChanged(const std::string&, const base::Value& change) const { updateTextField(change["uid"].text()); }

    game::CorvaneContext& context_;
    std::map<std::string, std::weak_ptr<stage::TextField>, std::less<>> fields_;
    std::map<std::string, std::string, std::less<>> postfixes_;
};

}  // namespace screens
