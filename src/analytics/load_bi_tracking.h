#pragma once
#include <cstdint>
#include <string_view>

namespace frame {
class SystemContext;
}

namespace analytics {

// Tells how long loading takes: LoadBITracking(context).trackDataLoadingStart("manifest"), and `…End` when it is there. Each
// record is delivered at once. Before the tracker exists nothing happens.
class LoadBITracking {
public:
    explicit LoadBITracking(frame::SystemContext& context) : context_(context) {}

    void trackDataLoadingStart(std::string_view step) { start("data_load", step); }
    void trackDataLoadingEnd(std::string_view step) { end("data_load", step); }
    void trackAssetLoadingStart(std::string_view step) { start("asset_load", step); }
    void trackAssetLoadingEnd(std::string_view step) { end("asset_load", step); }
    void trackGameLoadingStart(std::string_view step) { start("game_load", step); }
    void trackGameLoadingEnd(std::string_view step) { end("game_load", step); }
    void forgetGameLoading(std::string_view step);  // somebody left meanwhile
    void trackPageLoadStep(std::string_view location, std::int64_t elapsed = 0) { trackStepTiming("page_load", location, elapsed); }
    void trackOncePageLoadStep(std::string_view location, std::int64_t elapsed = 0);  // once in a run

    void startTiming(std::string_view key);
    std::int64_t getElapsedTimeMS(std::string_view key);  // and ends it

private:
    void start(std::string_view block, std::string_view step);
    void end(std::string_view block, std::string_view step);
    void trackStepTiming(std::string_view block, std::string_view location, std::int64_t elapsed);

    frame::SystemContext& context_;
};

}  // namespace analytics
