#include "debug/debug_command_processor.h"

#include <fmt/format.h>

#include "clips/display_objects.h"
#include "clips/find_child.h"
#include "debug/console_word.h"
#include "frame/key_dispatcher.h"
#include "frame/log.h"
#include "frame/string_utils.h"
#include "frame/system_const.h"
#include "game/corvane_context.h"
#include "platform/memory.h"
#include "reel/anim_control.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "start/program.h"
#include "start/startup_sequence.h"

namespace debug {
namespace {

using Console = DebugCommandProcessor;
using Word = ConsoleWord<Console>;
using enum Outcome;

std::string megabytes(std::size_t bytes) { return fmt::format("{:.2f} MB", static_cast<double>(bytes) / 1024 / 1024); }

void tellMemory(Console& console, const std::string&) {
    const platform::Memory memory = platform::usedMemory();
    console.answer("objects and pixels = " + megabytes(memory.taken) + ", available memory = " + megabytes(memory.free) +
                   ", entire memory = " + megabytes(memory.entire));
}

void switchFullScreen(Console& console, const std::string&) {
    if (!console.context.gameContext) return;
    console.context.stage->setFullScreen(!console.context.stage->fullScreen());
    console.context.dispatcher->dispatchKeyEvent(frame::SystemConst::EVENT_KEY_FULL_SCREEN);
}

void nothing(Console&, const std::string&) {}

constexpr std::string_view list =
    "clear - clear log\n"
    "clear.saved.games - Deletes all saved games\n"
    "full - full screen\n"
    "gridfull - force grid full\n"
    "hi - iso tile highlighter\n"
    "hide - hide scrim vignette\n"
    "iso - list iso objects\n"
    "mem - memory usage\n"
    "paint <name> - paints a display object\n"
    "toggle.debug.display - turns debug objects on/off\n"
    "tree - dump display tree\n"
    "treev - dump visible display tree\n"
    "unpaint <name> - clears a display object\n"
    "ver - version number\n"
    "vm - what the game was compiled with\n";

constexpr Word words[] = {
    {"?", Word::exact, stays, " - this list", [](Console& console, auto&) { console.answer(console.helpText()); }},
    {"help", Word::exact, stays, " - this list", [](Console& console, auto&) { console.answer(console.helpText()); }},
    {"ver", Word::exact, stays, listed, [](Console& console, auto&) { console.context.startupSeq->logVersion(); }},
    {"full", Word::exact, stays, listed, switchFullScreen},
    {"crash", Word::exact, stays, " - logs an error, with the place in the program",
     [](Console& console, auto&) {
         console.context.log->error(".processConsoleCommand: test crash -> " + frame::StringUtils::getStackTrace(), &console);
     }},
    {"warn", Word::exact, stays, " - logs a warning, with the place in the program",
     [](Console& console, auto&) {
         console.context.log->warning(".processConsoleCommand: test warning -> " + frame::StringUtils::getStackTrace(), &console);
     }},
    {"hi", Word::exact, stays, listed, nothing},
    {"mem", Word::exact, stays, listed, tellMemory},
    {"vm", Word::exact, stays, listed, [](Console& console, auto&) { console.answer("VM = C++20, compiled by " __VERSION__); }},
    {"treev", Word::prefix, stays, listed,
     [](Console& console, const std::string& text) { console.dumpTree("Display Tree (visible only)", after(text, 5), true); }},
    {"filter", Word::prefix, stays, " <text> - logs only what holds this text",
     [](Console& console, const std::string& text) { console.setFilter(after(text, 7)); }},
    {"tree", Word::prefix, stays, listed,
     [](Console& console, const std::string& text) { console.dumpTree("Display Tree", after(text, 4), false); }},
    {"paint ", Word::prefix, stays, listed, [](Console& console, const std::string& text) { console.paint(after(text, 6), true); }},
    {"unpaint ", Word::prefix, stays, listed, [](Console& console, const std::string& text) { console.paint(after(text, 8), false); }},
    {"reload", Word::exact, stays, " - starts the whole program anew",
     [](Console& console, auto&) { console.context.topLayer->dispatchEvent({.type = start::ReloadEvent::RELOAD}); }},
    {"reset", Word::exact, stays, " - a new player: all that this one has is gone",
     [](Console& console, auto&) { console.context.dispatcher->dispatchKeyEvent("account.reset"); }},
    {"toggle.debug.display", Word::exact, stays, listed, nothing},
    {"clear.saved.games", Word::exact, stays, listed, nothing},
    {"report", Word::exact, stays, " - how many animations were made and ended",
     [](Console& console, auto&) { console.answer(console.context.animControl->report()); }},
    {"pushConsent", Word::exact, stays, " - opens the question before the one for notifications",
     [](Console& console, auto&) {
         if (console.context.gameContext) screens::PopupFakeNotificationsAllowPrompt::show(*console.context.gameContext);
     }},
    {"gridfull", Word::exact, closes, listed, nothing},
};
static_assert(explainsAll<Console>(list, words));

}  // namespace

DebugCommandProcessor::DebugCommandProcessor(frame::SystemContext& system, Autoplay autoplay)
    : context(system), autoplay_(std::move(autoplay)) {
    context.consoleCommandStack.clear();
    context.consoleCommandStackIndex = -1;
}

Outcome DebugCommandProcessor::processConsoleCommand(const std::string& text) {
    if (text.empty()) return stays;
    context.consoleCommandStack.push_back(text);
    context.consoleCommandStackIndex = static_cast<int>(context.consoleCommandStack.size());
    if (const Outcome known = runWord<Console>(words, *this, text); known != unknown) return known;
    if (!autoplay_.accessCode.empty() && text.starts_with(autoplay_.accessCode))
        return switchAutoplay(after(text, autoplay_.accessCode.size() + 1)), stays;
    for (const auto& processor : processors_)
        if (const Outcome known = processor.processConsoleCommand(text); known != unknown) return known;
    return unknown;
}

std::string DebugCommandProcessor::helpText() const {
    std::string text = std::string("Commands:\n").append(list);
    for (const auto& processor : processors_) text += processor.helpText;
    text += "\nMore commands:\n" + helpOf<Console>(words);
    for (const auto& processor : processors_) text += processor.otherWords;
    return text;
}

void DebugCommandProcessor::answer(std::string_view line) const {
    auto* const log = dynamic_cast<frame::Log*>(context.log);
    const std::string filter = log ? std::exchange(log->logFilter, "") : "";
    context.log->info(line);
    if (log) log->logFilter = filter;
}

void DebugCommandProcessor::dumpTree(const std::string& title, const std::string& separatorAndName, bool visibleOnly) const {
    const stage::Container* root = context.topLayer.get();
    std::string text = title;
    if (!separatorAndName.empty()) {
        const std::string name = separatorAndName.substr(1);
        root = name.empty() ? nullptr : clips::FindChild::byName<stage::Container>(name, context.topLayer.get());
        if (!root) return answer(".processConsoleCommand: could not find " + name);
        text += " for '" + name + "'";
    }
    text += "\n" + clips::ViewUtils::logAllChildren(root, visibleOnly);
    answer(text);
    context.platform->application->setClipboard(text);
}

void DebugCommandProcessor::setFilter(const std::string& filter) const {
    if (auto* const log = dynamic_cast<frame::Log*>(context.log)) log->logFilter = filter;
    context.sharedObject->set("logFilter", filter);
    answer("log filter set to '" + filter + "'");
}

void DebugCommandProcessor::paint(const std::string& name, bool on) const {
    stage::DisplayObject* const target = clips::FindChild::byName(name, context.topLayer.get());
    if (!target) return answer("could not find paint target (" + name + ").");
    const std::string described = clips::ViewUtils::describe(target);
    auto* const container = dynamic_cast<stage::Container*>(target);
    if (!container) return answer("paint target (" + described + ") does not have a graphics property.");
    const stage::Rect box = container->localBounds();
    if (box.width == 0 || box.height == 0) return answer("paint target (" + described + ") has a zero height and/or width.");
    if (!on) return container->drawing.clear();
    container->drawing.rectangle({0, 0, box.width, box.height}, 0xff0000, 0.5);
    answer("The target (" + described + ") was painted.");
}

void DebugCommandProcessor::switchAutoplay(const std::string& option) const {
    if (!context.gameContext || !autoplay_.players.contains(context.playerId)) return;
    context.log->info("Authorized user");
    if (option != "autoplay") return;
    bool& enabled = context.gameContext->isAutoPlayEnabled;
    enabled = !enabled;
    context.log->info(std::string("Autoplay is enabled:") + (enabled ? "true" : "false"));
}

}  // namespace debug
