#include "outside/networks.h"

#include "platform/game_function.h"

namespace outside {
namespace {

using base::Value;

constexpr int success = 0, unknown = 6, cancelled = 10, partly = 17, noNetwork = 18, enoughGifts = 25;  // statuses
constexpr int facebook = 1, gameCenter = 4, community = 8, googlePlay = 16;                             // networks
constexpr std::pair<int, const char*> names[] = {
    {facebook, "SN_FACEBOOK"}, {gameCenter, "SN_GAMECENTER"}, {community, "SN_COMMUNITY"}, {googlePlay, "SN_GOOGLEPLUS"}};

constexpr const char* signedIn = "zestoria://signed-in";  // with this address the browser of an iPhone comes back to the game

Value map(std::initializer_list<Value::Record::Entry> entries) { return Value::record(entries).set("type", "SOMADictionary"); }
Value list(Value::List items) { return Value::record({{"type", "SOMAArray"}, {"data", std::move(items)}}); }

// Which networks a call is about: its first argument, or its name.
int networksOf(std::string_view function, const Value::List& arguments) {
    if (function == "openFacebookSession" || function == "closeFacebookSession") return facebook;
    if (function == "openGameCenterSession" || function == "closeGameCenterSession") return gameCenter;
    return arguments.empty() ? 0 : arguments[0].toInt();
}

std::string nameOf(int network) {
    for (const auto& [number, name] : names)
        if (number == network) return name;
    return {};
}

// Some calls give a status and what there is to say, the others both for each network.
Value::List resultsOf(std::string_view function, int networks, const Value& news) {
    const Value status = news.isNumber() ? news : Value(0), said = news.isNumber() ? Value() : news;
    for (const char* const plain : {"getRequests", "replyRequests", "getUserPhotoThumbnail", "setIDMappingConflictResolution"})
        if (function == plain) return {status, said};
    Value statuses = Value::record({{"type", "SOMAAggregateStatus"}}), payload = map({});
    for (const auto& [network, name] : names) {
        if ((networks & network) == 0) continue;
        statuses.set(name, status);
        if (!said.isNone()) payload.set(name, said);
    }
    return {Value::record({{"type", "SOMAResult"}, {"snMask", networks}, {"status", statuses}, {"dictionary", payload}})};
}

}  // namespace

const std::map<std::string, Networks::Handler, std::less<>> Networks::handlers = {
    {"openSession", &Networks::open},
    {"openFacebookSession", &Networks::openFacebook},
    {"openGameCenterSession", &Networks::open},
    {"closeSession", &Networks::close},
    {"closeFacebookSession", &Networks::close},
    {"closeGameCenterSession", &Networks::close},
    {"getCurrentUser", &Networks::currentUser},
    {"getFriends", &Networks::friends},
    {"getUsersByIDs", &Networks::usersByIds},
    {"getUserPhotoThumbnail", &Networks::photo},
    {"getRequests", &Networks::requests},
    {"replyRequests", &Networks::reply},
    {"sendRequest", &Networks::send},
    {"unlockAchievement", &Networks::unlockAchievement},
    {"viewAchievements", &Networks::viewAchievements},
    {"publishActivity", &Networks::nothing},
    {"setIDMappingConflictResolution", &Networks::nothing},
};

Networks::~Networks() {
    if (box_) world_.platform.dialogs->withdraw(box_);
}

Value Networks::call(std::string_view function, const Value::List& arguments) {
    const std::string id = arguments.empty() ? "" : arguments[0].text();
    const Value::List rest(arguments.begin() + !arguments.empty(), arguments.end());
    const int network = rest.empty() ? 0 : rest[0].toInt();
    if (function == "retrieveResult") {
        const auto found = results_.extract(id);
        if (const auto take = arguments[1].object<platform::GameFunction>(); take && found) take->call(found.mapped());
        return {};
    }
    if (function == "handleOpenURL" && arguments[0] == signedIn) return std::exchange(signsIn_, {})(true), Value();
    if (function == "initializeLibrary") server_ = rest[0]["somaServerURL"].text();
    const Value atOnce = world_.now(function, answerAtOnce(function, network));
    if (handlers.contains(function) && atOnce == success) begin(id, std::string(function), rest);
    return atOnce;
}

Value Networks::answerAtOnce(std::string_view function, int network) const {
    constexpr int notLoggedIn = 2, loggedIn = 4, notAuthorized = 16, authorized = 32, notImplemented = 9;
    const bool isOpen = open_.contains(network), hasAgreed = network != facebook || isIn();
    if (function == "isSNLoggedIn") return isOpen;
    if (function == "isSNAuthorized") return hasAgreed;
    if (function == "getSessionState") return (isOpen ? loggedIn : notLoggedIn) | (hasAgreed ? authorized : notAuthorized);
    if (function == "getSessionToken") return isOpen ? "test session of " + owner(world_)["id"].text() : "";
    if (function == "getPlayerHandle") return world_.people["player"]["googlePlay"]["first_name"];
    if (function == "getRunFrameInterval") return 0;
    return function == "initializeLibrary" || handlers.contains(function) ? success : notImplemented;
}

void Networks::begin(const std::string& id, std::string function, Value::List arguments) {
    constexpr std::int64_t usualTime = 300;
    const auto tell = [this, id, function, networks = networksOf(function, arguments)](const Value& usual, const Value& chosen) {
        results_[id] = resultsOf(function, networks, chosen == success ? usual : chosen);
        status.call("executeAsyncCallback", id);
    };
    const auto say = [this, function, tell](const Value& usual) {
        world_.tell(function, usual, base::guarded(this, [tell, usual](const Value& chosen) { tell(usual, chosen); }), usualTime);
    };
    (this->*handlers.find(function)->second)({function, std::move(arguments), base::guarded(this, say)});
}

// ---- Who is signed in

void Networks::openFacebook(const Asked& asked) {
    const auto logIn = [this, asked](const Value& agreed) {
        if (!agreed.truthy()) return asked.say(cancelled);
        world_.kept().set(sessionKey, "in");
        join(asked, facebook, [this, say = asked.say] {
            askServer("network.login", Value::record({{"account", account()}}), [say](const Value& login) {
                say(login.isNumber() ? login : map({{"user_id", login["user_id"]}, {"proof", login["proof"]}}));
            });
        });
    };
    world_.kept().has(sessionKey) ? logIn(true) : askToLogIn(base::guarded(this, logIn));
}

// The networks must agree that the account is for this player of the game. Some logins leave the player out: they only ask who it is.
void Networks::join(const Asked& asked, int network, base::Callback<void()> joined) {
    const Value& settings = asked.arguments[asked.arguments[0].isNumber() ? 1 : 0];
    const std::string whose = network == googlePlay || network == gameCenter ? owner(world_)["id"].text() : account();
    open_.insert(network);
    if (whose.empty() || !settings.has("SN_COMMUNITY")) return joined();
    const Value question =
        Value::record({{"account", whose}, {"network", nameOf(network)}, {"player", settings["SN_COMMUNITY"]["gameAccountID"]}});
    askServer("network.join", question, [this, network, say = asked.say, joined = std::move(joined)](const Value& status) {
        if (status == success) return joined();
        open_.erase(network);
        say(status);
    });
}

void Networks::askToLogIn(const Say& agreed) {
    const Value player = owner(world_);
    const std::string name = player["first_name"].text() + " " + player["last_name"].text();
    box_ = [this, agreed](int button) {
        if (button == 0 || world_.platform.device.name != "ios") return agreed(button == 1);
        signsIn_ = agreed;
        world_.platform.application->invoked.call("openUrl", Value::List{signedIn, "browser"});
    };
    world_.platform.dialogs->show({.title = world_.say("Zestoria wants to know who your friends are"),
                                   .text = world_.say("You sign in as") + " " + name + ". " + world_.say("Nobody in this network is real."),
                                   .buttons = {world_.say("Not now"), world_.say("Sign in")},
                                   .answered = box_,
                                   .from = world_.say("Test network")});
}

void Networks::open(const Asked& asked) {
    const int network = networksOf(asked.function, asked.arguments);
    join(asked, network, [this, network, say = asked.say] {
        if (network != community || account().empty()) return say(map({}));
        askServer("network.login", Value::record({{"account", account()}}), [say](const Value& login) {
            say(login.isNumber() ? login : map({{"uaiJsonString", login["account"]}}));
        });
    });
}

void Networks::close(const Asked& asked) {
    const int network = networksOf(asked.function, asked.arguments);
    open_.erase(network);
    if (network == facebook) world_.kept().set(sessionKey, "out");
    asked.say(success);
}

std::string Networks::changeAccounts(World& world, std::string friendId) {
    const Value& friends = world.people["friends"];
    if (friendId.empty() && !world.kept().has("owner")) friendId = friends[0]["id"].text();
    friendId.empty() ? world.kept().erase("owner") : world.kept().set("owner", friendId);
    world.kept().erase(sessionKey);
    return world.say("Accounts on this phone") + ": " + owner(world)["first_name"].text();
}

// ---- People

Value Networks::userOf(const Value& person) const {
    const std::string id = person["id"].text(), first = person["first_name"].text(), last = person["last_name"].text();
    const Value fields =
        Value::record({{"user_id", id},
                       {"first_name", first},
                       {"last_name", last},
                       {"name", first + (last.empty() ? "" : " ") + last},
                       {"installed", person["plays"].truthy()},
                       {"picture", Value::record({{"data", Value::record({{"url", portraitAddress(server_, person)}})}})}});
    return Value::record({{"type", "SOMAUser"}, {"somaID", "soma" + id}, {"gameAccountID", id}, {"SN_FACEBOOK", fields}});
}

void Networks::currentUser(const Asked& asked) { asked.say(account().empty() ? Value(unknown) : list({userOf(owner(world_))})); }

void Networks::friends(const Asked& asked) {
    if (networksOf(asked.function, asked.arguments) != facebook) return asked.say(list({}));
    askServer("network.friends", Value::record({{"account", account()}}), [this, say = asked.say](const Value& people) {
        if (people.isNumber()) return say(people);
        Value::List users;
        for (const Value& one : people.items()) users.push_back(userOf(one));
        say(list(users));
    });
}

void Networks::usersByIds(const Asked& asked) {
    Value::List users;
    for (const Value& id : asked.arguments[1]["data"].items())
        if (const Value known = person(world_, id.text()); !known.isNone()) users.push_back(userOf(known));
    asked.say(map({{"SN_FACEBOOK", list(users)}}));
}

void Networks::photo(const Asked& asked) {
    const std::string name = person(world_, asked.arguments[2]["SN_FACEBOOK"]["user_id"].text())["portrait"].text();
    const auto bytes = world_.platform.files->read(platform::Folder::package, "deploy_ipad1/images/" + name + ".png");
    asked.say(bytes ? Value(*bytes) : Value(unknown));
}

// ---- What they send each other

void Networks::requests(const Asked& asked) {
    askServer("network.requests", Value::record({{"account", account()}}), [this, say = asked.say](const Value& waiting) {
        if (waiting.isNumber()) return say(waiting);
        constexpr const char* types[] = {"REQUEST_TYPE_INVITE", "REQUEST_TYPE_GIFT", "REQUEST_TYPE_STAFFING", "REQUEST_TYPE_MATERIALS"};
        Value::List groups[std::size(types)];
        for (const Value& one : waiting.items()) {
            Value request = one.copy();
            request.set("type", "SOMARequest").set("sender", userOf(person(world_, one["sender"].text())));
            groups[static_cast<std::size_t>(one["requestType"].toInt()) % std::size(types)].push_back(request);
        }
        Value news = map({{"requestTypes", list({1, 2, 3})}});
        for (std::size_t type = 0; type < std::size(types); ++type) news.set(types[type], list(groups[type]));
        say(news);
    });
}

void Networks::reply(const Asked& asked) {
    const Value arguments =
        Value::record({{"account", account()}, {"accept", asked.arguments[0].toInt() == 0}, {"requests", asked.arguments[1]["data"]}});
    askServer("network.reply", arguments, [say = asked.say](const Value& answer) {
        say(answer.isNumber() ? answer : map({{"complete", list(answer["complete"].items())}}));
    });
}

void Networks::send(const Asked& asked) {
    const Value& request = asked.arguments[1];
    Value recipients = Value::list();
    for (const Value& user : request["recipients"]["data"].items()) recipients.push(user["SN_FACEBOOK"]["user_id"]);
    const std::string gate = request["requestTypeUID"].text();
    const Value arguments = Value::record({{"account", account()},
                                           {"recipients", recipients},
                                           {"requestType", request["requestType"]},
                                           {"item", gate.empty() ? request["requestTypeSpecificID"] : Value(gate)}});
    askServer("network.send", arguments, [say = asked.say, all = recipients.size()](const Value& answer) {
        const std::size_t reached = answer["complete"].size();
        say(answer.isNumber() ? answer : Value(reached == all ? success : reached > 0 ? partly : enoughGifts));
    });
}

void Networks::unlockAchievement(const Asked& asked) {
    achievements_.unlock(asked.arguments[1]);
    asked.say(success);
}

void Networks::viewAchievements(const Asked& asked) {
    achievements_.show();
    asked.say(success);
}

void Networks::askServer(std::string_view command, Value arguments, const Say& say) {
    outside::askServer(world_, server_, command, std::move(arguments), base::guarded(this, say));
}

}  // namespace outside
