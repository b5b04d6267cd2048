/*
 * Keeps dialogs in a queue and draws the front one as a box on a stage of its own. When the front
 * one changes, the queue calls `changed`, and the view builds the whole box anew from `current`. A
 * press removes its dialog at once, but the asker is told later, from a timer. The layout runs
 * downwards: `write` stacks the texts and the picture and gives the height where the buttons
 * begin, and `placeButtons` gives the lower end of the box.
 */
#include "platform/dialogs.h"

#include <algorithm>
#include <numeric>

#include "platform/platform.h"
#include "stage/tap.h"

namespace platform {
namespace {

// How a box looks: in the style of the game, or as the system of a phone has it.
struct Look {
    const char *titleFont, *wordsFont;
    double titleSize, wordsSize, titleOutline, width, edge, corner;
    stage::Argb titleColour, wordsColour, face;
};
// The functions below tell the looks apart by address, so they must be passed by reference; a copy
// would be laid out like the one for iOS.
constexpr Look ofTheGame{"Game Title", "Game Words", 76, 44, 0.085, 1120, 64, 70, 0xffffff, 0x4a1f0d, 0xfff7e6};
constexpr Look ofAndroid{"System Bold", "System", 52, 42, 0, 1080, 72, 56, 0x1d1b20, 0x49454f, 0xf3f1f8};
constexpr Look ofIos{"System Bold", "System", 48, 38, 0, 860, 56, 44, 0x000000, 0x1c1c1e, 0xf4f4f6};

constexpr stage::Argb ink = 0x4a1f0d, grey = 0x79747e, line = 0xd0d0d5, blue = 0x0a66d8;
constexpr double outline = 7, buttonHeight = 128, buttonGap = 44;

std::shared_ptr<stage::TextField> words(std::string_view text, const stage::TextFormat& format, const stage::Rect& field) {
    auto result = stage::TextField::make(text, format);
    result->setWordWrap(true);
    result->setField(field);
    return result;
}

// Paints from back to front: a faint shadow, the outline, the side, and last the face. The face is
// shorter by `wall`, which leaves the side visible as a strip along the bottom.
void plate(stage::Drawing& drawing, const stage::Rect& area, stage::Argb face, stage::Argb side, double wall, double corner) {
    const stage::Rect around{area.x - outline, area.y - outline, area.width + 2 * outline, area.height + 2 * outline};
    drawing.rectangle({around.x - 4, around.y + 22, around.width + 8, around.height}, ink, 0.28, corner + outline);
    drawing.rectangle(around, ink, 1, corner + outline);
    drawing.rectangle(area, side, 1, corner);
    drawing.rectangle({area.x, area.y, area.width, area.height - wall}, face, 1, corner);
}

// The label also becomes the name of the container, and the click handler in `DialogView::show`
// presses by that name.
std::shared_ptr<stage::Container> button(std::string_view label) {
    auto result = stage::Container::make(label);
    result->buttonMode = true;
    result->mouseChildren = false;
    return result;
}

// With its words in the middle of a field of this size, or wider if they are.
std::shared_ptr<stage::Container> button(std::string_view label, const stage::TextFormat& format, double width, double height,
                                         double edges) {
    auto text = stage::TextField::make(label, format);
    width = std::max(width, text->textWidth() + edges);
    text->setField({0, (height - text->textHeight()) / 2 - stage::TextField::margin, width, text->textHeight() + 8});
    auto result = button(label);
    // Invisible, but it gives the button its bounds, from which `widthOf` reads the width.
    result->drawing.rectangle({0, 0, width, height}, 0, 0);
    result->addChild(text);
    return result;
}

std::shared_ptr<stage::Container> gameButton(std::string_view label, bool isLast) {
    const stage::TextFormat format{.font = "Game Title", .size = 56, .colour = 0xffffff, .align = stage::Align::centre, .outline = 0.085};
    // The words are centred on the 112 units of the face, without the wall of 16 below it. With
    // 110 for the edges, words wider than 170 make the button wider than 280.
    auto result = button(label, format, 280, buttonHeight - 16, 110);
    // Read before the clear, which removes the rectangle that holds the width.
    const double width = result->drawing.bounds().width;
    result->drawing.clear();
    isLast ? plate(result->drawing, {0, 0, width, buttonHeight}, 0x7fd52b, 0x2c8a12, 16, 50)
           : plate(result->drawing, {0, 0, width, buttonHeight}, 0x3fb9fa, 0x0f68b4, 16, 50);
    result->drawing.rectangle({22, 9, width - 44, 36}, 0xffffff, 0.35, 18);
    return result;
}

using Buttons = std::vector<std::shared_ptr<stage::Container>>;
double widthOf(const std::shared_ptr<stage::Container>& button) { return button->drawing.bounds().width; }

// Side by side, and one below the other where their words are too long for that. `at` is where a row of this width begins.
// Gives where they end.
template <class At>
double place(const Buttons& buttons, double room, double gap, double y, double height, At at) {
    // Starting from `-gap` cancels the gap after the last button: three of 280 with gaps of 44
    // make 928, which fits the game's room of 1056.
    const double row =
        std::accumulate(buttons.begin(), buttons.end(), -gap, [&](double sum, auto& one) { return sum + widthOf(one) + gap; });
    const bool stacked = row > room;
    double x = at(row);
    for (const auto& button : buttons) {
        // In a column each button is placed by its own width, in a row by the running `x`.
        button->x = stacked ? at(widthOf(button)) : x;
        button->y = y;
        x += widthOf(button) + gap;
        if (stacked) y += height + gap;
    }
    // Either way the result lies one gap below the last button; in a column the loop has added
    // that already.
    return stacked ? y : y + height + gap;
}

Buttons buttonsOf(const Dialog& dialog, const Look& look) {
    Buttons result;
    const std::size_t count = dialog.buttons.size();
    for (std::size_t i = 0; i < count; ++i) {
        const std::string& label = dialog.buttons[i];
        const bool isLast = i + 1 == count;
        const stage::TextFormat format{
            .font = isLast || &look == &ofAndroid ? "System Bold" : "System", .size = 42, .colour = blue, .align = stage::Align::centre};
        // On iOS two buttons get half the box each, 430 of 860. Any other number gets the full
        // width, so three of them end up in a column.
        result.push_back(&look == &ofTheGame   ? gameButton(label, isLast)
                         : &look == &ofAndroid ? button(label, format, 120, 96, 64)
                                               : button(label, format, look.width / (count == 2 ? 2 : 1), 108, 60));
    }
    return result;
}

double placeButtons(const Buttons& buttons, const Look& look, double y) {
    const auto middle = [&](double width) { return (look.width - width) / 2; };
    // The gap of 44 below the last button and these 20 make 64, the same as the edge of this look.
    if (&look == &ofTheGame) return place(buttons, look.width - look.edge, buttonGap, y, buttonHeight, middle) + 20;
    // Flush right: a row, or each button of a column, ends at 1044 of 1080.
    if (&look == &ofAndroid)
        return place(buttons, look.width - look.edge, 8, y, 96, [&](double width) { return look.width - look.edge / 2 - width; }) + 24;
    // Two halves of 430 fill the 860 exactly, and the extra unit is slack that keeps them in one
    // row.
    const double end = place(buttons, look.width + 1, 0, y, 108, middle);
    for (const auto& button : buttons) {  // thin lines part them
        button->drawing.rectangle({0, 0, widthOf(button), 2}, line);
        if (button->x > 0) button->drawing.rectangle({0, 0, 2, 108}, line);
    }
    return end;
}

// The box without its buttons; gives where they begin.
double write(stage::Container& box, const Dialog& dialog, const Look& look, double longest) {
    const bool isGame = &look == &ofTheGame;
    const stage::Align align = &look == &ofAndroid ? stage::Align::left : stage::Align::centre;
    const double inside = look.width - 2 * look.edge;
    double y = look.edge - (isGame ? 16 : 12);
    // Adds a text below what is there and moves `y` on. An empty one takes no room, not even its
    // gap.
    const auto add = [&](std::string_view text, const stage::TextFormat& format, double gap) {
        if (text.empty()) return;
        // Laid out first in a field as high as the stage, to measure the wrapped text, then cut to
        // the height that was found.
        auto field = words(text, format, {look.edge, y, inside, longest});
        const double height = field->textHeight() + 2 * stage::TextField::margin;
        field->setField({look.edge, y, inside, height});
        box.addChild(field);
        y += height + gap;
    };
    add(dialog.from, {.font = look.wordsFont, .size = 30, .colour = grey, .align = align}, 18);
    if (dialog.picture) {
        // The bounds needn't begin at the picture's origin, so their offset is subtracted. One
        // that reaches from -50 to 50 gets an `x` of 560 in a box of 1120.
        const stage::Rect size = dialog.picture->bounds(*dialog.picture);
        dialog.picture->x = align == stage::Align::left ? look.edge - size.x : (look.width - size.width) / 2 - size.x;
        dialog.picture->y = y - size.y;
        box.addChild(dialog.picture);
        y += size.height + 24;
    }
    add(dialog.title,
        {.font = look.titleFont, .size = look.titleSize, .colour = look.titleColour, .align = align, .outline = look.titleOutline}, 20);
    add(dialog.text, {.font = look.wordsFont, .size = look.wordsSize, .colour = look.wordsColour, .align = align}, 44);
    return y;
}

}  // namespace

void DialogQueue::show(Dialog dialog) {
    // `keyPressed` takes the first and the last button without asking whether there are any, so
    // each dialog in the queue needs at least one.
    if (dialog.buttons.empty()) dialog.buttons.push_back("OK");
    waiting_.push_back(std::move(dialog));
    // Behind another dialog the new one changes nothing on the screen yet.
    if (waiting_.size() == 1) changed.call();
}

void DialogQueue::withdraw(const base::Callback<void(int)>& answered) {
    // Has to be found out before the erasure, after which the front may be another dialog.
    const bool isShown = !waiting_.empty() && waiting_.front().answered == answered;
    std::erase_if(waiting_, [&](const Dialog& dialog) { return dialog.answered == answered; });
    if (isShown) changed.call();
    // An answer that still waits for the timer is dropped as well, so the asker doesn't hear of
    // it.
    std::erase_if(answers_, [&](const auto& given) { return given.first == answered; });
}

bool DialogQueue::press(std::string_view button) {
    if (waiting_.empty()) return false;
    const std::vector<std::string>& buttons = waiting_.front().buttons;
    const auto found = std::find(buttons.begin(), buttons.end(), button);
    if (found == buttons.end()) return false;
    // The callback and the index are taken before `pop_front`, which destroys the strings that
    // `found` points into. Of two buttons with the same words the first one counts.
    answers_.emplace_back(std::move(waiting_.front().answered), static_cast<int>(found - buttons.begin()));
    waiting_.pop_front();
    // Presses that come before the timer fires gather in `answers_`, and one call of `answer`
    // tells them in order.
    telling_ = timers_.after(0, base::on<&DialogQueue::answer>(this));
    changed.call();
    return true;
}

void DialogQueue::answer() {
    // The list is emptied before the first call, so a callback may press the next dialog without
    // disturbing this loop.
    for (const auto& [answered, button] : std::exchange(answers_, {}))
        if (answered) answered(button);
}

bool Dialogs::keyPressed(int keyCode) {
    const Dialog* dialog = current();
    if (!dialog) return false;
    if (keyCode == stage::keys::enter) return press(std::string(dialog->buttons.back()));
    if (keyCode == stage::keys::escape || keyCode == stage::keys::back) return press(std::string(dialog->buttons.front()));
    return false;
}

DialogView::DialogView(Platform& platform) : platform_(platform) { platform.dialogs->changed.add(base::on<&DialogView::show>(this)); }

// The list of listeners refers to this view, so it must be taken out here, and the queue has to
// outlive the view.
DialogView::~DialogView() { platform_.dialogs->changed.remove(base::on<&DialogView::show>(this)); }

void DialogView::show() {
    shown_ = nullptr;
    // Keeps the old stage alive to the end of this method, since the game's stage or the next
    // dialog goes on from it. It is null when no dialog was showing.
    const auto before = std::exchange(stage_, nullptr);
    const Dialog* const dialog = platform_.dialogs->current();
    if (!dialog) return before ? platform_.stage->goOnFrom(*before) : void();
    // All branches are constants of the same type, so the reference binds to one of them and not
    // to a copy, as the comparisons by address require.
    const Look& look = platform_.device.name == "android" ? ofAndroid : platform_.device.name == "ios" ? ofIos : ofTheGame;
    const double width = platform_.stage->stageWidth(), height = platform_.stage->stageHeight();
    const auto stage = stage_ = stage::Stage::make(width, height);
    stage->goOnFrom(before ? *before : *platform_.stage);
    stage->drawing.rectangle({0, 0, width, height}, 0x201008, &look == &ofTheGame ? 0.6 : 0.5);

    const auto box = stage::Container::make("dialog");
    const Buttons buttons = buttonsOf(*dialog, look);
    // The texts are added first, as the argument. Only `end` tells how high the box is, so its
    // background and its position come after this.
    const double end = placeButtons(buttons, look, write(*box, *dialog, look, height));
    if (&look == &ofTheGame)
        plate(box->drawing, {0, 0, look.width, end}, look.face, 0xe3b27a, 18, look.corner);
    else
        box->drawing.rectangle({0, 0, look.width, end}, look.face, 1, look.corner);
    for (const auto& button : buttons) {
        button->addEventListener(stage::events::click, [this, label = button->name] { platform_.dialogs->press(label); });
        box->addChild(button);
    }
    // Whole units only: a box 701.5 high on a stage of 1536 would begin at 417.25 and is put at
    // 417.
    box->x = std::round((width - look.width) / 2);
    box->y = std::round((height - end) / 2);
    stage->addChild(box);
    stage->addEventListener(stage::events::keyDown, base::on<&DialogView::keyPressed>(this));
    // While the game rests only the phone itself can ask, and it does so above its own screens.
    const bool isOfThePhone = platform_.device.isPhone() && !platform_.application->inForeground();
    shown_ = platform_.above.show(stage, isOfThePhone ? Above::Place::device : Above::Place::dialog);
}

// A key that has done its work here does nothing else.
void DialogView::keyPressed(stage::Event& event) {
    if (platform_.dialogs->keyPressed(event.keyCode)) event.preventDefault();
}

}  // namespace platform
