#pragma once
#include <string>

#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace social {

// Who of the player's friends plays, too. There are none until somebody logs in to a network; then `HighScores` asks how far they are.
class Friends : public base::Object {
public:
    explicit Friends(game::CorvaneContext& context) : context_(context) {}
    void connect();

    // Records with an "id", a "name", and the key of a picture, "imgKey"
    const base::Value::List& getFriendsDataArray() const { return friends_; }
    void setFriends(base::Value::List friends);

private:
    void load();
    void takeFromPage(const std::string& key, const base::Value& people);
    void loadPicture(const base::Value& person);

    game::CorvaneContext& context_;
    base::Value::List friends_;
};

}  // namespace social
