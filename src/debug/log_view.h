#pragma once
#include <deque>
#include <memory>
#include <string>
#include <string_view>

#include "stage/text_field.h"

namespace debug {

// The log as the console shows it. All of it is kept, and only what can be seen is laid out, so that hours of log cost nothing.
class LogView {
public:
    static constexpr std::size_t mostLetters = 2000000;  // of more than that, the last two fifths stay

    LogView(stage::Rect area, const stage::TextFormat& format);

    const std::shared_ptr<stage::TextField> field;

    void append(std::string_view text);  // one line or several
    void clear();
    std::string text() const;
    std::size_t lineCount() const { return lines_.size(); }

    void follow();                   // shows the newest line from now on
    void scrollTo(double fraction);  // 0: the first line stands on top
    bool follows() const { return follows_; }
    void setFormat(const stage::TextFormat& format);
    void refresh();  // once a frame, while it can be seen

private:
    std::deque<std::string> lines_;
    std::size_t letters_ = 0, first_ = 0;
    bool follows_ = true, changed_ = true;
};

}  // namespace debug
