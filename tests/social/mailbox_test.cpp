#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "debug/level_jump.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "social/leaderboard_model.h"
#include "social/popup_message_center.h"
#include "social/popup_social_select_friends.h"
#include "tests/social/networks_test.h"

namespace social {
namespace {

struct MailboxTest : NetworksTest {
    void SetUp() override {
        startOn("android");
        logIn();
        platform->step(3000);
        if (PopupMessageCenter::getInstance(world()).isOpen()) PopupMessageCenter::getInstance(world()).close();
        platform->step(1000);
    }
    stage::Container& popup(const char* name) const { return *clips::FindChild::byName<stage::Container>(name, world().topLayer.get()); }
    static std::string numberOn(const stage::Container* button) {
        const auto& badge = *clips::FindChild::byName<stage::Container>("message_counter", button);
        return badge.visible ? clips::FindChild::byName<stage::TextField>("txt_counter", &badge)->text() : "";
    }
    std::string counter() const { return numberOn(&popup("popup_social_messageCenter")); }
    std::string counterOnMap() const { return numberOn(world().hudView->findChildHudBottom("btn_mail_box")); }
    stage::DisplayObject& button(const char* name) const { return *clips::FindChild::byName(name, &popup("popup_social_messageCenter")); }
    // The rows that show, by the names of who has written.
    std::vector<std::string> senders() const {
        std::vector<std::string> names;
        for (auto* const field : clips::FindChild::byNameWithDuplicates("s_msg_player_name", &popup("popup_social_messageCenter")))
            names.push_back(dynamic_cast<stage::TextField&>(*field).text());
        return names;
    }
};

TEST_F(MailboxTest, TheBoxOnTheMapCountsTheMailAndLeadsThere) {
    EXPECT_EQ(counterOnMap(), std::to_string(social().getMessageCenterCount()));
    const stage::Rect place = world().hudView->findChildHudBottom("btn_mail_box")->bounds(*platform->stage);
    platform->stage->tap({place.x + place.width / 2, place.y + place.height / 2});
    platform->step(1500);
    EXPECT_TRUE(PopupMessageCenter::getInstance(world()).isVisible());
}

TEST_F(MailboxTest, AGiftCountsOnceHoweverFastSomebodyTaps) {
    PopupMessageCenter::show(world());
    platform->step(3000);
    const std::vector<std::string> before = senders();
    ASSERT_GE(before.size(), 2u);
    EXPECT_EQ(counter(), std::to_string(before.size()));
    const double energy = values().getPlayerScalar("ps_supplies");
    stage::DisplayObject& accept = *clips::FindChild::byName("s_msg_accept_and_send", &popup("popup_social_messageCenter"));
    for (int taps = 0; taps < 3; ++taps) PopupMessageCenter::getInstance(world()).selectItemObj(accept);
    platform->step(5000);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), energy + 5);
    EXPECT_EQ(senders(), std::vector<std::string>(before.begin() + 1, before.end()));
    EXPECT_EQ(counter(), std::to_string(before.size() - 1));

    // Answered while the popup closes
    PopupMessageCenter::getInstance(world()).selectItemObj(
        *clips::FindChild::byName("s_msg_accept_and_send", &popup("popup_social_messageCenter")));
    PopupMessageCenter::getInstance(world()).close();
    platform->step(5000);
    EXPECT_EQ(counterOnMap(), std::to_string(before.size() - 2));
    PopupMessageCenter::show(world());
    platform->step(3000);
    EXPECT_EQ(senders().size(), before.size() - 2);
    expectFree("after all that");
    EXPECT_EQ(values().getPlayerScalar("achv_ten_free_gifts_sent"), 0) << "these only answered gifts";
}

TEST_F(MailboxTest, NobodyWaitsForTheNetworkOnceItHasClosed) {
    PopupMessageCenter::show(world());
    platform->step(3000);
    people().answer("replyRequests", never());
    PopupMessageCenter::getInstance(world()).selectItemObj(
        *clips::FindChild::byName("s_msg_accept_and_send", &popup("popup_social_messageCenter")));
    platform->step(1000);
    EXPECT_TRUE(world().assetGroups->isShowSpinner());
    PopupMessageCenter::getInstance(world()).close();
    platform->step(100);
    expectFree("closed");
}

TEST_F(MailboxTest, WhoseNetworkIsSilentCanTryAgain) {
    logOut();
    platform->step(3000);
    people().answer("openFacebookSession", never());
    PopupMessageCenter& center = PopupMessageCenter::getInstance(world());
    PopupMessageCenter::show(world(), PopupMessageCenter::GIFTS);
    platform->step(2000);
    for (const bool answers : {false, true}) {
        if (answers) people().answerAsUsual("openFacebookSession");
        center.selectItem("s_fbconnect_connect");
        platform->step(100);
        EXPECT_TRUE(world().assetGroups->isShowSpinner());
        platform->dialogs->press("Sign in");
        platform->step(16000);
        EXPECT_FALSE(world().assetGroups->isShowSpinner());
        EXPECT_EQ(social().isFacebookLoggedIn(), answers);
        EXPECT_EQ(center.isOpen(), !answers);
        if (!answers) {
            EXPECT_TRUE(button("s_fbconnect_connect").stage());
        }
    }
}

