#pragma once
#include "content/row_data.h"

namespace content {

// When an offer may greet the player on the map, and in which order: the lowest priority comes first.
struct PopupOrderVO : BaseVO {
    std::string startDate, endDate;
    std::int32_t priority = 0;

    void init(const RowData& row) override {
        row.read("start_date", startDate);
        row.read("end_date", endDate);
        row.read("priority", priority);
    }
};

// A popup that opens when the player's value of this uid is set.
struct PopupVO : BaseVO {
    std::string popupClass;
    bool mapOnly = false;

    void init(const RowData& row) override {
        row.read("popup_class", popupClass);
        row.read("map_only", mapOnly);
    }
};

// A tab of a popup. Its type tells what shows there.
struct TabVO : BaseVO {
    std::string image, type;
    std::string title;  // a text or its key

    void init(const RowData& row) override {
        row.read("image", image);
        row.read("type", type);
        row.read("title", title);
    }
};

// The tabs of one popup, in their order.
struct TabGroupVO : BaseVO {
    std::vector<std::string> tabs;

    void init(const RowData& row) override { row.read("tabs", tabs); }
};

// An announcement.
struct MultipurposePopupVO : BaseVO {
    std::string startEndDate;  // "2030/01/31-2030/02/14"
    std::string title, Description, buttonText, imageID;
    std::string buttonRedirect;  // "goto_bazaar", "goto_sale" or "goto_close"
    bool visibility = false;
    double levelTrigger = 1;

    void init(const RowData& row) override {
        row.read("start_end_date", startEndDate);
        row.read("title", title);
        row.read("desc_txt", Description);
        row.read("button_text", buttonText);
        row.read("button_redirect", buttonRedirect);
        row.read("image_id", imageID);
        row.read("visibility", visibility);
        row.read("level_trigger", levelTrigger);
    }
};

}  // namespace content
