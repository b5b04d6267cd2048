#include "map/popup_map_navigation.h"

#include "assets/ui_factory.h"
#include "clips/control_harness.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "reel/anim_control.h"
#include "reel/path.h"

namespace map {
namespace {

constexpr double high = 264, margin = 18, top = 30, gap = 15;  // the road on the strip goes on below the screen

}  // namespace

PopupMapNavigation::PopupMapNavigation(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_landnav", .scrim = 0.3, .slides = false}) {}

void PopupMapNavigation::initEveryTime() {
    context_.systemContext.viewHarness->addKeyListener("scrimClicked", base::on<&ClipEventHandler::close>(this));
    const double width = content::Scaling::getUITargetWidth(context_.systemContext);
    lands_ = screens::RowScrollContainer::make(*clip(), {0, 0, width, high}, 1);
    lands_->padding = {.left = margin, .right = margin, .top = top};
    lands_->spacing = gap;
    double x = margin, here = 0;
    for (const content::LandVO* land : context_.mapLocations->getLocations()) {
        const auto card = context_.uiFactory->getNewMovieClip("component_landnav_card");
        if (!card) return;
        const bool isHere = land == context_.locationRow();
        if (isHere) here = x;
        card->name = land->uid;
        card->x = x;
        x += card->displayWidth() + gap;
        setTextField("txt_location", land->descr, card.get());
        clips::ViewUtils::replaceImgContainerIcon(card->child<stage::Container>("location_art"), land->icon, *context_.assetHash);
        clips::ViewUtils::showChild(card.get(), "lock", !context_.mapLocations->findHighestUnlockedLevel(*land));
        if (auto* const truck = dynamic_cast<stage::Clip*>(clips::ViewUtils::showChild(card.get(), "anim_airship_travel", isHere)))
            truck->gotoAndPlay(1);
        lands_->addChild(card);
        connectButton(*card);
    }
    lands_->drawNow();
    lands_->setScrollPosOnAxis(here - margin);
}

bool PopupMapNavigation::selectItem(std::string_view name) {
    if (!Popup::selectItem(name)) return false;
    const content::LandVO* const land = context_.mapLocations->getLocationById(name);
    if (land && land != context_.locationRow()) context_.mapPanels->panToLocation(name);
    close();
    return true;
}

void PopupMapNavigation::removeConnections() {
    if (const auto lands = std::exchange(lands_, nullptr)) lands->dispose();
}

// It rises from the lower edge of the screen.
void PopupMapNavigation::scaleAndPositionPopup() {
    const double edge = clip()->parent()->toLocal({0, context_.stage->stageHeight()}).y;
    clip()->x = 0;
    clip()->y = edge;
    const auto list = context_.pauseAnimControl->attachAnimList(this, clip());
    context_.systemContext.viewHarness->registerAnimList(list);
    reel::Path::make(*list, {0, edge - high}, {.dur = 200, .easing = reel::EASE_OUT});
}

}  // namespace map
