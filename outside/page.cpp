#include "outside/page.h"

#include <stdexcept>

#include "base/encoding.h"
#include "base/text.h"
#include "outside/people.h"

namespace outside {
namespace {

using base::Value;

constexpr int gift = 1, staffing = 2, materials = 3;  // requests, as the networks count them
constexpr const char* game = "Zestoria";

}  // namespace

const std::map<std::string, Page::Handler, std::less<>> Page::functions = {
    {"KLV.data.register", &Page::meet},
    {"KLV.data.getAppFriends", &Page::friendsWhoPlay},
    {"KLV.data.getNonAppFriends", &Page::otherFriends},
    {"KLV.data.getFriends", &Page::allFriends},
    {"KLV.data.getUsers", &Page::users},
    {"KLV.data.getViewer", &Page::viewer},
    {"KLV.data.getUserId", &Page::userId},
    {"KLV.getSocialNetwork", &Page::network},
    {"KLV.getSession", &Page::session},
    {"KLV.getLocale", &Page::locale},
    {"PAGE.startGifting", &Page::gifting},
    {"PAGE.startStaffing", &Page::staffing},
    {"PAGE.startInvite", &Page::invite},
    {"PAGE.startItemTransfer", &Page::transfer},
    {"PAGE.showAllies", &Page::allies},
    {"PAGE.showGiftList", &Page::giftList},
    {"PAGE.showMonetization", &Page::bank},
    {"PAGE.showSaleModal", &Page::saleModal},
    {"KLV.insertMonetization", &Page::sale},
    {"KLV.monetizationOpenPaymentDialog", &Page::pay},
    {"PAGE.launchNPPModal", &Page::bank},
    {"Orbelle.sendSocialAction", &Page::socialAction},
    {"startover", &Page::startOver},
    {"getBrowserName", &Page::browser},
    {"callAndGetBrowserDetails", &Page::browser},
    {"getPageAddress", &Page::address},
    {"Kellvane.constants.viralsKey", &Page::noted},
    {"KLV.adNetwork.tutorialCompleteTracking", &Page::noted},
    {"Kellvane.virals.publishActivity", &Page::noted},
    {"PAGE.publishNewsfeed", &Page::noted},
    {"PAGE.publishCustomOpenGraph", &Page::noted},
    {"PAGE.bind", &Page::noted},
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
    payments_.server = server_ = arguments[1].text();
    payments_.player = playerId_ = arguments[2].text();
    return {};
}

void Page::answer(const Value& callback, Value value) {
    constexpr std::int64_t usualTime = 300;
    const std::string name = callback["callback"].text();
    world_.tell(
        name, value, [this, name](const Value& told) { base::guard("page", [&] { callGame(name, {told}); }); }, usualTime);
}

void Page::ask(const std::string& title, const std::string& question, const std::string& yes, std::function<void(bool)> answered) {
    world_.platform.dialogs->show({.title = title,
                                   .text = question,
                                   .buttons = {world_.say("Not now"), world_.say(yes)},
                                   .answered = [answered = std::move(answered)](int button) { answered(button == 1); },
                                   .from = world_.say("Test page")});
}

// The browser loads it again, and the game with it.
Value Page::startOver(const Arguments&) { return callGame("reload", {}); }

// ---- People

void Page::forgetPeople() {
    for (const char* const group : {"player", "friends", "strangers"}) world_.people.set(group, Value());
}

Value::List Page::friends(bool playing) const {
    Value::List friends;
    for (const Value& one : world_.people["friends"].items())
        if (one["plays"].truthy() == playing) friends.push_back(one);
    for (const Value& guest : guests_.items())
        if (playing && guest["id"].text() != playerId_) friends.push_back(guest);
    return friends;
}

void Page::askForGuests(std::function<void()> then) {
    askServer(world_, server_, "network.guests", Value::record({{"account", playerId_}}),
              [this, then = std::move(then)](const Value& guests) {
                  guests_ = guests;
                  then();
              });
}

Value Page::personOf(const std::string& id) const {
    for (const Value& guest : guests_.items())
        if (guest["id"].text() == id) return guest;
    return id == playerId_ ? player().copy().set("id", id) : person(world_, id);
}

// With those fields that the game asks for, or all of them.
Value Page::people(const Value::List& people, const Value& callback, const Value& options) {
    const std::string asked = options["fields"].text();
    const std::vector<std::string> fields = base::split(asked.empty() ? "first_name,last_name,pic_square" : asked, ",");
    Value records = Value::record();
    for (const Value& one : people) {
        Value told = Value::record();
        for (const std::string& field : fields) told.set(field, field == "pic_square" ? Value(portraitAddress(server_, one)) : one[field]);
        records.set(one["id"].text(), told);
    }
    answer(callback, records);
    return {};
}

Value Page::allFriends(const Arguments& arguments) { return people(world_.people["friends"].items(), arguments[0], arguments.back()); }

Value Page::friendsWhoPlay(const Arguments& arguments) {
    askForGuests([this, arguments] { people(friends(true), arguments[0], arguments.back()); });
    return {};
}

Value Page::users(const Arguments& arguments) {
    askForGuests([this, arguments] {
        Value::List users;
        for (const Value& id : arguments[0].items())
            if (const Value known = personOf(id.text()); !known.isNone()) users.push_back(known);
        people(users, arguments[1], arguments.back());
    });
    return {};
}

Value Page::viewer(const Arguments& arguments) {
    answer(arguments[1], Value::record({{"profile_pic", portraitAddress(server_, player())}}));
    return {};
}

// ---- What they send each other

void Page::send(int type, const Value& item, const Value& recipients) {
    Value to = recipients;
    if (!to.isList()) {  // the player would choose; here everybody who plays gets it
        to = Value::list();
        for (const Value& one : friends(true)) to.push(one["id"]);
    }
    const Value request = Value::record({{"account", playerId_}, {"recipients", to}, {"requestType", type}, {"item", item}});
    askServer(world_, server_, "network.send", request, [this, type](const Value& sent) {
        if (sent["complete"].size() == 0) return tell(world_.say("That didn't go out. Your friends may have got enough for today."));
        if (type == gift) base::guard("page", [&] { callGame("giftsSent", {sent["complete"]}); });
        constexpr std::int64_t untilFriendsAnswer = 15000;
        world_.tell(
            "gamedatachange", {}, [this](const Value&) { tellNews(); }, untilFriendsAnswer);
    });
}

// The game asks its server what has come.
void Page::tellNews() {
    base::guard("page", [this] { callGame("gamedatachange", {}); });
}

void Page::tell(const std::string& text) {
    world_.platform.dialogs->show({.title = game, .text = text, .buttons = {world_.say("Close")}, .from = world_.say("Test page")});
}

std::string Page::nameOf(const Value& gift) const {
    const Value& name = world_.people["gifts"][gift.text()];
    return name.isNone() ? game : world_.say(name);
}

std::string Page::askWhetherToSend(const Value& recipients) const {
    constexpr std::size_t mostNames = 4;
    std::string names;
    for (const Value& id : recipients.items()) names += (names.empty() ? "" : ", ") + personOf(id.text())["first_name"].text();
    if (names.empty() || recipients.size() > mostNames) return world_.say("Send it to your friends?");
    return base::replaceFirst(world_.say("Send it to {friends}?"), "{friends}", names);
}

Value Page::gifting(const Arguments& arguments) {
    const Value options = arguments[0];
    if (options["recipientIds"].isList() && options["recipientIds"].size() == 0)
        return tell(world_.say("You have chosen nobody.")), Value();
    const bool asks = options["giftingType"].text() == "request";
    const std::string question = asks ? world_.say("Ask your friends for it?") : askWhetherToSend(options["recipientIds"]);
    ask(nameOf(options["giftId"]), question, asks ? "Ask" : "Send", [this, options, asks](bool agreed) {
        if (agreed) send(asks ? materials : gift, options["giftId"], options["recipientIds"]);
    });
    return {};
}

Value Page::staffing(const Arguments& arguments) {
    ask(game, world_.say("Ask your friends for help at the gate?"), "Ask", [this, gate = arguments[0]["staffingUId"]](bool agreed) {
        if (agreed) send(outside::staffing, gate, {});
    });
    return {};
}

Value Page::transfer(const Arguments& arguments) {
    const Value item = arguments[0], recipients = Value::list({item["recipientId"]});
    ask(item["itemName"].text(), askWhetherToSend(recipients), "Send", [this, item, recipients](bool agreed) {
        if (agreed) send(gift, item["itemId"], recipients);
    });
    return {};
}

Value Page::invite(const Arguments& arguments) {
    ask(game, world_.say("Invite your friends?"), "Invite",
        [this, options = arguments[0]](bool agreed) { answer(options[agreed ? "callback" : "cancelCallback"], Value::list()); });
    return {};
}

Value Page::allies(const Arguments&) {
    std::string names;
    for (const Value& one : friends(true)) names += (names.empty() ? "" : ", ") + one["first_name"].text();
    tell(names);
    return {};
}

Value Page::giftList(const Arguments&) {
    tell(world_.say("What your friends send reaches your kitchen by itself."));
    return {};
}

// ---- What it sells

// An offer is the text that the payment service has sent. A game that has begun anew meanwhile waits for no answer.
Value Page::pay(const Arguments& arguments) {
    payments_.openDialog(arguments[0].toInt(), base::parseJson(arguments[1].text()), [this, callback = arguments[3]](const Value& payment) {
        answer(callback, payment);
        if (payment.has("payment_id")) tellNews();
    });
    return {};
}

Value Page::sale(const Arguments& arguments) {
    answer(arguments[4], {});  // it has none
    return {};
}

Value Page::saleModal(const Arguments& arguments) {
    answer(arguments[1], {});
    return {};
}

Value Page::bank(const Arguments& arguments) {
    payments_.showShelf(arguments.empty() ? "hard" : arguments[0].text(), [this](const Value& payment) {
        if (payment.has("payment_id")) tellNews();
    });
    return {};
}

Value Page::socialAction(const Arguments& arguments) {
    if (arguments[0].text() == "nppbanner") answer(arguments[2], false);
    return {};
}

}  // namespace outside
