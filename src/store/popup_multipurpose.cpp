#include "store/popup_multipurpose.h"

#include "analytics/in_game_bi_tracking.h"
#include "commands/player_values.h"
#include "content/rows/popup_rows.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"

namespace store {
namespace {

const content::MultipurposePopupVO* chosen(const game::CorvaneContext& context) {
    return context.room<screens::MultiPurposePopupModel>().multiPurposePopupItem;
}
void track(const game::CorvaneContext& context, const char* place, const char* action) {
    analytics::InGameBITracking(context.systemContext).trackGameAction(place, action);
}

}  // namespace

PopupMultipurpose::PopupMultipurpose(game::CorvaneContext& context) : Popup(context, {.id = "popup_multipurpose"}) {
    buttons_ = {{"btn_close", [this] { leave(); }}, {"s_buy", [this] { go(); }}, {"btn_checkmark", [this] { toggleBox(); }}};
}

void PopupMultipurpose::show(game::CorvaneContext& context) {
    // Chosen anew: the content may be another one since.
    if (context.room<screens::MultiPurposePopupModel>().getMultiPurposeShownItem()) getInstance(context).open();
}

std::vector<std::string> PopupMultipurpose::getAssetList() { return {chosen(context_)->imageID}; }

void PopupMultipurpose::initEveryTime() {
    const content::MultipurposePopupVO& row = *chosen(context_);
    context_.log->info("mutlitpurposeItem.uid: " + row.uid, this);
    for (const auto& [field, text] :
         {std::pair{"txt_amount", row.buttonText}, {"s_multipurpose_title", row.title}, {"txt_tips_lable", row.Description}})
        setTextField(field, context_.metaData->getStringValue(text));
    setIcon("img_container_event_multi", row.imageID);
    setFrame("btn_checkmark", "no_check");
    noMore_ = false;
    setDefaultButton("s_buy");
}

void PopupMultipurpose::toggleBox() {
    noMore_ = !noMore_;
    setFrame("btn_checkmark", noMore_ ? "check" : "no_check");
}

void PopupMultipurpose::rememberChoice() const {
    if (!noMore_) return;
    track(context_, "multipurpose_pop_up", "do_not_show_popup");
    context_.playerDataPersistence->setPlayerScalar("multipurpose_popup_shown_status", 1, true);
}

void PopupMultipurpose::leave() {
    rememberChoice();
    track(context_, "multipopup", "close");
    slideOutThenClose();
}

void PopupMultipurpose::go() {
    const std::string& target = chosen(context_)->buttonRedirect;
    context_.log->info("PopupMultipurpose - button function name :" + target, this);
    if (target != GOTO_SALE && target != GOTO_BAZAAR) return leave();
    rememberChoice();
    close();
    track(context_, target == GOTO_SALE ? "store" : "bazaar", "multipopup_clicked");
    if (target == GOTO_SALE)
        context_.nativeShell->showInAppProducts("HARD");
    else
        context_.room<screens::PopupController>().showPopup("PopupStore");
}

PopupNewsAd::PopupNewsAd(game::CorvaneContext& context) : Popup(context, {.id = "newsAdPopup", .clip = "popup_news_ad"}) {
    buttons_ = {{"btn_close"}, {"img_container", [] {}}};
}

std::shared_ptr<reel::TaskAnim> PopupNewsAd::show(game::CorvaneContext& context, bool showPopup) {
    if (!showPopup) return nullptr;
    PopupNewsAd& popup = getInstance(context);
    return reel::TaskAnim::make(*context.animControl->attachAnimList(&popup))
        ->addTask(base::on<&ClipEventHandler::open>(&popup), "load news ad popup");
}

}  // namespace store
