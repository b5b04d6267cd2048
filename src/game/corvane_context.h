#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "commands/session.h"
#include "frame/system_context.h"

namespace stage {
class TextField;
}
namespace commands {
class IPlayerDataPersistence;
class PlayerLoader;
class ServerCommunicationManager;
}  // namespace commands
namespace content {
class EnergyRegenerationModel;
struct LandVO;
struct LevelsVO;
class PatchManager;
class ScalarUtil;
class TimedResources;
}  // namespace content
namespace analytics {
class OpenGraph;
}
namespace reel {
class AnimList;
}
namespace screens {
class ClipEventHandler;
class ScalarDisplay;
class ViewMaster;
}  // namespace screens
namespace kitchen {
class KitchenController;
}  // namespace kitchen
namespace map {
class HighScores;
class HUDView;
class IMapControl;
class Locations;
class MapEventHandler;
class MapLevelDots;
class MapPanels;
class MapView;
class Staffing;
class Worlds;
}  // namespace map
namespace guide {
class GrindableGoalsController;
class Stories;
class TutorialController;
}  // namespace guide

namespace game {

// The one object through which every room of the game reaches every other: the services of the run, the game's own models, views
// and controllers, the level and land that the player is in, and what this session knows. Made once; a restart in place keeps it
// and resets what must be reset.
//
// Services never change and stand here as they are. What the session learns (`playerId`, `language`, `musicMuted` …) is read from
// `systemContext` at the moment of use.
class CorvaneContext : public frame::Services, public commands::Session, public base::Object {
public:
    explicit CorvaneContext(frame::SystemContext& systemContext);
    ~CorvaneContext() override { systemContext.gameContext = nullptr; }

    frame::SystemContext& systemContext;

    // The one object of a room that has no field here: `context.room<social::Mailbox>()`. The table in `zestoria_tag_handlers.cpp` names
    // them all. To add one changes nothing for the files that don't use it.
    template <class T>
    T& room() const {
        return static_cast<T&>(findRoom(typeid(T)));
    }
    template <class T>
    void addRoom(T& room) {
        rooms_[typeid(T)] = &room;
    }

    // Player and server
    commands::ServerCommunicationManager* serverCommunicationManager = nullptr;
    commands::IPlayerDataPersistence* playerDataPersistence = nullptr;
    commands::PlayerLoader* playerLoader = nullptr;
    content::MetaData* metaData = nullptr;
    content::ScalarUtil* scalarUtil = nullptr;
    content::PatchManager* patchMgr = nullptr;
    analytics::OpenGraph* openGraph = nullptr;

    // Screens and popups
    screens::ViewMaster* viewMaster = nullptr;
    screens::ScalarDisplay* scalarDisplay = nullptr;

    // Kitchen and map
    kitchen::KitchenController* kitchenController = nullptr;
    map::HUDView* hudView = nullptr;
    map::Worlds* worlds = nullptr;
    map::MapLevelDots* levelDots = nullptr;
    map::MapPanels* mapPanels = nullptr;
    map::MapView* mapView = nullptr;
    map::MapEventHandler* mapEvents = nullptr;
    map::Locations* mapLocations = nullptr;
    map::IMapControl* mapControl = nullptr;
    map::HighScores* highScores = nullptr;
    map::Staffing* staffing = nullptr;

    // Around them
    guide::TutorialController* tutorials = nullptr;
    guide::GrindableGoalsController* grindableGoals = nullptr;
    guide::Stories* stories = nullptr;
    content::TimedResources* timedResources = nullptr;  // energy
    std::weak_ptr<stage::TextField> suppliesText;       // its countdown on the map's display
    content::EnergyRegenerationModel* energyRegenerationModel = nullptr;

    // Where the player is
    std::string currLevel, maxLevel;  // uids
    const content::LevelsVO* levelRow() const;
    const content::LandVO* locationRow() const { return locationRow_; }
    void setLocationRow(const content::LandVO* land);  // another one raises "map.location.changed"; the pictures of the old one go

