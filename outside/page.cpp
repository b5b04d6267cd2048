#include "outside/page.h"

#include <stdexcept>

#include "base/encoding.h"
#include "outside/people.h"

namespace outside {
namespace {

using base::Value;

constexpr int gift = 1, staffing = 2, materials = 3;  // requests, as the networks count them

}  // namespace

const std::map<std::string, Page::Handler, std::less<>> Page::functions = {
    {"KLV.data.register", &Page::meet},
    {"KLV.data.getAppFriends", &Page::friends},
    {"PAGE.startGifting", &Page::gifting},
    {"PAGE.startStaffing", &Page::staffing},
    {"PAGE.startInvite", &Page::invite},
    {"PAGE.showMonetization", &Page::bank},
    {"PAGE.launchNPPModal", &Page::bank},
    {"KLV.monetizationOpenPaymentDialog", &Page::payment},
    {"Orbelle.sendSocialAction", &Page::socialAction},
    {"startover", &Page::startOver},
    {"getBrowserName", &Page::browser},
    {"callAndGetBrowserDetails", &Page::browser},
    {"getPageAddress", &Page::address},
    {"Kellvane.constants.viralsKey", &Page::noted},
    {"PAGE.publishNewsfeed", &Page::noted},
    {"publishOpenGraphAction", &Page::noted},
    {"trackTeakEvent", &Page::noted},
    {"init_amplitude", &Page::noted},
    {"setAmplitudeUserID", &Page::noted},
    {"setAmplitudeUserProperties", &Page::noted},
    {"logAmplitudeEventProperties", &Page::noted},
};

Value Page::call(std::string_view function, const Arguments& arguments) {
    const auto found = functions.find(function);
    if (found == functions.end()) throw std::runtime_error("The page has no function " + std::string(function) + ".");
    return world_.now(function, (this->*found->second)(arguments));
}

Value Page::meet(const Arguments& arguments) {
    server_ = arguments[1].text();
    return {};
}

void Page::answer(const Value& callback, Value value) {
    constexpr std::int64_t usualTime = 300;
    const std::string name = callback["callback"].text();
    world_.tell(
        name, value, [this, name](const Value& told) { base::guard("page", [&] { callGame(name, {told}); }); }, usualTime);
}

void Page::ask(const std::string& question, const std::string& yes, std::function<void(bool)> answered) {
    world_.platform.dialogs->show({.title = "Zestoria",
                                   .text = world_.say(question),
                                   .buttons = {world_.say("Not now"), world_.say(yes)},
                                   .answered = [answered = std::move(answered)](int button) { answered(button == 1); },
                                   .from = world_.say("Test page")});
}

// The browser loads it again, and the game with it.
Value Page::startOver(const Arguments&) { return callGame("reload", {}); }

// ---- People

Value Page::friends(const Arguments& arguments) {
    Value friends = Value::record();
    for (const Value& one : world_.people["friends"].items())
        if (one["plays"].truthy())
            friends.set(one["id"].text(),
                        Value::record({{"first_name", one["first_name"]}, {"pic_square", portraitAddress(server_, one)}}));
    answer(arguments[0], friends);
    return {};
}

// ---- What they send each other

void Page::send(int type, const Value& item, const Value& recipients) {
    Value to = recipients;
    if (!to.isList()) {  // the player would choose; here everybody who plays gets it
        to = Value::list();
        for (const Value& one : world_.people["friends"].items())
            if (one["plays"].truthy()) to.push(one["id"]);
    }
    askServer(
        world_, server_, "network.send",
        Value::record({{"account", world_.people["player"]["facebook"]["id"]}, {"recipients", to}, {"requestType", type}, {"item", item}}),
        {});
}

Value Page::gifting(const Arguments& arguments) {
    const Value options = arguments[0];
    const bool asks = options["giftingType"].text() == "request";
    ask(asks ? "Ask your friends for this gift?" : "Send this gift?", asks ? "Ask" : "Send", [this, options, asks](bool agreed) {
        if (agreed) send(asks ? materials : gift, options["giftId"], options["recipientIds"]);
    });
    return {};
}

Value Page::staffing(const Arguments& arguments) {
    ask("Ask your friends for help at the gate?", "Ask", [this, gate = arguments[0]["staffingUId"]](bool agreed) {
        if (agreed) send(outside::staffing, gate, {});
    });
    return {};
}

Value Page::invite(const Arguments& arguments) {
    ask("Invite your friends?", "Invite",
        [this, options = arguments[0]](bool agreed) { answer(options[agreed ? "callback" : "cancelCallback"], Value::list()); });
    return {};
}

// The game asks its server what has come.
Value Page::bank(const Arguments& arguments) {
    payments_.showShelf(server_, arguments.empty() ? "hard" : arguments[0].textView(), [this](const Value& payment) {
        if (payment.has("payment_id")) callGame("gamedatachange", {});
    });
    return {};
}

Value Page::payment(const Arguments& arguments) {
    payments_.openDialog(server_, arguments[0].toInt(), base::parseJson(arguments[1].text()),
                         [this, callback = arguments[3]](const Value& payment) { answer(callback, payment); });
    return {};
}

Value Page::socialAction(const Arguments& arguments) {
    if (arguments[0].text() == "nppbanner") answer(arguments[2], false);
    return {};
}

}  // namespace outside
