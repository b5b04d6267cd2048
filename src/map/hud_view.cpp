#include "map/hud_view.h"

#include "analytics/in_game_bi_tracking.h"
#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/text.h"
#include "clips/button_states.h"
#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "frame/gtimer_manager.h"
#include "frame/sound_control.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "map/worlds.h"
#include "newspaper/popup_news_paper.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/button_effects.h"
#include "screens/popup_mobile_settings.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "store/popup_buy_star_tickets.h"
#include "store/popup_fb_bundle_sale.h"
#include "store/popup_new_payer_deal.h"
#include "store/popup_store.h"
#include "store/popup_watch_and_earn.h"
#include "store/sales.h"

namespace map {
namespace {

using clips::FindChild::byName;
using enum HUDView::World;

struct Button {
    const char* name;
    HUDView::World world;
    const char* text = "";  // the field that the room writes
};
constexpr Button signs[] = {
    // beside the counters
    {"hud_btn_energy_boost", normal, "hud_boost_timer"},
    {"hud_btn_spl_score", special, "hud_tf_spl_score"},
    {"hud_btn_spl_timer", special, "hud_spl_timer"},
};
constexpr Button corner[] = {
    {"hud_btn_soma", normal}, {"ui_btn_newsletter", openLand}, {"btn_goals", openLand},
    {"btn_market", openLand}, {"btn_landnav_off", normal},     {"ui_btn_home", special},
};
constexpr const char* mailBox = "btn_mail_box";  // stands on the row
constexpr Button row[] = {
    {mailBox, normal},
    {"btn_incentiveAd", normal},
    {"btn_new_payer", normal},
    {"btn_sale", normal},
    {"btn_leaderboard", everywhere, "s_hud_timer"},
    {"btn_bundle", normal},
    {"btn_gacha_machine", normal},
    {"btn_news_paper", normal},
    {"ui_btn_special_location", normal, "hud_special_location_countdown"},
    {"ui_btn_tasks", normal},
};
// Buttons that unfold others: all that is drawn in the menu and leads somewhere. To a single one they lead straight.
constexpr std::pair<const char*, const char*> menus[] = {{mailBox, "mail_menu"}, {"ui_btn_tasks", "tasks_menu"}};

constexpr const char* webButtons[] = {
    "btn_arrow_left",  "btn_arrow_right",  "btn_web_settings",     "button_sound_on",       "button_sound_off",
    "button_music_on", "button_music_off", "button_fullscreen_on", "button_fullscreen_off",
};

constexpr double margin = 10, gap = 18;

}  // namespace

HUDView::HUDView(game::CorvaneContext& context) : context_(context) {}

void HUDView::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    bus.addKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&HUDView::update>(this));
    bus.addKeyListener("map.location.changed", base::on<&HUDView::showLand>(this));
    bus.addKeyListener("popup_closed", base::on<&HUDView::popupClosed>(this));
    // There is room for more energy, once all have heard of it.
    bus.addKeyListener("suppliesStoragePurchased",
                       [this](const auto&, const auto&) { context_.clock->schedule(base::on<&HUDView::connectCounters>(this), 0); });

    content::EnergyRegenerationModel& boost = *context_.energyRegenerationModel;
    boost.shown = [this](const content::PowerUpsVO&) { update(); };
    lead("hud_btn_energy_boost",
         {.open =
              [this, &boost] {
                  if (!boost.isActivatedBoost()) return false;
                  if (!frame::TimerUtil::hasDatePast(context_.systemContext, boost.energyRegenBoostTimer)) return true;
                  boost.resetEnergyRegenFlags();
                  return false;
              },
          .text = [this,
                   &boost] { return frame::TimerUtil::calculateRemainingTimeHMS(context_.systemContext, boost.energyRegenBoostTimer); }});
    lead("hud_btn_settings", {.tap = [this] { screens::PopupMobileSettings::show(context_); }});
    // From a popup that borrows the amounts, too: it closes.
    for (const char* const button : {"hud_btn_fuel", "hud_btn_spl_token"})
        lead(button, {.tap = [this] {
                 context_.viewMaster->closePopup({}, false);
                 store::PopupBuyStarTickets::show(context_);
             }});
    lead("hud_btn_energy", {.tap = [this] {
             if (!context_.viewMaster->isViewShowing("popupStore", true)) context_.viewMaster->closePopup({}, false);
             store::PopupStore::show(context_, store::PopupStore::energy);
         }});
    lead("btn_market", {.tap = [this] { store::PopupStore::show(context_); }});
    leadToBank();
    leadToMenus();
    lead("btn_news_paper", {.tap =
                                [this] {
                                    if (!context_.webVersion) context_.room<store::Sales>().getMoneySpent();  // tells which bundle fits
                                    analytics::InGameBITracking(context_.systemContext).trackNewsPaperEvents("hud", "click_icon");
                                    newspaper::PopupNewsPaper::show(context_);
                                },
                            .open =
                                [this] {  // no lesson takes the button away
                                    return context_.tutorials->isShowing() ? findChildHudBottom("btn_news_paper") != nullptr
                                                                           : context_.room<newspaper::NewspaperModel>().canPopupBeShown();
                                },
                            .waiting = [this] { return context_.room<newspaper::NewspaperModel>().hasShownInSession ? 0 : 1; }});
}

