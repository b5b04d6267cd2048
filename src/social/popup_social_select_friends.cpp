#include "social/popup_social_select_friends.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "social/isocial_networks.h"
#include "social/portrait.h"

namespace social {
namespace {

using clips::FindChild::byName;
constexpr const char *sendButton = "s_msg_friend_selector_send_request", *allButton = "s_msg_friend_selector_select_all",
                     *check = "checkmark_social";
constexpr std::size_t most = 50;

}  // namespace

PopupSocialSelectFriends::PopupSocialSelectFriends(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupSocialSelectFriends", .clip = "popup_social_send"}) {
    buttons_ = {{"btn_close", {}, {}, "PMCSF.close"}, {sendButton, [this] { send(); }}, {allButton, [this] { tickAll(!all_); }}};
}

void PopupSocialSelectFriends::show(game::CorvaneContext& context, SOMARequestType type, Chosen chosen) {
    PopupSocialSelectFriends& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.type_ = type;
    popup.chosen_ = std::move(chosen);
    popup.open();
}

SOMAUsers PopupSocialSelectFriends::candidates() const {
    const ISocialNetworks& networks = *context_.nativeShell->social;
    if (type_ == SOMARequestType::INVITE) return networks.getNonAppUsers();
    const SOMAUsers friends = networks.getFacebookFriendsAsSOMAUsers();
    return type_ == SOMARequestType::STAFFING ? friends : networks.filterFriendsBySentLimits(friends);  // a day's limit is for gifts
}

void PopupSocialSelectFriends::initEveryTime() {
    newButtonEffects();
    setTextField("txt_label", "s_msg_friend_selector_select_friends", clip());
    setTextField(allButton, allButton);
    screens::ScrollList::Rows shown;
    for (const auto& user : candidates()) {
        const auto row = context_.uiFactory->getNewMovieClip("component_social_friendSelector");
        row->name = "item" + user->getID(SOMASocialNetwork::FACEBOOK);
        const std::string name = getPreferredName(*user);
        setTextField("s_msg_player_name", name.empty() ? "s_friend" : name, row.get());
        showPortrait(context_, *user, fetchImgCont(row.get()));
        connectButton(*row, {.hover = false, .passEvent = true});
        rows_.push_back({row, user});
        tick(rows_.back(), type_ != SOMARequestType::INVITE && user->isPlaying());
        shown.push_back(row);
    }
    if (auto* const nobody = byName("s_msg_friend_selector_empty", clip())) nobody->visible = rows_.empty();
    if (!context_.nativeShell->social->getFacebookFriendsAsSOMAUsers().empty())
        setTextField("s_msg_friend_selector_empty",
                     type_ == SOMARequestType::INVITE ? "s_msg_friend_selector_all_play" : "s_msg_friend_selector_all_have_one");
    for (const char* const button : {sendButton, allButton}) clips::ViewUtils::showChild(clip(), button, !rows_.empty());
    all_ = false;
    byName(check, byName<stage::Container>(allButton, clip()))->visible = false;
    list_.show(context_, byName("mask_friendselector", clip()), shown, {.bar = {.offsetRight = 10}});
    setDefaultButton(sendButton);
}

void PopupSocialSelectFriends::removeConnections() {
    list_.clear();
    rows_.clear();
}

void PopupSocialSelectFriends::tick(Row& row, bool on) {
    row.ticked = on;
    for (const char* const part : {check, "over"})
        if (auto* const object = byName(part, row.clip.get())) object->visible = on;
}

void PopupSocialSelectFriends::tickAll(bool on) {
    all_ = on;
    byName(check, byName<stage::Container>(allButton, clip()))->visible = on;
    for (Row& row : rows_) tick(row, on);
}

void PopupSocialSelectFriends::selectItemObj(stage::DisplayObject& object) {
    Popup::selectItemObj(object);
    const auto row = std::ranges::find(rows_, &object, [](const Row& one) -> const stage::DisplayObject* { return one.clip.get(); });
    if (row == rows_.end()) return;
    tick(*row, !row->ticked);
    if (row->ticked) return;
    all_ = false;
    byName(check, byName<stage::Container>(allButton, clip()))->visible = false;
}

// Of more than fifty the first goes, and the last ones.
void PopupSocialSelectFriends::send() {
    SOMAUsers friends;
    for (const Row& row : rows_)
        if (row.ticked) friends.push_back(row.user);
    if (friends.empty())
        for (const Row& row : rows_) friends.push_back(row.user);
    if (friends.size() > most) friends.erase(friends.begin() + 1, friends.end() - (most - 1));
    if (const auto chosen = std::exchange(chosen_, nullptr)) chosen(friends);
    slideOutThenClose();
}

}  // namespace social
