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
    const bool isShared = &operation == &openSession || &operation == &closeSession;
    return isShared ? base::Value::List{network.value} : base::Value::List();
}

void NetworkSession::open(const base::Value& settings, Ended opened) {
    base::Value::List all = arguments(open_);
    all.push_back(settings);
    const auto answer = [this, opened = std::move(opened)](const SOMAResult& result) {
        if (result.status.succeeded()) opened_ = true, loadUser();
        if (!result.status.isMappingConflict()) return opened(result);
        const auto settled = [opened, result] { opened(result); };
        sdk_.call(setIDMappingConflictResolution, network, {SOMAIDMappingConflictResolution().value}, settled);
    };
    sdk_.call(open_, network, std::move(all), base::guarded(this, answer));
}

void NetworkSession::close(Ended closed) {
    const auto answer = [this, closed = std::move(closed)](const SOMAResult& result) {
        opened_ = sdk_.isSNLoggedIn(network);
        if (!opened_) friends.clear(), user = nullptr;
        closed(result);
    };
    sdk_.call(close_, network, arguments(close_), base::guarded(this, answer));
}

void NetworkSession::loadFriends(Ended loaded) {
    const auto answer = [this, loaded = std::move(loaded)](const SOMAResult& result) {
        friends = readUsers(result.payload);
        sortByName(friends);
        loaded(result);
    };
    sdk_.call(getFriends, network, {network.value, SOMAFriendFilter::NONE, base::Value::record(), 0, mostFriends},
              base::guarded(this, answer));
}

void NetworkSession::loadUser() {
    const auto answer = [this](const SOMAResult& result) {
        if (const SOMAUsers users = readUsers(result.payload); !users.empty()) user = users.front();
    };
    sdk_.call(getCurrentUser, network, {network.value}, base::guarded(this, answer));
}

}  // namespace social