void HUDView::leadToBank() {
    for (const auto& [button, tab] : {std::pair{"hud_btn_soft_currency", "SOFT"}, {"hud_btn_hard_currency", "HARD"}})
        lead(button, {.tap = [this, tab = tab] {
                 // The bank takes the place of what is open; what the page sells on the web lies above it.
                 if (!context_.webVersion && !context_.viewMaster->isViewShowing("popupBank", true))
                     context_.viewMaster->closePopup({}, false);
                 context_.nativeShell->showInAppProducts(tab);
             }});
    store::Sales& sales = context_.room<store::Sales>();
    const auto showBundle = [this] {
        context_.webVersion ? store::PopupFBBundleSale::show(context_) : context_.nativeShell->showInAppProducts("BUNDLE", "btn_bundle");
    };
    const auto hasBundle = [this, &sales] { return context_.webVersion ? sales.hasWebBundleDeal() : sales.isMobileBundleAvailable(); };
    lead("btn_bundle", {.tap = showBundle, .open = hasBundle});
    lead("btn_new_payer", {.tap =
                               [this] {
                                   analytics::InGameBITracking(context_.systemContext).trackGameAction("popupNewPayerDeal", "modal_shown");
                                   store::PopupNewPayerDeal::show(context_);
                               },
                           .open = [&sales] { return sales.hasNewPlayerDeal(); }});
    lead("btn_incentiveAd", {.tap = [this] { store::PopupWatchAndEarn::show(context_, "ia_saga_selected"); },
                             .open = [this] { return store::PopupWatchAndEarn::isOffered(context_); }});
}

void HUDView::leadToMenus() {
    for (const auto& [button, menu] : menus)
        lead(button, {.tap = [this, menu = menu] { unfold(menu); },
                      .open = [this, menu = menu] { return !openIn(findChildHudBottom(menu)).empty(); },
                      .waiting =
                          [this, menu = menu] {
                              int count = 0;
                              for (const stage::DisplayObject* const each : openIn(findChildHudBottom(menu)))
                                  count += countWaiting(each->name);
                              return count;
                          },
                      .leads = false});
}

void HUDView::lead(std::string_view button, Way way) {
    ways_.insert_or_assign(std::string(button), std::move(way));
    update();
}

// ---- The bars

void HUDView::connectHUD() {
    if (!top_) createHUD();
    foldMenus();
    connectCounters();
    special_ = context_.worlds->isSpecialWorld();
    context_.viewMaster->showTopHud(true, special_, true);
    if (context_.locationRow()) showLand({}, context_.locationRow()->uid);
    update();
}

void HUDView::createHUD() {
    context_.viewMaster->topHud = top_ = stage::Container::make("topHUD");
    context_.viewMaster->bottomHud = bottom_ = stage::Container::make("bottomHUD");
    createInventory();
    if (context_.mobileVersion) {
        if (stage::Clip* const settings = addAtEdge("hud_btn_settings", 1, 0)) wire(*settings);
    } else {
        addAtEdge("hud_web_settings", 1, 0);
        addAtEdge("btn_arrow_left", 0, 0.5);
        addAtEdge("btn_arrow_right", 1, 0.5);
        for (const char* const name : webButtons)
            if (stage::Clip* const button = findChildHudTop(name)) wire(*button);
    }
    if (stage::Clip* const group = add(*bottom_, "hud_map_bottomRight")) {
        group->x = context_.gamePlayableWidth - group->width() - margin;
        for (const Button& button : corner)
            if (auto* const clip = group->child<stage::Clip>(button.name)) wire(*clip);
    }
    for (const auto& [button, name] : menus) {
        stage::Clip* const menu = add(*bottom_, name);
        if (!menu) continue;
        menu->visible = false;
        for (const auto& child : menu->children())
            if (auto* const inside = dynamic_cast<stage::Clip*>(child.get()); inside && ways_.contains(inside->name)) wire(*inside);
    }
    context_.stage->addEventListener(stage::events::mouseDown, base::on<&HUDView::pressed>(this));
}

