#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "base/object.h"
#include "frame/awaited.h"
#include "hub/native_extension.h"
#include "social/soma/soma_values.h"

namespace frame {
class SystemContext;
}

namespace social {

// Something that the SDK does. `patience`: how long the game waits for it, in milliseconds. Where a network may show a box of its own,
// people need time to read it.
struct SOMAOperation {
    const char* name;
    std::int64_t patience = 15000;
};

inline constexpr std::int64_t patienceWithPeople = 120000;
inline constexpr SOMAOperation openSession{"openSession"}, closeSession{"closeSession"},
    openFacebookSession{"openFacebookSession", patienceWithPeople}, closeFacebookSession{"closeFacebookSession"},
    openGameCenterSession{"openGameCenterSession", patienceWithPeople}, closeGameCenterSession{"closeGameCenterSession"},
    getCurrentUser{"getCurrentUser"}, getFriends{"getFriends"}, getUsersByIDs{"getUsersByIDs"},
    getUserPhotoThumbnail{"getUserPhotoThumbnail"}, publishActivity{"publishActivity", patienceWithPeople}, getRequests{"getRequests"},
    sendRequest{"sendRequest", patienceWithPeople}, replyRequests{"replyRequests"}, unlockAchievement{"unlockAchievement"},
    viewAchievements{"viewAchievements"}, setIDMappingConflictResolution{"setIDMappingConflictResolution"};

// The game's only way to the social SDK. Its native half, the extension "com.orbelle.soma", answers a call twice: at once whether it
// will do it, and later with the result. Who calls gets one answer, never inside the call, whatever the SDK does.
class SOMAController : public base::Object {
public:
    static constexpr const char* EXTENSION_ID = "com.orbelle.soma";
    using Answered = base::Callback<void(const SOMAResult& result)>;

    explicit SOMAController(frame::SystemContext& context);
    ~SOMAController() override;

    // Opens the SDK. Before that, and where there is none, all calls fail.
    SOMAStatus initializeLibrary(const base::Value& settings);

    // `network`: whose answer counts.
    void call(const SOMAOperation& operation, SOMASocialNetwork network, base::Value::List arguments, Answered answered);

    bool isSNAuthorized(SOMASocialNetwork network) { return ask("isSNAuthorized", {network.value}) == true; }  // the player has agreed
    bool isSNLoggedIn(SOMASocialNetwork network) { return ask("isSNLoggedIn", {network.value}) == true; }

private:
    // With the number of the call. The empty value where there is no SDK.
    base::Value ask(const char* function, base::Value::List arguments);
    void heard(const std::string& code, const std::string& level);
    void invoked(const std::string& reason, const base::Value::List& arguments);
    void activated();

    frame::SystemContext& context_;
    const std::shared_ptr<hub::ValtaraExtensionContext> extension_;
    bool open_ = false;
    std::uint64_t calls_ = 0;
    struct Waiting {
        frame::Awaited<SOMAResult> answer;
        SOMASocialNetwork network;
    };
    std::map<std::string, Waiting> waiting_;  // by the number of the call
    platform::Timers::Timer becomesActive_;
};

}  // namespace social
