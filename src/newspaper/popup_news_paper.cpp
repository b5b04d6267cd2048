#include "newspaper/popup_news_paper.h"

#include "analytics/in_game_bi_tracking.h"
#include "clips/button_states.h"
#include "content/rows/level_rows.h"
#include "content/rows/newspaper_rows.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "newspaper/newspaper_panel_bundle_items.h"
#include "newspaper/newspaper_panel_grindable_goal.h"
#include "newspaper/newspaper_panel_powerup.h"
#include "newspaper/newspaper_panel_upgrade.h"
#include "services/iin_app_purchase_manager.h"
#include "store/sales.h"

namespace newspaper {

using clips::FindChild::byName;
using content::NewspaperLandVO;

namespace {

constexpr const char *nextLandButton = "ui_btn_announce1", *newestLandButton = "ui_btn_announce2", *noLand = "img_newspaper_landsoon",
                     *firstTab = "c_newspaper_display_item", *usualTab = "POWERUP";

// Their places in the paper, from the left.
constexpr struct {
    const char *button, *row;
} places[] = {{"ui_btn_announce4", "newspapertab_powerup"},
              {"ui_btn_announce5", "newspapertab_upgrade"},
              {"ui_btn_announce6", "newspapertab_goal"},
              {"ui_btn_announce3", "newspapertab_bundle"}};

template <class Panel>
std::shared_ptr<screens::UITabWindowBase> make(screens::ClipEventHandler& paper) {
    return std::make_shared<Panel>(paper);
}
constexpr struct {
    std::string_view type;
    const char* frame;
    std::shared_ptr<screens::UITabWindowBase> (*make)(screens::ClipEventHandler&);
} panels[] = {{"BUNDLE", "bundle", make<NewspaperPanelBundleItems>},
              {"POWERUP", "Powerup", make<NewspaperPanelPowerup>},
              {"UPGRADE", "upgrade", make<NewspaperPanelUpgrade>},
              {"GOAL", "goal", make<NewspaperPanelGrindableGoal>}};

}  // namespace

PopupNewsPaper::PopupNewsPaper(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_newspaper", .fresh = true, .costs = {"s_upgrade", "btn_purchase"}}),
      model_(context.room<NewspaperModel>()) {
    const auto hasLand = [this] { return model_.getNextLandInfo() != nullptr; };
    const auto hasTwo = [this, hasLand] {
        return hasLand() && model_.getNewLandInfo() && model_.getNewLandInfo() != model_.getNextLandInfo();
    };
    buttons_ = {{"btn_close"},
                {"s_playnow", [this] { playNow(); }, hasLand},
                {nextLandButton, [this] { turnTo(News::nextLand); }, hasTwo},
                {newestLandButton, [this] { turnTo(News::newestLand); }, hasTwo}};
}

void PopupNewsPaper::show(game::CorvaneContext& context) {
    context.room<NewspaperModel>().hasShownInSession = true;
    getInstance(context).open(context.metaData->getConstantsString(firstTab, usualTab));
}

bool PopupNewsPaper::isOffered(const std::string& tabType) const {
    if (tabType == "BUNDLE") return !context_.webVersion && context_.room<store::Sales>().isMobileBundleAvailable();
    if (tabType == "GOAL") return context_.locationRow() && context_.mapLocations->findHighestUnlockedLevel(*context_.locationRow());
    return true;
}

std::vector<PopupNewsPaper::Tab> PopupNewsPaper::makeTabs() {
    std::vector<Tab> tabs;
    for (const auto& place : places) {
        const auto* const row = context_.metaData->find<content::NewspaperTabVO>(place.row);
        const auto* const panel = row ? std::ranges::find(panels, row->type, [](const auto& one) { return one.type; }) : std::end(panels);
        if (panel != std::end(panels) && isOffered(row->type))
            tabs.push_back({.type = row->type, .button = place.button, .panel = panel->make(*this), .frame = panel->frame});
    }
    return tabs;
}

stage::Clip* PopupNewsPaper::pages() const { return byName<stage::Clip>("panal4_items", clip()); }

std::vector<std::string> PopupNewsPaper::getAssetList() {
    std::vector<std::string> pictures = TabbedPopup::getAssetList();
    for (const auto* const land : context_.metaData->all<NewspaperLandVO>()) pictures.push_back(land->image);
    pictures.emplace_back(noLand);
    return pictures;
}

void PopupNewsPaper::initEveryTime() {
    newButtonEffects();
    if (auto* const store = context_.nativeShell->getInAppPurchaseManager(); store && !store->getProducts()) store->loadProducts();
    for (const auto& place : places) screens::ScreenArt::showDob(byName(place.button, clip()), false);
    TabbedPopup::initEveryTime();
    // What the content wants to show may not be on offer just now.
    const std::string wanted = context_.metaData->getConstantsString(firstTab, usualTab);
    if (!panel() && (base::lowerCase(wanted) == "bundle" || base::lowerCase(wanted) == "goal")) goToTab(usualTab);
    const auto* const tip = model_.getTipAndTricksItem();
    screens::ScreenArt::showDob(byName("tipsTricks", clip()), tip);
    if (tip) setTextField("txt_tips_lable", tip->text);
    turnTo(News::nextLand);
}

void PopupNewsPaper::turnTo(News page) {
    page_ = page;
    const NewspaperLandVO* const land = page == News::nextLand ? model_.getNextLandInfo() : model_.getNewLandInfo();
    setTextField("txt_landname_label", land ? land->landName : "s_more_levels_title");
    setIcon("image_land", land ? land->image : noLand);
    screens::ScreenArt::showDob(byName("new_lable", clip()), land);
    if (land) setTextField("txt_new_title", land->landNew ? "s_new_flag" : "s_newspaper_land_panel_next_up");
    using clips::ButtonState;
    for (const auto& [button, itsPage] : {std::pair{nextLandButton, News::nextLand}, {newestLandButton, News::newestLand}})
        clips::showState(byName<stage::Clip>(button, clip()), itsPage == page ? ButtonState::tabDown : ButtonState::disabled);
}

void PopupNewsPaper::playNow() {
    const bool isNext = page_ == News::nextLand;
    const content::LandVO* const land = isNext ? model_.getNextLandName() : model_.getNewLandName();
    analytics::InGameBITracking(context_.systemContext)
        .trackNewsPaperEvents(isNext ? "land_panel1" : "land_panel2", isNext ? "play_next" : "play_new");
    close();
    if (land && context_.mapView->makeWay()) context_.mapPanels->panToLocation(land->uid);
}

}  // namespace newspaper
