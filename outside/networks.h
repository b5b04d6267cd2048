#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>

#include "outside/achievements.h"
#include "outside/people.h"

namespace outside {

// The native half of "com.orbelle.soma": a test network with friends who play, too, and the game services that know achievements. Who is
// signed in belongs to the phone; what the networks know lies on the game server, so that a second phone sees the same.
//
// Each call begins with its number. It answers a status at once. When the results are there, the status event "executeAsyncCallback"
// names the number, and "retrieveResult" hands them to the function that it brings.
class Networks : public Half {
public:
    Networks(World& world, Achievements& achievements) : world_(world), achievements_(achievements) {}
    ~Networks() override;

    base::Value call(std::string_view function, const base::Value::List& arguments) override;

    // Somebody else signs in to the phone itself: a friend, or after that the player again. Gives what the phone says about it.
    static std::string changeAccounts(World& world, std::string friendId);

private:
    // What a network has to say: a status, where something went wrong, or else its news.
    using Say = base::Callback<void(const base::Value& news)>;
    struct Asked {
        std::string function;
        base::Value::List arguments;  // behind the number
        Say say;
    };
    using Handler = void (Networks::*)(const Asked& asked);
    static const std::map<std::string, Handler, std::less<>> handlers;

    void openFacebook(const Asked& asked);
    void open(const Asked& asked);
    void close(const Asked& asked);
    void currentUser(const Asked& asked);
    void friends(const Asked& asked);
    void usersByIds(const Asked& asked);
    void photo(const Asked& asked);
    void requests(const Asked& asked);
    void reply(const Asked& asked);
    void send(const Asked& asked);
    void unlockAchievement(const Asked& asked);
    void viewAchievements(const Asked& asked);
    void nothing(const Asked& asked) { asked.say(0); }

    void begin(const std::string& id, std::string function, base::Value::List arguments);
    void askToLogIn(const Say& agreed);
    void join(const Asked& asked, int network, base::Callback<void()> joined);
    base::Value answerAtOnce(std::string_view function, int network) const;
    void askServer(std::string_view command, base::Value arguments, const Say& say);
    bool isIn() const { return world_.kept().get(sessionKey).text() == "in"; }
    base::Value userOf(const base::Value& person) const;
    std::string account() const { return isIn() ? owner(world_)["id"].text() : ""; }

    static constexpr const char* sessionKey = "facebook";  // "in", or "out" after signing out: then the network doesn't ask again

    World& world_;
    Achievements& achievements_;
    std::string server_;
    std::set<int> open_;                                // sessions
    std::map<std::string, base::Value::List> results_;  // by the number of the call
    base::Callback<void(int)> box_;
    Say signsIn_;  // in the browser of an iPhone
};

}  // namespace outside
