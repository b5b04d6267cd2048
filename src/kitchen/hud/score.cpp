#include "kitchen/hud/score.h"

#include <algorithm>
#include <cstdlib>

#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "frame/number_utils.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/hud/hud_parts.h"
#include "kitchen/rules/level_model.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace kitchen {

using clips::FindChild::byName;
using clips::FindChild::numbered;

CoinMeter::CoinMeter(const game::CorvaneContext& context, const stage::Clip& hud, const std::vector<double>& goals) : context_(context) {
    const bool isScore = context.worlds->isSpecialWorld();
    const auto* const holder = byName<stage::Container>(isScore ? "score_hud" : "coin_hud", &hud);
    amount_ = byName<stage::TextField>(isScore ? "score" : "coin_amount", holder);
    icon_ = byName(isScore ? "spl_token_icon" : "coin_icon", holder);
    meter_ = byName<stage::Container>("coin_meter", holder);
    bar_ = byName("bar", meter_);
    for (stage::Clip* const star : numbered("component_meter_star", meter_)) {
        star->gotoAndStop("empty");
        star->visible = stars_.size() < goals.size();
        if (star->visible) stars_.push_back({star, goals[stars_.size()]});
    }
}

void CoinMeter::show(std::int32_t coins) {
    if (amount_) amount_->setText(context_.viewMaster->getNumberFormatter().number(coins));
    for (const Star& star : stars_) {
        const char* const look = coins < star.goal ? "empty" : "full";
        if (star.clip->currentLabel() == look) continue;
        star.clip->gotoAndStop(look);
        if (coins >= star.goal) ring(star);
    }
    if (bar_) bar_->x = fillEnd(coins) - bar_->width();
}

void CoinMeter::ring(const Star& star) const {
    context_.audio->play("snd_star_achieved");
    const auto shape = star.clip->childAt(0)->shared();
    constexpr double largest = 1.4;
    reel::Scale::make(*context_.animControl->attachAnimList(shape.get(), shape), 1, largest,
                      {.dur = 220, .easing = reel::EASE_OUT, .osc = true, .repeat = 1});
}

// In the middle of a star its goal is reached. Goals that are equal, or 0, are reached together.
double CoinMeter::fillEnd(double coins) const {
    double place = 0, reached = 0;
    for (const Star& star : stars_) {
        const stage::Rect area = star.clip->bounds(*meter_);
        const double middle = area.x + area.width / 2;
        if (coins < star.goal) return place + (middle - place) * (coins - reached) / (star.goal - reached);
        place = middle, reached = star.goal;
    }
    return place;
}

HeartGauge::HeartGauge(const game::CorvaneContext& context, const stage::Clip& hud, int full) : context_(context), full_(full) {
    if (auto* const bar = byName("bar", byName<stage::Container>("meter", byName<stage::Container>("heart_hud", &hud)))) {
        bar_ = bar->shared();
        clips::ViewUtils::updateMeterBar(context.systemContext, bar_, 0, 1);
        bar_->x = -bar_->width();
    }
    for (const char* const name : {"heart_sparkle", "heart_meter_pulse"})
        if (auto* const clip = byName<stage::Clip>(name, &hud)) fullLooks_.push_back(std::static_pointer_cast<stage::Clip>(clip->shared()));
    rest();
}

HeartGauge::~HeartGauge() { rest(); }

void HeartGauge::show(std::int32_t hearts) {
    hearts = std::min(hearts, full_);
    if (full_ <= 0 || hearts == shown_) return;
    constexpr std::int64_t wholeGauge = 3000;
    const std::int64_t slide = std::abs(hearts - shown_) * wholeGauge / full_;
    shown_ = hearts;
    clips::ViewUtils::updateMeterBar(context_.systemContext, bar_, hearts, full_, slide);
    rest();
    if (hearts < full_ && hearts * 4 >= full_ * 3) unpackShow();
    if (hearts == full_)
        untilFull_ = reel::TaskAnim::make(*context_.animControl->attachAnimList(this), {.wait = slide})
                         ->addTask(base::on<&HeartGauge::beat>(this), "hearts are full");
}

