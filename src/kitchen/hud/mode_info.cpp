#include "kitchen/hud/mode_info.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "clips/find_child.h"
#include "game/corvane_context.h"

namespace kitchen {
namespace {

using clips::FindChild::byName;

stage::TextField* counterIn(const stage::Clip& hud, const char* name) {
    return byName<stage::TextField>("amount_txt", byName<stage::Container>(name, &hud));
}

void showNumber(stage::TextField* text, int number) {
    if (text) text->setText(std::to_string(number));
}

}  // namespace

ModeInfo::ModeInfo(const game::CorvaneContext& context, const stage::Clip& hud)
    : context_(context),
      amount_(counterIn(hud, "game_mode_amount")),
      limit_(counterIn(hud, "game_mode_amount_customer")),
      timer_(byName<stage::Clip>("timer_bar", &hud)) {
    if (!amount_) amount_ = counterIn(hud, "game_mode_amount_lose");
    for (stage::TextField* const text : {amount_, limit_})
        if (text) text->setText("");
    if (timer_) timer_->gotoAndStop(1);
    if (auto* const clip = byName<stage::Clip>("extra_time_meter", &hud)) {
        extraTime_ = std::static_pointer_cast<stage::Clip>(clip->shared());
        extraTime_->stop();
        extraTime_->visible = false;
    }
}

void ModeInfo::showAmount(int amount) { showNumber(amount_, amount); }
void ModeInfo::showLimit(int amount) { showNumber(limit_, amount); }

void ModeInfo::showTime(double share) {
    if (timer_) timer_->gotoAndStop(base::toInt32(std::ceil(std::clamp(share, 0.0, 1.0) * timer_->totalFrames())));
}

void ModeInfo::showExtraTime(bool play) {
    if (!extraTime_ || play == running_.itemHasActiveAnimation(*extraTime_)) return;
    extraTime_->visible = play;
    if (play)
        running_.make(*running_.makeAList(context_.systemContext), extraTime_, {}, {.loop = true});
    else
        running_.endAll();
}

}  // namespace kitchen
