#include "map/map_panels.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "base/hold.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "map/map_level_dots.h"
#include "reel/anim_control.h"
#include "reel/path.h"

namespace map {

void MapPanels::Sheet::remove() {
    for (auto* part : {&ground, &page})
        if (const auto gone = std::exchange(*part, nullptr)) gone->removeFromParent();
}

void MapPanels::open(stage::Container& map) {
    close();
    const auto layer = [&map](const char* name) {
        const auto made = stage::Container::make(name);
        map.addChild(made);
        return made;
    };
    grounds_ = layer("panelLayer");
    sky_ = layer("sky");
    pages_ = layer("pageLayer");
    panels_ = layOutMap(context_);
}

void MapPanels::close() {
    ++journey_;
    current_ = target_ = -1;
    arrived_.clear();
    shown_.remove();
    next_.remove();
    pages_.reset();
    context_.levelDots->clear();
}

const MapPanel* MapPanels::panel() const { return has(current_) ? &panels_[current_] : nullptr; }

int MapPanels::getPanelIndexForLevel(std::string_view level) const { return panelOf(panels_, level); }

std::vector<std::string> MapPanels::getMapImagesShown() const {
    std::vector<std::string> pictures;
    for (const int index : {current_, target_})
        if (has(index)) pictures.push_back(panels_[index].picture);
    return pictures;
}

void MapPanels::panToLevel(std::string_view level, Arrived arrived) { panTo(getPanelIndexForLevel(level), std::move(arrived)); }

void MapPanels::panDirection(int panels, Arrived arrived) {
    if (turnsBack(panels)) {
        ++journey_;
        target_ = current_;
        arrived_.clear();
        context_.assetGroups->hideSpinner();
        panels = 0;
    }
    panTo(std::clamp(current_ + panels, 0, static_cast<int>(panels_.size()) - 1), std::move(arrived));
}

void MapPanels::panToLocation(std::string_view land, Arrived arrived) {
    const auto first = std::find_if(panels_.begin(), panels_.end(), [land](const MapPanel& panel) { return panel.land->uid == land; });
    panTo(first == panels_.end() ? -1 : static_cast<int>(first - panels_.begin()), std::move(arrived));
}

void MapPanels::panTo(int index, Arrived arrived) {
    const bool goesThere = isPanning() && index == target_;
    if (pages_.expired() || !has(index) || (!goesThere && (isPanning() || index == current_))) {
        if (arrived) arrived();
        return;
    }
    if (arrived) arrived_.push_back(std::move(arrived));
    if (goesThere) return;
    target_ = index;
    forgetOthers();
    const std::string& picture = panels_[index].picture;
    if (picture.empty() || context_.assetHash->has(picture)) return prepare();
    const auto loaded = [this, journey = journey_] {
        if (journey == journey_) prepare();
    };
    context_.assetGroups->loadAssets({picture}, loaded, assets::Spinner::plain);
}

// Two large pictures are enough in memory: those of this slide, or those of the land where the map begins.
void MapPanels::forgetOthers() const {
    const std::vector<std::string> shown = current_ < 0 ? panels_[target_].land->panels : getMapImagesShown();
    for (const MapPanel& panel : panels_)
        if (!base::has(shown, panel.picture)) context_.assetHash->flushBitmapData(panel.picture);
}

// What is loaded may have given its memory back, and comes again beside the game. The first panel was loaded with the map.
void MapPanels::prepare() {
    const auto ground = makeGround(panels_[target_]);
    if (!shown_.page) return slide(ground);
    const base::Callback<void()> ready = base::guarded(this, [this, ground, journey = journey_] {
        if (journey == journey_) slide(ground);
    });
    context_.systemContext.assetLoader->prepare(*ground, base::whenAllLetGo(ready));
}

void MapPanels::slide(const std::shared_ptr<stage::Container>& ground) {
    const auto grounds = grounds_.lock(), pages = pages_.lock();
    if (!grounds || !pages) return;
    next_ = {ground, stage::Container::make("mapPage")};
    grounds->addChild(next_.ground);
    pages->addChild(next_.page);
    context_.levelDots->fill(*next_.page, panels_[target_]);
    if (!shown_.page) return stop();
    context_.dispatcher->dispatchKeyEvent(MAP_PANEL_CHANGE_EVT);

    const int way = target_ - current_;
    const bool far = std::abs(way) > 1;  // what lies between is never seen
    const auto time = static_cast<std::int64_t>(far ? context_.metaData->getConstantsNumber("c_map_farPanTime", 100)
                                                    : context_.metaData->getConstantsNumber("c_map_panTime", 500));
    const double width = way > 0 ? context_.gamePlayableWidth : -context_.gamePlayableWidth;
    next_.ground->x = next_.page->x = width;
    const auto move = [&](const std::shared_ptr<stage::Container>& part, const base::Callback<bool(reel::AnimBase&)>& listener = {}) {
        reel::Path::make(*context_.animControl->attachAnimList(this, part), {part->x - width, part->y},
                         {.dur = time, .easing = far ? reel::EASE_IN : reel::EASE_BOTH, .listener = listener});
    };
    for (const auto& part : {shown_.ground, shown_.page, next_.ground}) move(part);
    move(next_.page, [this, journey = journey_] {
        if (journey == journey_) stop();
    });
}

void MapPanels::stop() {
    shown_.remove();
    shown_ = std::exchange(next_, {});
    current_ = target_;
    context_.dispatcher->dispatchKeyEvent(MAP_PANEL_CHANGE_EVT);
    for (const Arrived& arrived : std::exchange(arrived_, {})) arrived();
}

std::shared_ptr<stage::Container> MapPanels::makeGround(const MapPanel& panel) const {
    auto ground = stage::Container::make("mapGround");
    clips::RecyclableBitmap::makeScaled(context_, panel.picture, ground.get(), panel.picture);
    addLife(*ground, panel.life);
    if (panel.land->useUniversalAnim) addLife(*ground, "global_background_anim");
    return ground;
}

void MapPanels::addLife(stage::Container& ground, const std::string& name) const {
    const auto clip = name.empty() ? nullptr : context_.uiFactory->getNewMovieClip(name);
    if (!clip) return;
    clip->scaleX = clip->scaleY = 1 / context_.artAssetScaleFactor;
    clip->mouseEnabled = clip->mouseChildren = false;
    ground.addChild(clip);
    clip->gotoAndPlay(1);
}

}  // namespace map
