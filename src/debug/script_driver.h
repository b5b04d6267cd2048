#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/platform.h"

namespace debug {

// Plays the game from a text file, one instruction a line; "#" begins a comment.
//
//   wait EVENT [MS]      until this event is raised on the game's bus, 10 seconds at most unless told otherwise; an event that
//                        came since the last wait counts
//   wait MS              so long
//   tap NAME             presses the deepest visible object of this name, given as a path where needed (popup_settings/btn_close);
//                        it may take three seconds to appear. What costs something hears no tap in the first 800 ms
//   tapat X Y            in units of the stage
//   point NAME           the mouse comes to rest there, and presses nothing
//   drag X Y X2 Y2
//   wheel X Y NOTCHES    of the mouse wheel; below 0 it turns down
//   key K                escape, enter, back, left, … or a character
//   type TEXT
//   console WORDS        as if they were typed into the console: "console play 5"
//   raise EVENT          on the game's bus: skip_tutorials lets a new player tap whatever he likes
//   give 50*ps_hardCash        to the player, as soon as there is one; power-ups and energy likewise
//   shot FILE.png
//   tree [NAME]          prints the display tree
//   expect NAME PROPERTY VALUE     text, frame, visible, exists, x, y, width, height, alpha, …; "true" is 1
//   dialog BUTTON        presses a button of the dialog that shows, or comes within ten seconds
//   quit
//
// What can befall a phone is an instruction, too: call, hang up, headset, battery, home, lock, other music, and whatever else lies in
// `platform.happenings`.
//
// The first instruction that fails ends the program with status 1 and one line that names it.
class ScriptDriver {
public:
    // Throws std::runtime_error when the script has an unknown or incomplete instruction.
    ScriptDriver(platform::Platform& platform, std::string_view script, std::string name);

    void heard(std::string_view key);                                             // connect the game's bus
    std::function<void(const std::string& key)> raiseEvent = [](const auto&) {};  // and this to it
    // And the console. False: it doesn't know such a word.
    std::function<bool(const std::string& text)> console = [](const auto&) { return false; };
    // False: there is no player yet.
    std::function<bool(const std::string& reward)> giveReward = [](const auto&) { return false; };
    // Taps from outside, as somebody would who looks first, and tells whether it still does. Without them the stage hears taps at once.
    std::function<void(stage::Point place)> finger;
    std::function<bool()> fingerIsDown = [] { return false; };
    int patience = 1;  // how many times longer than told above it waits for what shall come
    double shape = 0;  // of pictures without a window: its width by its height
    void frame();      // call it once a frame
    bool done() const { return next_ == script_.size(); }

private:
    struct Instruction {
        int line;
        std::vector<std::string> words;
    };
    enum class Result { done, goesOn };
    struct Failure {
        std::string why;
    };
    using Perform = Result (ScriptDriver::*)(const std::vector<std::string>&);
    struct Verb {
        Perform perform;
        std::size_t least, most;  // words after the verb
    };
    static const std::map<std::string, Verb, std::less<>>& verbs();

    Result wait(const std::vector<std::string>& words);
    Result tap(const std::vector<std::string>& words);
    Result point(const std::vector<std::string>& words);
    Result tapat(const std::vector<std::string>& words);
    Result drag(const std::vector<std::string>& words);
    Result wheel(const std::vector<std::string>& words);
    Result key(const std::vector<std::string>& words);
    Result type(const std::vector<std::string>& words);
    Result raise(const std::vector<std::string>& words);
    Result tellConsole(const std::vector<std::string>& words);
    Result give(const std::vector<std::string>& words);
    Result shot(const std::vector<std::string>& words);
    Result tree(const std::vector<std::string>& words);
    Result expect(const std::vector<std::string>& words);
    Result dialog(const std::vector<std::string>& words);
    Result quit(const std::vector<std::string>& words);
    Result happen(const std::vector<std::string>& words);

    std::size_t happening(const std::vector<std::string>& words) const;
    std::shared_ptr<stage::DisplayObject> find(const std::string& name) const;
    Result press(stage::Point point);
    bool hasLookedAt(stage::Point place);
    std::int64_t passed() const;  // since this instruction began

    platform::Platform& platform_;
    const std::string name_;
    std::vector<Instruction> script_;
    std::size_t next_ = 0;
    std::int64_t since_ = -1;
    int step_ = 0;  // within a tap or drag
    stage::Point pressedAt_, seenAt_;
    std::int64_t seenSince_ = -1;
    std::vector<std::string> heard_;
    std::size_t consumed_ = 0;
};

}  // namespace debug
