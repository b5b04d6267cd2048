#pragma once
#include <string>
#include <string_view>

#include "base/object.h"
#include "commands/command_call.h"

namespace content {
struct RedeemVO;
}
namespace game {
class CorvaneContext;
}

namespace social {

// Codes with which players bring new ones. What both get for it stands in an offer, a row of the sheet "Redeem".
class RedeemManager : public base::Object {
public:
    using Succeeded = commands::CommandCall::DataHandler;  // a new code is "_id" of the answer's "result"
    using Failed = commands::CommandCall::FailureHandler;  // "status" says why; true: the player has been told

    explicit RedeemManager(game::CorvaneContext& context) : context_(context) {}

    void generateCode(std::string_view offer, Succeeded succeeded, Failed failed) const;
    void redeemCode(std::string_view code, Succeeded succeeded, Failed failed) const;

    struct Share {
        std::string title, text, imagePath;
    };
    // The words that go with a code. They lie in the clipboard then; where a share sheet can open, it does. `more` fills gaps that only
    // the caller knows: {"land": "Burger Bay"} for "{*land*}".
    Share shareCode(const content::RedeemVO& offer, std::string_view code, const base::Value& more = {}) const;

    std::string getSenderReward(const content::RedeemVO& offer) const;  // their names, for texts; "" when there is none
    static std::string inCapitals(std::string name);
    std::string getReceiverReward(const content::RedeemVO& offer) const;

private:
    game::CorvaneContext& context_;
};

}  // namespace social
