#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "base/object.h"
#include "frame/awaited.h"
#include "hub/native_extension.h"
#include "platform/game_function.h"
#include "social/soma/soma_complete_event.h"

namespace frame {
class SystemContext;
}

namespace social {

// How long the game waits for an answer, in milliseconds. While a box shows, it may be the network's, and people need time to read it.
inline constexpr std::int64_t usualPatience = 15000, patienceWithPeople = 120000;

// Something that the SDK does.
struct SOMAOperation {
    const char* name;
    std::int64_t patience = usualPatience;
    enum class Kit { phones, ios, none } kit = Kit::phones;  // whose can do it; all others don't support it
};

inline constexpr auto onIOS = SOMAOperation::Kit::ios, nowhere = SOMAOperation::Kit::none;

// Sessions
inline constexpr SOMAOperation openSession{"openSession"}, closeSession{"closeSession"}, openFacebookSession{"openFacebookSession"},
    closeFacebookSession{"closeFacebookSession"}, openGameCenterSession{"openGameCenterSession", usualPatience, onIOS},
    closeGameCenterSession{"closeGameCenterSession", usualPatience, onIOS},
    openGooglePlusSession{"openGooglePlusSession", usualPatience, nowhere},
    closeGooglePlusSession{"closeGooglePlusSession", usualPatience, nowhere},
    setIDMappingConflictResolution{"setIDMappingConflictResolution"};

// People
inline constexpr SOMAOperation getCurrentUser{"getCurrentUser"}, getFriends{"getFriends"}, getFacebookFriends{"getFacebookFriends"},
    getGameCenterFriends{"getGameCenterFriends", usualPatience, onIOS}, getNeighbors{"getNeighbors"}, getStrangers{"getStrangers"},
    getUsersByIDs{"getUsersByIDs"}, getUserPhotoThumbnail{"getUserPhotoThumbnail"}, changePlayerHandle{"changePlayerHandle"};

// What they send each other, and show
inline constexpr SOMAOperation getRequests{"getRequests"}, getRequestsByType{"getRequestsByType"}, replyRequests{"replyRequests"},
    sendRequest{"sendRequest", patienceWithPeople}, publishActivity{"publishActivity", patienceWithPeople},
    publishActivityWithDialog{"publishActivityWithDialog", patienceWithPeople}, setLeaderboardScore{"setLeaderboardScore"},
    unlockAchievement{"unlockAchievement"}, viewAchievements{"viewAchievements"};

// The game's only way to the social SDK. Its native half, the extension "com.orbelle.soma", answers a call twice: at once whether it
// will do it, and later with the result. Who calls gets one answer, never inside the call, whatever the SDK does. A computer has no such
// half: nobody is signed in there, and there is nothing to be had.
class SOMAController : public base::Object {
public:
    static constexpr const char* EXTENSION_ID = "com.orbelle.soma";
    using Answered = base::Callback<void(const SOMAResult& result)>;

    explicit SOMAController(frame::SystemContext& context);
    ~SOMAController() override;

    // Opens the SDK. Before that, and where there is none, all calls fail.
    SOMAStatus initializeLibrary(const base::Value& settings);

    // With the arguments that the SDK wants. `network`: whose answer counts.
    void call(const SOMAOperation& operation, SOMASocialNetwork network, base::Value::List arguments, Answered answered);

    bool isSNAuthorized(SOMASocialNetwork network) { return ask("isSNAuthorized", {network.value}) == true; }  // the player has agreed
    bool isSNLoggedIn(SOMASocialNetwork network) { return ask("isSNLoggedIn", {network.value}) == true; }
    SOMASessionState getSessionState(SOMASocialNetwork network) { return ask("getSessionState", {network.value}).toInt(); }
    std::string getSessionToken(SOMASocialNetwork network) { return ask("getSessionToken", {network.value}).text(); }
    std::string getPlayerHandle() { return ask("getPlayerHandle", {}).text(); }  // what the community calls the player
    double getRunFrameInterval() { return ask("getRunFrameInterval", {}).number(); }
    SOMAStatus setRunFrameInterval(double interval) { return readStatus(ask("setRunFrameInterval", {interval}), SOMASocialNetwork::ALL); }

    // Whatever is done, also what nobody waits for.
    base::ListenerList<void(const SOMACompleteEvent& event)> completed{"social networks"};

private:
    bool supports(const SOMAOperation& operation) const;
    // With the number of the call. The empty value where there is no SDK.
    base::Value ask(const char* function, base::Value::List arguments);
    void heard(const std::string& code, const std::string& level);
    void fetchResults(const std::string& call);
    void invoked(const std::string& reason, const base::Value::List& arguments);
    void activated();
    void boxChanged();

    frame::SystemContext& context_;
    const std::shared_ptr<hub::ValtaraExtensionContext> extension_;
    bool open_ = false;
    std::uint64_t calls_ = 0;
    struct Waiting {
        frame::Awaited<SOMAResult> answer;
        std::shared_ptr<platform::GameFunction> take;  // the results
        std::int64_t patience;
    };
    std::map<std::string, Waiting> waiting_;  // by the number of the call
    platform::Timers::Timer becomesActive_;
};

}  // namespace social
