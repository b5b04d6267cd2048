#include "map/popup_passed_toll_gate.h"

#include "content/rows/level_rows.h"
#include "map/worlds.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"

namespace map {

PopupPassedTollGate::PopupPassedTollGate(game::CorvaneContext& context)
    : Popup(context, {.id = "passedTollGate", .clip = "popup_map_tollgatePassed"}) {
    buttons_ = {
        {"btn_close", [this] { finish(false); }, {}, "passed_tollgate_close_click"},
        {"s_toll_gate_passed_share", [this] { finish(true); }, {}, "passed_tollgate_share_click"},
    };
}

void PopupPassedTollGate::show(game::CorvaneContext& context, base::Callback<void()> finished) {
    getInstance(context).finished_ = std::move(finished);
    context.audio->play("snd_token_completed");
    getInstance(context).open();
}

void PopupPassedTollGate::initEveryTime() {
    if (context_.locationRow()) setIcon("land_beyond", context_.locationRow()->icon);
    if (context_.worlds->isSpecialWorld()) setTextField("s_toll_gate_passed_message2", context_.worlds->textHere("s_gate_name"));
    setTextField("s_toll_gate_passed_share", context_.nativeShell->social->facebookConnected() ? "s_share" : "s_done");
    setDefaultButton("s_toll_gate_passed_share");
}

void PopupPassedTollGate::finish(bool share) {
    slideOutThenClose();
    finished_();
    if (!share || !context_.nativeShell->social->facebookConnected()) return;
    if (context_.webVersion) {
        const content::LandVO* const land = context_.locationRow();
        const bool isEnd = land && !land->levels.empty() && land->levels.back() == context_.currLevel;
        return context_.room<social::KLVServices>().publishTollGateViral(context_.worlds->isSpecialWorld(), isEnd);
    }
    const std::string news = context_.metaData->getStringValue("s_msg_token_gate_msg", "Your friend just passed a Token Gate!");
    context_.nativeShell->social->publishActivity(
        base::Value::record({{"title", news}, {"body", news}, {"linkUrl", ""}, {"titleUrl", ""}}));
}

}  // namespace map