TEST_F(MailboxTest, TheMailLiesWhereItDidWhereverTheBoxWasClosed) {
    logOut();
    PopupMessageCenter& center = PopupMessageCenter::getInstance(world());
    const auto open = [&](const char* tab) {
        PopupMessageCenter::show(world(), tab);
        platform->step(2000);
        const double top = center.tabContentStartY();
        center.close();
        return top;
    };
    const double before = open(PopupMessageCenter::INVITE);
    EXPECT_EQ(open(PopupMessageCenter::MESSAGES), before);
}

TEST_F(MailboxTest, FriendsCanBeAskedForHelpAfterTheLastGiftOfTheDay) {
    const auto listed = [this](SOMARequestType type) {
        PopupSocialSelectFriends::show(world(), type, {});
        platform->step(1000);
        const std::size_t rows = clips::FindChild::byNameWithDuplicates("s_msg_player_name", &popup("popup_social_send")).size();
        PopupSocialSelectFriends::getInstance(world()).close();
        platform->step(1000);
        return rows;
    };
    const std::size_t all = listed(SOMARequestType::GIFT);
    ASSERT_GT(all, 0u);
    int told = 0;
    bus().addKeyListener("gifts_sent", [&told] { ++told; });
    for (int gifts = 0; gifts < social().account().sentGiftLimit(); ++gifts) {
        social().sendRequest(SOMARequestType::GIFT, "ps_supplies", social().getFacebookFriendsAsSOMAUsers(), {});
        platform->step(3000);
    }
    EXPECT_EQ(listed(SOMARequestType::GIFT), 0u);
    EXPECT_EQ(listed(SOMARequestType::STAFFING), all);
    EXPECT_EQ(told, social().account().sentGiftLimit()) << "the map offers no second one";
    EXPECT_GE(values().getPlayerScalar("achv_ten_free_gifts_sent"), 10);
}

TEST_F(MailboxTest, WhatIsThrownAwayIsGoneForAllWhoCount) {
    PopupMessageCenter& center = PopupMessageCenter::getInstance(world());
    PopupMessageCenter::show(world());
    platform->step(3000);
    center.selectItemObj(button("s_msg_delete"));
    platform->step(1000);
    center.selectItem(PopupMessageCenter::MESSAGES);
    platform->step(3000);
    EXPECT_FALSE(button("s_msg_accept_and_send").visible);
    EXPECT_TRUE(button("s_msg_done").parent()->visible);
    for (std::size_t left = senders().size(); left > 0; --left) {
        EXPECT_EQ(counter(), std::to_string(left));
        EXPECT_EQ(counterOnMap(), std::to_string(left));
        center.selectItemObj(button("btn_message_delete"));
        platform->step(2000);
    }
    EXPECT_EQ(counter() + counterOnMap(), "");
    EXPECT_TRUE(button("s_msg_empty_button").stage()) << "and something friendly takes its place";
    EXPECT_FALSE(button("s_msg_done").parent()->visible);
}

TEST_F(MailboxTest, WhoTicksNobodySendsToAllWhoAreListed) {
    SOMAUsers chosen;
    const auto open = [&](SOMARequestType type) {
        PopupSocialSelectFriends::show(world(), type, [&](const SOMAUsers& friends) { chosen = friends; });
        platform->step(1500);
    };
    PopupSocialSelectFriends& list = PopupSocialSelectFriends::getInstance(world());
    open(SOMARequestType::GIFT);
    list.selectItem("s_msg_friend_selector_send_request");
    platform->step(1500);
    EXPECT_EQ(chosen.size(), social().getAppUsers().size()) << "those who play are ticked";
    open(SOMARequestType::GIFT);
    const stage::Rect name = clips::FindChild::byName("s_msg_player_name", &popup("popup_social_send"))->bounds(*platform->stage);
    for (int half = 0; half < 2; ++half) {  // of a double tap
        platform->stage->pointerPressed({name.x + 20, name.y + 20});
        platform->stage->pointerReleased({name.x + 20, name.y + 20});
        platform->step(250);
    }
    list.selectItem("s_msg_friend_selector_send_request");
    platform->step(1500);
    EXPECT_NE(chosen.size(), social().getAppUsers().size()) << "the second tap doesn't take the first one back";
    open(SOMARequestType::INVITE);
    list.selectItem("s_msg_friend_selector_send_request");
    platform->step(1500);
    EXPECT_EQ(chosen, social().getNonAppUsers());
    chosen.clear();
    open(SOMARequestType::GIFT);
    list.selectItem("btn_close");
    platform->step(1500);
    EXPECT_TRUE(chosen.empty());
}

TEST_F(MailboxTest, OnlyWhatTheBoardAsksForCounts) {
    LeaderboardModel& boards = world().room<LeaderboardModel>();
    EXPECT_FALSE(boards.activeLeaderboard()) << "the player isn't far enough";
    debug::openLevelsBefore(world(), "land001_lvl0008");
    world().mapLocations->setHighestLevel(8);
    const content::LeaderboardVO* const board = boards.activeLeaderboard();
    ASSERT_TRUE(board);
    boards.count("use", "nothing");
    EXPECT_EQ(boards.score(), 0);
    boards.count(board->type, board->param, {"other"}, 3);
    EXPECT_EQ(boards.score(), 0);
    boards.count(board->type, board->param, {board->subParam}, 3);
    EXPECT_EQ(boards.score(), 3);
    boards.levelEnded(true);
    EXPECT_EQ(boards.score(), 0) << "it was sent";
    boards.showLeaderboardPopup();
    platform->step(5000);
    EXPECT_TRUE(clips::FindChild::byName("popup_leaderboard", world().topLayer.get()));
    expectFree("with the board");
}

}  // namespace
}  // namespace social
