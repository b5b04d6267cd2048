#include "levels/score_panel.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "frame/system_context.h"
#include "map/high_scores.h"
#include "screens/ui_gift_icon_base.h"
#include "screens/ui_portrait_loader_base.h"
#include "shell/inative_shell.h"
#include "social/invite_tab_component.h"
#include "social/isocial_networks.h"

namespace levels {
namespace {

constexpr const char *giftButton = "icon_send_gift", *sendAll = "s_btn_send_all", *invite = "s_btn_invite";

class ScoreGiftIcon : public screens::UIGiftIconBase {
public:
    ScoreGiftIcon(screens::ClipEventHandler& popup, game::CorvaneContext& context, stage::Container& row, const base::Value& person)
        : UIGiftIconBase(context, giftButton, row, person), popup_(popup) {
        update();
    }

private:
    void togglePortraitGiftIcons(bool sent) override {
        if (!iconGift()) return;
        if (sent)
            popup_.control().disconnectItem(*iconGift());
        else
            popup_.connectButton(*iconGift(), {.hover = false, .passEvent = true});
        iconGift()->gotoAndStop(sent ? UI_ICON_GIFT_FRAME_SELECTED : UI_ICON_GIFT_FRAME_UNSELECTED);
    }

    screens::ClipEventHandler& popup_;
};

}  // namespace

// A friend, or the player among them.
class ScoreRow {
public:
    ScoreRow(screens::ClipEventHandler& popup, game::CorvaneContext& context, const map::FriendScore& result)
        : clip(context.uiFactory->getNewMovieClip("component_highscore_item")) {
        const std::string id = result.person["id"].text(), name = result.person["name"].text();
        const bool isPlayer = id == context.systemContext.playerId;
        const screens::ViewMaster& texts = *context.viewMaster;
        clip->name = id;
        clip->gotoAndStop(isPlayer ? "you" : result.rank == 1 ? "first_position" : "default");
        texts.setTextField("txt_label", std::to_string(result.rank), clip.get(), true);
        texts.setTextField("txt_name", !name.empty() ? name : isPlayer ? "s_you" : "s_friend", clip.get(), true);
        texts.setTextField("txt_score", texts.getNumberFormatter().number(result.score), clip.get(), true);
        constexpr int portraitWidth = 45;
        portrait_ = screens::UIPortraitLoaderBase::make(context, clip, result.person, portraitWidth);
        if (!isPlayer) gift = std::make_shared<ScoreGiftIcon>(popup, context, *clip, result.person);
    }
    ~ScoreRow() { clip->removeFromParent(); }

    const std::shared_ptr<stage::Clip> clip;
    std::shared_ptr<screens::UIGiftIconBase> gift;  // null: the player himself

private:
    std::shared_ptr<screens::UIPortraitLoaderBase> portrait_;
};

ScorePanel::ScorePanel(screens::ClipEventHandler& popup, game::CorvaneContext& context) : popup_(popup), context_(context) {}
ScorePanel::~ScorePanel() = default;

void ScorePanel::show(stage::Container& popupClip, std::string_view level) {
    clear();
    const bool loggedIn = context_.nativeShell->social->isFacebookLoggedIn();
    clips::ViewUtils::showChild(&popupClip, "ui_friend_highscores", loggedIn);
    if (!loggedIn) return;
    constexpr std::size_t places = 3;
    constexpr double left = 85, top = 200, gap = 14;
    std::vector<map::FriendScore> best = context_.highScores->getFriendsHighScores(level, places);
    if (best.size() > places) best.resize(places);
    double y = top;
    for (const map::FriendScore& result : best) {
        rows_.push_back(std::make_shared<ScoreRow>(popup_, context_, result));
        stage::Clip& row = *rows_.back()->clip;
        row.x = left;
        row.y = y;
        popupClip.addChild(row.shared());
        y += row.height() + gap;
    }
    if (!rows_.empty()) clips::ViewUtils::showChild(rows_.back()->clip.get(), "highscore_divider", false);
    const bool hasRoom = rows_.size() < places;
    const bool anyGift = std::ranges::any_of(rows_, [](const auto& row) { return row->gift && row->gift->canSendGift(); });
    for (const auto& [button, shown] : {std::pair{invite, hasRoom}, {sendAll, anyGift && !hasRoom}}) {
        clips::ViewUtils::showChild(&popupClip, button, shown);
        if (shown) popup_.connectButton(button);
    }
}

void ScorePanel::clear() { rows_.clear(); }

void ScorePanel::selectItem(std::string_view button) {
    if (button == invite) return social::inviteFriends(context_);
    if (button != sendAll) return;
    for (const auto& row : rows_)
        if (row->gift && row->gift->canSendGift()) row->gift->sendingGift();
}

void ScorePanel::selectItemObj(const stage::DisplayObject& gift) {
    for (const auto& row : rows_)
        if (row->gift && row->gift->iconGift() == &gift) return row->gift->sendingGift();
}

}  // namespace levels
