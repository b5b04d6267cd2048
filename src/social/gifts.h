#pragma once
#include <string>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_request.h"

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

    // Gives the player what a gift is worth. Which value that is and how much of it, the content says, never who has sent it.
    void credit(const std::string& item) const;

    // Gifts that a network has to hand over first. Each is written down before it is asked for, and struck off as the player gets it: so
    // it comes once, also when the answer is late or the game ends before. These go with the player to the next phone.
    SOMARequests expect(const SOMARequests& gifts);  // gives those that weren't expected yet
    void receive(const SOMARequests& gifts);
    void forget(const SOMARequests& gifts);    // the network hasn't accepted them
    void settle(const SOMARequests& waiting);  // all that still wait in the network: what is gone from there has been accepted

    // When the player last sent that friend one, in seconds of the server's time; 0: never
    double getLastGiftTimestamp(const std::string& friendId) const;
    void setLastGiftTimestamp(const std::string& friendId);
    void sent(const std::vector<std::string>& friendIds);  // "gifts_sent" tells the map whom the player has thought of

private:
    base::Value expected() const;
    void keep(const base::Value& expected);
    void receive(const std::string& id);
    void acceptGift(const std::string& id, int increment);

    game::CorvaneContext& context_;
};

}  // namespace social
