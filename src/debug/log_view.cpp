#include "debug/log_view.h"

#include <algorithm>

#include "base/text.h"

namespace debug {

LogView::LogView(stage::Rect area, const stage::TextFormat& format) : field(stage::TextField::make({}, format)) {
    field->name = "debug_log";
    field->x = area.x;
    field->y = area.y;
    field->setField({0, 0, area.width, area.height});
    field->setWordWrap(true);
}

void LogView::append(std::string_view text) {
    for (std::string& line : base::split(text, "\n")) {
        letters_ += line.size() + 1;
        lines_.push_back(std::move(line));
    }
    if (letters_ > mostLetters)
        while (letters_ > mostLetters / 5 * 2) {
            letters_ -= lines_.front().size() + 1;
            lines_.pop_front();
            first_ -= std::min<std::size_t>(first_, 1);
        }
    changed_ = true;
}

void LogView::clear() {
    lines_.clear();
    letters_ = first_ = 0;
    changed_ = true;
}

std::string LogView::text() const { return base::join({lines_.begin(), lines_.end()}, "\n"); }

void LogView::follow() { follows_ = changed_ = true; }

void LogView::scrollTo(double fraction) {
    follows_ = false;
    changed_ = true;
    first_ = std::min(lines_.size(), static_cast<std::size_t>(std::clamp(fraction, 0.0, 1.0) * static_cast<double>(lines_.size())));
}

void LogView::setFormat(const stage::TextFormat& format) {
    field->setDefaultFormat(format);
    changed_ = true;
}

void LogView::refresh() {
    if (!std::exchange(changed_, false)) return;
    const auto rows = static_cast<std::size_t>(field->fieldHeight() / field->defaultFormat().size) + 1;
    const std::size_t newest = lines_.size() - std::min(lines_.size(), rows);
    const std::size_t from = follows_ ? newest : std::min(first_, newest);
    field->setText(
        base::join({lines_.begin() + std::ptrdiff_t(from), lines_.begin() + std::ptrdiff_t(std::min(lines_.size(), from + rows))}, "\n"));
    field->setScrollLine(from == newest ? field->maxScrollLine() : 0);
}

}  // namespace debug
