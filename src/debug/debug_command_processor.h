#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"

namespace frame {
class SystemContext;
}

namespace debug {

// Does what is typed into the console. Its own words are about the program: log, display tree, memory, a new start. Others bring words of
// their own (`ZestoriaDebugCommands`).
class DebugCommandProcessor : public base::Object {
public:
    struct Processor {
        std::string helpText;
        std::function<bool(const std::string& text)> processConsoleCommand;  // true: it has dealt with the text, and the console closes
    };
    // A code that switches the game's autoplay on for some players, wherever they are.
    struct Autoplay {
        std::string accessCode;
        std::set<std::string> players;
    };
    DebugCommandProcessor(frame::SystemContext& context, Autoplay autoplay);

    void addProcessor(Processor processor) { processors_.push_back(std::move(processor)); }
    bool processConsoleCommand(const std::string& text);  // true: the console closes
    std::string helpText() const;

    void answer(std::string_view line) const;  // is seen whatever the log's filter says
    void dumpTree(const std::string& title, const std::string& name, bool visibleOnly) const;
    void setFilter(const std::string& filter) const;
    void paint(const std::string& name, bool on) const;
    bool closes = false;  // after this word
    frame::SystemContext& context;

private:
    void switchAutoplay(const std::string& option) const;

    const Autoplay autoplay_;
    std::vector<Processor> processors_;
};

}  // namespace debug
