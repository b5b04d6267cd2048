#pragma once
#include "content/row_data.h"

namespace content {

// A land that the newspaper tells of; the uid is "n_" and that of the land.
struct NewspaperLandVO : BaseVO {
    std::string landName, image;
    bool landNew = false;  // whatever is written there

    void init(const RowData& row) override {
        row.read("land_name", landName);
        row.read("image_name", image);
        landNew = !row.getString("new").empty();
    }
};

struct NewspaperTipsVO : BaseVO {
    std::string text;

    void init(const RowData& row) override { row.read("text", text); }
};

// What stands under a tab of the newspaper: "BUNDLE", "POWERUP", "UPGRADE" or "GOAL".
struct NewspaperTabVO : BaseVO {
    std::string type;

    void init(const RowData& row) override { row.read("type", type); }
};

// A note on the bulletin board: an "Announcement" or a "Promotion".
struct BulletinBoardVO : BaseVO {
    std::string type, image;
    std::string action, itemId;  // of an announcement: "socialGifting", or "buy" and the power-up
    std::string button1Url, button2Url;  // where the game can be had
    std::int32_t order = 0, unlockLevel = 0;

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("image", image);
        row.read("action", action);
        row.read("item_id", itemId);
        row.read("button1_url", button1Url);
        row.read("button2_url", button2Url);
        row.read("order", order);
        row.read("unlock_level", unlockLevel);
    }
};

}  // namespace content
