#include "stage/text_field.h"

#include <cctype>

#include "base/numbers.h"
#include "base/text.h"
#include "stage/html_text.h"
#include "stage/reading_order.h"
#include "stage/text_layout.h"

namespace stage {
namespace {

// Stands in for real letters, so that texts have a size everywhere.
class LetterBoxes final : public Fonts {
public:
    LineHeight height(const TextFormat& format) override { return {format.size, format.size / 5}; }
    double width(std::string_view text, const TextFormat& format) override {
        return static_cast<double>(base::characterCount(text)) * (format.size / 2 + format.letterSpacing);
    }
    void draw(Pixels& target, Point baseline, double scale, std::string_view text, const TextFormat& format) override {
        const double height = format.size * scale * 0.7, step = (format.size / 2 + format.letterSpacing) * scale;
        for (const char32_t letter : base::toCodePoints(text)) {
            if (letter != ' ') target.fill({baseline.x, baseline.y - height, step * 0.8, height}, format.colour | 0xff000000);
            baseline.x += step;
        }
    }
};

std::shared_ptr<Fonts>& currentFonts() {
    static std::shared_ptr<Fonts> current = std::make_shared<LetterBoxes>();
    return current;
}

std::string withPlainBreaks(std::string_view text) { return base::replaceAll(base::replaceAll(text, "\r\n", "\n"), "\r", "\n"); }

// In bytes, after so many characters.
std::size_t offsetOf(std::string_view text, std::size_t characters) { return base::characters(text, 0, characters).size(); }

std::size_t characterBefore(std::string_view text, std::size_t at) {
    while (at > 0 && (text[--at] & 0xC0) == 0x80) {
    }
    return at;
}

std::size_t characterAfter(std::string_view text, std::size_t at) { return at + base::characters(text.substr(at), 0, 1).size(); }

// The field that leads to this one. Both lie in the same part of the drawing.
TextField* fieldBefore(const TextField& field) {
    if (field.stage())
        for (const auto& child : field.parent()->children())
            if (auto* const other = dynamic_cast<TextField*>(child.get()); other && other->next.lock().get() == &field) return other;
    return nullptr;
}

// All that lead to each other, from the first one on.
std::vector<TextField*> rowOf(TextField& field) {
    TextField* first = &field;
    while (TextField* const before = fieldBefore(*first)) first = before;
    std::vector<TextField*> row;
    for (TextField* each = first; each; each = each->next.lock().get()) row.push_back(each);
    return row;
}

// A row takes a code: one word as long as all its fields, or a word for each. People paste it with the message in which it stood. There
// it looks least like a word of a language. Empty when there is none.
std::string findCode(std::string_view text, const std::vector<TextField*>& row) {
    std::size_t length = 0;
    for (const TextField* const field : row) length += field->maxCharacters;
    if (row.size() < 2 || text.size() < length) return {};
    std::string spaced(text), found;
    for (char& letter : spaced)
        if (static_cast<unsigned char>(letter) < 0x80 && !std::isalnum(letter)) letter = ' ';
    std::vector<std::string> words = base::split(spaced, " ");
    std::erase(words, "");
    const auto smallLetters = [](const std::string& word) {
        return std::ranges::count_if(word, [](char letter) { return letter >= 'a' && letter <= 'z'; });
    };
    const auto look = [&](const std::string& word) {
        if (found.empty() || smallLetters(word) <= smallLetters(found)) found = word;
    };
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (word->size() == length) look(*word);
        const auto end = word + std::min(words.end() - word, std::ssize(row));
        const auto fits = [](const std::string& part, const TextField* field) { return part.size() == field->maxCharacters; };
        if (std::equal(word, end, row.begin(), row.end(), fits)) look(base::join({word, end}, ""));
    }
    return found;
}

}  // namespace

std::shared_ptr<TextField> TextField::make(std::string_view text, const TextFormat& format) {
    const std::shared_ptr<TextField> field(new TextField);
    field->defaultFormat_ = format;
    field->setText(text);
    return field;
}

std::shared_ptr<TextField> TextField::copy() const {
    const std::shared_ptr<TextField> copy(new TextField);
    copy->text_ = text_;
    copy->runs_ = runs_;
    copy->defaultFormat_ = defaultFormat_;
    copy->field_ = field_;
    copy->wordWrap_ = wordWrap_, copy->multiline_ = multiline_, copy->middle_ = middle_;
    copy->scrollLine_ = scrollLine_;
    copy->layout_ = layout_;
    copy->background = background, copy->border = border;
    return copy;
}

void TextField::useFonts(std::shared_ptr<Fonts> fonts) { currentFonts() = fonts ? std::move(fonts) : std::make_shared<LetterBoxes>(); }
Fonts& TextField::fonts() { return *currentFonts(); }
std::shared_ptr<Fonts> sharedFonts() { return currentFonts(); }

