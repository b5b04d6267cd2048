#include "map/map_level_dots.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/recyclable.h"
#include "frame/view_utils.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"

namespace map {
namespace {

// How a level ends, and the frame of its dot.
constexpr std::pair<std::string_view, const char*> kinds[] = {
    {"lose", "lose"},     {"lose_limit", "loseNcust"}, {"lose_timer", "loseNtime"},
    {"seat", "customer"}, {"timer", "time"},           {"timer_seat", "custNtime"},
};
constexpr const char* lockedDot = "lock";

constexpr const char* gateStates[] = {"locked", "unlocked", "complete"};

const char* frameOf(const content::LevelsVO& level) {
    for (const auto& [type, frame] : kinds)
        if (type == level.limitType) return level.world.empty() || type != "timer_seat" ? frame : "custNtimeSpl";
    return lockedDot;
}

}  // namespace

void MapLevelDots::clear() {
    gates_.endAll();
    layer_.reset();
}

void MapLevelDots::fill(stage::Container& page, const MapPanel& panel) {
    clear();
    const auto layer = frame::RecyclableSprite::makeScaled(context_, &page, "dotLayer");
    layer_ = layer;
    if (panel.dots.empty()) return;
    const std::string& first = panel.dots.front().level->uid;
    addGate<content::StarGatesVO>(*layer, "gate_star", first, panel.starGate);
    addGate<content::StaffGatesVO>(*layer, "gate_staffing", first, panel.staffingGate);
    for (const MapPanel::Dot& dot : panel.dots) addDot(*layer, dot);
}

std::shared_ptr<stage::Clip> MapLevelDots::add(stage::Container& layer, const char* symbol, std::string_view uid,
                                               stage::Point place) const {
    auto clip = context_.uiFactory->getNewMovieClip(symbol);
    if (!clip) return nullptr;
    clip->name = uid;
    clip->x = place.x;
    clip->y = place.y;
    clip->mouseChildren = false;
    clip->buttonMode = true;
    layer.addChild(clip);
    return clip;
}

void MapLevelDots::addDot(stage::Container& layer, const MapPanel::Dot& dot) const {
    const bool special = context_.worlds->isSpecialWorld();
    if (special && !dot.level->visibility) return;  // a later round of the same feast
    const auto clip = add(layer, "map_lvl_dot", dot.level->uid, dot.place);
    if (!clip) return;
    const std::string number = base::numberToText(special ? dot.level->specialLandSeq : dot.level->levelSeq);
    context_.viewMaster->setTextField("txt_lvl", number, clip.get());
    showState(*clip, *dot.level);
    frame::ViewUtils::showChild(clip.get(), "component_friend_progress", false);
}

void MapLevelDots::showState(stage::Clip& dot, const content::LevelsVO& level) const {
    const bool locked = context_.mapLocations->isLockedLevel(level.uid);
    dot.gotoAndStop(locked ? lockedDot : frameOf(level));
    if (!locked) showStars(dot, level.uid);
}

void MapLevelDots::showStars(stage::Clip& dot, std::string_view level) const {
    auto* const container = dot.child<stage::Clip>("container_stars");
    if (!container) return;
    const int stars = context_.worlds->isSpecialWorld() ? 0 : context_.mapLocations->starsOf(level);
    container->visible = stars > 0;
    container->gotoAndStop(std::max(1, stars));
}

template <class Gate>
void MapLevelDots::addGate(stage::Container& layer, const char* symbol, std::string_view blocked, stage::Point place) {
    for (const Gate* gate : context_.metaData->all<Gate>())
        if (gate->levelBlocked == blocked) {
            if (add(layer, symbol, gate->uid, place)) updateGate(gate->uid);
            return;
        }
}

void MapLevelDots::updateGate(std::string_view uid) {
    stage::Clip* const clip = find(uid);
    if (!clip) return;
    int state = context_.mapLocations->statusOf(uid);
    if (state < 0 || state > Locations::STATUS_UNLOCKED) state = Locations::STATUS_LOCKED;
    const auto* const starGate = context_.metaData->find<content::StarGatesVO>(uid);
    if (!starGate) {
        const auto& gate = context_.metaData->get<content::StaffGatesVO>(uid);
        const bool passed = !context_.mapLocations->isLockedLevel(gate.levelBlocked);
        return loop(*clip, gateStates[state && passed ? Locations::STATUS_UNLOCKED : state]);
    }
    clip->gotoAndStop(gateStates[state]);
    if (state != Locations::STATUS_JUST_UNLOCKED) return;
    const double missing = starGate->tokensReq - context_.playerDataPersistence->getPlayerScalar(Locations::getGateTollType());
    context_.viewMaster->setTextField("txt_label", base::numberToText(std::max(0.0, missing)), clip->child<stage::Container>("txt_delta"));
}

void MapLevelDots::loop(stage::Clip& gate, const char* label) {
    gates_.make(*gates_.makeAList(context_), std::static_pointer_cast<stage::Clip>(gate.shared()), label, {.loop = true});
}

std::int64_t MapLevelDots::createAndPlayStaffGateUnlockAnim(std::string_view uid) {
    stage::Clip* const gate = find(uid);
    if (!gate) return 0;
    const auto opened = [this, uid = std::string(uid)] { updateGate(uid); };
    return gates_
        .make(*gates_.makeAList(context_), std::static_pointer_cast<stage::Clip>(gate->shared()), "inprogress_3", {.listener = opened})
        ->duration();
}

stage::Clip* MapLevelDots::find(std::string_view uid) const {
    const auto layer = layer_.lock();
    return layer && !uid.empty() ? layer->child<stage::Clip>(uid) : nullptr;
}

stage::Clip* MapLevelDots::getGateDOB(std::string_view uid) const {
    if (!uid.empty()) return find(uid);
    const content::LevelsVO* const highest = context_.mapLocations->findLevelBySeq(context_.mapLocations->highestLevel());
    const content::GateVO* const gate = highest ? context_.mapLocations->getBlockingGateForLevel(highest->uid) : nullptr;
    return gate ? find(gate->uid) : nullptr;
}

stage::Clip* MapLevelDots::unlockDot(std::string_view uid) {
    stage::Clip* const dot = find(uid);
    if (const auto* const level = dot ? context_.mapLocations->findLevelById(uid) : nullptr) showState(*dot, *level);
    for (const auto* gate : context_.metaData->all<content::StarGatesVO>())
        if (gate->levelBlocked == uid) updateGate(gate->uid);
    for (const auto* gate : context_.metaData->all<content::StaffGatesVO>())
        if (gate->levelBlocked == uid) updateGate(gate->uid);
    return dot;
}

void MapLevelDots::skipLevelDot(std::string_view uid) const {
    if (stage::Clip* const dot = find(uid)) showStars(*dot, uid);
}

}  // namespace map
