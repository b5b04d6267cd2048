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

namespace map {
namespace {

constexpr const char* playScene = "make.map.proto";

}  // namespace

MapScenes::MapScenes(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("map_shown", base::on<&MapScenes::begin>(this));
    context.dispatcher->addKeyListener(playScene, base::on<&MapScenes::play>(this));
    context.dispatcher->addKeyListener("kill.map.fx", base::on<&MapScenes::end>(this));
}

void MapScenes::begin() {
    layer_ = clips::RecyclableSprite::make(context_.mapPanels->sky(), "reelLayer");
    layer_->mouseEnabled = layer_->mouseChildren = false;
    if (!context_.worlds->isNormalWorld() || !context_.locationRow()) return;
    const SpecialLocation& special = context_.mapLocations->specialLocation;
    if (special.isSpecialLandActive()) context_.dispatcher->dispatchKeyEvent(playScene, special.getSpecialLandName() + "_attract");
    const std::vector<std::string>& scenes = context_.locationRow()->reel;
    if (scenes.empty()) return;
    const int last = static_cast<int>(scenes.size()) - 1;
    context_.dispatcher->dispatchKeyEvent(playScene, scenes[static_cast<std::size_t>(context_.platform->random->randomValue(0, last))]);
}

void MapScenes::play(const std::string&, const base::Value& name) {
    if (layer_) context_.animControl->makeProto(name.text(), nullptr, layer_);
}

void MapScenes::end() {
    const auto layer = std::exchange(layer_, nullptr);
    if (!layer) return;
    for (const auto& object : layer->children())
        if (const auto moves = context_.animControl->findAnimList(*object)) context_.animControl->removeAnimList(*moves);
    layer->removeFromParent();
}

}  // namespace map
