#include "platform/dialogs.h"

namespace platform {
namespace {

constexpr stage::Argb ink = 0x4a1f0d, cream = 0xfff7e6, tan = 0xe3b27a;
struct Paint {
    stage::Argb face, side;
};
constexpr Paint green{0x7fd52b, 0x2c8a12}, blue{0x3fb9fa, 0x0f68b4};
constexpr double outline = 7, boxWidth = 1120, buttonHeight = 128, buttonGap = 44, edge = 64;

std::shared_ptr<stage::TextField> words(std::string_view text, const stage::TextFormat& format, const stage::Rect& field) {
    auto result = stage::TextField::make(text, format);
    result->setWordWrap(true);
    result->setField(field);
    return result;
}

void plate(stage::Drawing& drawing, const stage::Rect& area, stage::Argb face, stage::Argb side, double wall, double corner) {
    const stage::Rect around{area.x - outline, area.y - outline, area.width + 2 * outline, area.height + 2 * outline};
    drawing.rectangle({around.x - 4, around.y + 22, around.width + 8, around.height}, ink, 0.28, corner + outline);
    drawing.rectangle(around, ink, 1, corner + outline);
    drawing.rectangle(area, side, 1, corner);
    drawing.rectangle({area.x, area.y, area.width, area.height - wall}, face, 1, corner);
}

std::shared_ptr<stage::Container> button(std::string_view label, const Paint& paint) {
    const stage::TextFormat format{.font = "Game Title", .size = 56, .colour = 0xffffff, .align = stage::Align::centre, .outline = 0.085};
    auto text = stage::TextField::make(label, format);
    const double width = std::max(280.0, text->textWidth() + 110);
    text->setField({0, (buttonHeight - 16 - text->textHeight()) / 2 - stage::TextField::margin, width, text->textHeight() + 8});

    auto result = stage::Container::make(label);
    plate(result->drawing, {0, 0, width, buttonHeight}, paint.face, paint.side, 16, 50);
    result->drawing.rectangle({22, 9, width - 44, 36}, 0xffffff, 0.35, 18);
    result->addChild(text);
    result->buttonMode = true;
    result->mouseChildren = false;
    return result;
}

}  // namespace

void DialogQueue::show(Dialog dialog) {
    if (dialog.buttons.empty()) dialog.buttons.push_back("OK");
    waiting_.push_back(std::move(dialog));
}

void DialogQueue::withdraw(const base::Callback<void(int)>& answered) {
    std::erase_if(waiting_, [&](const Dialog& dialog) { return dialog.answered == answered; });
    std::erase_if(answers_, [&](const auto& given) { return given.first == answered; });
}

bool DialogQueue::press(std::string_view button) {
    if (waiting_.empty()) return false;
    const std::vector<std::string>& buttons = waiting_.front().buttons;
    const auto found = std::find(buttons.begin(), buttons.end(), button);
    if (found == buttons.end()) return false;
    answers_.emplace_back(std::move(waiting_.front().answered), static_cast<int>(found - buttons.begin()));
    waiting_.pop_front();
    telling_ = timers_.after(0, base::on<&DialogQueue::answer>(this));
    return true;
}

void DialogQueue::answer() {
    for (const auto& [answered, button] : std::exchange(answers_, {}))
        if (answered) answered(button);
}

DialogView::DialogView(Dialogs& dialogs, double width, double height) : dialogs_(dialogs), width_(width), height_(height) {}

stage::Stage* DialogView::stage() {
    const Dialog* dialog = dialogs_.current();
    const auto looks = [](const Dialog& one) { return std::tie(one.title, one.text, one.buttons); };
    if (!dialog) {
        stage_ = nullptr;
    } else if (!stage_ || looks(*dialog) != looks(shown_)) {
        shown_ = *dialog;
        build(shown_);
    }
    return stage_.get();
}

void Dialogs::keyPressed(int keyCode) {
    const Dialog* dialog = current();
    if (!dialog) return;
    if (keyCode == stage::keys::enter) press(std::string(dialog->buttons.back()));
    if (keyCode == stage::keys::escape) press(std::string(dialog->buttons.front()));
}

void DialogView::build(const Dialog& dialog) {
    stage_ = stage::Stage::make(width_, height_);
    stage_->drawing.rectangle({0, 0, width_, height_}, 0x201008, 0.6);
    auto box = stage::Container::make("dialog");
    const double inside = boxWidth - 2 * edge;
    double y = edge - 16;
    const auto add = [&](std::string_view text, const stage::TextFormat& format, double gap) {
        if (text.empty()) return;
        auto field = words(text, format, {edge, y, inside, height_});
        const double height = field->textHeight() + 2 * stage::TextField::margin;
        field->setField({edge, y, inside, height});
        box->addChild(field);
        y += height + gap;
    };
    add(dialog.title, {.font = "Game Title", .size = 76, .colour = 0xffffff, .align = stage::Align::centre, .outline = 0.085}, 20);
    add(dialog.text, {.font = "Game Words", .size = 44, .colour = ink, .align = stage::Align::centre}, 44);

    const double height = addButtons(*box, dialog, y) + 20;
    plate(box->drawing, {0, 0, boxWidth, height}, cream, tan, 18, 70);
    box->x = std::round((width_ - boxWidth) / 2);
    box->y = std::round((height_ - height) / 2);
    stage_->addChild(box);
}

// Side by side, and one below the other where their words are too long for that. Gives where they end.
double DialogView::addButtons(stage::Container& box, const Dialog& dialog, double y) const {
    std::vector<std::shared_ptr<stage::Container>> buttons;
    double row = -buttonGap;
    for (std::size_t i = 0; i < dialog.buttons.size(); ++i) {
        const std::string& label = dialog.buttons[i];
        buttons.push_back(button(label, i + 1 == dialog.buttons.size() ? green : blue));
        buttons.back()->addEventListener(stage::events::click, [this, label] { dialogs_.press(label); });
        row += buttons.back()->drawing.bounds().width + buttonGap;
    }
    const bool stacked = row > boxWidth - edge;
    double x = (boxWidth - row) / 2;
    for (const auto& button : buttons) {
        const double width = button->drawing.bounds().width;
        button->x = (stacked ? (boxWidth - width) / 2 : x) + outline;
        button->y = y;
        x += width + buttonGap;
        if (stacked) y += buttonHeight + buttonGap;
        box.addChild(button);
    }
    return stacked ? y : y + buttonHeight + buttonGap;
}

}  // namespace platform
