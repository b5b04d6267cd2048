#include "map/star_gate_rewards.h"

#include <cstdint>
#include <utility>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace map {
namespace {

std::string prizeName(std::string_view gate) { return std::string(gate) + "_prize"; }

struct Landing {
    double scale;
    stage::Point shift;  // from the prize's place
};
constexpr Landing small{0.3, {-40, -50}}, large{0.647, {-78, -98}};

}  // namespace

bool StarGateRewards::isLastStarGate(std::string_view uid) const {
    const auto* const gate = context_.metaData->find<content::StarGatesVO>(uid);
    if (!gate) {
        context_.log->error("Can not find star gate with id: " + std::string(uid), this);
        return false;
    }
    const Locations& locations = *context_.mapLocations;
    const content::LevelsVO* const next = locations.findNextLevelRowData(gate->levelBlocked);
    return !next || locations.getLocationByLevel(next->uid) != locations.getLocationByLevel(gate->levelBlocked);
}

stage::Container* StarGateRewards::layer() const {
    const auto& page = context_.mapPanels->page();
    return page ? page->child<stage::Container>("dotLayer") : nullptr;
}

void StarGateRewards::showPrize(std::string_view gate, stage::Point place) {
    if (!layer()) return;
    const auto prize = clips::RecyclableSprite::make(layer(), prizeName(gate));
    const char* const image = isLastStarGate(gate) ? "img_special_reward" : "img_special_rewards";
    const auto picture = clips::RecyclableBitmap::make(image, prize.get(), context_.assetHash);
    picture->x = -picture->width() / 2;
    picture->y = -picture->height() / 2;
    prize->x = place.x;
    prize->y = place.y;
    const auto listen = [&, uid = std::string(gate)](const char* event, bool on) {
        prize->addEventListener(event, [this, uid, &prize = *prize, on] { highlight(prize, uid, on); });
    };
    listen(stage::events::rollOver, true);
    listen(stage::events::rollOut, false);
}

void StarGateRewards::highlight(stage::Container& prize, std::string_view gate, bool on) {
    constexpr stage::Argb light = 0xff00ffff;
    prize.filters.clear();
    if (on) prize.filters.push_back(stage::Filter::glow(light, 10, 10, 3));
    if (const auto before = std::exchange(tip_, nullptr)) before->removeFromParent();
    if (!on || !(tip_ = context_.uiFactory->getNewMovieClip("ui_special_map_gift"))) return;
    const stage::Rect area = prize.bounds(*prize.parent());
    const bool above = area.y > tip_->height();
    tip_->gotoAndStop(std::string(isLastStarGate(gate) ? "display_item_name_" : "display_rewards_") + (above ? "top" : "bottom"));
    context_.viewMaster->convertTextFields(tip_.get());
    for (const char* const reward : {"reward1", "reward2", "reward3"})
        if (auto* const place = tip_->childByName(reward)) place->visible = false;
    tip_->mouseEnabled = tip_->mouseChildren = false;
    tip_->x = area.x + area.width / 2;
    tip_->y = above ? area.y : area.bottom();
    prize.parent()->addChild(tip_);
}

void StarGateRewards::giveReward(std::string_view gate, base::Callback<void()> given) {
    auto* const prize = layer() ? layer()->child<stage::Container>(prizeName(gate)) : nullptr;
    const bool last = prize && isLastStarGate(gate);
    const auto show = prize ? context_.uiFactory->getNewMovieClip(last ? "anim_reward_final" : "anim_reward_icon_confetti") : nullptr;
    if (!show) {
        if (given) given();
        return;
    }
    const stage::Point place{prize->x, prize->y};
    highlight(*prize, gate, false);
    prize->removeFromParent();
    constexpr stage::Point start{387, 229};  // the middle of the panel
    constexpr std::int64_t inPlace = 1625, flight = 350;
    show->name = prizeName(gate);
    show->x = start.x;
    show->y = start.y;
    layer()->addChild(show);
    const Landing& landing = last ? large : small;
    const auto list = context_.animControl->attachAnimList(this, show);
    reel::MovieClipAnim::make(*list, show);
    reel::Path::make(*list, {place.x + landing.shift.x, place.y + landing.shift.y}, {.wait = inPlace, .dur = flight});
    reel::Scale::make(*list, 1, landing.scale, {.wait = inPlace, .dur = flight});
    reel::TaskAnim::make(*list, {.wait = inPlace + flight})->addTask([this, place, last] { showCheckImage(place, last); });
    if (given) reel::TaskAnim::make(*list, {.wait = inPlace + 2 * flight})->addTask(std::move(given));
}

// It falls onto the prize.
void StarGateRewards::showCheckImage(stage::Point prize, bool isLast) const {
    if (!layer()) return;
    constexpr double fromAbove = 10, atRest = 0.4;
    const auto mark = clips::RecyclableBitmap::make("img_rewards_check_icon", layer(), context_.assetHash);
    const stage::Point middle = isLast ? stage::Point{prize.x + 65, prize.y - 15} : stage::Point{prize.x + 30, prize.y + 30};
    const auto corner = [&](double scale) {
        return stage::Point{middle.x - scale * mark->width() / 2, middle.y - scale * mark->height() / 2};
    };
    const stage::Point from = corner(fromAbove), to = corner(atRest);
    mark->x = from.x;
    mark->y = from.y;
    const auto list = context_.animControl->attachAnimList(mark.get(), mark);
    constexpr std::int64_t fall = 400;
    reel::Path::make(*list, to, {.dur = fall});
    reel::Scale::make(*list, fromAbove, atRest, {.dur = fall});
    reel::Fade::make(*list, 0.4, 1, {.dur = fall});
}

}  // namespace map
