#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "analytics/amplitude_logger.h"
#include "analytics/name_values_container.h"
#include "frame/quiesce.h"

namespace analytics {

// Collects what the analytics want to know and delivers it now and then. Each record takes along, at the moment of its delivery,
// who plays, on what, and how far the player has come. The context has one for the whole run; a restart gives it a new header.
class BITrack {
public:
    enum Tag {
        ERROR,
        GAME_ACTION,
        PAGEVIEW,
        POPUP,
        STEP_TIMING,
        USER_STAT_CHANGE,
        PERFORMANCE,
        SYSTEM,
        MONEY,
        WARNING,
        CLICKED_LINK,
        NETWORK_MAPPING_INFO,
        DEVICE_INFO,
        SESSION,
        PURCH_VERIFY,
        NEW_USER_INSTALL,
    };

    // One of these is in what the browser calls itself when the game runs in the social network's own program for computers.
    static constexpr const char* gameRooms[] = {"FBAV", "FacebookCanvasDesktop", "GamesWindowsDesktopApp"};

    explicit BITrack(frame::SystemContext& context);
    ~BITrack();  // delivers what is left

    struct Header {
        std::string userID, appString, networkID, appVersion;
        std::int64_t flushInterval = 30000;
        std::string viewNetworkID{}, language = "en_US", deviceID{}, viewNetworkBrowserID{};
    };
    void initialize(Header header);
    std::string appVersion;  // as it was told then
    std::int64_t flushInterval = 0;
    bool initialized() const { return initialized_; }
    void markUninitialized() { initialized_ = false; }  // the next `initialize` counts; until then all goes on as it was
    std::string headerNVC() const { return header_ ? header_->toURL() : "no header"; }

    void trackIt(Tag tag, const NameValuesContainer& record = {}, bool flush = false);
    void flush();

    // For those who make the records.
    std::map<std::string, std::int64_t> startTimes;           // of what is being timed, in milliseconds since the start
    std::vector<std::string> trackedLocations;                // that are told only once
    base::Value additionalVariables = base::Value::record();  // for the next money record
    bool clientLoadEnded = false, nppDisplayed = false;

private:
    void addHeaders(NameValuesContainer& record);

    frame::SystemContext& context_;
    AmplitudeLogger amplitudeLogger_;
    std::optional<NameValuesContainer> header_;
    std::vector<NameValuesContainer> queue_;
    std::unique_ptr<frame::Quiesce> timer_;
    int flushMisses_ = 0;
    bool initialized_ = false;
};

}  // namespace analytics
