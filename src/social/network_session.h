#pragma once
#include <memory>

#include "social/soma/soma_controller.h"
#include "social/soma/soma_user.h"

namespace social {

// The player's session in one social network.
class NetworkSession : public base::Object {
public:
    using Ended = base::Callback<void(const SOMAResult& result)>;

    // Some networks have calls of their own, which don't name them.
    NetworkSession(SOMAController& sdk, SOMASocialNetwork network, const SOMAOperation& open = openSession,
                   const SOMAOperation& close = closeSession)
        : network(network), sdk_(sdk), open_(open), close_(close) {}

    const SOMASocialNetwork network;
    std::shared_ptr<SOMAUser> user;  // who is signed in there, as soon as the network has told
    SOMAUsers friends, neighbors;    // by name

    bool isAuthorized() const { return sdk_.isSNAuthorized(network); }
    bool isLoggedIn() const { return opened_ && sdk_.isSNLoggedIn(network); }  // what answers too late doesn't count

    // An account that belongs to another player stays his: the status tells of the conflict, and nothing has changed.
    void open(const base::Value& settings, Ended opened);
    void close(Ended closed);
    void loadFriends(Ended loaded);
    void loadNeighbors(Ended loaded);
    using Found = base::Callback<void(SOMAStatus status, const SOMAUsers& users)>;
    void findFriends(SOMAFriendFilter filter, Found found);  // some of them, by name

private:
    base::Value::List arguments(const SOMAOperation& operation) const;
    void loadUser();
    void findPeople(const SOMAOperation& operation, base::Value::List arguments, Found found);

    SOMAController& sdk_;
    const SOMAOperation &open_, &close_;
    bool opened_ = false;
};

}  // namespace social