// What a full gauge brings fills the screen in the middle of the rush: its pictures are there by then.
void HeartGauge::unpackShow() const {
    const std::string reward = context_.metaData->getConstantsString("c_heart_gauge_max_powerup", "pu_heart_meter_fill");
    context_.systemContext.assetLoader->unpack({context_.metaData->get<content::PowerUpsVO>(reward).clipAnim});
}

void HeartGauge::beat() {
    constexpr double framesPerSecond = 26;
    for (const auto& clip : fullLooks_) {
        clip->visible = true;
        loops_.make(*loops_.makeAList(context_.systemContext), clip, {}, {.loop = true}, framesPerSecond);
    }
}

void HeartGauge::rest() {
    if (const auto waiting = std::exchange(untilFull_, nullptr)) waiting->destroy();
    loops_.endAll();
    for (const auto& clip : fullLooks_) {
        clip->visible = false;
        clip->stop();
    }
}

OrderGoalsView::OrderGoalsView(const game::CorvaneContext& context, const stage::Clip& hud, const std::vector<OrderGoal>& goals)
    : context_(context) {
    auto* const holder = byName<stage::Container>("component_order_goals", &hud);
    if (!holder) return;
    holder->visible = !goals.empty();
    for (stage::Clip* const sign : numbered("order_goal", holder)) {
        sign->visible = signs_.size() < goals.size();
        auto* const clip = sign->child<stage::Clip>("pulse_container");
        if (!sign->visible || !clip) continue;
        const OrderGoal& goal = goals[signs_.size()];
        clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>("img_container", clip), goal.getImageKey(), *context.assetHash);
        signs_.push_back({goal.currRequirementUID, std::static_pointer_cast<stage::Clip>(clip->shared())});
    }
    update(goals);
}

// A pulse that is cut short leaves the sign as it was.
OrderGoalsView::~OrderGoalsView() {
    for (const Sign& sign : signs_) {
        if (sign.pulse) sign.pulse->destroy(this);
        sign.clip->scaleX = sign.clip->scaleY = 1;
    }
}

OrderGoalsView::Sign* OrderGoalsView::signOf(const OrderGoal& goal) {
    const auto sign =
        std::find_if(signs_.begin(), signs_.end(), [&](const Sign& each) { return each.ingredient == goal.currRequirementUID; });
    return sign == signs_.end() ? nullptr : &*sign;
}

void OrderGoalsView::update(const std::vector<OrderGoal>& goals) {
    for (const OrderGoal& goal : goals) {
        const Sign* const sign = signOf(goal);
        if (!sign) continue;
        sign->clip->gotoAndStop(goal.isCompleted() ? "complete" : "goal");
        if (goal.isCompleted()) continue;
        frame::NumberUtils::showNumberDigitMovieclip(sign->clip.get(), "number", false);
        frame::NumberUtils::setNumberDigitMovieclip(goal.currRequirementAmount, sign->clip.get(), "number", false);
    }
}

void OrderGoalsView::pulse(const OrderGoal& goal) {
    Sign* const sign = signOf(goal);
    if (!sign) return;
    if (sign->pulse && sign->pulse->countAnims() > 0)
        return context_.log->info("already animating order goal " + sign->clip->parent()->name);
    const content::MetaData& content = *context_.metaData;
    const reel::StepOptions options{.dur = base::toInt32(content.getConstantsNumber("c_order_goal_pulse_time_ms", 350)), .block = true};
    const double large = content.getConstantsNumber("c_order_goal_pulse_multiplier", 1.2);
    sign->pulse = context_.animControl->attachAnimList(this, sign->clip);
    reel::Scale::make(*sign->pulse, 1, large, options);
    reel::Scale::make(*sign->pulse, large, 1, options);
}

}  // namespace kitchen
