#include <emscripten.h>
#include <cstdio>
#include <memory>
#include <utility>
#include "content/scalar_util.h"
#include "debug/command_line.h"
#include "debug/debug_console.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "outside/surroundings.h"
#include "platform/desktop.h"
#include "platform/window.h"
#include "base/log.h"
#include "start/program.h"

struct Run {
    debug::Options options;
    std::unique_ptr<platform::Platform> platform;
    std::unique_ptr<outside::Surroundings> surroundings;
    std::unique_ptr<start::Program> program;
    std::int64_t last = 0;
    bool started = false;
    void frame() {
        const std::int64_t now = platform->time->sinceStart();
        platform->turn(static_cast<double>(now - std::exchange(last, now)));
        if (started && !options.level.empty()) debug::jumpToLevel(*program->context().gameContext, std::exchange(options.level, ""), true);
        EM_ASM({ if (Module.keep) Module.keep(); });
        platform->window->draw();
    }
};
static Run* run = nullptr;

extern "C" EMSCRIPTEN_KEEPALIVE void begin() {
    try {
        run->platform = platform::open({.width = run->options.width, .height = run->options.height, .device = run->options.device, .package = "/package", .own = "/own"});
        run->surroundings = std::make_unique<outside::Surroundings>(*run->platform);
        run->program = std::make_unique<start::Program>(*run->platform, start::StartOptions{.witness = [](std::string_view key) { run->started = run->started || key == "startup_finished"; if (key == "startup_finished") std::puts("startup_finished"); }});
        run->last = run->platform->time->sinceStart();
        emscripten_set_main_loop([] { run->frame(); }, 0, 0);
    } catch (const std::exception& error) { std::fprintf(stderr, "%s\n", error.what()); }
}

// A hidden page gets no frames. So what hears of the background has its turn at once, and the game's time stands still until it shows again.
extern "C" EMSCRIPTEN_KEEPALIVE void pageShows(int shows) {
    if (!run || !run->program) return;
    platform::Platform& platform = *run->platform;
    platform.window->takeInput();  // a change of the focus that came before doesn't count afterwards
    platform.application->focusChanged(shows);
    platform.turn(0);
    platform.time->rest(!shows);
}

// Within the page's own event: only there it may bring up a keyboard, fill the clipboard or open another page.
extern "C" EMSCRIPTEN_KEEPALIVE void takeInput() {
    if (run && run->program) run->platform->window->takeInput();
}

static std::shared_ptr<stage::TextField> fieldWithFocus() {
    const auto field = run && run->program ? std::dynamic_pointer_cast<stage::TextField>(run->platform->keyListener()->focus()) : nullptr;
    return field && field->input ? field : nullptr;
}
// What stands in the field that somebody types into; null without one.
extern "C" EMSCRIPTEN_KEEPALIVE const char* typedText() {
    const auto field = fieldWithFocus();
    return field ? field->text().c_str() : nullptr;
}
extern "C" EMSCRIPTEN_KEEPALIVE void typeText(const char* text) {
    if (const auto field = fieldWithFocus()) {
        field->setText("");
        run->platform->keyListener()->textTyped(text);
    }
}

int main(int count, char** words) {
    run = new Run;
    try { run->options = debug::readCommandLine({words + 1, words + count}); } catch (const std::exception& error) { std::fprintf(stderr, "%s\n", error.what()); }
    begin();
    emscripten_exit_with_live_runtime();
}
