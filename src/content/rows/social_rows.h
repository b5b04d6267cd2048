#pragma once
#include "content/row_data.h"

namespace content {

// What friends give each other; the uid is "gift_" and the player's value that grows.
struct GiftsVO : BaseVO {
    std::string scalar, title;
    std::int32_t quantity = 0;

    void init(const RowData& row) override {
        row.read("scalar", scalar);
        row.read("title", title);
        row.read("quantity", quantity);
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

    void init(const RowData& row) override {
        row.read("title", title);
        row.read("desc", desc);
        row.read("image_path", imagePath);
        row.read("sender_rewards", senderRewards);
        row.read("receiver_rewards", receiverRewards);
    }
};

}  // namespace content
