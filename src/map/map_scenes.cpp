#include "map/map_scenes.h"

#include <utility>

#include "clips/recyclable.h"
#include "content/rows/level_rows.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"

namespace map {
namespace {

constexpr const char* playScene = "make.map.proto";

}  // namespace

MapScenes::MapScenes(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("map_shown", base::on<&MapScenes::begin>(this));
    context.dispatcher->addKeyListener(playScene, base::on<&MapScenes::play>(this));
    context.dispatcher->addKeyListener("map.location.changed", base::on<&MapScenes::landChanged>(this));
    context.dispatcher->addKeyListener("kill.map.fx", base::on<&MapScenes::end>(this));
}

void MapScenes::begin() {
    if (!context_.mapPanels->sky()) return;
    layer_ = clips::RecyclableSprite::make(context_.mapPanels->sky(), "reelLayer");
    layer_->mouseEnabled = layer_->mouseChildren = false;
    if (!context_.locationRow()) return;
    const SpecialLocation& special = context_.mapLocations->specialLocation;
    if (context_.worlds->isNormalWorld() && special.isSpecialLandActive())
        context_.dispatcher->dispatchKeyEvent(playScene, special.getSpecialLandName() + "_attract");
    const std::vector<std::string>& scenes = context_.locationRow()->reel;
    if (scenes.empty()) return;
    const int last = static_cast<int>(scenes.size()) - 1;
    context_.dispatcher->dispatchKeyEvent(playScene, scenes[static_cast<std::size_t>(context_.platform->random->randomValue(0, last))]);
}

void MapScenes::play(const std::string&, const base::Value& name) {
    if (layer_) context_.animControl->makeProto(name.text(), nullptr, layer_);
}

// No balloon flies on into the mountains.
void MapScenes::landChanged() {
    const auto leaving = std::exchange(layer_, nullptr);
    if (!leaving) return;
    leaving->name = "leavingScene";
    const auto list = context_.animControl->attachAnimList(leaving.get(), leaving);
    reel::Fade::make(*list, 1, 0, {.dur = 400, .block = true});
    reel::TaskAnim::make(*list)->addTask([this, leaving] { remove(leaving); });
    begin();
}

void MapScenes::end() { remove(std::exchange(layer_, nullptr)); }

void MapScenes::remove(const std::shared_ptr<stage::Container>& layer) const {
    if (!layer) return;
    for (const auto& object : layer->children())
        if (const auto moves = context_.animControl->findAnimList(*object)) context_.animControl->removeAnimList(*moves);
    layer->removeFromParent();
}

}  // namespace map