stage::Clip* HUDView::add(stage::Container& bar, const char* symbol) {
    const auto clip = context_.uiFactory->getMovieClip(symbol);
    if (!clip) return nullptr;
    clip->name = symbol;
    clip->scaleX = clip->scaleY = content::Scaling::getUIScale(context_.systemContext);
    context_.viewMaster->convertTextFields(clip.get());
    bar.addChild(clip);
    return clip.get();
}

// From 0, which is left or above, to 1.
stage::Clip* HUDView::addAtEdge(const char* symbol, double across, double down) {
    stage::Clip* const clip = add(*top_, symbol);
    if (!clip) return nullptr;
    const stage::Rect area = byName(std::string_view("border"), clip)->bounds(*top_);
    const auto place = [](double part, double room, double size) { return margin + part * (room - size - 2 * margin); };
    clip->x += place(across, context_.gamePlayableWidth, area.width) - area.x;
    clip->y += place(down, context_.hudLayer->toLocal({0, context_.stage->stageHeight()}).y, area.height) - area.y;
    return clip;
}

stage::Clip* HUDView::findChildHudTop(std::string_view name) const { return byName<stage::Clip>(name, top_.get()); }
stage::Clip* HUDView::findChildHudBottom(std::string_view name) const { return byName<stage::Clip>(name, bottom_.get()); }

// ---- What shows

bool HUDView::shows(std::string_view name) const {
    const auto way = ways_.find(name);
    return way != ways_.end() && (!way->second.open || way->second.open());
}

bool HUDView::isIn(World world) const {
    const content::LandVO* const land = context_.locationRow();
    if (world == openLand && !(land && context_.mapLocations->findHighestUnlockedLevel(*land))) return false;
    return world == everywhere || (world == special) == special_;
}

void HUDView::update() {
    if (!top_) return;
    updateTop();
    updateBottom();
}

void HUDView::updateTop() {
    if (!inventory_) return;
    updateCounters();
    for (const Button& sign : signs) {
        auto* const clip = inventory_->child<stage::Clip>(sign.name);
        if (!clip) continue;
        clip->visible = isIn(sign.world) && shows(sign.name);
        if (clip->visible) showText(sign.name, sign.text, *clip);
    }
    for (const char* const name : webButtons)
        if (stage::Clip* const button = findChildHudTop(name)) button->visible = shows(name);
    if (auto* const boost = byName(std::string_view("energy_icon_regen"), inventory_.get()))
        boost->visible = context_.energyRegenerationModel->isActivatedBoost();
}

void HUDView::updateBottom() {
    for (const Button& button : corner) {
        stage::Clip* const clip = findChildHudBottom(button.name);
        if (!clip) continue;
        clip->visible = isIn(button.world) && shows(button.name);
        context_.viewMaster->showCount(countWaiting(button.name), clip);
    }
    const auto* const store = findChildHudBottom("btn_market");
    clips::ViewUtils::showChild(findChildHudBottom("hud_map_bottomRight"), "sale_tab",
                                store && store->visible && content::isPowerUpBoosterSaleAvailable(context_));
    std::vector<std::shared_ptr<stage::Clip>> now;
    for (const Button& button : row) {
        if (!isIn(button.world) || !shows(button.name)) continue;
        stage::Clip* clip = findChildHudBottom(button.name);
        if (!clip && (clip = add(*bottom_, button.name))) wire(*clip);
        if (!clip) continue;
        showText(button.name, button.text, *clip);
        context_.viewMaster->showCount(countWaiting(button.name), clip);
        now.push_back(std::static_pointer_cast<stage::Clip>(clip->shared()));
    }
    if (now != row_) {
        for (const auto& clip : row_) clip->removeFromParent();
        row_ = std::move(now);
        for (const auto& clip : row_) bottom_->addChild(clip);
    }
    layOutRow();
    layOutMenus();
}

