#pragma once
#include <deque>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "stage/picture.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class Container;
}

namespace social {

class SOMAUser;

// Somebody's face in the frame that the art has for it. A helper's stands there until the network has sent it, and stays where it has none,
// or where the content wants none to be loaded. That doesn't hold for the cup.
void showPortrait(game::CorvaneContext& context, std::string_view id, stage::Container* frame, bool isOnCup = false);
void showPortrait(game::CorvaneContext& context, const SOMAUser& user, stage::Container* frame);
// The picture of somebody who is no friend: the face of whom the player knows from the game. It has to be loaded before it shows.
std::string strangersPortrait(const game::CorvaneContext& context, const SOMAUser& stranger);

// Asks the networks for faces a few at a time: a list of 300 friends opens at once, and fills from the top.
class PortraitQueue : public base::Object {
public:
    explicit PortraitQueue(game::CorvaneContext& context) : context_(context) {}
    void add(std::string_view id, base::Callback<void(const stage::Picture&)> shown);

private:
    void askNext();

    struct Face {
        std::string id;
        base::Callback<void(const stage::Picture&)> shown;
    };
    game::CorvaneContext& context_;
    std::deque<Face> waiting_;
};

}  // namespace social
