#include <emscripten.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>

#include "base/encoding.h"
#include "base/log.h"
#include "debug/command_line.h"
#include "debug/run.h"
#include "game/corvane_context.h"
#include "outside/surroundings.h"
#include "platform/desktop.h"
#include "platform/window.h"

// The program of the page. `Page` is the page's own script (browser/start.js): it runs the program, and then calls what stands at the end.
namespace {

EM_JS(char*, pageFacts, (), { return stringToNewUTF8(JSON.stringify(Page.facts)); });  // the caller frees it

class Run {
public:
    explicit Run(const debug::Options& options, const base::Value& facts);

    void turn();
    void shows(bool visible);
    platform::Platform& platform() const { return *platform_; }

private:
    std::unique_ptr<platform::Platform> platform_;
    const outside::Surroundings surroundings_;
    std::unique_ptr<debug::Run> game_;
    bool started_ = false, seen_ = false, played_ = false;
    std::int64_t last_ = 0, end_ = 0;  // when the latest turn began and ended
};

platform::DesktopOptions windowOf(const debug::Options& options, const base::Value& facts) {
    platform::DesktopOptions window{
        .width = options.width, .height = options.height, .device = options.device, .fresh = options.fresh, .speed = options.speed};
    window.device.endsUnseen = true;
    if (facts["finger"].truthy()) window.device.touchType = "finger";
    return window;
}

Run::Run(const debug::Options& options, const base::Value& facts)
    : platform_(platform::open(windowOf(options, facts))), surroundings_(*platform_) {
    const bool forDevelopers = facts["forDevelopers"].truthy();
    const auto hear = [this, forDevelopers](std::string_view key) {
        if (forDevelopers) EM_ASM({ Page.heard(UTF8ToString($0, $1)); }, key.data(), key.size());
        if (key != "startup_finished" || std::exchange(started_, true)) return;
        EM_ASM({ Page.started(); });
    };
    game_ = std::make_unique<debug::Run>(
        *platform_, options,
        start::StartOptions{.witness = hear, .percentLoaded = facts["percentLoaded"].toInt(), .forDevelopers = forDevelopers});
    game_->context().hideDebugButton = true;  // they know the word
    if (game_->driver)
        game_->driver->finger = [this](stage::Point place) {
            const stage::Point there = platform_->window->placeOf(place);
            EM_ASM({ Page.tapped($0, $1); }, there.x, there.y);
        };
    last_ = end_ = platform_->time->sinceStart();
}

void Run::turn() {
    // A phone may stop a page without telling it.
    constexpr std::int64_t longestPause = 2000;
    if (const std::int64_t pause = platform_->time->sinceStart() - end_; pause > longestPause) {
        static_cast<base::RealTime&>(*platform_->time).leaveOut(pause);
        shows(false);
        shows(true);
    }
    const std::int64_t now = platform_->time->sinceStart();
    platform_->turn(static_cast<double>(now - std::exchange(last_, now)));
    base::guard("frame", [this] { game_->frame(); });
    if (game_->driver && game_->driver->done() && !std::exchange(played_, true))
        EM_ASM({ Page.played(!$0); }, platform_->application->exitCode());
    if (platform_->window->draw() && !std::exchange(seen_, true)) EM_ASM({ Page.firstPicture(); });
    end_ = platform_->time->sinceStart();
}

// A hidden page gets no turns. So what hears of the background has one at once, and the game's time stands still until it shows again.
void Run::shows(bool visible) {
    platform_->window->takeInput();  // a change of the focus that came before doesn't count afterwards
    platform_->application->focusChanged(visible);
    platform_->turn(0);
    platform_->time->rest(!visible);
}

Run* run = nullptr;  // it ends with the page

std::shared_ptr<stage::TextField> fieldWithFocus() {
    const auto field = std::dynamic_pointer_cast<stage::TextField>(run->platform().keyListener()->focus());
    return field && field->input ? field : nullptr;
}

}  // namespace

// The page keeps what has changed after each of these, so whatever one of them does counts together.
extern "C" {

// False when the player has left the game.
EMSCRIPTEN_KEEPALIVE bool turn() {
    run->turn();
    return !run->platform().application->ended();
}

EMSCRIPTEN_KEEPALIVE void shows(bool visible) { run->shows(visible); }

// Within an event of the page: only there it may bring up a keyboard, fill the clipboard or open another page.
EMSCRIPTEN_KEEPALIVE void takeInput() {
    const platform::Stores::Together together(*run->platform().stores);
    run->platform().window->takeInput();
}

EMSCRIPTEN_KEEPALIVE void pressBack() {
    const platform::Stores::Together together(*run->platform().stores);
    run->platform().keyListener()->keyPressed(stage::keys::back, 0, false, false, false);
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

EMSCRIPTEN_KEEPALIVE void endTyping() {
    if (fieldWithFocus()) run->platform().keyListener()->setFocus(nullptr);
}
}

int main(int count, char** words) {
    const std::unique_ptr<char, decltype(&std::free)> facts(pageFacts(), &std::free);
    try {
        run = new Run(debug::readCommandLine({words + 1, words + count}), base::parseJson(facts.get()));
    } catch (const std::exception& error) {
        EM_ASM({ Page.giveUp(UTF8ToString($0)); }, error.what());
    }
    emscripten_exit_with_live_runtime();
}
