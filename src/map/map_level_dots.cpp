#include "map/map_level_dots.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/animate.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace map {
namespace {

// How a level ends, and the frame of its dot.
constexpr std::pair<std::string_view, const char*> kinds[] = {
    {"lose", "lose"},     {"lose_limit", "loseNcust"}, {"lose_timer", "loseNtime"},
    {"seat", "customer"}, {"timer", "time"},           {"timer_seat", "custNtime"},
};
constexpr const char* lockedDot = "lock";

const char* frameOf(const content::LevelsVO& level) {
    for (const auto& [type, frame] : kinds)
        if (type == level.limitType) return level.world.empty() || type != "timer_seat" ? frame : "custNtimeSpl";
    return lockedDot;
}

// Of its plate and all that stands on it. The friends beside it have taps of their own.
stage::Rect areaOf(const stage::Clip& dot) {
    stage::Rect area;
    for (const auto& part : dot.children())
        if (part->name != "component_friend_progress") area = area.united(part->bounds(dot));
    return area;
}

}  // namespace

MapLevelDots::MapLevelDots(game::CorvaneContext& context) : context_(context) {}

void MapLevelDots::connect() {
    context_.dispatcher->addKeyListener("high_scores_loaded", base::on<&MapLevelDots::showFriends>(this));
    context_.dispatcher->addKeyListener("scalar_updated", base::on<&MapLevelDots::valueChanged>(this));
}

void MapLevelDots::clear() {
    hideGlow();
    friends_.clear();
    gates_.endAll();
    layer_.reset();
}

void MapLevelDots::fill(stage::Container& page, const MapPanel& panel) {
    clear();
    const auto layer = clips::RecyclableSprite::makeScaled(context_, &page, "dotLayer");
    layer_ = layer;
    if (panel.dots.empty()) return;
    for (const content::GateVO* gate : context_.mapLocations->gatesBefore(panel.dots.front().level->uid)) {
        const bool star = dynamic_cast<const content::StarGatesVO*>(gate);
        if (add(*layer, star ? "gate_star" : "gate_staffing", gate->uid, star ? panel.starGate : panel.staffingGate)) updateGate(*gate);
    }
    // Friends stand to the right of their stop, and the road leads there: so each stop lies above the next one.
    for (auto dot = panel.dots.rbegin(); dot != panel.dots.rend(); ++dot) addDot(*layer, *dot);
    showFriends();
    showGlow();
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
    const auto clip = add(layer, "map_lvl_dot", dot.level->uid, dot.place);
    if (!clip) return;
    const std::string number = base::numberToText(special ? dot.level->specialLandSeq : dot.level->levelSeq);
    context_.viewMaster->setTextField("txt_lvl", number, clip.get());
    showState(*clip, *dot.level);
}

// Again when it is known how far they are. Nothing stirs where nobody has come or gone.
void MapLevelDots::showFriends() {
    const auto layer = layer_.lock();
    if (!layer) return;
    for (const auto& child : std::vector(layer->children())) {
        const auto* const level = context_.metaData->find<content::LevelsVO>(child->name);
        if (!level) continue;
        std::shared_ptr<DotFriends>& there = friends_[level->uid];
        const std::vector<FriendScore> people = context_.highScores->getFriendsByLastLevel(level->levelSeq);
        if (!there || there->people != people) there = DotFriends::make(context_, dynamic_cast<stage::Clip&>(*child), people);
    }
}

void MapLevelDots::showState(stage::Clip& dot, const content::LevelsVO& level) const {
    const bool locked = context_.mapLocations->statusOf(level.uid) != Locations::STATUS_UNLOCKED;  // or it opens only now
    dot.gotoAndStop(locked ? lockedDot : frameOf(level));
    if (!locked) showStars(dot, level.uid);
    const int feast = context_.mapLocations->specialLocation.feastOf(level);
    clips::ViewUtils::showChild(&dot, "feast_won",
                                context_.worlds->isSpecialWorld() && context_.highScores->getUserSpecialLandHighScore(feast) > 0);
}

// Around the dot of the level that comes next.
void MapLevelDots::showGlow() {
    const content::LevelsVO* const next = context_.mapLocations->findLevelBySeq(context_.mapLocations->highestLevel());
    const stage::Clip* const dot = next ? find(next->uid) : nullptr;
    hideGlow();
    if (!dot || dot->currentLabel() == lockedDot || context_.mapLocations->starsOf(next->uid) > 0) return;
    constexpr const char* sheet = "anim_glow_level_dot";
    constexpr int frames = 12;
    const auto picture = clips::RecyclableBitmap::make(std::string(sheet) + "0", nullptr, context_.assetHash);
    dot->parent()->addChildAt(picture, 0);
    picture->x = dot->x - picture->width() / 2;
    picture->y = dot->y - picture->height() / 2;
    glow_ = context_.animControl->attachAnimList(this, picture);
    reel::Animate::make(*glow_, reel::makeSeq(*context_.assetHash, sheet, 0, frames - 1), {.dur = 1200, .loop = true});
}

