#include "social/popup_passed_friend.h"

#include "analytics/open_graph.h"
#include "base/time_source.h"
#include "content/rows/level_rows.h"
#include "map/high_scores.h"
#include "social/friends.h"
#include "social/klv_services.h"
#include "social/portrait.h"

namespace social {

PopupPassedFriend::PopupPassedFriend(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupPassedFriend", .clip = "popup_viral_friend_pass"}) {
    buttons_ = {{"btn_close", [this] { leave(); }},
                {"btn_checkmark",
                 [this] {
                     shares_ = !shares_;
                     setFrame("btn_checkmark", shares_ ? "check" : "no_check");
                 }},
                {"s_viral_friend_pass_close", [this] {
                     if (shares_) tell();
                     leave();
                 }}};
}

std::string PopupPassedFriend::landName() const {
    const content::LandVO* const land = context_.locationRow();
    return land ? context_.systemContext.text("s_" + land->uid) : "";
}

void PopupPassedFriend::initEveryTime() {
    newButtonEffects();
    friend_ = context_.highScores->passedFriendFBId;
    setTextField("location_name", landName());
    setFrame("btn_checkmark", shares_ ? "check" : "no_check");
    clips::ViewUtils::alignObjects(
        clips::ViewUtils::Row::centre, clips::FindChild::byName("s_viral_friend_pass_close", clip()),
        {clips::FindChild::byName("btn_checkmark", clip()), clips::FindChild::byName("s_viral_friend_pass_share", clip())}, 12);
    showPortrait(context_, friend_, clips::FindChild::byName<stage::Container>("friend_portrait", clip()));
    showPortrait(context_, context_.room<Friends>().ownId(), clips::FindChild::byName<stage::Container>("player_portrait", clip()));
    context_.room<KLVServices>().getViewerData([] {});  // it wants to hear of it; what it says isn't needed
    setNextButton("s_viral_friend_pass_close");
}

void PopupPassedFriend::tell() const {
    context_.openGraph->friendPassed(context_.room<Friends>().nameOf(friend_), landName(), std::strtoll(friend_.c_str(), nullptr, 10));
    context_.friendsPassedSent[friend_] = base::Date::local(context_.platform->time->sinceEpoch()).day;
    context_.scalarUtil->addScalar("passed_friend_virals_sent", 1, true);
}

void PopupPassedFriend::leave() {
    context_.highScores->passedFriendFBId.clear();
    slideOutThenClose();
}

}  // namespace social
