#pragma once
#include <string>
#include <string_view>

#include "base/object.h"
#include "base/value.h"
#include "platform/timers.h"

namespace game {
class CorvaneContext;
}

namespace social {

// The player's friends: who plays, too, and who doesn't yet. There are none until somebody logs in to a network. Each is a record with an
// "id", a "name", and the key of a picture, "imgKey".
class Friends : public base::Object {
public:
    explicit Friends(game::CorvaneContext& context) : context_(context) {}
    void connect();

    const base::Value::List& getFriendsDataArray() const { return playing_.people; }
    const base::Value::List& getNonAppFriendsData() const { return others_.people; }
    void setFriends(base::Value::List playing, base::Value::List others = {});  // "friends_loaded" tells when all are known

    base::Value getFriendData(std::string_view id) const;  // also the player's own; of anybody else nothing but the id
    base::Value getFriendByImgKey(std::string_view key, bool isAppFriend) const;
    std::string nameOf(std::string_view id) const { return getFriendData(id)["name"].text(); }
    std::string ownId() const;  // in the network, or as the page knows the player; "" without a login

    void initUserDataLoad();  // unless they are known
    void friendsReset();      // somebody else may play now
    // "high_score_img_loaded" tells the key of the picture, or "non_app_friend_img_loaded".
    void loadFriendProfilePic(const base::Value& person, bool isAppFriend = true);

private:
    struct Table {
        base::Value::List people;
        bool loaded = false;
        int retries = 0;
    };
    void take(Table& table, base::Value::List people);
    void askPage();
    void takeOwnData(const std::string& key, const base::Value& people);
    void takeFromPage(const std::string& key, const base::Value& people);

    game::CorvaneContext& context_;
    Table playing_, others_;
    base::Value own_;  // as the page tells of the player
    int ownRetries_ = 0;
    platform::Timers::Timer silence_;
};

}  // namespace social
