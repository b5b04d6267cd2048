#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "debug/console_word.h"
#include "debug/placement_tool_util.h"
#include "stage/event.h"

namespace game {
class CorvaneContext;
}

namespace debug {

// The console's words about the game: the player's values, levels, popups, dates. Their tables stand in `zestoria_debug_commands.cpp` and
// `console_popups.cpp`.
class ZestoriaDebugCommands : public base::Object {
public:
    explicit ZestoriaDebugCommands(game::CorvaneContext& context);
    ~ZestoriaDebugCommands() override;

    static std::string helpText();
    static std::string otherWords();
    Outcome processConsoleCommand(const std::string& text);

    Outcome openPopup(const std::string& word);  // outside the conditions under which the game would
    static std::string popupNames();

    game::CorvaneContext& context;
    Outcome outcome{};  // of the word that acts

    // For the words
    void log(std::string_view line) const;
    void raise(std::string_view event) const;
    void setScalar(const std::string& key, double value) const;  // tells the server at once
    void addScalar(const std::string& key, double amount) const;
    void setString(const std::string& key, const std::string& text) const;
    bool playLevel(int sequence) const;  // false when there is none
    void sendAtOnce(bool on);            // commands, also during a level
    PlacementToolUtil placement;

    std::map<std::string, double, std::less<>> flags;  // that the game doesn't look at
    std::vector<std::string> levelsToPlay;             // by "autostart", as the numbers of the levels

private:
    void endLevel() const;
    void earnCoins(const std::string& key, const base::Value& coins) const;
    void keyPressed(stage::Event& event);

    base::Hold commandsPass_;
};

// The tree below a container, for those who look at the developer's trace.
void displayObjectTreeDebug(const stage::Container& container);

}  // namespace debug