// As far as the buttons in the corner. Where there are many, they are smaller. The mail box takes no room: it stands on the first one.
void HUDView::layOutRow() {
    const double full = content::Scaling::getUIScale(context_.systemContext);
    double room = context_.gamePlayableWidth - margin, width = 0, height = 0;
    for (const Button& button : corner)
        if (const stage::Clip* const clip = findChildHudBottom(button.name); clip && clip->visible)
            room = std::min(room, clip->bounds(*bottom_).x - margin);
    for (const auto& clip : row_) {
        clip->scaleX = clip->scaleY = full;
        if (clip->name == mailBox) continue;
        width += clip->width() + gap;
        height = std::max(height, clip->height());
    }
    const double scale = std::min(1.0, room / std::max(width, 1.0));
    double x = margin;
    for (const auto& clip : row_) {
        if (clip->name == mailBox) {
            clip->x = margin;
            clip->y = height * (1 - scale) - clip->height();
            continue;
        }
        clip->scaleX = clip->scaleY = full * scale;
        clip->x = x;
        clip->y = height * (1 - scale);
        x += clip->width() + gap * scale;
    }
}

std::vector<stage::DisplayObject*> HUDView::openIn(const stage::Clip* menu) const {
    std::vector<stage::DisplayObject*> open;
    for (std::size_t i = 0; menu && i < menu->childCount(); ++i)
        if (shows(menu->childAt(i)->name)) open.push_back(menu->childAt(i));
    return open;
}

std::string HUDView::goalOf(const std::string& button) const {
    for (const auto& [name, menu] : menus)
        if (name == button)
            if (const auto open = openIn(findChildHudBottom(menu)); open.size() == 1) return open.front()->name;
    return button;
}

void HUDView::unfold(const char* name) {
    stage::Clip* const menu = findChildHudBottom(name);
    const bool isOpen = menu->visible;
    foldMenus();
    menu->visible = !isOpen;
    bottom_->addChild(menu->shared());  // above the row
}

// Above their button, as wide as what is open in there, and not beyond the edge.
void HUDView::layOutMenus() const {
    for (const auto& [name, menuName] : menus) {
        stage::Clip *const button = findChildHudBottom(name), *const menu = findChildHudBottom(menuName);
        if (!menu) continue;
        menu->visible = menu->visible && button;
        if (!menu->visible) continue;
        for (const auto& child : menu->children())
            if (auto* const inside = dynamic_cast<stage::Clip*>(child.get()); inside && ways_.contains(inside->name)) {
                inside->visible = shows(inside->name);
                context_.viewMaster->showCount(countWaiting(inside->name), inside);
            }
        const stage::Rect place = byName(std::string_view("border"), button)->bounds(*bottom_);
        menu->x = place.x + place.width / 2;
        menu->y = place.y;
        if (stage::DisplayObject* const plate = menu->childByName("plate")) {
            const std::vector<stage::DisplayObject*> open = openIn(menu);
            double width = gap;
            for (const stage::DisplayObject* const each : open) width += each->width() + gap;
            plate->setWidth(width);
            plate->x += std::max(-width / 2, (margin - menu->x) / menu->scaleX) - plate->bounds(*menu).x;
            clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, plate, open, gap);
        }
    }
}

void HUDView::flyToButton(std::string_view name, const std::shared_ptr<stage::Clip>& thing, base::Hold untilThere) const {
    constexpr std::int64_t comes = 150, toLook = 800, flight = 450;
    const stage::Clip* button = findChildHudBottom(name);
    for (const auto& [opener, menu] : menus)
        if (button && button->parent() == findChildHudBottom(menu)) button = findChildHudBottom(opener);
    if (!button) return;
    const stage::Rect place = button->bounds(*bottom_);
    const stage::Point middle = bottom_->toLocal({context_.stage->stageWidth() / 2, context_.stage->stageHeight() / 2});
    const double full = content::Scaling::getUIScale(context_.systemContext);
    thing->x = middle.x;
    thing->y = middle.y;
    thing->mouseEnabled = thing->mouseChildren = false;
    bottom_->addChild(thing);
    const auto list = context_.pauseAnimControl->attachAnimList(thing.get(), thing);
    reel::Scale::make(*list, 0.6 * full, full, {.dur = comes, .easing = reel::EASE_OUT, .block = true});
    reel::Scale::make(*list, full, 0.1 * full, {.wait = toLook, .dur = flight, .easing = reel::EASE_IN});
    reel::Path::make(*list, {place.x + place.width / 2, place.y + place.height / 2},
                     {.wait = toLook, .dur = flight, .easing = reel::EASE_IN, .block = true});
    reel::TaskAnim::make(*list, {.killDob = true})->addTask([untilThere = std::move(untilThere)] {});
}