    // This run
    bool metaDataReady = false, popupsReady = false;
    bool firstTime = true;  // until the first start has come to its end
    bool idle = false;
    std::int64_t installedTime = 0;                  // when the player came first, in seconds; 0 all through that first run
    bool loggedOfflineTimedResourceRefresh = false;  // energy has come back in this run, and the analytics know
    bool enableStepTimingForANE = true;              // how long the platform's extensions take to start
    bool tooltipsEnabled = !mobileVersion;
    double artAssetScaleFactor = 1;  // of the map's art
    bool isLowMemoryDevice = false;
    bool isDeviceLowEnd = false;            // popups come and go at once
    double lastClickX = 0, lastClickY = 0;  // where the button stands that was tapped last in a popup

    // Bytes that the start loads, for the load bar. A new total begins a new sum.
    int totalAssetsSize() const { return totalAssetsSize_; }
    void setTotalAssetsSize(int bytes) { totalAssetsSize_ = bytes, summedAssetsSize_ = 0; }
    int summedAssetsSize() const { return summedAssetsSize_; }
    int incSummedAssetsSize(int bytes) { return summedAssetsSize_ += bytes; }

    // What map, gates, popups and kitchen tell each other
    bool levelFinished = false;     // the staffing gate is open, see its popup
    bool fromPracticeMode = false;  // the player has just left it
    bool practiceMode = false, introShowing = false, isBoostInstantDishActive = false;
    std::map<std::string, int> friendsPassedSent;  // whom the player has told that he outdid them, and on which day of the month

    // For the console
    bool isAutoPlayEnabled = false;   // the game plays by itself,
    bool isAutoClickEnabled = false;  // and presses the default buttons of popups
    bool shortenLevelDuration = false, productDebuggingOn = false;
    std::shared_ptr<reel::AnimList> bot;  // plays the first levels, see StartFlow

    // Who sees what. Each refusal of an ad is written into the log.
    bool areAdsEnabled() const;        // between levels
    bool incentiveAdsEnabled() const;  // ads that are rewarded
    bool isNotificationsEnabled() const;
    bool hasPlayerSpentMoney(int days) const;  // real money, in these last days

    // Commands are held back while a kitchen level plays. Whoever needs an answer meanwhile keeps this until it is there. Null when
    // nothing is held back, and in a tutorial, which can't be disturbed.
    [[nodiscard]] base::Hold canDisableDelayedBatching(bool sendQueue = false) const;  // and what has waited leaves at once
    void handleGameDesync(int errorCode = -1, std::string_view message = {});          // the server knows another game than this one
    std::string envKey() const;                                                        // "prod" and the like: which purchases exist
    void checkTapjoyActions() {}  // when a player is stuck in a level; there is nothing to earn

    // On the web
    bool isFacebookVersion() const { return webVersion && !hasDestinationTag(); }
    bool hasDestinationTag() const;                    // the game has a page of its own
    void setIsBrowserDetails(std::string_view agent);  // what the browser calls itself tells from where the player came: "f" or "fg"
    const std::string& getIsBrowserDetails() const { return browserDetails_; }

    // What the game did last, for error reports: "CorvaneLogin: login (1200) > patches (1500)", the five newest clues.
    std::string debugClass;  // what they are about
    void addClue(std::string_view clue);
    std::string getClueString() const;
    void showErrorLog(std::string_view message, const base::Object* source = nullptr);  // with these clues; the test bot stops there

private:
    base::Object& findRoom(std::type_index type) const;

    std::map<std::type_index, base::Object*> rooms_;
    const content::LandVO* locationRow_ = nullptr;
    int totalAssetsSize_ = 1062670, summedAssetsSize_ = 0;
    std::string browserDetails_;
    std::vector<std::string> clues_;
};

}  // namespace game