void MapLevelDots::hideGlow() {
    const auto glow = std::exchange(glow_, nullptr);
    if (!glow) return;
    glow->destroyDob();
    glow->destroy(this);
}

void MapLevelDots::showStars(stage::Clip& dot, std::string_view level) const {
    auto* const container = dot.child<stage::Clip>("container_stars");
    if (!container) return;
    const int stars = context_.worlds->isSpecialWorld() ? 0 : context_.mapLocations->starsOf(level);
    container->visible = stars > 0;
    container->gotoAndStop(std::max(1, stars));
}

// It has its new look only when the level behind it has opened before the player's eyes.
void MapLevelDots::updateGate(const content::GateVO& gate) {
    stage::Clip* const clip = find(gate.uid);
    if (!clip) return;
    const Locations& locations = *context_.mapLocations;
    const bool open = locations.statusOf(gate.levelBlocked) == Locations::STATUS_UNLOCKED, reached = !locations.isLockedLevel(gate.uid);
    const char* const look = open ? "complete" : reached ? "unlocked" : "locked";
    const auto* const starGate = dynamic_cast<const content::StarGatesVO*>(&gate);
    if (!starGate) return loop(*clip, look);
    clip->gotoAndStop(look);
    const bool paid = locations.statusOf(gate.uid) == Locations::STATUS_UNLOCKED;
    const double missing = paid ? 0 : starGate->tokensReq - context_.playerDataPersistence->getPlayerScalar(Locations::getGateTollType());
    auto* const toll = clip->child<stage::Container>("txt_delta");
    if (!toll || !reached || open) return;
    context_.viewMaster->setTextField("txt_label", base::numberToText(std::max(0.0, missing)), toll);
    clips::ViewUtils::showChild(toll, "txt_label", missing > 0);
    clips::ViewUtils::showChild(toll, "enough", missing <= 0);
    if (missing <= 0 && !paid) askForToll(*toll);
}

// There is enough to pay it.
void MapLevelDots::askForToll(stage::Container& toll) const {
    if (context_.animControl->findAnimList(toll)) return;
    reel::Scale::make(*context_.animControl->attachAnimList(&toll, toll.shared()), 1, 1.2,
                      {.dur = 450, .easing = reel::EASE_BOTH, .osc = true});
}

// Tokens may come while the player sees how many a gate still takes, and then it takes them.
void MapLevelDots::valueChanged(const std::string&, const base::Value& change) {
    const std::string value = change["uid"].text();
    if (layer_.expired() || (value != Locations::getGateTollType() && !context_.metaData->find<content::StarGatesVO>(value))) return;
    for (const auto* gate : context_.metaData->all<content::StarGatesVO>()) updateGate(*gate);
}

void MapLevelDots::loop(stage::Clip& gate, const char* label) {
    gates_.make(*gates_.makeAList(context_), std::static_pointer_cast<stage::Clip>(gate.shared()), label, {.loop = true});
}

std::int64_t MapLevelDots::openGateBefore(std::string_view level) {
    std::int64_t time = 0;
    for (const content::GateVO* gate : context_.mapLocations->gatesBefore(level)) {
        stage::Clip* const clip = find(gate->uid);
        if (!clip) continue;
        if (dynamic_cast<const content::StarGatesVO*>(gate)) {
            clip->gotoAndStop("complete");  // behind the doors of the show
            time = context_.mapView->createGateUnlockAnim("anim_gate_star_unlock", *clip);
        } else {
            time =
                gates_.make(*gates_.makeAList(context_), std::static_pointer_cast<stage::Clip>(clip->shared()), "inprogress_3")->duration();
        }
    }
    return time;
}

stage::Clip* MapLevelDots::find(std::string_view uid) const {
    const auto layer = layer_.lock();
    return layer && !uid.empty() ? layer->child<stage::Clip>(uid) : nullptr;
}

const stage::Clip* MapLevelDots::findClosestStop(stage::Point tap) const {
    const auto layer = layer_.lock();
    if (!layer) return nullptr;
    const stage::Clip* gate = nullptr;
    for (const auto& child : layer->children()) {
        const auto* const stop = dynamic_cast<const stage::Clip*>(child.get());
        if (!stop || !stop->mouseEnabled || !areaOf(*stop).contains(stop->toLocal(tap))) continue;
        if (context_.metaData->find<content::LevelsVO>(stop->name)) return stop;
        gate = stop;
    }
    return gate;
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
    for (const content::GateVO* gate : context_.mapLocations->gatesBefore(uid)) updateGate(*gate);
    showGlow();
    return dot;
}

void MapLevelDots::skipLevelDot(std::string_view uid) const {
    if (stage::Clip* const dot = find(uid)) showStars(*dot, uid);
}

}  // namespace map
