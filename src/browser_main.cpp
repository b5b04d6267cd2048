#include <SDL.h>
#include <emscripten.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>

#include "base/encoding.h"
#include "base/log.h"
#include "debug/command_line.h"
#include "debug/run.h"
#include "outside/surroundings.h"
#include "platform/browser_package.h"
#include "platform/desktop.h"
#include "platform/window.h"

// The program of the page. `Page` is the page's own script (browser/start.js): it runs the program, and then calls what stands at the end.
namespace {

EM_JS(char*, pageFacts, (), { return stringToNewUTF8(JSON.stringify(Page.facts)); });  // the caller frees it

class Game {
public:
    Game(const debug::Options& options, const base::Value& facts);

    void turn();
    void shows(bool visible);
    const debug::Run& run() const { return run_; }
    const std::unique_ptr<platform::Platform> platform;

private:
    outside::Surroundings surroundings_;
    debug::Run run_;
    bool seen_ = false, played_ = false;
    std::int64_t last_, end_;  // when the latest turn began and ended
};

platform::DesktopOptions windowOf(const debug::Options& options, const base::Value& facts) {
    platform::DesktopOptions window{
        .width = options.width, .height = options.height, .device = options.device, .fresh = options.fresh, .speed = options.speed};
    window.device.endsUnseen = window.device.isPage = true;
    if (facts["finger"].truthy()) window.device.touchType = "finger";
    return window;
}

start::StartOptions startOf(const base::Value& facts) {
    start::StartOptions start{.parameters = facts["parameters"], .percentLoaded = facts["percentLoaded"].toInt()};
    start.console = start::StartOptions::Console::none;
    start.witness = [](std::string_view key) {
        if (key == "startup_finished") EM_ASM({ Page.started(); });
    };
    if (!facts["forDevelopers"].truthy()) return start;
    start.console = start::StartOptions::Console::byWord;
    start.complain = debug::complain;
    start.witness = [players = start.witness](std::string_view key) {
        players(key);
        EM_ASM({ Page.heard(UTF8ToString($0, $1)); }, key.data(), key.size());
    };
    return start;
}

Game::Game(const debug::Options& options, const base::Value& facts)
    : platform(platform::open(windowOf(options, facts))),
      surroundings_(*platform),
      run_(*platform, options, startOf(facts)),
      last_(platform->time->sinceStart()),
      end_(last_) {
    platform::startUnpacking(*platform->files);
    if (!options.server.empty()) surroundings_.world.server = options.server;
    if (!run_.driver) return;
    run_.driver->patience = 6;
    run_.driver->finger = [this](stage::Point place) {
        const stage::Point there = platform->window->placeOf(place);
        EM_ASM({ Page.tap($0, $1); }, there.x, there.y);
    };
    run_.driver->fingerIsDown = [] { return EM_ASM_INT({ return Page.isTapping(); }) != 0; };
}

void Game::turn() {
    // A phone may stop a page without telling it.
    constexpr std::int64_t longestPause = 2000;
    if (const std::int64_t pause = platform->time->sinceStart() - end_; pause > longestPause) {
        static_cast<base::RealTime&>(*platform->time).leaveOut(pause);
        shows(false);
        shows(true);
    }
    const std::int64_t now = platform->time->sinceStart();
    platform->turn(static_cast<double>(now - std::exchange(last_, now)));
    base::guard("frame", [this] { run_.frame(); });
    if (run_.driver && run_.driver->done() && !std::exchange(played_, true))
        EM_ASM({ Page.played(!$0); }, platform->application->exitCode());
    // The page's own load screen takes no drawing. The map is drawn below it until all of it is there.
    const std::optional<int> percent = seen_ ? std::nullopt : run_.percentLoaded();
    if (percent)
        EM_ASM({ Page.showLoaded($0); }, *percent);
    else if (platform->window->draw() && platform->window->drewAll() && !std::exchange(seen_, true))
        EM_ASM({ Page.firstPicture(); });
    end_ = platform->time->sinceStart();
}

// A hidden page gets no turns. So what hears of the background has one at once, and the game's time stands still until it shows again.
void Game::shows(bool visible) {
    platform->window->takeInput();  // a change of the focus that came before doesn't count afterwards
    platform->application->focusChanged(visible);
    platform->turn(0);
    platform->time->rest(!visible);
}

Game* running = nullptr;  // it ends with the page

std::shared_ptr<stage::TextField> fieldWithFocus() {
    const auto field = std::dynamic_pointer_cast<stage::TextField>(running->platform->keyListener()->focus());
    return field && field->input ? field : nullptr;
}

}  // namespace

// The page keeps what has changed after each of these, so whatever one of them does counts together.
extern "C" {

// False when the player has left the game.
EMSCRIPTEN_KEEPALIVE bool turn() {
    running->turn();
    return !running->platform->application->ended();
}

EMSCRIPTEN_KEEPALIVE void shows(bool visible) { running->shows(visible); }
EMSCRIPTEN_KEEPALIVE bool waits() { return running->run().waits(); }
EMSCRIPTEN_KEEPALIVE bool cooks() { return running->run().cooks(); }
EMSCRIPTEN_KEEPALIVE bool isAtStake() { return running->run().isAtStake(); }

// Within an event of the page: only there it may bring up a keyboard, fill the clipboard or open another page.
EMSCRIPTEN_KEEPALIVE void takeInput() {
    const platform::Stores::Together together(*running->platform->stores);
    running->platform->window->takeInput();
}

EMSCRIPTEN_KEEPALIVE void letGo() {
    const platform::Stores::Together together(*running->platform->stores);
    running->platform->window->letGo();
}

EMSCRIPTEN_KEEPALIVE void pressBack() {
    const platform::Stores::Together together(*running->platform->stores);
    running->platform->keyListener()->keyPressed(stage::keys::back, 0, false, false, false);
}

// What stands in the field that somebody types into; null without one.
EMSCRIPTEN_KEEPALIVE const char* typedText() {
    const auto field = fieldWithFocus();
    return field ? field->text().c_str() : nullptr;
}

EMSCRIPTEN_KEEPALIVE void typeText(const char* text) {
    const auto field = fieldWithFocus();
    if (!field) return;
    field->setText("");
    field->type(text);
}

EMSCRIPTEN_KEEPALIVE void pasteText(const char* text) {
    if (const auto field = fieldWithFocus()) field->type(text);
}

// In an empty field, where the page has nothing to delete.
EMSCRIPTEN_KEEPALIVE void deleteBefore() {
    if (const auto field = fieldWithFocus()) field->pressKey(stage::keys::backspace);
}

EMSCRIPTEN_KEEPALIVE void endTyping() {
    if (fieldWithFocus()) running->platform->keyListener()->setFocus(nullptr);
}
}

int main(int count, char** words) {
    const std::unique_ptr<char, decltype(&std::free)> facts(pageFacts(), &std::free);
    try {
        running = new Game(debug::readCommandLine({words + 1, words + count}), base::parseJson(facts.get()));
    } catch (const std::exception& error) {
        EM_ASM({ Page.giveUp(UTF8ToString($0)); }, error.what());
    }
    emscripten_exit_with_live_runtime();
}
