#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"
#include "platform/extensions.h"

namespace game {
class CorvaneContext;
}

namespace services {

// Tells an outside service from which campaign players come and what becomes of them: their first start, their first levels, what they
// buy. Its tokens stand in "adjust" of the configuration. Until a phone has called `init`, nothing is told.
class AdjustController : public base::Object {
public:
    static constexpr const char* EXTENSION_ID = "com.zestoria.attribution";

    explicit AdjustController(game::CorvaneContext& context) : context_(context) {}

    void init();  // throws std::runtime_error when this device has no such service
    bool isAdjustEnabled() const { return sdk_ != nullptr; }
    void trackLevelEvent(int sequence);  // a level was won; only the first ones have a token
    void trackCurrencyEvent(std::string_view token, std::string_view transactionId, double amount, std::string_view currency = "USD");
    void trackDevice(std::string_view deviceToken);

private:
    std::string setting(const std::string& key) const;
    void track(base::Value event) const;

    game::CorvaneContext& context_;
    std::shared_ptr<platform::Extension> sdk_;
};

}  // namespace services
