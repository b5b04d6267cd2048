#include "outside/site.h"

#include <emscripten.h>

#include <cstdlib>
#include <memory>
#include <stdexcept>

#include "base/encoding.h"
#include "base/log.h"
#include "outside/page.h"

namespace {

// The site's script stands in this page, or in one around it that comes from the same place: browsers let nobody look into others.
//
// To the site the game is an object that has a function of any name. What it calls waits for the game's next turn.
EM_JS(void, siteOpen, (), {
    const windows = [window];
    try {
        if (parent !== window && parent.document) windows.push(parent);
    } catch (error) {
    }
    const calls = [], known = {  // to any browser
        getBrowserName : () => navigator.appName,
        callAndGetBrowserDetails : () => navigator.userAgent,
        getPageAddress : () => windows[windows.length - 1].location.href
    };
    const call = (name) => (...words) => void calls.push(JSON.stringify([name].concat(words)));
    const game = new Proxy({}, {get : (nothing, name) => typeof name === "string" ? call(name) : undefined});
    Module.site = {windows : windows, knows : windows.concat(known), game : game, calls : calls};
});
EM_JS(char*, siteNextCall, (), { return Module.site.calls.length ? stringToNewUTF8(Module.site.calls.shift()) : 0; });

// Gives "=" and the answer as JSON, "!" and what went wrong, or nothing where the site has no such function. A plain value of that name
// is an answer, too.
EM_JS(char*, siteCall, (const char* called, const char* words), {
    const site = Module.site, name = UTF8ToString(called), list = JSON.parse(UTF8ToString(words));
    if (name === "KLV.data.register") for (const place of site.windows) place[list[0]] = site.game;
    if (name === "Orbelle.sendSocialAction" && list[2]) list[2] = site.game[list[2].callback];  // others take its name
    for (const place of site.knows) {
        let owner, found = place;
        for (const part of name.split(".")) {
            owner = found;
            found = found === undefined || found === null ? undefined : found[part];
        }
        if (found === undefined) continue;
        try {
            const answer = typeof found === "function" ? found.apply(owner, list) : found;
            let text;
            try {
                text = JSON.stringify(answer);
            } catch (error) {  // nothing that the game could read, such as a part of the page
            }
            return stringToNewUTF8("=" + (text || "null"));
        } catch (error) {
            return stringToNewUTF8("!" + error);
        }
    }
    return 0;
});

std::string taken(char* text) {
    const std::unique_ptr<char, decltype(&std::free)> owned(text, std::free);
    return text ? text : "";
}

}  // namespace

namespace outside {
namespace {

class Site final : public Page {
public:
    explicit Site(World& world) : Page(world) {
        siteOpen();
        hears_ = world.platform.timers->every(1, [this] { hear(); });
    }

    base::Value call(std::string_view function, const base::Value::List& arguments) override;

private:
    void hear();  // what the page has called since the last turn

    platform::Timers::Timer hears_;
};

base::Value Site::call(std::string_view function, const base::Value::List& arguments) {
    const std::string name(function), answer = taken(siteCall(name.c_str(), base::writeJson(arguments).c_str()));
    if (answer.empty()) return Page::call(function, arguments);
    if (answer.front() == '!') throw std::runtime_error("The page failed in " + name + ": " + answer.substr(1));
    if (function == "KLV.data.register") Page::call(function, arguments);  // for what the site leaves to it
    return base::parseJson(answer.substr(1));
}

void Site::hear() {
    for (std::string text; !(text = taken(siteNextCall())).empty();)
        base::guard("page", [&] {
            const base::Value call = base::parseJson(text);
            callGame(call[0].text(), {call.items().begin() + 1, call.items().end()});
        });
}

}  // namespace

std::unique_ptr<platform::HostPage> openSite(World& world) { return std::make_unique<Site>(world); }

}  // namespace outside
