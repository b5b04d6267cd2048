#include "assets/asset_groups.h"

#include "assets/asset_loader.h"
#include "assets/preload_handler.h"
#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "reel/loading.h"
#include "reel/task_anim.h"
#include "screens/clip_texts.h"
#include "screens/view_master.h"
#include "start/startup_sequence.h"

namespace assets {
namespace {

constexpr std::size_t FLUSHING_THRESHOLD = 800;  // pictures that groups may leave behind, where memory is short

constexpr int tutorialBytes = 2636567, pictureBytes = 10000;

struct ScreenType {
    std::string_view name, group;
    int bytes;               // of its pictures, about
    bool inTutorial = true;  // with the pictures of a tutorial that is showing
};
constexpr ScreenType screenTypes[] = {
    {AssetGroups::TYPE_MAP, "mp1", 2636567},
    {AssetGroups::TYPE_MAP_NAVIGATION, "mapnav", 1},
    {AssetGroups::TYPE_KITCHEN, "kt", 1},
    {AssetGroups::TYPE_CURRENT_LEVEL, "", 4128154},
    {AssetGroups::TYPE_CURRENT_LEVEL_MARKET, "", 4128154},
    {AssetGroups::TYPE_MARKET, "", 1221017},
    {AssetGroups::TYPE_LEVEL_START_POPUP, "lsp", 1},
    {AssetGroups::TYPE_TUTORIAL, "tt", tutorialBytes, false},
    {AssetGroups::TYPE_NUF_TUTORIAL, "tt1", tutorialBytes, false},
    {AssetGroups::TYPE_STORY, "st", 10000},
    {AssetGroups::TYPE_MESSAGE_CENTER_GIFTS, "mc", 1919, false},
};

// What a new player sees first, unless the content has a group "tt1".
const AssetGroups::Ids firstTutorial{"img_map_1",
                                     "img_map_2",
                                     "img_map_3",
                                     "img_map_4",
                                     "anim_glow_level_dot",
                                     "anim_level_dot_unlocked",
                                     "img_star",
                                     "img_truck_icon",
                                     "img_token_booth",
                                     "img_location_icon_seat",
                                     "img_location_icon_locked",
                                     "img_timed_gate",
                                     "img_map_sign_goal_blank",
                                     "anim_fish_jump",
                                     "img_new_flag"};

}  // namespace

AssetGroups::AssetGroups(frame::SystemContext& context) : context_(context), spinner_([this](bool held) { spin(held); }) {}

AssetGroups::Ids AssetGroups::standardAssets(std::string_view groupId) const {
    Ids ids;
    if (context_.metaData)
        for (const auto* row : context_.metaData->all<content::AssetsVO>())
            if (base::has(row->load, groupId)) ids.push_back(row->uid);
    if (ids.empty()) return groupId == "tt1" ? firstTutorial : ids;
    const game::CorvaneContext* const game = context_.gameContext;
    // The panels of the map, "img_map_12", are too large for some phones.
    if (game && game->mobileVersion && game->isLowMemoryDevice)
        std::erase_if(ids, [](const std::string& id) { return base::startsWith(id, "img_map_") && id.size() <= 11; });
    return ids;
}

AssetGroups::Ids AssetGroups::prepareList(std::string_view type) const {
    Ids list;
    const auto add = [&list](const Ids& ids) {
        for (const std::string& id : ids)
            if (!id.empty() && !base::has(list, id)) list.push_back(id);
    };
    const auto found = std::find_if(std::begin(screenTypes), std::end(screenTypes), [type](const auto& one) { return one.name == type; });
    ScreenType screen{type, "", pictureBytes};
    if (found == std::end(screenTypes))
        add({std::string(type)});
    else
        add(standardAssets((screen = *found).group));
    if (type == TYPE_MAP) add(game.mapImagesShown());
    if (type == TYPE_STORY) {
        add({"img_storymode_bg_default"});
        add(game.storyImages());
    }
    if (screen.inTutorial && game.tutorialIsShowing()) {
        add(standardAssets("tt"));
        screen.bytes += tutorialBytes;
    }
    countAnew(screen.bytes);
    return list;
}

// What the neighbours of the first panel and the popups above it show. The map doesn't wait for it where it comes over a slow line.
AssetGroups::Ids AssetGroups::besideTheMap() const {
    Ids list = standardAssets("mp");
    const auto add = [&list](const Ids& ids) { list.insert(list.end(), ids.begin(), ids.end()); };
    if (const content::LandVO* const land = context_.gameContext ? context_.gameContext->locationRow() : nullptr) add(land->panels);
    add(game.starGateImages());
    if (context_.webVersion) add(game.newspaperImages());
    return list;
}

// For the load bar. That of the start counts on over all that it loads.
void AssetGroups::countAnew(int bytes) const {
    start::StartupSequence* const bar = context_.startupSeq;
    if (!bar || !context_.gameContext || bar->isStartupSequenceShowing()) return;
    bar->showProgress = true;
    bar->minPercent = 0;
    context_.gameContext->setTotalAssetsSize(bytes);
}

void AssetGroups::loadAssets(const Ids& ids, Loaded loaded, Spinner spinner) { load(ids, {}, std::move(loaded), spinner); }

AssetGroups::Ids AssetGroups::missingOf(const Ids& ids) const {
    Ids missing;
    for (const std::string& id : ids)
        if (!id.empty() && !context_.assetHash->has(id) && !base::has(missing, id)) missing.push_back(id);
    return missing;
}

void AssetGroups::load(const Ids& ids, const Ids& mayCome, Loaded loaded, Spinner spinner) {
    const Ids missing = missingOf(ids);
    Ids coming = missingOf(mayCome);
    std::erase_if(coming, [&missing](const std::string& id) { return base::has(missing, id); });
    const auto isOnItsWay = [this](const std::string& id) {
        const stage::Picture picture = context_.assetHash->getSpriteSheetMetaData(id);
        return picture && !picture.pixels->here();
    };
    const bool waits = !missing.empty() || std::ranges::any_of(ids, isOnItsWay);
    const bool spins = waits && spinner != Spinner::none && !game.titleCoversMap();
    const base::Hold running =
        base::whenAllLetGo([&context = context_, loaded = std::move(loaded), missing, spinning = spins ? showSpinner(spinner) : nullptr] {
            if (loaded || spinning)
                context.clock->schedule(
                    [loaded, missing, spinning]() mutable {
                        spinning = nullptr;
                        if (loaded) loaded(missing);
                    },
                    0);
        });
    for (const std::string& id : ids)
        if (const stage::Picture picture = context_.assetHash->getSpriteSheetMetaData(id))
            context_.assetLoader->showAgain(picture.pixels, running);
    const auto preload = [&](const Ids& wanted, bool mayCome) {
        if (wanted.empty()) return;
        context_.preloadHandler->handlePreload(
            {.list = base::join(wanted, ","), .base = "images/", .metadata = "Assets", .mayCome = mayCome}, running);
    };
    preload(missing, false);
    preload(coming, true);
}

void AssetGroups::loadGroup(std::string_view type, Loaded loaded, Spinner spinner) {
    Ids ids = prepareList(type), mayCome = type == TYPE_MAP ? besideTheMap() : Ids();
    if (ids.size() > FLUSHING_THRESHOLD) context_.log->info(".loadList: load list is larger than flushing threshold", this);
    if (context_.metaData && context_.metaData->getConstantsBoolean("c_flush_assets")) {
        for (const Ids& list : {ids, mayCome}) flushQueue_.insert(flushQueue_.end(), list.begin(), list.end());
        checkFlushing();
    }
    if (type == TYPE_MAP && game.titleCoversMap()) {  // until all of them show
        mayCome.insert(mayCome.begin(), ids.begin(), ids.end());
        ids.clear();
    }
    load(ids, mayCome, std::move(loaded), spinner);
}

// Lets go of the pictures that have not been asked for in the longest time. All popups count on those of the map and the kitchen.
void AssetGroups::checkFlushing() {
    if (flushQueue_.size() <= FLUSHING_THRESHOLD || game.tutorialIsShowing()) return;
    Ids needed = game.mapImagesShown();
    for (const char* group : {"mp", "kt", "tt"}) std::ranges::move(standardAssets(group), std::back_inserter(needed));
    std::string released;
    while (flushQueue_.size() > FLUSHING_THRESHOLD) {
        const std::string id = std::move(flushQueue_.front());
        flushQueue_.pop_front();
        if (base::has(needed, id) || base::has(flushQueue_, id)) continue;
        context_.spriteSheets->flushImage(id);
        context_.assetHash->flushBitmapData(id);
        released += id + ",";
    }
    if (!released.empty()) context_.log->info(".checkFlushing: flushing " + released, this);
}

void AssetGroups::addTask(reel::TaskAnim& tasks, std::string_view type, std::string hint) {
    enum class State { waits, loads, ended };
    const auto state = std::make_shared<State>(State::waits);
    tasks.addTask(
        [this, state, type = std::string(type)] {
            if (*state == State::waits && !groupLoading_) {
                *state = State::loads;
                groupLoading_ = true;
                loadGroup(
                    type,
                    [this, state] {
                        *state = State::ended;
                        groupLoading_ = false;
                    },
                    Spinner::scrim);
            }
            return *state != State::ended;
        },
        std::move(hint));
}

base::Hold AssetGroups::showSpinner(Spinner spinner, std::string_view clip) {
    if (!spinner_.held()) spinnerClip_ = context_.uiFactory->getMovieClip(clip);
    base::Hold hold = spinner_.hold();
    if (spinner == Spinner::scrim && context_.gameContext && context_.gameContext->viewMaster) {
        context_.gameContext->viewMaster->showSpinnerScrim();
        if (spinnerClip_) context_.spinnerLayer->addChild(spinnerClip_);  // above it
    }
    return hold;
}

base::Hold AssetGroups::showWayOut(const base::Callback<void()>& leave) {
    const auto cross = context_.uiFactory->getNewMovieClip("load_screen_close");
    if (!cross) return nullptr;
    cross->scaleX = cross->scaleY = content::Scaling::getUIScale(context_);
    cross->x = context_.stage->stageWidth() / 2;
    cross->y = context_.stage->stageHeight() / 2;
    cross->buttonMode = true;
    cross->addEventListener(stage::events::click, leave);
    context_.spinnerLayer->addChild(cross);
    return base::whenAllLetGo([cross] { cross->removeFromParent(); });
}

void AssetGroups::spin(bool on) {
    if (!on && context_.gameContext && context_.gameContext->viewMaster) context_.gameContext->viewMaster->hideSpinnerScrim();
    if (!spinnerClip_) return;
    constexpr std::int64_t worthIt = 250, moment = 100;  // milliseconds: one that turned only for a moment would flash
    const std::int64_t now = context_.platform->time->sinceStart();
    if (!on) {
        endedAt_ = now;
        spinnerClip_->stop();
        return spinnerClip_->removeFromParent();
    }
    spinnerClip_->scaleX = spinnerClip_->scaleY = content::Scaling::getUIScale(context_);
    const stage::Rect area = spinnerClip_->localBounds();
    spinnerClip_->x = context_.stage->stageWidth() / 2 - (area.x + area.width / 2) * spinnerClip_->scaleX;
    spinnerClip_->y = context_.stage->stageHeight() / 2 - (area.y + area.height / 2) * spinnerClip_->scaleY;
    spinnerClip_->mouseEnabled = spinnerClip_->mouseChildren = false;
    context_.spinnerLayer->addChild(spinnerClip_);
    screens::ClipTexts(context_).convertTextFields(spinnerClip_.get());
    if (now - endedAt_ > moment) {  // else it goes on as it was
        context_.spinnerLayer->alpha = 0;
        appears_ = context_.platform->timers->after(worthIt, [&layer = *context_.spinnerLayer] { layer.alpha = 1; });
    }
    spinnerClip_->gotoAndPlay(1);
    if (auto* const words = spinnerClip_->child<stage::Clip>("s_loading")) words->gotoAndPlay(1);
}

}  // namespace assets
