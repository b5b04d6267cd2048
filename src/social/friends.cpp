#include "social/friends.h"

#include <utility>

#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "map/high_scores.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"

namespace social {

void Friends::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    bus.addKeyListener("social_friends_changed", base::on<&Friends::load>(this));
    bus.addKeyListener("meta.data.ready", base::on<&Friends::load>(this));  // somebody else may play now
    bus.addKeyListener("friends.data", base::on<&Friends::takeFromPage>(this));
    context_.viewMaster->game.loadFriendProfilePic = [this](const base::Value& person) { loadPicture(person); };
}

void Friends::load() {
    if (context_.platform->page->available()) return context_.room<KLVServices>().getAppFriends();
    base::Value::List friends = context_.nativeShell->social->getFacebookFriendsData();
    if (!friends.empty() || !friends_.empty()) setFriends(std::move(friends));
}

void Friends::takeFromPage(const std::string&, const base::Value& people) {
    base::Value::List friends;
    for (const auto& [id, person] : people.entries())
        friends.push_back(base::Value::record({{"id", id}, {"name", person["first_name"].text()}, {"url", person["pic_square"].text()}}));
    setFriends(std::move(friends));
}

void Friends::setFriends(base::Value::List friends) {
    friends_ = std::move(friends);
    for (base::Value& person : friends_)
        if (!person.has("imgKey")) person.set("imgKey", "fb.pic." + person["id"].text());
    context_.highScores->resetFriendHighScores();
    context_.highScores->loadHighScores();
}

// A phone's network hands the picture over. On the web it has an address.
void Friends::loadPicture(const base::Value& person) {
    if (!context_.metaData->getConstantsBoolean("c_load_facebook_images")) return;
    const std::string key = person["imgKey"].text(), address = person["url"].text();
    const ISocialNetworks::Photo loaded = base::guarded(this, [this, key](const stage::Picture& photo) {
        if (!photo) return;
        context_.assetHash->putBitmapData(key, photo);
        context_.dispatcher->dispatchKeyEvent("high_score_img_loaded", key);
    });
    if (!context_.platform->page->available()) return context_.nativeShell->social->getFacebookPhoto(person["id"].text(), loaded);
    context_.assetLoader->load({.type = assets::TYPE_EXT_DOB, .key = key, .url = address, .downgradeError = true},
                               [loaded](const assets::LoadItem& item) { loaded(item.picture); });
}

}  // namespace social
