#pragma once
#include "localserver/commands.h"

// The friends and strangers of "world.json", who play, too. How far they are follows from their habits and the time alone; what they do
// in answer to the player waits in the records until it is due.
namespace localserver {

struct Friend {
    std::string id;
    int level = 0;                // highest that is open
    std::int64_t helpsAfter = 0;  // seconds
    bool returnsGifts = false;
};
std::vector<Friend> friendsWhoPlay(const Asked& asked);
base::Value::List peopleOf(const Content& content);                   // the friends, also those who don't play, and who has a phone here
bool isSomebody(const Asked& asked, const std::string& player);       // one of them, or somebody who plays on this server
bool givesAtOnce(const Asked& asked, const std::string& player);      // whatever somebody asks for: a page answers for him
bool playsElsewhere(const Asked& asked, const std::string& account);  // a friend who plays has a phone and progress of his own

std::optional<std::string> portraitOf(const Content& content, const std::string& person);  // as `Content::picture`
std::string highScoresOf(const Asked& asked, const Friend& person);                        // "120|80", level by level
// On a board of which so much is over: 0 to 1.
std::int64_t boardScoreOf(const Friend& person, const std::string& board, double share);

// What players ask of each other, as numbers that the networks have for it. `item`: the value that a gift is about, or the gate that needs
// cooks. A request that is sent reaches somebody who plays on this server, or a friend of the world, who answers in time. One that is put
// only waits for its receiver's answer.
enum class Request { invite, gift, staffing, materials };
base::Value giftOf(const Asked& asked, const std::string& item);            // as the game hears of it; none for what nobody can give
bool canBeSent(const Asked& asked, Request type, const std::string& item);  // there is such a gift, or such a gate
void putRequest(Asked& asked, const std::string& sender, const std::string& receiver, Request type, const std::string& item);
void sendRequest(Asked& asked, const std::string& sender, const std::string& receiver, Request type, const std::string& item);
void help(Asked& asked, const std::string& player, const std::string& gate, const std::string& helper);  // he cooks at the player's gate

void letWorldAnswer(Asked& asked, const std::string& player);  // what has become due for a player since the last time

}  // namespace localserver
