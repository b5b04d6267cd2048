#include "debug/script_driver.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "base/numbers.h"
#include "base/text.h"
#include "debug/tree.h"
#include "platform/window.h"
#include "stage/clip.h"
#include "stage/text_field.h"

namespace debug {
namespace {

constexpr std::int64_t usual = 10000, usualForObjects = 3000, whileLoading = 30000;  // milliseconds

bool isNumber(std::string_view text) { return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos; }

stage::Point pointOf(const std::vector<std::string>& words, std::size_t at) {
    return {base::wholeNumber(words[at]), base::wholeNumber(words[at + 1])};
}

// What lies on top at the middle of the object, if taps there don't reach it; null if they do.
std::shared_ptr<stage::DisplayObject> coverOf(stage::Stage& stage, stage::DisplayObject& object, stage::Point point) {
    const auto hit = stage.objectAt(point);
    if (!hit) return stage.shared_from_this() ? std::static_pointer_cast<stage::DisplayObject>(stage.shared_from_this()) : nullptr;
    const auto holds = [](const stage::DisplayObject& outer, const stage::DisplayObject& inner) {
        const auto* container = dynamic_cast<const stage::Container*>(&outer);
        return &outer == &inner || (container && container->contains(inner));
    };
    return holds(object, *hit) || holds(*hit, object) ? nullptr : hit;
}

std::string propertyOf(const stage::DisplayObject& object, const std::string& name) {
    if (name == "text")
        if (const auto* field = dynamic_cast<const stage::TextField*>(&object)) return field->text();
    if (name == "frame")
        if (const auto* clip = dynamic_cast<const stage::Clip*>(&object)) {
            const std::string label(clip->currentLabel());
            return label.empty() ? base::numberToText(std::int64_t(clip->currentFrame())) : label;
        }
    const auto value = object.property(name);
    return value ? base::numberToText(*value) : "(none)";
}

}  // namespace

const std::map<std::string, ScriptDriver::Verb, std::less<>>& ScriptDriver::verbs() {
    static const std::map<std::string, Verb, std::less<>> table = {
        {"wait", {&ScriptDriver::wait, 1, 2}},      {"tap", {&ScriptDriver::tap, 1, 1}},
        {"tapat", {&ScriptDriver::tapat, 2, 2}},    {"drag", {&ScriptDriver::drag, 4, 4}},
        {"key", {&ScriptDriver::key, 1, 1}},        {"type", {&ScriptDriver::type, 1, 99}},
        {"shot", {&ScriptDriver::shot, 1, 1}},      {"tree", {&ScriptDriver::tree, 0, 1}},
        {"expect", {&ScriptDriver::expect, 3, 99}}, {"dialog", {&ScriptDriver::dialog, 1, 9}},
        {"quit", {&ScriptDriver::quit, 0, 0}},      {"wheel", {&ScriptDriver::wheel, 3, 3}},
        {"raise", {&ScriptDriver::raise, 1, 1}},    {"console", {&ScriptDriver::tellConsole, 1, 99}},
        {"give", {&ScriptDriver::give, 1, 1}},      {"happen", {&ScriptDriver::happen, 1, 99}},
        {"point", {&ScriptDriver::point, 1, 1}},
    };
    return table;
}

ScriptDriver::ScriptDriver(platform::Platform& platform, std::string_view script, std::string name)
    : platform_(platform), name_(std::move(name)) {
    int line = 0;
    for (const std::string& text : base::split(script, "\n")) {
        ++line;
        std::vector<std::string> words;
        for (std::string& word : base::split(base::trimString(text.substr(0, text.find('#'))), " "))
            if (!word.empty()) words.push_back(std::move(word));
        if (words.empty()) continue;
        if (const std::size_t length = happening(words)) {
            const std::string name = base::join({words.begin(), words.begin() + static_cast<std::ptrdiff_t>(length)}, " ");
            words.erase(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(length));
            words.insert(words.begin(), {"happen", name});
        }
        const auto verb = verbs().find(words[0]);
        if (verb == verbs().end() || words.size() - 1 < verb->second.least || words.size() - 1 > verb->second.most)
            throw std::runtime_error(name_ + ", line " + std::to_string(line) + ": \"" + text + "\" is no instruction.");
        script_.push_back({line, std::move(words)});
    }
}

// How many of these words name something that can befall the device; 0 for none.
std::size_t ScriptDriver::happening(const std::vector<std::string>& words) const {
    for (std::size_t length = std::min<std::size_t>(words.size(), 3); length > 0; --length)
        if (platform_.happenings.contains(base::join({words.begin(), words.begin() + static_cast<std::ptrdiff_t>(length)}, " ")))
            return length;
    return 0;
}

ScriptDriver::Result ScriptDriver::happen(const std::vector<std::string>& words) {
    const auto happening = platform_.happenings.find(words[1]);
    if (happening == platform_.happenings.end()) throw Failure{"this can't befall the device"};
    happening->second({words.begin() + 2, words.end()});
    return Result::done;
}

void ScriptDriver::heard(std::string_view key) { heard_.emplace_back(key); }

std::int64_t ScriptDriver::passed() const { return platform_.time->sinceStartWithSleep() - since_; }

void ScriptDriver::frame() {
    while (next_ < script_.size()) {
        const Instruction& instruction = script_[next_];
        if (since_ < 0) since_ = platform_.time->sinceStartWithSleep();
        try {
            if ((this->*verbs().find(instruction.words[0])->second.perform)(instruction.words) == Result::goesOn) return;
        } catch (const Failure& failure) {
            std::fprintf(stderr, "%s, line %d: \"%s\": %s\n", name_.c_str(), instruction.line, base::join(instruction.words, " ").c_str(),
                         failure.why.c_str());
            next_ = script_.size();
            platform_.application->quit(1);
            return;
        }
        ++next_;
        since_ = seenSince_ = -1;
        step_ = 0;
    }
}

ScriptDriver::Result ScriptDriver::wait(const std::vector<std::string>& words) {
    if (isNumber(words[1])) return passed() < base::parseInt(words[1]) ? Result::goesOn : Result::done;
    for (std::size_t i = consumed_; i < heard_.size(); ++i)
        if (heard_[i] == words[1]) {
            consumed_ = i + 1;
            return Result::done;
        }
    const std::int64_t most = patience * (words.size() > 2 ? base::parseInt(words[2]) : usual);
    if (passed() > most) throw Failure{"it didn't come within " + std::to_string(most) + " ms"};
    return Result::goesOn;
}

// Down in one frame and up two frames later, as a quick finger does.
ScriptDriver::Result ScriptDriver::press(stage::Point point) {
    if (finger) {
        if (step_++ == 0) finger(pressedAt_ = point);
        return fingerIsDown() ? Result::goesOn : Result::done;
    }
    const std::shared_ptr<stage::Stage> listener = platform_.listener(point);
    stage::Stage& stage = *listener;
    switch (step_++) {
        case 0:
            pressedAt_ = point;
            stage.pointerMoved(point);
            return Result::goesOn;
        case 1:
            stage.pointerPressed(point);
            return Result::goesOn;
        case 2:
            return Result::goesOn;
        default:
            stage.pointerReleased(point);
            return Result::done;
    }
}

ScriptDriver::Result ScriptDriver::tap(const std::vector<std::string>& words) {
    if (step_ > 0) return press(pressedAt_);
    const auto object = find(words[1]);
    const bool late = passed() > patience * (find("s_loading") ? whileLoading : usualForObjects);
    if (!object && late) throw Failure{"it is not to be seen"};
    if (!object) return Result::goesOn;
    if (object->whatIsNew() && !late) return Result::goesOn;
    const stage::Rect box = object->bounds(*object->stage());
    const stage::Point middle{box.x + box.width / 2, box.y + box.height / 2};
    const auto cover = coverOf(*platform_.listener(middle), *object, middle);
    if (cover && late) throw Failure{"taps don't reach it, they meet \"" + pathOf(*cover) + "\""};
    if (cover) seenSince_ = -1;
    return cover || (finger && !late && !hasLookedAt(middle)) ? Result::goesOn : press(middle);
}

ScriptDriver::Result ScriptDriver::point(const std::vector<std::string>& words) {
    const auto object = find(words[1]);
    if (!object) throw Failure{"it is not to be seen"};
    const stage::Rect box = object->bounds(*object->stage());
    object->stage()->pointerMoved({box.x + box.width / 2, box.y + box.height / 2});
    return Result::done;
}

// What has just come may still move, or hears no tap yet.
bool ScriptDriver::hasLookedAt(stage::Point place) {
    constexpr std::int64_t toLook = 1000;
    constexpr double still = 5;  // units of the stage: buttons breathe
    const std::int64_t now = platform_.time->sinceStart();
    if (seenSince_ < 0 || std::hypot(place.x - seenAt_.x, place.y - seenAt_.y) > still) {
        seenAt_ = place;
        seenSince_ = now;
    }
    return now - seenSince_ >= toLook;
}

// What lies above the game is looked at first.
std::shared_ptr<stage::DisplayObject> ScriptDriver::find(const std::string& name) const {
    const auto above = platform_.above.stages();
    for (auto stage = above.rbegin(); stage != above.rend(); ++stage)
        if (auto object = findVisible(**stage, name)) return object;
    return findVisible(*platform_.stage, name);
}

ScriptDriver::Result ScriptDriver::tapat(const std::vector<std::string>& words) { return press(pointOf(words, 1)); }

ScriptDriver::Result ScriptDriver::drag(const std::vector<std::string>& words) {
    constexpr int frames = 12;
    const stage::Point from = pointOf(words, 1), to = pointOf(words, 3);
    const double part = std::min(1.0, static_cast<double>(step_) / frames);
    const stage::Point here{from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part};
    const std::shared_ptr<stage::Stage> stage = platform_.listener(here);
    if (step_ == 0) stage->pointerPressed(from);
    stage->pointerMoved(here);
    if (step_++ < frames) return Result::goesOn;
    stage->pointerReleased(to);
    return Result::done;
}

ScriptDriver::Result ScriptDriver::wheel(const std::vector<std::string>& words) {
    platform_.listener(pointOf(words, 1))->wheelTurned(pointOf(words, 1), base::parseInt(words[3]) * platform::linesPerNotch);
    return Result::done;
}

ScriptDriver::Result ScriptDriver::key(const std::vector<std::string>& words) {
    static const std::map<std::string, int, std::less<>> named = {
        {"escape", stage::keys::escape}, {"enter", stage::keys::enter}, {"back", stage::keys::back},          {"left", stage::keys::left},
        {"right", stage::keys::right},   {"up", stage::keys::up},       {"down", stage::keys::down},          {"space", stage::keys::space},
        {"delete", stage::keys::del},    {"tab", stage::keys::tab},     {"backspace", stage::keys::backspace}};
    const auto found = named.find(words[1]);
    const std::u32string characters = base::toCodePoints(words[1]);
    if (found == named.end() && characters.size() != 1) throw Failure{"there is no such key"};
    const int code = found != named.end()
                         ? found->second
                         : static_cast<int>(characters[0] >= 'a' && characters[0] <= 'z' ? characters[0] - 32 : characters[0]);
    const char32_t character = found == named.end() ? characters[0] : 0;
    const std::shared_ptr<stage::Stage> stage = platform_.keyListener();
    if (stage->keyPressed(code, character) && code == stage::keys::escape) stage->keyPressed(stage::keys::back, 0);
    stage->keyReleased(code, character);
    return Result::done;
}

ScriptDriver::Result ScriptDriver::type(const std::vector<std::string>& words) {
    platform_.keyListener()->textTyped(base::join({words.begin() + 1, words.end()}, " "));
    return Result::done;
}

ScriptDriver::Result ScriptDriver::raise(const std::vector<std::string>& words) {
    raiseEvent(words[1]);
    return Result::done;
}

ScriptDriver::Result ScriptDriver::tellConsole(const std::vector<std::string>& words) {
    if (!console(base::join({words.begin() + 1, words.end()}, " "))) throw Failure{"the console doesn't know it"};
    return Result::done;
}

ScriptDriver::Result ScriptDriver::give(const std::vector<std::string>& words) {
    if (giveReward(words[1])) return Result::done;
    if (passed() > patience * usual) throw Failure{"there is no player"};
    return Result::goesOn;
}

ScriptDriver::Result ScriptDriver::shot(const std::vector<std::string>& words) {
    if (!platform::savePicture(platform_, words[1], shape)) throw Failure{"the picture can't be written"};
    return Result::done;
}

ScriptDriver::Result ScriptDriver::tree(const std::vector<std::string>& words) {
    const auto object = words.size() > 1 ? find(words[1]) : platform_.stage;
    if (!object) throw Failure{"it is not to be seen"};
    std::fputs(treeText(*object).c_str(), stdout);
    return Result::done;
}

ScriptDriver::Result ScriptDriver::expect(const std::vector<std::string>& words) {
    const auto object = find(words[1]);
    std::string wanted = base::join({words.begin() + 3, words.end()}, " ");
    if (words[2] != "text" && (wanted == "true" || wanted == "false")) wanted = wanted == "true" ? "1" : "0";
    const std::string found = words[2] == "exists" ? (object ? "1" : "0") : object ? propertyOf(*object, words[2]) : "(not to be seen)";
    if (found == wanted) return Result::done;
    if (passed() < (patience - 1) * usualForObjects) return Result::goesOn;  // on a page, some come late
    throw Failure{"it is \"" + found + "\""};
}

ScriptDriver::Result ScriptDriver::dialog(const std::vector<std::string>& words) {
    const std::string button = base::join({words.begin() + 1, words.end()}, " ");
    if (platform_.dialogs->press(button)) return Result::done;
    if (passed() > patience * usual) throw Failure{platform_.dialogs->current() ? "the dialog has no such button" : "no dialog shows"};
    return Result::goesOn;
}

ScriptDriver::Result ScriptDriver::quit(const std::vector<std::string>&) {
    platform_.application->quit(0);
    next_ = script_.size();
    return Result::goesOn;
}

}  // namespace debug
