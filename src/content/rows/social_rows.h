#pragma once
#include "content/row_data.h"

namespace content {

// What friends give each other; the uid is "gift_" and the player's value that grows.
struct GiftsVO : BaseVO {
    std::string scalar, title;
    std::int32_t quantity = 0;
    std::string dynamic;  // "y": only in the land of the level below
    std::int32_t unlockLevelSeq = 0;

    void init(const RowData& row) override {
        row.read("scalar", scalar);
        row.read("title", title);
        row.read("quantity", quantity);
        row.read("dynamic", dynamic);
        row.read("unlock_level_seq", unlockLevelSeq);
    }
};

// Somebody of Zestoria's world who lends a stranger his face.
struct StrangerGiftingVO : BaseVO {
    std::string characterPortrait;

    void init(const RowData& row) override { row.read("character_portrait", characterPortrait); }
};

// What a player gets for each friend who comes with his code, and the friend, too. Its texts have gaps: "{*code*}", "{*link*}".
struct RedeemVO : BaseVO {
    std::string title, desc, imagePath;
    std::vector<std::string> senderRewards, receiverRewards;
    std::vector<std::string> senderConstraints;  // "1=fbConnected": only who is logged in gives codes away
    std::int32_t uidClaimLimit = 0;              // so many codes of others can somebody use; the game server counts them

    void init(const RowData& row) override {
        row.read("title", title);
        row.read("desc", desc);
        row.read("image_path", imagePath);
        row.read("sender_rewards", senderRewards);
        row.read("receiver_rewards", receiverRewards);
        row.read("sender_constraints", senderConstraints);
        row.read("uid_claim_limit", uidClaimLimit);
    }
};

// A day of the gifting calendar, and what friends give on it. The last one is the present for whoever has them all.
struct SocialGiftingVO : BaseVO {
    std::string collectionID, scalar, startDate, endDate, image, descr;
    std::int32_t order = 0, cost = 0;
    std::int32_t quantity = 1;  // of the present

    void init(const RowData& row) override {
        row.read("collectionId", collectionID);
        row.read("scalar", scalar);
        row.read("start_date", startDate);
        row.read("end_date", endDate);
        row.read("image", image);
        row.read("descr", descr);
        row.read("order", order);
        row.read("cost", cost);
        row.read("quantity", quantity);
    }
};

}  // namespace content
