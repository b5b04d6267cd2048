#include "social/popup_message_center.h"

#include "assets/ui_factory.h"
#include "content/rows/social_rows.h"
#include "guide/tutorial_controller.h"
#include "social/gifts_tab_component.h"
#include "social/invite_tab_component.h"
#include "social/isocial_networks.h"
#include "social/messages_tab_component.h"
#include "social/popup_facebook_connect_feedback.h"
#include "social/portrait.h"
#include "social/stranger_gift_manager.h"

namespace social {
namespace {

constexpr const char* tabIds[] = {PopupMessageCenter::MESSAGES, PopupMessageCenter::GIFTS, PopupMessageCenter::INVITE};

}  // namespace

PopupMessageCenter::PopupMessageCenter(game::CorvaneContext& context)
    : Popup(context, {.id = "messageCenterPopup", .clip = "popup_social_messageCenter"}) {
    buttons_ = {{"btn_close"}};
}

void PopupMessageCenter::show(game::CorvaneContext& context, std::string_view tab) {
    if (!context.tutorials->isShowing()) getInstance(context).open(tab.empty() ? MESSAGES : tab);
}

std::vector<PopupMessageCenter::Tab> PopupMessageCenter::makeTabs() {
    std::vector<Tab> tabs;
    for (const char* const id : tabIds) tabs.push_back({.type = id, .button = id});
    return tabs;
}

std::vector<std::string> PopupMessageCenter::getAssetList() {
    std::vector<std::string> pictures = TabbedPopup::getAssetList();
    for (const auto* gift : context_.metaData->all<content::GiftsVO>()) pictures.push_back("img_gift_" + gift->scalar);
    for (const auto& gift : context_.room<StrangerGiftManager>().currentRequests())
        pictures.push_back(strangersPortrait(context_, *gift->sender));
    pictures.insert(pictures.end(), {"img_truck_icon", "img_tq_gift", "img_placeholder_thumb"});
    return pictures;
}

template <class Content>
PopupMessageCenter::Panel PopupMessageCenter::shownOrNew() {
    return std::dynamic_pointer_cast<Content>(panel()) ? panel() : std::make_shared<Content>(*this);
}

// Made anew each time that somebody comes from another tab: who has logged in meanwhile sees the tab itself.
PopupMessageCenter::Panel PopupMessageCenter::panelOf(const Tab& tab) {
    if (tab.type == MESSAGES) return shownOrNew<MessagesTabComponent>();
    if (!context_.nativeShell->social->isFacebookLoggedIn()) return std::make_shared<FacebookConnectTabComponent>(*this, tab.type == GIFTS);
    if (tab.type == GIFTS) return shownOrNew<GiftsTabComponent>();
    return shownOrNew<InviteTabComponent>();
}

// Before a tab has been chosen, which makes it higher.
void PopupMessageCenter::initFirstTime() {
    constexpr double gap = 8;
    if (const stage::DisplayObject* const tab = clips::FindChild::byName(MESSAGES, clip()))
        tabContentStartY_ = tab->y + tab->height() + gap;
}

void PopupMessageCenter::initEveryTime() {
    newButtonEffects();
    context_.viewMaster->showCount(context_.nativeShell->social->getMessageCenterCount(), clip());
    TabbedPopup::initEveryTime();
}

void PopupMessageCenter::connectFacebook() {
    logIn(*this, [this](bool connected) {
        if (connected) slideOutThenClose();
    });
}

void PopupMessageCenter::showCount(std::size_t messages) const {
    context_.viewMaster->showCount(messages, clip());
    context_.dispatcher->dispatchKeyEvent("soma_request_count_update", static_cast<std::int64_t>(messages));
}

void MessageCenterTab::place(const char* clipName, double x, double y) {
    content_ = context_.uiFactory->getMovieClip(clipName);
    if (!content_) return;
    context_.viewMaster->convertTextFields(content_.get());
    content_->x = (clip()->width() - content_->width()) / 2 + clip()->localBounds().x - content_->localBounds().x + x;
    content_->y = center_.tabContentStartY() + y;
    clip()->addChild(content_);
}

void MessageCenterTab::removeConnections() {
    if (const auto content = std::exchange(content_, nullptr)) content->removeFromParent();
}

}  // namespace social
