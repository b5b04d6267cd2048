#include "stage/text_layout.h"

#include "stage/reading_order.h"

namespace stage {
namespace {

std::size_t nextCharacter(std::string_view text, std::size_t at) {
    do ++at;
    while (at < text.size() && (text[at] & 0xC0) == 0x80);
    return at;
}

}  // namespace

// Cuts the text of a field into lines.
class TextField::LineBreaker {
public:
    LineBreaker(const TextField& field, std::vector<Layout::Line>& lines)
        : field_(field), text_(field.text_), lines_(lines), room_(field.field_.width - 2 * margin) {}

    void run(std::size_t from) {
        for (;;) {
            const std::size_t end = field_.multiline_ ? std::min(text_.find('\n', from), text_.size()) : text_.size();
            paragraph(from, end);
            if (end == text_.size()) break;
            from = end + 1;
        }
    }

private:
    // Centred lines become about equally long: a last line of one word looks forgotten.
    void paragraph(const std::size_t start, const std::size_t end) {
        const std::size_t before = lines_.size();
        breakLines(start, end);
        const std::size_t count = lines_.size() - before;
        if (count < 2 || field_.input || formatAt(start).align != Align::centre) return;
        const double whole = room_;
        double tooNarrow = widestWord(start, end), enough = whole;
        while (enough - tooNarrow > whole / 50) {
            room_ = (tooNarrow + enough) / 2;
            lines_.resize(before);
            breakLines(start, end);
            (lines_.size() - before > count ? tooNarrow : enough) = room_;
        }
        room_ = enough;
        lines_.resize(before);
        breakLines(start, end);
        room_ = whole;
    }

    double widestWord(std::size_t from, std::size_t end) const {
        double widest = 0;
        while (from < end) {
            const std::size_t wordEnd = std::min(text_.find(' ', from), end);
            widest = std::max(widest, measure(from, wordEnd));
            from = wordEnd + 1;
        }
        return widest;
    }

    void breakLines(const std::size_t start, const std::size_t end) {
        const std::string_view text = text_.substr(0, end);
        std::size_t from = start;
        double width = 0;
        for (std::size_t at = from; field_.wordWrap_ && at < end;) {
            const std::size_t wordEnd = std::min(text.find(' ', at), end);
            const double word = measure(at, wordEnd);
            if (width + word <= room_) {
                const std::size_t next = std::min(text.find_first_not_of(' ', wordEnd), end);
                width += word + measure(wordEnd, next);
                at = next;
                continue;
            }
            // A word that is too long for any line is cut where it has to be.
            const std::size_t cut = at > from ? at : whatFits(at, wordEnd);
            addLine(from, cut, text.find_last_not_of(' ', cut - 1) + 1);
            from = at = cut;
            width = 0;
        }
        if (from == start || from < end) addLine(from, end, end);
    }

    std::size_t whatFits(std::size_t from, std::size_t end) const {
        std::size_t at = nextCharacter(text_, from);
        double width = measure(from, at);
        while (at < end) {
            const std::size_t next = nextCharacter(text_, at);
            width += measure(at, next);
            if (width > room_) break;
            at = next;
        }
        return at;
    }

    template <class F>
    void forEachRun(std::size_t from, std::size_t end, F&& piece) const {
        for (const Run& run : field_.runs_) {
            if (run.end <= from) continue;
            if (from >= end) break;
            const std::size_t to = std::min(run.end, end);
            piece(text_.substr(from, to - from), run.format);
            from = to;
        }
    }

    double measure(std::size_t from, std::size_t end) const {
        double width = 0;
        forEachRun(from, end, [&](std::string_view text, const TextFormat& format) { width += fonts().width(text, format); });
        return width;
    }

    // Blanks from `visibleEnd` on belong to the line but take no room.
    void addLine(std::size_t from, std::size_t end, std::size_t visibleEnd) {
        Layout::Line line{.from = from, .end = end};
        for (const Stretch& stretch : readingOrder(text_.substr(from, std::max(from, visibleEnd) - from))) {
            const std::size_t first = line.pieces.size();
            std::size_t at = from + stretch.from;
            forEachRun(at, from + stretch.end, [&](std::string_view text, const TextFormat& format) {
                const bool signs = stretch.fromRight && !readsFromRight(text);
                line.pieces.push_back({signs ? mirrored(text) : std::string(text), format, at, stretch.fromRight});
                at += text.size();
            });
            if (stretch.fromRight) std::reverse(line.pieces.begin() + static_cast<std::ptrdiff_t>(first), line.pieces.end());
        }
        for (Layout::Piece& piece : line.pieces) {
            piece.x = line.width;
            piece.width = fonts().width(piece.text, piece.format);
            line.width += piece.width;
        }
        const TextFormat& first = formatAt(from);
        line.align = first.align;
        LineHeight height = fonts().height(first);
        line.leading = first.leading;
        for (const Layout::Piece& piece : line.pieces) {
            const LineHeight other = fonts().height(piece.format);
            height = {std::max(height.ascent, other.ascent), std::max(height.descent, other.descent)};
            line.leading = std::max(line.leading, piece.format.leading);
        }
        line.ascent = height.ascent;
        line.height = height.ascent + height.descent;
        if (!lines_.empty()) line.top = lines_.back().top + lines_.back().height + lines_.back().leading;
        lines_.push_back(std::move(line));
    }

    const TextFormat& formatAt(std::size_t at) const {
        for (const Run& run : field_.runs_)
            if (run.end > at) return run.format;
        return field_.runs_.empty() ? field_.defaultFormat_ : field_.runs_.back().format;
    }

    const TextField& field_;
    const std::string_view text_;
    std::vector<Layout::Line>& lines_;
    double room_;  // for a line
};

void TextField::Layout::update(const TextField& field, std::size_t from) {
    while (!lines.empty() && lines.back().from >= from) lines.pop_back();
    LineBreaker(field, lines).run(from);
    textWidth = 0;
    for (const Line& line : lines) textWidth = std::max(textWidth, line.width);
    textHeight = lines.back().top + lines.back().height - lines.front().top;
    place(field.field_, field.middle_);
    hasGaps = field.hasGaps();
    drawn = {};
}

void TextField::Layout::place(const Rect& field, bool middle) {
    const double room = field.height - 2 * margin - textHeight;
    const double down = field.y + margin + (middle && room > 0 ? room / 2 : 0) - lines.front().top;
    for (Line& line : lines) {
        const double free = field.width - 2 * margin - line.width;
        const double start = field.x + margin + (line.align == Align::left ? 0 : line.align == Align::right ? free : free / 2);
        for (Piece& piece : line.pieces) piece.x += start - line.x;
        line.x = start;
        line.top += down;
    }
}

Rect TextField::Layout::cursorAt(std::size_t byte) const {
    constexpr double thickness = 3;
    std::size_t number = 0;
    while (number + 1 < lines.size() && lines[number + 1].from <= byte) ++number;
    const Line& line = lines[number];
    double x = line.x;
    const Piece* before = nullptr;  // the one with the letter that the cursor follows
    for (const Piece& piece : line.pieces)
        if (piece.from < std::max(byte, line.from + 1) && (!before || piece.from > before->from)) before = &piece;
    if (before) {
        const double passed = fonts().width(std::string_view(before->text).substr(0, byte - before->from), before->format);
        x = before->fromRight ? before->x + before->width - passed : before->x + passed;
    }
    return {x, line.top, thickness, line.height};
}

}  // namespace stage
