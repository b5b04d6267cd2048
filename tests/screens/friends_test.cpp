// What stands beside friends: their picture, and a gift.
#include "assets/simple_assets.h"
#include "commands/server_clock.h"
#include "screens/ui_gift_icon_base.h"
#include "screens/ui_portrait_loader_base.h"
#include "screens_fixture.h"

namespace screens {
namespace {

const base::Value anna = base::Value::record({{"id", "7"}, {"imgKey", "fb.pic.7"}});

struct GiftIcon : UIGiftIconBase {
    using UIGiftIconBase::UIGiftIconBase;
    bool sent = false;
    void togglePortraitGiftIcons(bool now) override { sent = now; }
};

struct FriendsTest : ScreensTest {
    std::shared_ptr<stage::Container> row = stage::Container::make(), frame = stage::Container::make("img_container");
    void SetUp() override { row->addChild(frame); }
};

TEST_F(FriendsTest, APictureTakesTheStrangersPlaceWhenItHasLoaded) {
    int loads = 0, placed = 0;
    views.game.loadFriendProfilePic = [&](const base::Value&) { ++loads; };
    const auto portrait = UIPortraitLoaderBase::make(game, row, anna, 40, [&] { ++placed; });
    EXPECT_EQ(frame->childCount(), 1u);
    game.dispatcher->dispatchKeyEvent("high_score_img_loaded", "fb.pic.8");
    EXPECT_EQ(placed, 1);
    system.assetHash->putBitmapData("fb.pic.7", stage::Picture::whole(std::make_shared<stage::Pixels>(100, 80, 0xffff0000)));
    for (int time = 0; time < 2; ++time) game.dispatcher->dispatchKeyEvent("high_score_img_loaded", "fb.pic.7");
    EXPECT_EQ(placed, 2);
    EXPECT_EQ(loads, 1);
    EXPECT_EQ(frame->childAt(frame->childCount() - 1)->width(), 40);
    UIPortraitLoaderBase::make(game, row, {});
    EXPECT_FALSE(row->visible);
}

TEST_F(FriendsTest, AGiftCanBeSentOnceADayToWhomItReaches) {
    const std::int64_t now = platform->time->sinceEpoch() / 1000, hour = 3600;
    double last = static_cast<double>(now - 23 * hour);
    bool reachable = false;
    views.game.lastGiftTime = [&](const std::string&) { return last; };
    views.game.sendGift = [&](const std::string& id, const std::string&) { return reachable && id == "7"; };
    GiftIcon icon(game, "icon_gift", *row, anna);
    EXPECT_TRUE(icon.canSendGift()) << "nobody knows yet what time it is";
    system.serverClock->reset(now);
    EXPECT_FALSE(icon.canSendGift());
    last += 23 * hour + 5;
    EXPECT_FALSE(icon.canSendGift()) << "the clock was set back by some seconds";
    last += 365 * 24 * hour;
    EXPECT_TRUE(icon.canSendGift()) << "it was wrong by a year";
    last = static_cast<double>(now - 25 * hour);
    EXPECT_TRUE(icon.canSendGift());
    icon.sendingGift();
    EXPECT_FALSE(icon.sent);
    reachable = true;
    icon.sendingGift();
    EXPECT_TRUE(icon.sent);
}

}  // namespace
}  // namespace screens
