#include "map/map_view.h"

#include <utility>

#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/button_states.h"
#include "frame/control_harness.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/map_event_handler.h"
#include "screens/popup_mobile_settings.h"

namespace map {

void MapView::showMap() {
    if (std::exchange(loading_, true)) return;
    context_.assetGroups->loadGroup("map", base::on<&MapView::loaded>(this), assets::Spinner::scrim);
}

void MapView::loaded() {
    loading_ = false;
    context_.viewMaster->switchView("mapView", base::on<&MapView::build>(this));
    context_.audio->streamMusic("music_maploop");
    context_.resetting = false;
    context_.dispatcher->dispatchKeyEvent("map_shown");
    if (std::exchange(greeted_, true)) return;
    context_.dispatcher->dispatchKeyEvent("show_initial_popups");
}

void MapView::build() {
    frame::ControlHarness& harness = *context_.systemContext.viewHarness;
    const auto map = stage::Container::make("mapPanLayer");
    map_ = map;
    harness.addChild(map, harness.topLayer.get());
    const content::LandVO* const land = context_.locationRow();
    if (land && !land->panels.empty())
        if (const auto panel = context_.assetHash->getBitmapData(land->panels.front())) {
            map->addChild(stage::Bitmap::make(panel));
            context_.artAssetScaleFactor = map->width() / context_.gamePlayableWidth;
        }
    if (land && !land->panelAnims.empty())
        if (const auto life = context_.uiFactory->getMovieClip(land->panelAnims.front())) {
            life->mouseEnabled = life->mouseChildren = false;
            map->addChild(life);
            life->gotoAndPlay(1);
        }
    map->scaleX = map->scaleY = 1 / context_.artAssetScaleFactor;
    map->y = (context_.stage->stageHeight() - context_.gamePlayableHeight) / 2;

    addSettingsButton(harness);
}

void MapView::addSettingsButton(frame::ControlHarness& harness) {
    const auto button = context_.uiFactory->getMovieClip("mobile_hud_btn_settings");
    if (!button) return;
    constexpr double margin = 130;
    button->name = button->linkageName();
    button->scaleX = button->scaleY = content::Scaling::getUIScale(context_.systemContext);
    button->x = context_.stage->stageWidth() - margin;
    button->y = context_.stage->stageHeight() - margin;
    button->buttonMode = true;
    button->mouseChildren = false;
    context_.viewMaster->convertTextFields(button.get());
    harness.addChild(button, harness.topLayer.get());

    const auto looks = [&](const char* event, frame::ButtonState state) {
        harness.addEventListener(
            event, [button = button.get(), state] { frame::showState(button, state); }, button.get());
    };
    frame::showState(button.get(), frame::ButtonState::up);
    looks(stage::events::rollOver, frame::ButtonState::over);
    looks(stage::events::rollOut, frame::ButtonState::up);
    looks(stage::events::mouseDown, frame::ButtonState::down);
    looks(stage::events::mouseUp, frame::ButtonState::up);
    harness.addEventListener(
        stage::events::click, [this] { screens::PopupMobileSettings::show(context_); }, button.get());
}

}  // namespace map