void HUDView::showText(std::string_view name, const char* fieldName, stage::Container& button) const {
    const auto way = ways_.find(name);
    auto* const field = byName<stage::TextField>(fieldName, &button);
    if (!field || !way->second.text) return;
    const std::string text = way->second.text();
    if (text != field->text()) context_.viewMaster->setText(field, text, true);
}

int HUDView::countWaiting(std::string_view name) const {
    const auto way = ways_.find(name);
    return way != ways_.end() && way->second.waiting ? way->second.waiting() : 0;
}

void HUDView::showLand(const std::string&, const base::Value& uid) const {
    stage::Clip* const button = findChildHudBottom("btn_landnav_off");
    const auto* const land = context_.metaData->find<content::LandVO>(uid.text());
    if (!button || !land) return;
    context_.viewMaster->setTextField("location_name", land->descr, button, true);
    const std::string icon = "img_icon_goals_" + land->uid;
    context_.assetGroups->loadAssets({icon}, [this, icon, name = land->uid] {
        stage::Clip* const button = findChildHudBottom("btn_landnav_off");
        if (context_.locationRow()->uid == name)
            clips::ViewUtils::replaceImgContainerIcon(button->child<stage::Container>("img_container"), icon, *context_.assetHash);
    });
}

// ---- Taps

void HUDView::wire(stage::Clip& button) {
    if (button.hasEventListener(stage::events::click)) return;  // it was in the row before
    button.mouseChildren = false;
    button.buttonMode = true;
    button.addEventListener(stage::events::click, [this, &button] { tapped(button); });
    auto* const hint = button.childByName("tooltip");
    const std::shared_ptr<stage::DisplayObject> tooltip = hint ? hint->shared() : nullptr;
    if (tooltip) tooltip->removeFromParent();  // even unseen it would make the button larger
    button.addEventListener(stage::events::rollOver, [this, &button, tooltip] {
        if (tooltip && context_.tooltipsEnabled) button.addChild(tooltip);
        if (!button.buttonMode) return;  // an amount of which there is no more to be had
        context_.audio->play("snd_ui_over");
        clips::showState(&button, clips::ButtonState::over);
    });
    button.addEventListener(stage::events::rollOut, [&button, tooltip] {
        if (tooltip) tooltip->removeFromParent();
        clips::showState(&button, clips::ButtonState::left);
    });
}

bool HUDView::foldMenus(const stage::DisplayObject* inUse) {
    bool folded = false;
    const auto fold = [&](const stage::Clip* button, stage::Clip* menu) {
        const bool isUsed = inUse && ((button && button->contains(*inUse)) || (menu && menu->contains(*inUse)));
        if (menu && !isUsed) folded = std::exchange(menu->visible, false) || folded;
    };
    fold(findChildHudTop("btn_web_settings"), findChildHudTop("hud_settings_panel"));
    for (const auto& [button, menu] : menus) fold(findChildHudBottom(button), findChildHudBottom(menu));
    return folded;
}

// Whoever does something else has done with the menu.
void HUDView::pressed(const stage::Event& event) {
    if (event.target) foldMenus(event.target);
}

void HUDView::tapped(stage::Clip& button) {
    if (context_.resetting || !button.buttonMode) return;
    const auto way = ways_.find(goalOf(button.name));
    if (way == ways_.end() || !way->second.tap) return;
    if (loans_.empty() && way->second.leads && !context_.mapView->makeWay()) return;
    context_.audio->play("snd_click_generic");
    screens::ButtonEffects::makeButtonRollover(context_, button, true, true);
    if (way->second.leads) foldMenus();
    way->second.tap();
    update();
}

}  // namespace map
