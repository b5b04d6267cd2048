#include "content/meta_data.h"

#include <cmath>

#include "base/text.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/text_rows.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

using MetaDataTest = ContentTest;

TEST_F(MetaDataTest, ALaterPatchChangesOnlyTheColumnsThatItNames) {
    const std::vector<Patch> patches = {
        patch(
            R"({"Levels": [{"uid": "lvl1", "time": "90", "limit": "5", "world": "moon", "powerups": ["pu"]}, {"uid": "lvl2", "time": 60}]})"),
        patch(R"({"Levels": [{"uid": "lvl3"}, {"uid": "lvl1", "time": "75", "world": "EMPTY", "[powerups]": "EMPTY"}]})")};
    metaData.read(patches);
    metaData.read(patches);  // reading changes nothing in them
    const auto& level = metaData.get<LevelsVO>("lvl1");
    EXPECT_EQ(level.time, 75);
    EXPECT_EQ(level.limit, 5);
    EXPECT_EQ(level.world, "");
    EXPECT_TRUE(level.powerups.empty());
    std::string order;
    for (const LevelsVO* row : metaData.all<LevelsVO>()) order += row->uid + " ";
    EXPECT_EQ(order, "lvl1 lvl2 lvl3 ");

    read(R"({"Levels": [{"uid": "lvl1", "world": "sea"}]})");
    EXPECT_EQ(metaData.get<LevelsVO>("lvl1").time, 0) << "what is read on its own replaces the whole row";
    EXPECT_EQ(level.time, 75) << "whoever holds the old row may go on reading it";
    metaData.clearData();
    EXPECT_EQ(metaData.find<LevelsVO>("lvl1"), nullptr);
    EXPECT_EQ(metaData.find("lvl1"), nullptr);
    EXPECT_EQ(level.time, 75);
    read(R"({"Levels": [{"uid": "lvl1", "world": "sea"}]})");
    const auto* const again = metaData.find<LevelsVO>("lvl1");
    metaData.clearData();
    read(R"({"Levels": [{"uid": "lvl1", "world": "sea"}]})");
    EXPECT_EQ(metaData.find<LevelsVO>("lvl1"), again) << "reading the same content again and again takes no more room";
}

TEST_F(MetaDataTest, EmptyCellsAreMissingButTheTextZeroIsNot) {
    read(R"({"Levels": [{"uid": "missing", "patience_mod": 0, "level_seq": "", "easy_mode_percent_increase": false, "round_seq": "soon"},
                        {"uid": "zero", "patience_mod": "0", "level_seq": "0", "easy_mode_percent_increase": "0", "round_seq": "0"}]})");
    const auto& missing = metaData.get<LevelsVO>("missing");
    EXPECT_EQ(missing.patienceMod, 1);
    EXPECT_EQ(missing.levelSeq, -1);
    EXPECT_EQ(missing.easyModePercentIncrease, -1);
    EXPECT_EQ(missing.roundSeq, -1);
    const auto& zero = metaData.get<LevelsVO>("zero");
    EXPECT_EQ(zero.patienceMod, 0);
    EXPECT_EQ(zero.levelSeq, 0);
    EXPECT_EQ(zero.easyModePercentIncrease, 0);
    EXPECT_EQ(zero.roundSeq, -1);
}

