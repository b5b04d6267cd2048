#include "outside/site.h"

#include <emscripten.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <stdexcept>

#include "base/encoding.h"
#include "base/has.h"
#include "base/log.h"
#include "outside/page.h"

namespace {

// To the site the game is an object that has a function of any name. What it calls waits for the game's next turn. Addresses of pictures
// count from the site's own page. People may have names and pictures that nobody can read, such as half an emoji: all others still count.
EM_JS(void, siteOpen, (), {
    const {windows} = Page, page = windows[windows.length - 1], calls = [], known = {  // to any browser
        getBrowserName : () => navigator.appName,
        callAndGetBrowserDetails : () => navigator.userAgent,
        getPageAddress : () => page.location.href
    };
    const addressOf = (value) => {
        try {
            return new URL(value, page.document.baseURI).href;
        } catch (error) {  // it is none
            return "";
        }
    };
    const encoder = new TextEncoder(), decoder = new TextDecoder();
    const whole = (name, value) => {
        if (name === "pic_square" && value) return addressOf(value);
        return typeof value === "string" ? decoder.decode(encoder.encode(value)) : value;
    };
    const call = (name) => (...words) => void calls.push(JSON.stringify([name].concat(words), whole));
    const game = new Proxy({}, {get : (nothing, name) => typeof name === "string" ? call(name) : undefined});
    // What a name means there, with the object that it belongs to.
    const find = (name) => {
        for (const place of windows.concat(known)) {
            let owner, found = place;
            for (const part of name.split(".")) {
                owner = found;
                found = found === undefined || found === null ? undefined : found[part];
            }
            if (found !== undefined) return {owner : owner, found : found};
        }
    };
    Module.site = {windows : windows, page : page, find : find, game : game, calls : calls};
});
EM_JS(char*, siteNextCall, (), { return Module.site.calls.length ? stringToNewUTF8(Module.site.calls.shift()) : 0; });
EM_JS(bool, siteHas, (const char* name), { return Boolean(Module.site.find(UTF8ToString(name))); });

// The site's page loads again, or does what the site has for that, once all progress is kept. False where there is no site.
EM_JS(bool, siteStartOver, (), {
    if (!Page.facts.site) return false;
    const {find, page} = Module.site;
    Progress.kept().then(() => {
        Page.askNoMore();
        try {
            find("startover").found.call(page);
        } catch (error) {  // it has none, or one that fails
            page.location.reload();
        }
    });
    return true;
});

EM_JS(bool, siteRemembers, (), { return Progress.isKept(); });

// Gives "=" and the answer as JSON, "!" and what went wrong, or nothing where the site has no such function. A plain value of that name
// is an answer, too.
EM_JS(char*, siteCall, (const char* called, const char* words), {
    const site = Module.site, name = UTF8ToString(called), list = JSON.parse(UTF8ToString(words));
    if (name === "KLV.data.register") for (const place of site.windows) place[list[0]] = site.game;
    if (name === "Orbelle.sendSocialAction" && list[2]) list[2] = site.game[list[2].callback];  // others take its name
    const known = site.find(name);
    if (!known) return 0;
    const opensBox = new RegExp("^PAGE[.](start|show|launch)|onetization").test(name);
    if (opensBox && site.page !== window) Hands.makeWay(Boolean(list[0] && list[0].recipientIds));
    try {
        const answer = typeof known.found === "function" ? known.found.apply(known.owner, list) : known.found;
        let text;
        try {
            text = JSON.stringify(answer);
        } catch (error) {  // nothing that the game could read, such as a part of the page
        }
        return stringToNewUTF8("=" + (text || "null"));
    } catch (error) {
        return stringToNewUTF8("!" + error);
    }
});

std::string taken(char* text) {
    const std::unique_ptr<char, decltype(&std::free)> owned(text, std::free);
    return text ? text : "";
}

}  // namespace

