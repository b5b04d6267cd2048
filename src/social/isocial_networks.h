#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"

namespace stage {
class Container;
}

namespace social {

// Social networks and game services, as the shell of a platform offers them: `context.nativeShell->social`. What stands here is the
// answer where there are none: nobody is signed in, nobody has friends, and nothing happens.
class ISocialNetworks : public base::Object {
public:
    using Done = base::Callback<void()>;
    using Answer = base::Callback<void(const base::Value& result)>;

    virtual bool isFacebookLoggedIn() const { return false; }
    virtual bool facebookConnected() const { return false; }
    virtual void facebookConnect(Done /*connected*/, Done /*cancelled*/) {}
    virtual void logoutOfFBNetwork(Done) {}
    virtual bool isGCLoggedIn() const { return false; }
    virtual bool isGCEnabled() const { return false; }
    virtual bool isGPGSLoggedIn() const { return false; }
    virtual bool isGPGSEnabled() const { return false; }
    virtual bool isAmazonGameCircleReady() const { return false; }
    virtual std::string getViralsKey() const { return {}; }
    virtual void publishActivity(const base::Value& /*activity*/, Answer = {}) {}

    // Friends, their pictures, and what people send each other
    virtual base::Value::List getUserData() const { return {}; }
    virtual base::Value::List getFacebookFriendsData() const { return {}; }
    virtual base::Value::List getFacebookNonAppFriendsData() const { return {}; }
    virtual void getSocialNetworkUsersByPlayerIds(const std::vector<std::string>& /*playerIds*/, std::string_view /*network*/) {}
    virtual void getFacebookPhoto(std::string_view /*userId*/, const std::shared_ptr<stage::Container>& /*frame*/, Done = {}) {}
    virtual void getFBPhoto(std::string_view /*userId*/, const std::shared_ptr<stage::Container>& /*frame*/, Done = {}) {}
    virtual void sendGift(std::string_view /*supply*/, const base::Value::List& /*friends*/, Answer = {}, std::string_view /*name*/ = {}) {}
    virtual void sendRequest(std::string_view /*gift*/, const base::Value::List& /*friends*/, Answer = {}, std::string_view /*name*/ = {}) {
    }
    virtual void sendInvite(const base::Value::List& /*friends*/, Done /*sent*/ = {}, Done /*failed*/ = {}) {}
    virtual void createStrangerGiftManager() {}
    virtual void initStrangerGifting() {}
    virtual void sendStrangerGift(std::string_view /*gift*/) {}
    virtual void acceptAndSendStrangerGift(const base::Value& /*request*/) {}
    virtual void declineStrangerGift(const base::Value& /*request*/) {}
    virtual void acceptAndSendAllStrangerRequests() {}

    // The popups about them
    virtual std::uint32_t getMessageCenterCount() const { return 0; }
    virtual void showPopupMessageCenter(std::string_view /*tab*/ = {}) {}
    virtual void showPopupMessageCenterSelectFriendsForStaffing(std::string_view /*staffing*/) {}
    virtual void showPopupFacebookConnect(Done = {}) {}
};

}  // namespace social