TEST_F(MetaDataTest, HeadersAndCellsTellWhatTheyAre) {
    metaData.read({patch(R"({"Strings": [{"uid": "s_burger", "value": "Burger"}]})"), patch(R"({"PowerUps": [{
        "uid": "pu", "--title": "a comment", "title@": "s_burger", "descr": "s_burger@Strings", "image@Strings": "s_nothing",
        "[modifier]": "patience  tip", "[unlock_requirement]": "", "purchase_reward@": ["s_burger", 2], "valid_level_types": "timer",
        "clip_anim": "http://@home", "subtype": "row@Levels", "cant_purchase": "1", "auto_activate": true, "show_in_hud": "yes"}],
        "Strings": [{"uid": "s_mail", "value": "help@example.org"}, {"uid": "s_place", "value": "a cook @ work"},
                    {"uid": "s_follow", "value": "Follow us @zestoria!"}, {"uid": "s_name", "value": "Follow us @Zestoria"},
                    {"uid": "s_price", "value": "2 burgers @3 coins"}]})")});
    const auto& row = metaData.get<PowerUpsVO>("pu");
    EXPECT_EQ(row.title, "Burger");
    EXPECT_EQ(row.descr, "Burger");
    EXPECT_EQ(row.image, "s_nothing");
    EXPECT_EQ(row.modifier, (std::vector<std::string>{"patience", "", "tip"}));
    EXPECT_TRUE(row.unlockRequirement.empty());
    EXPECT_EQ(row.purchaseReward, (std::vector<std::string>{"Burger", "2"}));
    EXPECT_TRUE(row.validLevelTypes.empty()) << "a plain text is no list";
    EXPECT_EQ(row.clipAnim, "http://@home");
    EXPECT_EQ(row.subType, "");
    EXPECT_EQ(metaData.getStringValue("s_mail"), "help@example.org");
    EXPECT_EQ(metaData.getStringValue("s_place"), "a cook @ work");
    EXPECT_EQ(metaData.getStringValue("s_follow"), "Follow us @zestoria!");
    EXPECT_EQ(metaData.getStringValue("s_name"), "Follow us @Zestoria");
    EXPECT_EQ(metaData.getStringValue("s_price"), "2 burgers @3 coins");
    EXPECT_TRUE(row.cantPurchase);
    EXPECT_TRUE(row.autoActivate);
    EXPECT_FALSE(row.showInHUD);
}

TEST_F(MetaDataTest, PairsAndPointsAreTakenApart) {
    read(R"({"Levels": [{"uid": "lvl", "[customers]": "anna|3 ben", "arrival_time": "2|4.5", "goal": "50|80|120"}],
             "Machine": [{"uid": "mac", "finish_product_location": "120|40", "location": "40", "[pending_product_location]": "1|2 3|4"}]})");
    const auto& level = metaData.get<LevelsVO>("lvl");
    ASSERT_EQ(level.customers.size(), 2u);
    EXPECT_EQ(level.customers[0].uid, "anna");
    EXPECT_EQ(level.customers[0].weight, 3);
    EXPECT_EQ(level.customers[1].uid, "ben");
    EXPECT_TRUE(std::isnan(level.customers[1].weight));
    EXPECT_EQ(level.arrivalTimeMinMax, (stage::Point{2, 4.5}));
    EXPECT_FALSE(level.heartRangeMinMax);
    EXPECT_EQ(level.goal, (std::vector<double>{50, 80, 120}));
    const auto& machine = metaData.get<MachineVO>("mac");
    EXPECT_EQ(machine.finishProductLocation, (std::vector<stage::Point>{{120, 40}}));
    EXPECT_EQ(machine.pendingProductLocation, (std::vector<stage::Point>{{1, 2}, {3, 4}}));
    EXPECT_EQ(machine.location, (stage::Point{0, 0}));
}

