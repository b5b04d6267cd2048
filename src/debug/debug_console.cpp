/*
 * Builds the panel with its log, input line and buttons on the debug layer, and turns stage events
 * into what it does. A line entered goes through `runCommandLine` to `run`, which handles "clear"
 * itself and hands other text to `commandProcessor`; the `Outcome` that comes back decides whether
 * the panel closes. Key releases heard on the stage feed the access word while the panel is hidden
 * and the history while it shows. The mouse handlers share `drag_`: a press sets it, moves act on
 * it, and a release or `hide` resets it.
 */
#include "debug/debug_console.h"

#include <algorithm>

#include "base/text.h"
#include "frame/system_context.h"
#include "shell/inative_shell.h"

namespace debug {
namespace {

constexpr double margin = 10, rowHeight = 40, gap = 70, labelSize = 30;
constexpr std::size_t accessWordLength = 8;

stage::TextFormat letters(double size, stage::Argb colour = 0) { return {.font = "Arial", .size = size, .colour = colour}; }

// Relies on the label being the first child that a button gets, as in `addButton` and the
// constructor. The cast isn't checked, so nothing else may be added before the label.
stage::TextField& labelOf(const stage::Container& button) { return static_cast<stage::TextField&>(*button.childAt(0)); }

}  // namespace

// `log` is declared before `settings_`, so it reads the area from the parameter before that is
// moved from. With an area of 1000 by 600 its box is 980 by 550 and ends at 560, where the input
// row begins.
DebugConsole::DebugConsole(frame::SystemContext& context, Settings settings)
    : log({margin, margin, settings.area.width - 2 * margin, settings.area.height - rowHeight - margin}, letters(FONT_SIZE_SM)),
      context_(context),
      settings_(std::move(settings)),
      panel_(stage::Container::make("popupSpr")) {
    const stage::Rect& area = settings_.area;
    panel_->x = area.x;
    panel_->y = area.y;
    panel_->visible = false;
    panel_->drawing.rectangle({0, 0, area.width, area.height}, settings_.color);
    panel_->drawing.border({0, 0, area.width, area.height}, settings_.border, 1);
    input_ = stage::TextField::make({}, letters(FONT_SIZE_SM));
    input_->name = "input";
    input_->x = margin;
    input_->y = area.height - rowHeight;
    input_->setField({0, 0, 900, rowHeight - 4});
    input_->setMultiline(false);
    input_->input = true;
    for (const auto& field : {log.field, input_}) {
        field->background = FIELD_COLOR;
        field->border = 0;
        panel_->addChild(field);
    }
    scroller_ = stage::Container::make("scroller");
    // Drawn around its own origin, so that `y` is the middle of the square, as `moved` and `frame`
    // reckon.
    scroller_->drawing.rectangle({-SCROLL_CONTROL_W / 2, -SCROLL_CONTROL_W / 2, SCROLL_CONTROL_W, SCROLL_CONTROL_W}, 0x888888);
    scroller_->x = area.width - SCROLL_CONTROL_W / 2;
    scroller_->y = area.height / 2;
    scroller_->buttonMode = true;
    // Must be the last child when the first button is added: `addButton` knows by this that it has
    // to start beside the input line.
    panel_->addChild(scroller_);
    addButton("sendButton", "Do", &DebugConsole::runCommandLine);
    fontButton_ = addButton("displayButton", "Font", &DebugConsole::changeFont);
    addButton("resetButton", "Copy", &DebugConsole::copyLog);
    addButton("closeButton", "Close", &DebugConsole::close);
    context.debugLayer->addChild(panel_);

    button_ = stage::Container::make("showDebugButton");
    button_->x = margin;
    button_->y = 560;
    button_->visible = !settings_.hideButton;
    button_->buttonMode = true;
    button_->mouseChildren = false;
    const auto label = stage::TextField::make("Debug", letters(labelSize, 0xffffff));
    label->name = "showDebugButtonLabel";
    label->setAutoSize(stage::AutoSize::left);
    button_->addChild(label);
    button_->drawing.rectangle({0, 0, label->fieldWidth(), label->fieldHeight()}, 0, 0.7);
    context.debugLayer->addChild(button_);
    // Without the button there is no `singleLine` either, which is why `show`, `hide` and the
    // destructor test it for null.
    if (!settings_.hideButton) {
        singleLine = stage::TextField::make("xxx", letters(14));
        singleLine->x = margin;
        singleLine->y = 45;
        singleLine->setField({0, 0, area.width - 2 * margin, 20});
        context.debugLayer->addChild(singleLine);
        button_->addEventListener(stage::events::mouseDown, base::on<&DebugConsole::toggle>(this));
    }

    panel_->addEventListener(stage::events::mouseDown, base::on<&DebugConsole::pressed>(this));
    context.stage->addEventListener(stage::events::mouseMove, base::on<&DebugConsole::moved>(this));  // also beside the panel
    context.stage->addEventListener(stage::events::mouseUp, base::on<&DebugConsole::released>(this));
    panel_->addEventListener(stage::events::enterFrame, base::on<&DebugConsole::frame>(this));
    input_->addEventListener(stage::events::keyDown, base::on<&DebugConsole::keyPressed>(this));
    // Heard on the stage and not on the input line, because the access word is typed while the
    // panel is hidden.
    context.stage->addEventListener(stage::events::keyUp, base::on<&DebugConsole::keyReleased>(this));
}

// The stage belongs to the context and not to the console, so listeners bound to this object must
// be taken off it here. The other listeners sit on the console's own objects.
DebugConsole::~DebugConsole() {
    context_.stage->removeEventListener(stage::events::keyUp, base::on<&DebugConsole::keyReleased>(this));
    context_.stage->removeEventListener(stage::events::mouseMove, base::on<&DebugConsole::moved>(this));
    context_.stage->removeEventListener(stage::events::mouseUp, base::on<&DebugConsole::released>(this));
    if (context_.stage->focus() == input_) context_.stage->setFocus(nullptr);
    for (const auto& object : {panel_, button_}) object->removeFromParent();
    if (singleLine) singleLine->removeFromParent();
}

std::shared_ptr<stage::Container> DebugConsole::addButton(const char* name, const char* label, void (DebugConsole::*press)()) {
    // Has to be read before the new button is added, or it would be that button itself. The first
    // one stands at the end of the input line plus the margin, 10 + 900 + 10 = 920; later ones
    // follow the width of the one before plus the gap.
    const auto& last = panel_->children().back();
    const auto button = stage::Container::make(name);
    button->x = last == scroller_ ? input_->x + input_->fieldWidth() + margin : last->x + last->width() + gap;
    button->y = settings_.area.height - rowHeight;
    button->buttonMode = true;
    button->mouseChildren = false;
    const auto field = stage::TextField::make(label, letters(labelSize));
    field->name = std::string(name) + "Label";
    field->background = 0xf4f4f4;
    field->setAutoSize(stage::AutoSize::left);
    button->addChild(field);
    button->addEventListener(stage::events::mouseDown, [this, press](stage::Event& event) {
        // Keeps the press from going on to the panel's own handler, `pressed`, after the button
        // has acted.
        event.stopPropagation();
        (this->*press)();
    });
    panel_->addChild(button);
    return button;
}

void DebugConsole::setLabel(stage::Container& button, const char* label) const { labelOf(button).setText(label); }

void DebugConsole::show(base::Callback<void(DebugConsole&)> closed) {
    if (singleLine) singleLine->visible = false;
    closed_ = std::move(closed);
    input_->setText("");
    // `opened_` is not set back by `hide`, so `hasBeenOpened` stays true once the panel has been
    // shown.
    panel_->visible = opened_ = true;
    log.follow();
    context_.stage->setFocus(input_);
}

void DebugConsole::hide() {
    // The access word is compared with all of `passCode_`, so typing for the next opening has to
    // start from nothing.
    passCode_.clear();
    if (singleLine) singleLine->visible = true;
    panel_->visible = false;
    // Ends a drag that is still going on, so that the panel doesn't come back half transparent and
    // stuck to the mouse.
    released();
    if (context_.stage->focus() == input_) context_.stage->setFocus(nullptr);
    setLabel(*button_, "Debug");
    // `closed_` is emptied before the call. The callback may thus open the console again with a
    // callback of its own, and a second `hide` calls nothing.
    if (const auto closed = std::exchange(closed_, nullptr)) closed(*this);
}

void DebugConsole::toggle() {
    showPopup(!isShowing());
    // Asks again instead of assuming the opposite, since the callback that `hide` runs may have
    // shown the panel anew.
    setLabel(*button_, isShowing() ? "Hide" : "Debug");
}

bool DebugConsole::run(const std::string& text) {
    if (text == "clear") {
        log.clear();
        // This word doesn't reach the processor, so it is put into the history here. The index
        // then stands one past the newest entry: with three entries it is 3, and the first Up
        // shows entry 2.
        context_.consoleCommandStack.push_back(text);
        context_.consoleCommandStackIndex = static_cast<int>(context_.consoleCommandStack.size());
        return true;
    }
    // Without a processor every word but "clear" counts as unknown, and the caller gets false.
    const Outcome outcome = commandProcessor ? commandProcessor(text) : Outcome::unknown;
    if (outcome == Outcome::closes) hide();
    return outcome != Outcome::unknown;
}

void DebugConsole::append(std::string_view line) {
    log.append(line);
    // While somebody drags the scroller, new lines don't pull the view back to the end.
    if (drag_ != scroller) log.follow();
}

void DebugConsole::runCommandLine() {
    // A copy, because the field is emptied before the word runs. The word may also close the
    // panel, hence the test before the focus is given back.
    const std::string text = input_->text();
    input_->setText("");
    run(text);
    if (isShowing()) context_.stage->setFocus(input_);
}

void DebugConsole::changeFont() {
    largeFont_ = !largeFont_;
    const stage::TextFormat format = letters(largeFont_ ? FONT_SIZE_LG : FONT_SIZE_SM);
    log.setFormat(format);
    input_->setDefaultFormat(format);
    // Sets the same text once more, now under the new default format. It goes through a copy
    // because it is the field's own text that is being replaced.
    input_->setText(std::string(input_->text()));
    setLabel(*fontButton_, largeFont_ ? "FONT" : "Font");
}

void DebugConsole::copyLog() {
    const std::string& maker = context_.platform->device.manufacturer;
    if (base::contains(maker, "iOS") || base::contains(maker, "Android"))
        context_.nativeShell->copyStringToClipBoard(log.text());
    else
        context_.platform->application->setClipboard(log.text());
    // Comes after the copying, so this message is not part of what was copied.
    context_.log->info("Copied to clipboard.", this);
}

// Keys

// What is typed here is nobody else's: Escape closes the console, and not the popup below it.
void DebugConsole::keyPressed(stage::Event& event) {
    // Of these three keys, back only loses its default action here; Enter runs the line and Escape
    // hides the panel.
    if (event.keyCode == stage::keys::escape || event.keyCode == stage::keys::back || event.keyCode == stage::keys::enter)
        event.preventDefault();
    event.stopPropagation();
    if (event.keyCode == stage::keys::enter) runCommandLine();
    if (event.keyCode == stage::keys::escape) hide();
}

void DebugConsole::keyReleased(stage::Event& event) {
    if (isShowing())
        browseHistory(event.keyCode);
    else if (event.character >= 65 && event.character <= 122)
        typeAccessWord(event.character);
}

void DebugConsole::typeAccessWord(char32_t character) {
    passCode_ += static_cast<char>(character);
    // Only the last eight characters stay. After "abcdefgh" an "i" makes nine, and "bcdefghi"
    // remains, so the word is also found at the end of other typing. An empty access word opens
    // nothing.
    if (passCode_.size() > accessWordLength) passCode_ = base::lowerCase(passCode_.substr(passCode_.size() - accessWordLength));
    if (!settings_.accessWord.empty() && passCode_ == settings_.accessWord) toggle();
}

void DebugConsole::browseHistory(int keyCode) {
    if (keyCode != stage::keys::up && keyCode != stage::keys::down) return;
    const std::vector<std::string>& typed = context_.consoleCommandStack;
    int& at = context_.consoleCommandStackIndex;
    const int count = static_cast<int>(typed.size());
    // The index runs from 0 to the number of entries, where the last value means an empty line.
    // With three entries and the index at 3, Up shows entry 2, and Down then goes back to 3 and
    // empties the line. At 0, Up leaves the line as it is.
    if (keyCode == stage::keys::up && (count == 0 || at <= 0)) return;
    at = keyCode == stage::keys::up ? at - 1 : std::min(at + 1, count);
    input_->setText(at < count ? typed[static_cast<std::size_t>(at)] : "");
}

// The mouse: the grey square scrolls, and the bare panel moves

void DebugConsole::pressed(stage::Event& event) {
    event.stopPropagation();
    const stage::Point point = panel_->toLocal(event.position);
    const auto covers = [&](const auto& part) { return part->hitTestBox(event.position); };
    // Asked first, because the scroller is a child of the panel too and would otherwise only count
    // as something that covers it.
    if (covers(scroller_)) {
        drag_ = scroller;
    } else if (std::ranges::none_of(panel_->children(), covers)) {
        drag_ = panel;
        grip_ = point;
        panel_->alpha = 0.5;
    }
}

void DebugConsole::moved(stage::Event& event) {
    // With a height of 600 the middle of the square runs from 29 to 531, a track of 502. At 280
    // the log is scrolled to (280 - 29) / 502 = 0.5.
    const double top = SCROLL_CONTROL_W / 2, track = settings_.area.height - 98;
    if (drag_ == scroller) {
        scroller_->y = std::clamp(panel_->toLocal(event.position).y, top, top + track);
        log.scrollTo((scroller_->y - top) / track);
    } else if (drag_ == panel) {
        // Measured in the panel where it stands now, so the difference to `grip_` is just the
        // newest step. Taken at 100 and now at 105, the panel moves by 5, and the mouse is over
        // 100 again.
        const stage::Point point = panel_->toLocal(event.position);
        panel_->x += point.x - grip_.x;
        panel_->y += point.y - grip_.y;
    }
}

void DebugConsole::released() {
    drag_ = nothing;
    panel_->alpha = 1;
}

void DebugConsole::frame() {
    if (!isShowing()) return;
    // As long as the log follows its newest line, the square rests at the lower end of the track
    // that `moved` uses.
    if (log.follows()) scroller_->y = SCROLL_CONTROL_W / 2 + settings_.area.height - 98;
    log.refresh();
}

}  // namespace debug