void TextField::setText(std::string_view text) {
    std::string copy = withPlainBreaks(text);
    const bool isPlain = runs_.empty() || (runs_.size() == 1 && runs_.front().format == defaultFormat_);
    if (copy == text_ && isPlain) return void(cursor_ = text_.size());
    runs_.clear();
    if (!copy.empty()) runs_.push_back({copy.size(), defaultFormat_});
    text_ = std::move(copy);
    cursor_ = text_.size();
    changed();
}

void TextField::setHtmlText(std::string_view html) {
    const std::vector<FormattedText> parts = readHtml(html, defaultFormat_);
    text_.clear();
    runs_.clear();
    for (const FormattedText& part : parts) {
        text_ += withPlainBreaks(part.text);
        runs_.push_back({text_.size(), part.format});
    }
    cursor_ = text_.size();
    changed();
}

void TextField::appendText(std::string_view text) {
    const std::size_t lastParagraph = multiline_ ? text_.rfind('\n') + 1 : 0;
    text_ += withPlainBreaks(text);
    if (!runs_.empty() && runs_.back().format == defaultFormat_)
        runs_.back().end = text_.size();
    else if (!text.empty())
        runs_.push_back({text_.size(), defaultFormat_});
    cursor_ = text_.size();
    if (layout_ && autoSize_ == AutoSize::none)
        layout_->update(*this, lastParagraph);
    else
        changed();
}

void TextField::setDefaultFormat(const TextFormat& format) {
    defaultFormat_ = format;
    if (text_.empty()) changed();
}

void TextField::setFormat(const TextFormat& format) {
    runs_.clear();
    if (!text_.empty()) runs_.push_back({text_.size(), format});
    changed();
}

void TextField::setFormat(const TextFormat& format, std::size_t from, std::size_t to) {
    const std::size_t start = offsetOf(text_, from), end = offsetOf(text_, std::max(from, to));
    if (start == end) return;
    std::vector<Run> runs;
    std::size_t runStart = 0;
    for (const Run& run : runs_) {
        if (runStart < start) runs.push_back({std::min(run.end, start), run.format});
        if (runStart < end && run.end >= end) runs.push_back({end, format});
        if (run.end > end) runs.push_back(run);
        runStart = run.end;
    }
    runs_ = std::move(runs);
    changed();
}

TextField::CommonFormat TextField::format() const {
    const TextFormat& first = runs_.empty() ? defaultFormat_ : runs_.front().format;
    CommonFormat common{first.font, first.size, first.colour, first.align};
    for (const Run& run : runs_) {
        if (run.format.font != first.font) common.font.reset();
        if (run.format.size != first.size) common.size.reset();
        if (run.format.colour != first.colour) common.colour.reset();
        if (run.format.align != first.align) common.align.reset();
    }
    return common;
}

double TextField::largestSize() const {
    double largest = runs_.empty() ? defaultFormat_.size : 0;
    for (const Run& run : runs_) largest = std::max(largest, run.format.size);
    return largest;
}

void TextField::setTextColour(Argb rgb) {
    defaultFormat_.colour = rgb & 0xffffff;
    for (Run& run : runs_) run.format.colour = rgb & 0xffffff;
    changed();
}

void TextField::setFont(const std::string& font) {
    defaultFormat_.font = font;
    for (Run& run : runs_) run.format.font = font;
    changed();
}

void TextField::limitSize(double most) {
    defaultFormat_.size = std::min(defaultFormat_.size, most);
    for (Run& run : runs_) run.format.size = std::min(run.format.size, most);
    changed();
}

bool TextField::hasGaps() const {
    std::size_t start = 0;
    return std::ranges::any_of(runs_, [&](const Run& run) {
        const std::size_t from = std::exchange(start, run.end);
        return !fonts().has(std::string_view(text_).substr(from, run.end - from), run.format);
    });
}

const TextField::Layout& TextField::layout() const {
    if (layout_ && layout_->hasGaps && !hasGaps()) layout_.reset();
    if (!layout_) {
        layout_ = std::make_shared<Layout>();
        layout_->update(*this, 0);
    }
    return *layout_;
}

void TextField::changed() {
    layout_.reset();
    scrollLine_ = scrollLine_ > 0 ? std::min(scrollLine_, maxScrollLine()) : 0;
    if (autoSize_ == AutoSize::none) return;
    const double width = wordWrap_ ? field_.width : textWidth() + 2 * margin;
    const double grown = width - field_.width;
    const double left = autoSize_ == AutoSize::left ? 0 : autoSize_ == AutoSize::right ? grown : grown / 2;
    const double height = textHeight() + 2 * margin;
    const double up = middle_ && !wordWrap_ ? (height - field_.height) / 2 : 0;
    const Matrix m = matrix();
    x -= m.a * left + m.c * up, y -= m.b * left + m.d * up;
    field_ = {field_.x, field_.y, width, height};
    layout_->place(field_, middle_);
}