TEST_F(MetaDataTest, ConstantsAndTextsFallBackToTheDefaultOfTheCall) {
    read(R"({"Constants": [{"uid": "c_zero", "value": "0"}, {"uid": "c_number", "value": 5}, {"uid": "c_true", "value": "TRUE"},
                           {"uid": "c_one", "value": "1"}, {"uid": "c_word", "value": "abc"}],
             "Strings": [{"uid": "s_text", "value": "Hello"}, {"uid": "s_empty"}]})");
    EXPECT_EQ(metaData.getConstantsNumber("c_zero", 7), 0);
    EXPECT_EQ(metaData.getConstantsNumber("c_number", 7), 7) << "constants are written as texts";
    EXPECT_EQ(metaData.getConstantsNumber("c_missing", 7), 7);
    EXPECT_EQ(metaData.getConstantsNumber("s_text", 7), 7);
    EXPECT_TRUE(std::isnan(metaData.getConstantsNumber("c_word", 7)));
    EXPECT_TRUE(metaData.getConstantsBoolean("c_true"));
    EXPECT_FALSE(metaData.getConstantsBoolean("c_one", true));
    EXPECT_TRUE(metaData.getConstantsBoolean("c_missing", true));
    EXPECT_EQ(metaData.getConstantsString("c_missing", "none"), "none");
    EXPECT_EQ(metaData.getStringValue("s_text"), "Hello");
    EXPECT_EQ(metaData.getStringValue("s_empty", "else"), "DEFAULT VAL");
    EXPECT_EQ(metaData.getStringValue("c_one", "else"), "else");
}

TEST_F(MetaDataTest, RowsWithoutATypeAreReadCellByCell) {
    auto sheets =
        mergePatches({patch(R"({"Trucks": [{"uid": "red", "speed": "12.5", "[stops]": "bay hill"}, {"uid": "blue", "speed": 3}]})")},
                     [](const std::string&) {});
    SheetData& trucks = sheets["Trucks"];
    EXPECT_EQ(trucks.getRowData("red").getInt("speed", 7), 12);
    EXPECT_EQ(trucks.getRowData("red").getArray("stops"), (std::vector<std::string>{"bay", "hill"}));
    EXPECT_EQ(trucks.getRowData("blue").getString("speed", "fast"), "") << "a number is no text";
    ASSERT_NE(trucks.findValue("speed", "3"), nullptr);
    EXPECT_EQ(trucks.findValue("speed", "3")->uid, "blue");
    EXPECT_FALSE(trucks.hasRowData("green"));
    EXPECT_EQ(trucks.getRowData("green").getNumber("speed", 7), 7);
}

TEST_F(MetaDataTest, ARowLikeAnotherSaysOnlyWhatDiffers) {
    auto sheets = mergePatches({patch(R"({"Trucks": [{"uid": "red", "speed": "12", "doors": "2"}]})"),
                                patch(R"({"Trucks": [{"uid": "fast", "like": "red", "speed": "20"}, {"uid": "red", "doors": "4"}]})")},
                               [](const std::string&) {});
    const RowData& fast = sheets["Trucks"].getRowData("fast");
    EXPECT_EQ(fast.getInt("speed"), 20);
    EXPECT_EQ(fast.getInt("doors"), 2);
    EXPECT_EQ(fast.getString("like", "gone"), "gone");
    EXPECT_EQ(sheets["Trucks"].getRowData("red").getInt("speed"), 12);
}

TEST_F(MetaDataTest, ABadSheetCostsOnlyItself) {
    read(R"({"Nonsense": [{"uid": "x"}], "Land": [{"uid": "land1"}, {"descr": "no uid"}, {"uid": "land2"}], "Levels": [{"uid": "lvl1"}]})");
    EXPECT_EQ(metaData.all<LandVO>().size(), 1u);
    EXPECT_NE(metaData.find<LevelsVO>("lvl1"), nullptr);
    EXPECT_TRUE(base::contains(log.lines, "(NonsenseVO) of Nonsense")) << log.lines;
    EXPECT_TRUE(base::contains(log.lines, "for sheet Land in patches/test.json")) << log.lines;
}

TEST_F(MetaDataTest, RowsTravelInValues) {
    read(R"({"Land": [{"uid": "land1", "descr": "Burger Bay"}]})");
    const base::Value value = metaData.find<LandVO>("land1")->shared_from_this();
    EXPECT_EQ(value.object<const LandVO>()->descr, "Burger Bay");
    EXPECT_EQ(value.object<const LevelsVO>(), nullptr);
}

}  // namespace
}  // namespace content
