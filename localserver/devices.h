#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "localserver/records.h"

namespace localserver {

struct Content;

// Several devices of one player may be open at once, and none knows what the others do. So what counts is the difference between what a
// device tells and what it has believed (`Records::believed`), beside all that others have changed meanwhile:
//
// - Amounts, which have a row in "PlayerScalar" or "PowerUps", and the finds of a collection add up.
// - Energy grows on each device by itself: it doesn't rise above what this one has, or what is here.
// - Of anything else, such as a level's state, the larger one counts, unless the device has set it back.
//
// Whoever plays on one device alone believes what is here, and what it tells counts as it stands. Of one that comes back after 20 others
// nobody knows what it has believed: of each value the larger one counts until it has logged in.
class Device {
public:
    // Nobody's, "" and "", is fine where nothing is told.
    Device(Records& records, const Content& content, const std::string& player, const std::string& id)
        : player(player), id(id), records_(records), content_(content) {}

    // A value as it is there since that time. Without one it comes by a command, and counts only while no device tells it beside them.
    void tell(const std::string& key, const base::Value& value, std::int64_t time = 0);

    // What was played on it as somebody else, too: of each value the larger one counts, so nothing is lost, and nothing counts twice.
    void takeAlong(const std::string& other, std::int64_t now);

    // The game adds to its values what an answer credits, and the messages in it. Until it tells otherwise, it is believed to have got it.
    void hear(const base::Value& answer);
    // It hasn't: it asks for the answer again. So this is missing in the values that it tells now.
    void miss(const base::Value& answer) { addCredits(missing_, answer); }

    const std::string player, id;

private:
    bool takeRoom(const std::string& key, const base::Value& value, const base::Value& before);  // false: there is none
    static void addCredits(base::Value& sums, const base::Value& answer);

    base::Value missing_ = base::Value::record();
    std::optional<std::int64_t> length_;  // of all that the player keeps
    std::optional<bool> isForgotten_;
    bool hasComplained_ = false;
    Records& records_;
    const Content& content_;
};

}  // namespace localserver
