#pragma once
#include <string>

#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace social {

// What friends and the makers of the game give to the player comes in here, and when he last thought of them.
class Gifts : public base::Object {
public:
    explicit Gifts(game::CorvaneContext& context) : context_(context) {}
    void connect();

    void handleAcceptedGifts(const base::Value& gifts);

    // In seconds of the server's time; 0: never
    double getLastGiftTimestamp(const std::string& friendId) const { return getScalar(lastGift, friendId); }
    void setLastGiftTimestamp(const std::string& friendId) { setToNow(lastGift, friendId); }
    void invited(const std::string& friendId) { setToNow(lastInvitation, friendId); }
    bool canInvite(const std::string& friendId) const;  // not again at once

private:
    static constexpr const char *lastGift = "ps_last_gift_ts_", *lastInvitation = "ps_last_invite_ts_";
    double getScalar(const char* what, const std::string& friendId) const;
    void setToNow(const char* what, const std::string& friendId);
    void acceptGift(const std::string& id, int increment);

    game::CorvaneContext& context_;
};

}  // namespace social
