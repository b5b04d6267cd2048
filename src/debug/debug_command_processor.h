#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "debug/console_word.h"

namespace frame {
class SystemContext;
}

namespace debug {

// Does what is typed into the console. Its own words are about the program: log, display tree, memory, a new start. Others bring words of
// their own (`ZestoriaDebugCommands`).
class DebugCommandProcessor : public base::Object {
public:
    struct Processor {
        std::string helpText;  // the list that is always the same; the lines of all other words follow those of everybody
        std::string otherWords;
        std::function<Outcome(const std::string& text)> processConsoleCommand;
    };
    // A code that switches the game's autoplay on for some players, wherever they are.
    struct Autoplay {
        std::string accessCode;
        std::set<std::string> players;
    };
    DebugCommandProcessor(frame::SystemContext& context, Autoplay autoplay);

    void addProcessor(Processor processor) { processors_.push_back(std::move(processor)); }
    Outcome processConsoleCommand(const std::string& text);
    std::string helpText() const;

    void answer(std::string_view line) const;  // is seen whatever the log's filter says
    void dumpTree(const std::string& title, const std::string& name, bool visibleOnly) const;
    void setFilter(const std::string& filter) const;
    void paint(const std::string& name, bool on) const;
    Outcome outcome{};  // of the word that acts
    frame::SystemContext& context;

private:
    void switchAutoplay(const std::string& option) const;

    const Autoplay autoplay_;
    std::vector<Processor> processors_;
};

}  // namespace debug
