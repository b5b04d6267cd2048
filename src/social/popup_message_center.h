#pragma once
#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace social {

// The mailbox: what friends and strangers have sent, gifts to send, and friends to invite. Without a login to a network the last two
// offer one.
class PopupMessageCenter : public screens::Popup<PopupMessageCenter, screens::TabbedPopup> {
public:
    static constexpr const char *MESSAGES = "s_msg_messages", *GIFTS = "s_msg_gifts", *INVITE = "s_msg_invite";

    explicit PopupMessageCenter(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, std::string_view tab = MESSAGES);  // not during a lesson

    void connectFacebook();
    void showCount(std::size_t messages) const;  // that wait, on the popup and on the map
    double tabContentStartY() const { return tabContentStartY_; }

    std::vector<std::string> getAssetList() override;

private:
    std::vector<Tab> makeTabs() override;
    Panel panelOf(const Tab& tab) override;
    template <class Content>
    Panel shownOrNew();
    void initFirstTime() override;
    void initEveryTime() override;

    double tabContentStartY_ = 0;
};

// What shows below the tabs is a clip of its own.
class MessageCenterTab : public screens::UITabWindowBase {
public:
    explicit MessageCenterTab(PopupMessageCenter& popup) : UITabWindowBase(popup), center_(popup) {}

protected:
    void place(const char* clipName, double x, double y);  // in the middle, moved by so much
    void removeConnections() override;

    PopupMessageCenter& center_;
    std::shared_ptr<stage::Clip> content_;
};

}  // namespace social
