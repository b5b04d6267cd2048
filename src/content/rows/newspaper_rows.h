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
    std::string text, image;

    void init(const RowData& row) override {
        row.read("text", text);
        row.read("image", image);
    }
};

// What stands under a tab of the newspaper: "BUNDLE", "POWERUP", "UPGRADE" or "GOAL".
struct NewspaperTabVO : BaseVO {
    std::string type;

    void init(const RowData& row) override { row.read("type", type); }
};

// On the bulletin board: an "Announcement", a "Promotion", or an "Item" for its shelf.
struct BulletinBoardVO : BaseVO {
    std::string type, image;
    std::string action;                  // of an announcement: "socialGifting", or "buy" and the item
    std::string button1Url, button2Url;  // where the game can be had
    std::int32_t order = 0, unlockLevel = 0;

    std::string itemCategory, itemId;  // "s_bulletinboard_appliance", "s_bulletinboard_powerup" or "s_bulletinboard_pi"
    std::string hideIfOwned;           // only "yes" does

    // Notes of the designers
    std::string startDate, endDate, itemTitle, itemDescription, button1Img, button2Img;

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("image", image);
        row.read("action", action);
        row.read("button1_url", button1Url);
        row.read("button2_url", button2Url);
        row.read("order", order);
        row.read("unlock_level", unlockLevel);
        row.read("item_category", itemCategory);
        row.read("item_id", itemId);
        row.read("hide_if_owned", hideIfOwned);
        row.read("start_date", startDate);
        row.read("end_date", endDate);
        row.read("item_title", itemTitle);
        row.read("item_description", itemDescription);
        row.read("button1_img", button1Img);
        row.read("button2_img", button2Img);
    }
};

}  // namespace content
