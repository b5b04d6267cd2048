/*
 * Opens and closes one network's session through the SDK, and keeps the player, friends and
 * neighbours that belong to it. Opening sets opened_ and then asks for the user; friends and
 * neighbours are loaded only on request. Closing empties all three once the SDK confirms that
 * nobody is signed in. Lists of people pass through findPeople, which sorts them by name.
 */
#include "social/network_session.h"

namespace social {
namespace {

constexpr int mostFriends = 200;

SOMAUsers readUsers(const base::Value& list) {
    SOMAUsers users;
    for (const base::Value& item : list.items())
        if (const auto user = item.object<SOMAUser>()) users.push_back(user);
    return users;
}

}  // namespace

base::Value::List NetworkSession::arguments(const SOMAOperation& operation) const {
    // Operations are compared by address, not by content. The shared ones need to be told the
    // network, so opening sends the network and then the settings; a network's own operation gets
    // the settings alone.
    const bool isShared = &operation == &openSession || &operation == &closeSession;
    return isShared ? base::Value::List{network.value} : base::Value::List();
}

void NetworkSession::open(const base::Value& settings, Ended opened) {
    base::Value::List all = arguments(open_);
    all.push_back(settings);
    const auto answer = [this, opened = std::move(opened)](const SOMAResult& result) {
        // Set before the caller is told, so isLoggedIn can already be true in its callback. The
        // user comes with a later answer and may still be null there.
        if (result.status.succeeded()) opened_ = true, loadUser();
        if (!result.status.isMappingConflict()) return opened(result);
        // On a mapping conflict the caller waits until the resolution call has ended, and then
        // gets the first result, still with the conflict in its status.
        const auto settled = [opened, result] { opened(result); };
        sdk_.call(setIDMappingConflictResolution, network, {SOMAIDMappingConflictResolution().value}, settled);
    };
    sdk_.call(open_, network, std::move(all), base::guarded(this, answer));
}

void NetworkSession::close(Ended closed) {
    const auto answer = [this, closed = std::move(closed)](const SOMAResult& result) {
        // The SDK is asked instead of trusting the status: if the player is still signed in after
        // a failed logout, the friends and the user stay.
        opened_ = sdk_.isSNLoggedIn(network);
        if (!opened_) friends.clear(), neighbors.clear(), user = nullptr;
        closed(result);
    };
    sdk_.call(close_, network, arguments(close_), base::guarded(this, answer));
}

void NetworkSession::findPeople(const SOMAOperation& operation, base::Value::List arguments, Found found) {
    sdk_.call(operation, network, std::move(arguments), [found = std::move(found)](const SOMAResult& result) {
        SOMAUsers users = readUsers(result.payload);
        sortByName(users);
        found(result.status, users);
    });
}

void NetworkSession::findFriends(SOMAFriendFilter filter, Found found) {
    findPeople(getFriends, {network.value, filter.value, base::Value::record(), 0, mostFriends}, std::move(found));
}

void NetworkSession::loadFriends(Ended loaded) {
    findFriends({}, base::guarded(this, [this, loaded = std::move(loaded)](SOMAStatus status, const SOMAUsers& users) {
                    // Replaced before loaded is called, so the callback can already read the new
                    // list.
                    friends = users;
                    loaded({status});
                }));
}

void NetworkSession::loadNeighbors(Ended loaded) {
    findPeople(getNeighbors, {network.value, SOMAFriendFilter().value, base::Value::record()},
               base::guarded(this, [this, loaded = std::move(loaded)](SOMAStatus status, const SOMAUsers& users) {
                   neighbors = users;
                   loaded({status});
               }));
}

void NetworkSession::loadUser() {
    const auto answer = [this](const SOMAResult& result) {
        // An answer without a user leaves the present one as it is.
        if (const SOMAUsers users = readUsers(result.payload); !users.empty()) user = users.front();
    };
    sdk_.call(getCurrentUser, network, {network.value}, base::guarded(this, answer));
}

}  // namespace social