double TextField::textWidth() const { return layout().textWidth; }
double TextField::textHeight() const { return layout().textHeight; }
std::size_t TextField::lineCount() const { return layout().lines.size(); }

std::string TextField::lineText(std::size_t line) const {
    if (line >= lineCount()) return {};
    const Layout::Line& found = layout().lines[line];
    return text_.substr(found.from, found.end - found.from);
}

void TextField::setField(Rect field) {
    field_ = field;
    changed();
}

void TextField::setWidth(double width) {
    if (scaleX != 0) setField({field_.x, field_.y, width / std::abs(scaleX), field_.height});
}

void TextField::setHeight(double height) {
    if (scaleY != 0) setField({field_.x, field_.y, field_.width, height / std::abs(scaleY)});
}

void TextField::setAutoSize(AutoSize autoSize) {
    autoSize_ = autoSize;
    changed();
}

void TextField::setWordWrap(bool wordWrap) {
    wordWrap_ = wordWrap;
    changed();
}

void TextField::setMiddle(bool middle) {
    middle_ = middle;
    changed();
}

void TextField::setMultiline(bool multiline) {
    multiline_ = multiline;
    changed();
}

void TextField::setScrollLine(std::size_t line) {
    line = std::min(line, maxScrollLine());
    if (line == scrollLine_) return;
    scrollLine_ = line;
    tell(events::change);
}

std::size_t TextField::maxScrollLine() const {
    const auto& lines = layout().lines;
    const double end = lines.back().top + lines.back().height, room = field_.height - 2 * margin;
    std::size_t first = lines.size() - 1;
    while (first > 0 && end - lines[first - 1].top <= room) --first;
    return first;
}

void TextField::type(std::string_view text) {
    const std::vector<TextField*> row = rowOf(*this);
    if (const std::string code = stage() ? findCode(text, row) : ""; !code.empty()) {
        std::size_t from = 0;
        for (TextField* const field : row) {
            field->replace(0, field->text_.size(), code.substr(from, field->maxCharacters));
            from += field->maxCharacters;
        }
        return stage()->setFocus(row.back()->shared());
    }
    std::string allowed;
    std::size_t free = maxCharacters == 0 ? text.size() : maxCharacters - std::min(maxCharacters, base::characterCount(text_)), at = 0;
    for (std::size_t end; at < text.size() && free > 0; at = end) {
        end = characterAfter(text, at);
        const std::string_view character = text.substr(at, end - at);
        if (static_cast<unsigned char>(character[0]) < ' ') continue;
        if (!allowedCharacters.empty() && !base::contains(allowedCharacters, character)) continue;
        allowed += character;
        --free;
    }
    if (!allowed.empty()) replace(cursor_, cursor_, allowed);
    const auto further = next.lock();
    if (free > 0 || !further || !further->text().empty() || !stage()) return;
    stage()->setFocus(further);
    further->type(text.substr(at));
}

void TextField::pressKey(int keyCode) {
    const std::size_t before = characterBefore(text_, cursor_), after = characterAfter(text_, cursor_);
    switch (keyCode) {
        case keys::left:
            cursor_ = readsFromRight(text_) ? after : before;
            break;
        case keys::right:
            cursor_ = readsFromRight(text_) ? before : after;
            break;
        case keys::home:
            cursor_ = 0;
            break;
        case keys::end:
            cursor_ = text_.size();
            break;
        case keys::backspace:
            if (TextField* const last = text_.empty() ? fieldBefore(*this) : nullptr) {
                stage()->setFocus(last->shared());
                last->cursor_ = last->text_.size();
                return last->pressKey(keyCode);
            }
            replace(before, cursor_, {});
            break;
        case keys::tab:
            if (const auto further = next.lock(); further && stage()) stage()->setFocus(further);
            break;
        case keys::del:
            replace(cursor_, after, {});
            break;
        default:
            break;
    }
}

void TextField::replace(std::size_t from, std::size_t end, std::string_view text) {
    if (from == end && text.empty()) return;
    text_.replace(from, end - from, text);
    // New letters look like the ones before them.
    std::vector<Run> runs;
    for (Run& run : runs_) {
        if (run.end >= from) run.end = std::max(run.end, end) - (end - from) + text.size();
        if (run.end > (runs.empty() ? 0 : runs.back().end)) runs.push_back(std::move(run));
    }
    if (runs.empty() && !text_.empty()) runs.push_back({text_.size(), defaultFormat_});
    runs_ = std::move(runs);
    cursor_ = from + text.size();
    changed();
    tell(events::change);
}

std::optional<double> TextField::property(std::string_view name) const {
    if (name == "color") return runs_.empty() ? defaultFormat_.colour : runs_.front().format.colour;
    return DisplayObject::property(name);
}

bool TextField::setProperty(std::string_view name, double value) {
    if (name != "color") return DisplayObject::setProperty(name, value);
    setTextColour(static_cast<Argb>(base::toInt64(value)));
    return true;
}

}  // namespace stage
