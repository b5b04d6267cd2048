#include "screens/clip_texts.h"

#include "screens_fixture.h"

namespace screens {
namespace {

struct ClipTextsTest : ScreensTest {
    std::shared_ptr<stage::Container> clip = stage::Container::make();

    void SetUp() override {
        frame::readStrings(content, {{"s_title", "Soup of the day"}, {"s_guests", "{*ad_on_customers*} and {*ad_on_customers*}"}});
        system.playerId = "17";
        system.appVersion = "gp.1.2";
    }
    static std::shared_ptr<stage::TextField> field(const char* name, const char* text = "", double width = 1000, double height = 100) {
        const auto made = stage::TextField::make(text, {.size = 20});
        made->name = name;
        made->setField({0, 0, width, height});
        return made;
    }
    std::string textOf(const stage::Container& holder, const char* name) const { return holder.child<stage::TextField>(name)->text(); }
};

TEST_F(ClipTextsTest, ALongNameLosesItsEndRatherThanItsSize) {
    const auto name = field("txt_name", "", 104);  // letters are half as wide as high
    for (const auto& [text, shown, size] : {std::tuple{"Anna", "Anna", 20.0},
                                            {"Anna Maria Bell", "Anna Maria Bell", 13.0},
                                            {"Anna Maria Bellini of Rome", "Anna Maria Bellini…", 10.0}}) {
        views.setText(name.get(), text, true);
        EXPECT_EQ(name->text(), shown);
        EXPECT_EQ(name->largestSize(), size) << text;
    }
}

TEST_F(ClipTextsTest, PutsTextsWhereTheirKeysStand) {
    const auto button = stage::Container::make("s_title"), inner = stage::Container::make("inner");
    button->addChild(field("txt_label"));
    inner->addChild(field("any", "s_title"));
    clip->addChild(button);
    clip->addChild(inner);
    for (const char* name : {"s_title_shadow", "s_missing", "s_guests", "txt_plain"}) clip->addChild(field(name, "old"));
    for (int time = 0; time < 2; ++time) {
        views.convertTextFields(clip.get());
        EXPECT_EQ(textOf(*button, "txt_label"), "Soup of the day");
        EXPECT_EQ(textOf(*inner, "any"), "Soup of the day");
        EXPECT_EQ(textOf(*clip, "s_title_shadow"), "Soup of the day");
        EXPECT_EQ(textOf(*clip, "s_missing"), "s_missing");
        EXPECT_EQ(textOf(*clip, "s_guests"), "c_extra_customers_string and {*ad_on_customers*}");
        EXPECT_EQ(textOf(*clip, "txt_plain"), "old");
    }
}

TEST_F(ClipTextsTest, MakesLettersSmallerButNotUnreadable) {
    const auto fits = field("s_title", "", 150), never = field("s_title", "", 10), flat = field("s_title", "", 1000, 0);
    for (const auto& one : {fits, never, flat}) clip->addChild(one);
    views.convertTextFields(clip.get());
    EXPECT_GT(fits->largestSize(), 8);
    EXPECT_LT(fits->largestSize(), 20);
    EXPECT_LE(fits->textWidth(), 150);
    EXPECT_EQ(never->largestSize(), 8);
    EXPECT_EQ(flat->largestSize(), 8);
    views.setText(fits.get(), "Soup", true);
    EXPECT_EQ(fits->largestSize(), 20) << "a shorter text is as large as the art wants it";
}

TEST_F(ClipTextsTest, APlateFollowsItsLabelAndKeepsItsMiddle) {
    const auto label = stage::Container::make("s_title"), plate = stage::Container::make("bg"), mask = stage::Container::make("bg_mask");
    for (const auto& one : {plate, mask}) {
        one->drawing.rectangle({0, 0, 100, 40}, 0);
        label->addChild(one);
    }
    label->addChild(field("txt", "", 500));
    clip->addChild(label);
    views.convertTextFields(clip.get());
    const auto* const text = label->child<stage::TextField>("txt");
    EXPECT_NEAR(plate->width(), text->textWidth() + 40, 2);
    EXPECT_EQ(plate->x + plate->width() / 2, 50);
    EXPECT_EQ(text->x + text->width() / 2, 50);
    EXPECT_EQ(mask->width(), plate->width());
    const double width = plate->width();
    views.convertTextFields(clip.get());
    EXPECT_EQ(plate->width(), width);
}

TEST_F(ClipTextsTest, ExpandsKeysBetweenBars) {
    EXPECT_EQ(views.formatString("Player |player_id|, version |version_num|: |s_title|"), "Player 17, version gp.1.2: Soup of the day");
    EXPECT_EQ(views.formatString("|percent|% off", "percent", "30"), "30% off");
    EXPECT_EQ(views.formatString("|s_none|"), "COULD NOT FIND STRING: \"s_none\"");
    EXPECT_EQ(views.formatString("plain"), "plain");
}

}  // namespace
}  // namespace screens
