#include "social/isocial_networks.h"

#include <algorithm>

namespace social {
namespace {

constexpr SOMASocialNetwork facebook = SOMASocialNetwork::FACEBOOK;

SOMAUsers only(SOMAUsers users, bool playing) {
    std::erase_if(users, [playing](const auto& user) { return user->isPlaying() != playing; });
    return users;
}

// Who has no first name is called by whatever name there is.
base::Value::List recordsOf(const SOMAUsers& users) {
    base::Value::List records;
    for (const auto& user : users) {
        const std::string id = user->getID(facebook), first = user->getFirstName(facebook);
        if (!id.empty())
            records.push_back(base::Value::record(
                {{"id", id}, {"name", first.empty() ? getPreferredName(*user) : first}, {"url", user->getUserPictureURL(facebook)}}));
    }
    return records;
}

}  // namespace

SOMAUsers ISocialNetworks::getAppUsers() const { return only(getFacebookFriendsAsSOMAUsers(), true); }
SOMAUsers ISocialNetworks::getNonAppUsers() const { return only(getFacebookFriendsAsSOMAUsers(), false); }

base::Value::List ISocialNetworks::getFacebookFriendsData() const { return recordsOf(getAppUsers()); }
base::Value::List ISocialNetworks::getFacebookNonAppFriendsData() const { return recordsOf(getNonAppUsers()); }

bool ISocialNetworks::canSendGiftsToUser(const SOMAUser& user) const {
    const SOMAUserAccountInfo info = account();
    return info.sentGiftLimit() == 0 || info.getSentGiftCount(user.getID(facebook)) < info.sentGiftLimit();
}

SOMAUsers ISocialNetworks::filterFriendsBySentLimits(const SOMAUsers& users) const {
    SOMAUsers allowed;
    std::ranges::copy_if(users, std::back_inserter(allowed), [this](const auto& user) { return canSendGiftsToUser(*user); });
    return allowed;
}

}  // namespace social
