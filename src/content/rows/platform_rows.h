#pragma once
#include "content/row_data.h"

namespace content {

// The screen of a known device, "dev_ipad2".
struct DevicesVO : BaseVO {
    double w = 0, h = 0;

    void init(const RowData& row) override {
        row.read("w", w);
        row.read("h", h);
    }
};

// The oldest version that may still play, by store: "ios", "gp", "amz".
struct VersionVO : BaseVO {
    std::string bootRequirement = "1.1.0";
    std::string messageTitle, messageCopy, appStoreURL;

    void init(const RowData& row) override {
        row.read("boot_requirement", bootRequirement);
        row.read("message_title", messageTitle);
        row.read("message_copy", messageCopy);
        row.read("app_store_url", appStoreURL);
    }
};

struct AchievementVO : BaseVO {
    std::string googlePlayKey;

    void init(const RowData& row) override { row.read("google_play_key", googlePlayKey); }
};

// A contest among friends for some days.
struct LeaderboardVO : BaseVO {
    std::string type, param, subParam;       // what scores: "serve", "customer", "3_heart"
    std::string startDateTime, endDateTime;  // moments, or milliseconds since 1970
    bool islevelSuccessRequired = false;
    std::vector<std::string> reward;  // by rank
    std::string name, title, description, lossTitle, goodLuck;

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("param", param);
        row.read("sub_param", subParam);
        row.read("start_date_time", startDateTime);
        row.read("end_date_time", endDateTime);
        row.read("is_level_success_required", islevelSuccessRequired);
        row.read("reward", reward);
        row.read("name", name);
        row.read("title", title);
        row.read("descr", description);
        row.read("loss_title", lossTitle);
        row.read("good_luck", goodLuck);
    }
};

// The picture of a story that is posted to friends; the uid is "open_graph_" and a dish's code or a land.
struct ViralsVO : BaseVO {
    std::string value;  // the file
    std::int32_t version = 0;

    void init(const RowData& row) override {
        row.read("value", value);
        row.read("version", version);
    }
};

}  // namespace content
