#include "social/friends.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "map/high_scores.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"

namespace social {

void Friends::connect() {
    context_.dispatcher->addKeyListener("social_friends_changed", base::on<&Friends::load>(this));
    context_.dispatcher->addKeyListener("meta.data.ready", base::on<&Friends::load>(this));  // somebody else may play now
    context_.viewMaster->game.loadFriendProfilePic = [this](const base::Value& person) { loadPicture(person); };
}

void Friends::load() {
    base::Value::List friends = context_.nativeShell->social->getFacebookFriendsData();
    for (base::Value& person : friends) person.set("imgKey", "fb.pic." + person["id"].text());
    if (!friends.empty() || !friends_.empty()) setFriends(std::move(friends));
}

void Friends::setFriends(base::Value::List friends) {
    friends_ = std::move(friends);
    context_.highScores->resetFriendHighScores();
    context_.highScores->loadHighScores();
}

std::string Friends::nameOf(std::string_view id) const {
    const auto person = std::ranges::find_if(friends_, [&](const base::Value& one) { return one["id"].text() == id; });
    return person == friends_.end() ? "" : (*person)["name"].text();
}

std::string Friends::ownId() const {
    const auto user = context_.nativeShell->social->getCurrentUser();
    return user ? user->getID(SOMASocialNetwork::FACEBOOK) : "";
}

void Friends::loadPicture(const base::Value& person) {
    if (!context_.metaData->getConstantsBoolean("c_load_facebook_images")) return;
    const std::string key = person["imgKey"].text();
    context_.nativeShell->social->getFacebookPhoto(person["id"].text(), base::guarded(this, [this, key](const stage::Picture& photo) {
                                                       if (!photo) return;
                                                       context_.assetHash->putBitmapData(key, photo);
                                                       context_.dispatcher->dispatchKeyEvent("high_score_img_loaded", key);
                                                   }));
}

}  // namespace social
