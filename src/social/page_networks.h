#pragma once
#include <map>

#include "commands/preload_server_communication_manager.h"
#include "social/isocial_networks.h"

namespace frame {
class SystemContext;
}

namespace social {

// On a computer nobody is signed in. The site around the web version knows who plays, and what people look like.
class PageNetworks : public ISocialNetworks {
public:
    explicit PageNetworks(frame::SystemContext& context) : context_(context), server_(context) {}

    void initSocialNetworkManager(bool knowsAccount, Done ready) override;
    bool facebookConnected() const override;
    std::string getViralsKey() const override;
    void getFacebookPhoto(std::string_view id, Photo shown) override;
    void getUsersByIDs(const std::vector<std::string>& ids, base::Callback<void(const SOMAUsers&)> found) override;

private:
    frame::SystemContext& context_;
    commands::PreloadServerCommunicationManager server_;
    std::map<std::string, std::string, std::less<>> portraits_;  // their addresses, of people who are no friends
};

}  // namespace social
