#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "debug/console_word.h"
#include "debug/log_view.h"
#include "stage/container.h"

namespace frame {
class SystemContext;
}

namespace debug {

// The console over the game, for those who build it: the running log, and a line for words (`DebugCommandProcessor`). It opens when
// somebody types the access word of the configuration.
class DebugConsole : public base::Object {
public:
    static constexpr double SCROLL_CONTROL_W = 58;
    static constexpr stage::Argb FIELD_COLOR = 13421772;
    static constexpr double FONT_SIZE_SM = 20, FONT_SIZE_LG = 26;

    struct Settings {
        std::string accessWord;
        stage::Rect area;         // of the panel, on its layer
        bool hideButton = false;  // the button that opens it, too
        stage::Argb color = 0xe8e4dc, border = 0x333333;
    };
    DebugConsole(frame::SystemContext& context, Settings settings);
    ~DebugConsole() override;

    std::function<Outcome(const std::string& text)> commandProcessor;  // what the command line hands over

    void show(base::Callback<void(DebugConsole& console)> closed = {});
    void hide();
    void showPopup(bool visible = true) { visible ? show() : hide(); }
    bool isShowing() const { return panel_->visible; }
    bool hasBeenOpened() const { return opened_; }  // in this run
    bool run(const std::string& text);              // as if somebody had typed it; false when nobody knows such a word
    void append(std::string_view line);             // of the log

    LogView log;                                   // all that it shows
    std::shared_ptr<stage::TextField> singleLine;  // the newest line of the log; only where the button shows

    stage::Point getDebugButtonSize() const { return {button_->width(), button_->height()}; }
    void repositionDebugButton(double x, double y) const { button_->x = x, button_->y = y; }

private:
    std::shared_ptr<stage::Container> addButton(const char* name, const char* label, void (DebugConsole::*press)());
    void setLabel(stage::Container& button, const char* label) const;
    void toggle();
    void runCommandLine();
    void changeFont();
    void copyLog();
    void close() { hide(); }

    void keyReleased(stage::Event& event);
    void keyPressed(stage::Event& event);
    void typeAccessWord(char32_t character);
    void browseHistory(int keyCode);

    void pressed(stage::Event& event);
    void moved(stage::Event& event);
    void released();
    void frame();

    frame::SystemContext& context_;
    const Settings settings_;
    std::shared_ptr<stage::Container> panel_, button_, fontButton_, scroller_;
    std::shared_ptr<stage::TextField> input_;
    base::Callback<void(DebugConsole&)> closed_;
    std::string passCode_;
    bool largeFont_ = false, opened_ = false;
    enum { nothing, scroller, panel } drag_ = nothing;
    stage::Point grip_;  // where the panel was taken
};

}  // namespace debug
