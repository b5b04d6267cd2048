#include "social/friends.h"

#include <utility>

#include "game/corvane_context.h"
#include "map/high_scores.h"

namespace social {

void Friends::setFriends(base::Value::List friends) {
    friends_ = std::move(friends);
    context_.highScores->resetFriendHighScores();
    context_.highScores->loadHighScores();
}

}  // namespace social
