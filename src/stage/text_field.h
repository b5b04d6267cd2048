#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "stage/display_object.h"
#include "stage/text_format.h"

namespace stage {

enum class AutoSize { none, left, centre, right };  // which edge stays put while the field follows its text

// A text in a box. The text starts `margin` units inside it on every side; `textWidth` and `textHeight` leave the margin out.
class TextField : public DisplayObject {
public:
    static constexpr double margin = 2;
    static std::shared_ptr<TextField> make(std::string_view text = {}, const TextFormat& format = {});
    std::shared_ptr<TextField> copy() const;             // the same text in the same box
    static void useFonts(std::shared_ptr<Fonts> fonts);  // for all fields; without it every letter is a box half as wide as high

    const std::string& text() const { return text_; }
    void setText(std::string_view text);  // in the default format
    // Understands <b>, <br>, <p align> and <font face size color>; other tags vanish.
    void setHtmlText(std::string_view html);
    void appendText(std::string_view text);

    // The default format counts for text that is set later; `setFormat` changes letters that are there (all of them without a
    // range, counted in characters).
    const TextFormat& defaultFormat() const { return defaultFormat_; }
    void setDefaultFormat(const TextFormat& format);
    void setFormat(const TextFormat& format);
    void setFormat(const TextFormat& format, std::size_t from, std::size_t to);
    // What all letters have in common; what differs is missing.
    struct CommonFormat {
        std::optional<std::string> font;
        std::optional<double> size;
        std::optional<Argb> colour;
        std::optional<Align> align;
    };
    CommonFormat format() const;
    double largestSize() const;
    void setTextColour(Argb rgb);  // of all letters, as is the font
    void setFont(const std::string& font);
    void limitSize(double most);  // makes larger letters so small; all else about them stays

    // Layout
    double textWidth() const;
    double textHeight() const;
    std::size_t lineCount() const;
    std::string lineText(std::size_t line) const;
    double fieldWidth() const { return field_.width; }
    double fieldHeight() const { return field_.height; }
    void setField(Rect field);  // position inside the object, and size
    const Rect& field() const { return field_; }
    void setWidth(double width) override;  // writing the size of a field changes its box, not its scale
    void setHeight(double height) override;
    void setAutoSize(AutoSize autoSize);
    AutoSize autoSize() const { return autoSize_; }
    void setWordWrap(bool wordWrap);
    bool wordWrap() const { return wordWrap_; }
    void setMiddle(bool middle);        // a text that is less high than its box stands in the middle of it
    void setMultiline(bool multiline);  // false: line breaks don't count

    // Long texts
    std::size_t scrollLine() const { return scrollLine_; }  // the first visible line, from 0
    void setScrollLine(std::size_t line);
    std::size_t maxScrollLine() const;

    // Typing. The stage tells the field that has the focus what people do.
    bool input = false;                             // people can type into it; it takes taps then
    std::size_t maxCharacters = 0;                  // 0: no limit
    std::string allowedCharacters;                  // empty: all
    std::weak_ptr<TextField> next;                  // once full, typing goes on there if it is empty. Tab leads there, and Backspace back
    void type(std::string_view text);               // where the cursor stands, as far as it is allowed. A code fills a row of fields
    void pressKey(int keyCode);                     // moves the cursor or deletes
    std::size_t cursor() const { return cursor_; }  // in bytes

    std::optional<Argb> background, border;

    Rect ownBounds() const override { return field_; }
    void paint(Painter& painter) const override;
    std::optional<double> property(std::string_view name) const override;
    bool setProperty(std::string_view name, double value) override;

protected:
    TextField() { mouseEnabled = false; }
    bool takesTaps() const override { return mouseEnabled || input; }

private:
    struct Run {          // letters of one format
        std::size_t end;  // in bytes
        TextFormat format;
    };
    struct Layout;
    class LineBreaker;
    const Layout& layout() const;
    void changed();
    void replace(std::size_t from, std::size_t end, std::string_view text);
    void drawLetters(double density) const;
    bool hasGaps() const;  // some letters are still on their way
    static Fonts& fonts();

    std::string text_;
    std::vector<Run> runs_;  // all of the text, in order
    TextFormat defaultFormat_;
    Rect field_{0, 0, 100, 100};
    AutoSize autoSize_ = AutoSize::none;
    bool wordWrap_ = false, multiline_ = true, middle_ = false;
    std::size_t scrollLine_ = 0, cursor_ = 0;
    mutable std::shared_ptr<Layout> layout_;  // made when asked for, dropped by every change
};

}  // namespace stage
