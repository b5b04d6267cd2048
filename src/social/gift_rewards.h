#pragma once

namespace game {
class CorvaneContext;
}

namespace social {

class SOMARequest;

// Gives the player what a gift is worth. Which value that is and how much of it, the content says, never who has sent it.
void creditGift(game::CorvaneContext& context, const SOMARequest& gift);

}  // namespace social
