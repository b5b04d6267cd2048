#pragma once
#include <string>

#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace social {

// What friends and the makers of the game give to the player comes in here.
class Gifts : public base::Object {
public:
    explicit Gifts(game::CorvaneContext& context) : context_(context) {}
    void connect();

    void handleAcceptedGifts(const base::Value& gifts);

private:
    void acceptGift(const std::string& id, int increment);

    game::CorvaneContext& context_;
};

}  // namespace social