namespace outside {
namespace {

constexpr const char* shops[] = {"PAGE.showMonetization", "PAGE.launchNPPModal", "PAGE.showSaleModal", "KLV.insertMonetization",
                                 "KLV.monetizationOpenPaymentDialog"};
constexpr std::string_view gifts[] = {"PAGE.startGifting", "PAGE.startItemTransfer", "PAGE.startStaffing"};

// Accounts stand in lists, and as the keys of records. What else reads the same may be a name.
base::Value renamed(const base::Value& value, const std::string& from, const std::string& to) {
    if (value.isText()) return value.text() == from ? to : value;
    base::Value result = value.isList() ? base::Value::list() : value.isRecord() ? base::Value::record() : value;
    for (const base::Value& item : value.items()) result.push(renamed(item, from, to));
    for (const auto& [key, item] : value.entries()) result.set(key == from ? to : key, item.isText() ? item : renamed(item, from, to));
    return result;
}

// Only the site sells, where it sells at all or has accounts of its own: nobody gets for nothing what others pay for. It sells nothing where
// no game server could bring what was paid.
class Site final : public Page {
public:
    explicit Site(World& world) : Page(world) {
        siteOpen();
        payments_.isOpen = [this] { return !sells() || (hasServer() && siteHas("KLV.monetizationOpenPaymentDialog")); };
        hears_ = world.platform.timers->every(1, [this] { hear(); });
    }

    base::Value call(std::string_view function, const base::Value::List& arguments) override;
    bool has(std::string_view function) const override;

private:
    void meetPlayer(const base::Value& id);
    void hear();  // what the page has called since the last turn
    bool hasServer() const { return world_.server != World::serverInside; }
    bool hasAccounts() const { return hasServer() && siteHas("Zestoria.parameters.authKey"); }
    bool sells() const { return hasAccounts() || std::ranges::any_of(shops, siteHas); }

    // The server inside the page may know the player by another name than the site. Both are empty where no site names him.
    std::string nameHere_, nameThere_;
    platform::Timers::Timer hears_;
};

base::Value Site::call(std::string_view function, const base::Value::List& arguments) {
    const std::string name(function);
    const bool isUnasked = !arguments.empty();  // by the player: the game does so once, and has to remember that
    if (name == "startover" && isUnasked && !siteRemembers()) throw std::runtime_error("The page would load again and again.");
    if (name == "startover" && siteStartOver()) return {};
    if (!has(function)) throw std::runtime_error("Only the site could do that, and it has no " + name + ".");
    if (base::has(shops, function) && sells() && !hasServer()) throw std::runtime_error("No game server could bring what the site sells.");
    if (name == "KLV.data.register" && !hasServer()) meetPlayer(arguments[2]);
    const std::string words = base::writeJson(renamed(base::Value(arguments), nameHere_, nameThere_));
    const std::string answer = taken(siteCall(name.c_str(), words.c_str()));
    if (name == "KLV.data.register" && hasAccounts()) forgetPeople();
    if (answer.empty()) return Page::call(function, arguments);
    if (name == "KLV.data.register") Page::call(function, arguments);  // for what the site leaves to it
    if (answer.front() == '!') throw std::runtime_error("The page failed in " + name + ": " + answer.substr(1));
    return base::parseJson(answer.substr(1));
}

// Nobody else can send anything to the friends of a site, nor sell there.
bool Site::has(std::string_view function) const {
    const bool hasFriends = hasAccounts() || siteHas("KLV.data.getAppFriends");
    const bool isItsOwn = (base::has(gifts, function) && hasFriends) || (base::has(shops, function) && sells());
    return !isItsOwn || siteHas(std::string(function).c_str());
}

void Site::meetPlayer(const base::Value& id) {
    const std::string name = taken(siteCall("Zestoria.parameters.authId", "[]"));
    nameThere_ = name.starts_with("=") ? base::parseJson(name.substr(1)).text() : "";
    nameHere_ = nameThere_.empty() ? "" : id.text();
}

void Site::hear() {
    for (std::string text; !(text = taken(siteNextCall())).empty();)
        base::guard("page", [&] {
            const base::Value call = renamed(base::parseJson(text), nameThere_, nameHere_);
            callGame(call[0].text(), {call.items().begin() + 1, call.items().end()});
        });
}

}  // namespace

std::unique_ptr<platform::HostPage> openSite(World& world) { return std::make_unique<Site>(world); }

}  // namespace outside
