#include "content/content_checker.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "platform/files.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

using ContentCheckerTest = ContentTest;

TEST_F(ContentCheckerTest, NamesEachFaultWithFileAndRow) {
    const std::string faults = base::join(
        checkContent({patch(R"({
        "Strings": [{"uid": "s_a", "value": "{*limit*} guests"}, {"uid": "s_b", "value": "Hello"},
                    {"uid": "s_c", "value": "|percent|% more"}],
        "Recipes": [{"uid": "x"}],
        "Land": [{"uid": "land1", "levels": ["lvl1", "lvl9"], "equip_types": ["typ_grill"], "colour": "red",
                  "location_unlock_reward": ["1*grill"]}, {"descr": "nobody"}],
        "Levels": [{"uid": "lvl1", "limit_type": "tiemr", "goal": "10|20|30", "time": "soon", "customers": "anna|1",
                    "orders": ["p_patty|1", "p_burger|1"], "ingredients": ["i_beef|1", "i_pork|1"]}],
        "Machine": [{"uid": "grill", "type": "typ_grill", "machine_class": "class_origin", "buttons": ["btn"]}],
        "MachineButton": [{"uid": "btn"}],
        "Component": [{"uid": "c_meat", "machine": "typ_grill"}, {"uid": "c_bun", "machine": "typ_bin"}],
        "Ingredient": [{"uid": "i_beef", "component": "c_meat"}, {"uid": "i_pork", "component": "c_meat"}],
        "Product": [{"uid": "p_patty", "component": "c_meat", "default_wait": "20", "reward": ["1*customer_heart"]},
                    {"uid": "p_burger", "component": "c_bun", "base_product": ["p_patty"]},
                    {"uid": "p_steak", "component": "c_meat", "default_wait": "20"}]})",
                            "a.json"),
                      patch(R"({"Strings": [{"uid": "s_a", "value": "Gäste"}, {"uid": "s_c", "value": "Mehr"}]})", "strings_de_DE.json")}),
        "\n");
    for (const char* fault : {
             "a.json: there is no sheet \"Recipes\"",
             "a.json: Land: a row has no uid",
             "a.json: Land land1, colour: the sheet has no such column",
             "a.json: Land land1, levels: there is no lvl9 in the sheet Levels",
             "a.json: Levels lvl1, limit_type: \"tiemr\" is none",
             "a.json: Levels lvl1, time: \"soon\" is no number",
             "a.json: Levels lvl1, customers: must be a list",
             "a.json: Levels lvl1, orders: p_burger can't be cooked there: no ingredient fills c_bun",
             "a.json: Levels lvl1, ingredients: more of them go into grill than it has buttons",
             "a.json: Product p_burger: can't be reached: it can be cooked in no level",
             "a.json: Product p_steak: can't be reached: no level orders it",
             "strings_de_DE.json: Strings s_a: has other {*placeholders*}",
             "strings_de_DE.json: Strings s_b: not translated",
             "strings_de_DE.json: Strings s_c: has other {*placeholders*}",
         })
        EXPECT_TRUE(base::contains(faults, fault)) << fault << "\nis missing in\n" << faults;
    EXPECT_FALSE(base::contains(faults, "p_patty")) << faults;
}

TEST_F(ContentCheckerTest, ATranslationThatHasOnlyBegunMayLackTextsButHasNoOthers) {
    Patch begun = patch(R"({"Strings": [{"uid": "s_a", "value": "Invités"}, {"uid": "s_aa", "value": "Invités"}]})", "strings_fr_FR.json");
    const Patch english =
        patch(R"({"Strings": [{"uid": "s_a", "value": "Guests"}, {"uid": "s_b", "value": "Stars"}]})", "strings_en_US.json");
    EXPECT_THAT(checkContent({english, begun}), testing::ElementsAre("strings_fr_FR.json: Strings s_aa: there is no such text in English",
                                                                     "strings_fr_FR.json: Strings s_b: not translated"));
    base::Value(begun.json["content"]).set("partly", true);
    EXPECT_THAT(checkContent({english, begun}), testing::ElementsAre("strings_fr_FR.json: Strings s_aa: there is no such text in English"));
}

TEST_F(ContentCheckerTest, FindsEachWrongWordAndEachPriceThatWouldBeFree) {
    const struct {
        const char *sheet, *column, *wrong, *right;
    } cases[] = {
        {"PowerUps", "purchase_cost", R"("5 ps_hardCash")", R"("5*ps_hardCash")"},
        {"PowerUps", "purchase_cost", R"("ps_hardCash")", R"("1*ps_hardCash")"},
        {"PowerUps", "purchase_cost", R"("-5*ps_hardCash")", R"("5*ps_hardCash")"},
        {"PowerUps", "purchase_cost", R"("5*ps_hardcash")", R"("7*ps_hardCash")"},
        {"PowerUps", "unlock_requirement", R"(["3*higest_level"])", R"(["3<=highest_level"])"},
        {"PowerUps", "clip_anim", R"("anim_wnad")", R"("anim_wand")"},
        {"Machine", "machine_class", R"("class_orign")", R"("class_origin")"},
        {"Machine", "bonus_stat", R"(["bonus_coin"])", R"(["-5*bonus_coin"])"},
        {"MachineButton", "image_path", R"j("img_(c_bun)")j", R"j("img_b(c_bun)n")j"},
        {"Ingredient", "image_path", R"("img_bnu")", R"("img_bun")"},
        {"TwistTrigger", "trigger", R"("customer_served")", R"("customer_serve")"},
        {"TwistTrigger", "trigger_target", R"(["tiem=0.5"])", R"(["time=0.5", "slot_1|slot_2", "anna|ben"])"},
        {"TwistEffect", "effect", R"(["2*pateince"])", R"(["2*patience", "change_order", "-0.5*customer_heart"])"},
        {"TwistEffect", "effect_target", R"(["adjacnt"])", R"j(["rand(self,other)"])j"},
        {"TwistEffect", "effect_target", R"(["c_chili"])", R"(["@spicy", "hot"])"},
        {"Ingredient", "reward_group", R"(["1*ps_hardcash"])", R"(["1*ps_hardCash"])"},
        {"Doober", "doober_image", R"(["9|img_bnu"])", R"(["9|img_bun", "99|anim_wand"])"},
        {"ModifierRule", "operation", R"("x")", R"("*")"},
        {"GrindableGoal", "goal_type", R"("bake")", R"("make")"},
        {"GrindableGoal", "goal_param", R"(["amuont=3"])", R"(["amount=3", "product=*", "customer=*"])"},
        {"GrindableGoal", "goal_param", R"(["customer=anna|bne"])", R"(["customer=anna|ben", "machine=*"])"},
        {"GrindableGoal", "goal_param", R"(["type=timer|saet"])", R"(["type=timer|seat", "2*highest_level"])"},
        {"TutorialSequence", "trigger", R"("1=tut_map_shown")", R"("1*tut_map_shown")"},
        {"TutorialSequence", "trigger", R"("1*tut_level_started_lvl9")", R"("1*tut_popup_shown_popup_gift")"},
        {"TutorialSequence", "unlock_cost", R"(["3*tut_seq_frist"])", R"(["1*tut_level_won"])"},
        {"TutorialStep", "speech_alignment", R"("top")", R"("TOP")"},
        {"Product", "images", R"j(["img_(c_bun)"])j", R"(["img_bun"])"},
    };
    const Patch known = patch(R"({"PlayerScalar": [{"uid": "ps_hardCash"}], "Assets": [{"uid": "img_bun"}],
        "Customer": [{"uid": "anna"}, {"uid": "ben"}], "Component": [{"uid": "c_chili", "tags": ["hot"]}, {"uid": "c_bun"}],
        "Ingredient": [{"uid": "i_bun", "component": "c_bun", "image_postfix": "u"}]})");
    for (const auto& each : cases) {
        const auto faults = [&](const char* cell) {
            const std::string uid = std::string_view(each.sheet) == "ModifierRule" ? "patience" : "row";
            const std::string rows =
                std::string("{\"") + each.sheet + "\": [{\"uid\": \"" + uid + "\", \"" + each.column + "\": " + cell + "}]}";
            std::size_t count = 0;
            for (const std::string& fault : checkContent({patch(rows), known}, {{"anim_wand"}}))
                count += base::contains(fault, each.sheet) && !base::contains(fault, "can't be reached") &&
                         !base::contains(fault, "is missing") && !base::contains(fault, "has no amount");
            return count;
        };
        EXPECT_GT(faults(each.wrong), 0U) << each.sheet << " " << each.column << " " << each.wrong;
        EXPECT_EQ(faults(each.right), 0U) << each.sheet << " " << each.column << " " << each.right;
    }
}

TEST_F(ContentCheckerTest, TheGamesOwnContentIsSoundAndEachSingleMistakeInItIsFound) {
    std::vector<Patch> game = readPatchFolder(platform::packageFolder() / "patches");
    const Art art = readArt(platform::packageFolder() / "deploy_ipad1");
    ASSERT_EQ(base::join(checkContent(game, art), "\n"), "");
    const struct {
        const char *sheet, *row, *fault;
    } mistakes[] = {
        {"TutorialStep", R"({"uid": "tut_step_grill", "click_object": "EMPTY"})", "click_object"},
        {"TutorialStep", R"({"uid": "tut_step_grill", "speech_text": "s_tut_gril"})", "speech_text"},
        {"TutorialStep", R"({"uid": "tut_step_grill", "click_object": "app_gril"})", "nothing that shows is called app_gril"},
        {"TutorialSequence", R"({"uid": "tut_seq_map", "step": "EMPTY"})", "step"},
        {"GrindableGoal", R"({"uid": "goal_burgers", "complete_reward": "EMPTY"})", "complete_reward"},
        {"GrindableGoal", R"({"uid": "goal_burgers", "goal_param": ["product=p_burger"]})", "amount"},
        {"Levels", R"({"uid": "land001_lvl0001", "limit": "EMPTY"})", "limit"},
        {"Levels", R"({"uid": "land001_lvl0003", "time": "EMPTY"})", "time"},
        {"Levels", R"({"uid": "land002_lvl0011", "limit_max": "EMPTY"})", "limit_max"},
        {"Levels", R"({"uid": "land001_lvl0003", "customers": "EMPTY"})", "customers"},
        {"Levels", R"({"uid": "land001_lvl0003", "arrival_time": "EMPTY"})", "arrival_time"},
        {"Levels", R"({"uid": "land001_lvl0001", "orders": ["p_burger|"]})", "is no number"},
        {"Levels", R"({"uid": "land001_lvl0001", "orders": ["p_burger"]})", "needs a uid and a weight"},
        {"Levels", R"({"uid": "land001_lvl0003", "level_seq": "4"})", "level_seq"},
        {"Levels", R"({"uid": "land003_lvl0026", "level_seq": "28"})", "gap"},
        {"Levels", R"({"uid": "land001_lvl0008", "twist_effect": "EMPTY"})", "each trigger needs one effect"},
        {"Customer", R"({"uid": "cust_olaf", "twist_effect": "EMPTY"})", "each trigger needs one effect"},
        {"Customer", R"({"uid": "cust_olaf", "anim": "EMPTY"})", "anim"},
        {"Land", R"({"uid": "land003", "levels": ["land003_lvl0017"]})", "land003_lvl0018: lies in no land"},
        {"Land", R"({"uid": "land003", "panel_anims": ["anim_map_5"]})", "panel_anims"},
        {"Land", R"({"uid": "land003", "equip_types": "EMPTY"})", "equip_types"},
        {"Land", R"({"uid": "land003", "dot_location_framelabel": "land001"})", "land003_lvl0025: has no place on the map"},
        {"Machine", R"({"uid": "app_cones", "location": "209|1146"})", "app_icecream stands there in land002"},
        {"StarGates", R"({"uid": "starGate_fuel_1", "tokens_req": "EMPTY"})", "tokens_req"},
        {"StarGates", R"({"uid": "starGate_fuel_2", "level_blocked": "land002_lvl0010"})", "isn't the first one of its panel"},
        {"StaffGates", R"({"uid": "staffGate_1", "timer": "EMPTY"})", "timer"},
        {"Machine", R"({"uid": "app_grill", "type": "EMPTY"})", "type"},
        {"Machine", R"({"uid": "app_grill", "buttons": "EMPTY"})", "buttons"},
        {"Ingredient", R"({"uid": "i_cheese", "component": "EMPTY"})", "component"},
        {"Ingredient", R"({"uid": "i_cheese", "bonus_stat": ["1*bonus_coin", "5*bonus_coin", "3*bonus_coin"]})", "step 2 isn't what"},
        {"Machine", R"({"uid": "app_new", "like": "app_gril"})", "there is no app_gril"},
        {"Machine", R"({"uid": "app_griddle", "finish_product_location": "EMPTY"})", "nobody could take what it has cooked"},
        {"Levels", R"({"uid": "land003_lvl0019", "first_time_reward": "EMPTY"})",
         "no land or level gives players a machine of the type typ_oven"},
        {"PowerUps", R"({"uid": "pu_magic_wand", "purchase_cost": "EMPTY"})", "purchase_cost"},
        {"Collections", R"({"uid": "col_beach", "reward_item": "EMPTY"})", "reward_item"},
        {"Collections", R"({"uid": "col_beach", "items": ["pz_shell"]})", "five different finds"},
        {"Story", R"({"uid": "story_new", "speech": "s_coins"})", "nothing leads to this step"},
        {"Assets", R"({"uid": "img_star", "value": "EMPTY"})", "value"},
        {"Assets", R"({"uid": "img_star", "value": "img_stra.png"})", "img_stra.png isn't made yet"},
        {"Assets", R"({"uid": "img_a", "value": "a.png"}, {"uid": "img_a", "value": "b.png"})", "has a row of this name already"},
        {"Assets", R"({"uid": "app_grill", "value": "a.png"})", "has a row of this name already"},
        {"TutorialSequence", R"({"uid": "tut_seq_map", "step": []})", "step: is missing"},
        {"Levels", R"({"uid": "land001_lvl0001", "heart_range": "9|7"})", "heart_range: \"9|7\" must be two numbers, the lower one first"},
        {"Customer", R"({"uid": "cust_anna", "tip_percent": "10 to 20"})", "tip_percent: \"10 to 20\" is no number"},
        {"Product", R"({"uid": "p_burger", "reward": "EMPTY"})", "reward: is missing: levels order it"},
        {"Land", R"({"uid": "land001", "goal": "EMPTY"})", "land001, goal: is missing"},
        {"Land", R"({"uid": "land001", "icon": "img_map_1,img_map_2"})", "can't be read"},
        {"Anims", R"({"uid": "anim_grill", "anims": ["2|99"]})", "there is no frame 99 in sheet_grill"},
        {"Upgrade", R"({"uid": "up_grill_2", "next_item": "EMPTY"})", "up_grill_2, next_item: is missing"},
        {"Upgrade", R"({"uid": "up_grill_2", "cost": []})", "cost: is missing"},
        {"Upgrade", R"({"uid": "up_grill_2", "base_item": ["0*app_grill"]})", "must be 1 of what the player has at first"},
        {"Upgrade", R"({"uid": "up_grill_3", "base_item": ["1*app_grill"]})", "isn't the \"next_item\" of up_grill_2"},
        {"UpgradeSet", R"({"uid": "up_grill", "land": "EMPTY"})", "land: is missing"},
        {"UpgradeSet", R"({"uid": "up_i_tomato", "unlock_cost": ["8*highest_level"]})", "fewer than two levels from then on need i_tomato"},
        {"InAppPurchase", R"({"uid": "iap_bundle_snack", "normal_price": "4.99"})", "normal_price: the bank asks only"},
        {"Levels", R"({"uid": "land002_lvl0012", "customers": ["cust_anna|1", "cust_amira|1", "cust_marco|1", "cust_tenzin|1"]})",
         "cust_tenzin has no favourite that can be cooked there"},
        {"InAppPurchase", R"({"uid": "iap_gems_1", "reward": "EMPTY"})", "reward: is missing"},
        {"InAppPurchase", R"({"uid": "iap_gems_1", "premium_price": "1,99"})", "premium_price: \"1,99\" is no number"},
        {"MobileBundles", R"({"uid": "bundle_snack", "reward": ["100*ps_hardCash"]})", "each needs one of \"reward_strings\""},
        {"MobileBundles", R"({"uid": "bundle_snack", "end_date_time": "EMPTY", "start_date_time": "2026/01/02"})",
         "is no time with this end"},
        {"GachaTurn", R"({"uid": "gacha_turn_2", "currency_type": "EMPTY"})", "currency_type: is missing"},
        {"Virals", R"({"uid": "open_graph_p_burgr", "value": "p_burger.png"})", "is none of open_graph_+Product"},
        {"Virals", R"({"uid": "open_graph_p_burger", "value": "p_burgr.png"})", "p_burgr.png isn't made yet"},
        {"Gifts", R"({"uid": "gift_ps_supplies", "quantity": "EMPTY"})", "quantity: is missing"},
        {"Prizes", R"({"uid": "prize_fortune_coins", "quantity": "EMPTY"})", "quantity: is missing"},
        {"Leaderboard", R"({"uid": "lb_hearts", "reward": ["10*ps_softcash"]})", "there is no ps_softcash"},
        {"Leaderboard", R"({"uid": "lb_hearts", "start_date_time": "6.1.2026", "end_date_time": "2026/01/12"})", "is no time"},
        {"SocialGifting", R"({"uid": "present_star", "start_date": "2026/01/05", "end_date": "2026/01/04"})", "is over before it begins"},
        {"Constants", R"({"uid": "c_mobile_sale_start_end_time", "value": "2026/02/30-2026/03/02"})", "is no time"},
        {"Patches", R"({"uid": "full", "list": ["base", "kitchne"]})", "\"kitchne\" is none of the content's files"},
        {"Patches", R"({"uid": "few", "list": ["base"]})", "mistake.json: the game doesn't read this file"},
    };
    for (const auto& [sheet, row, expected] : mistakes) {
        game.push_back(patch(std::string("{\"") + sheet + "\": [" + row + "]}", "mistake.json"));
        const std::string faults = base::join(checkContent(game, art), "\n");
        EXPECT_TRUE(base::contains(faults, expected)) << sheet << " " << row << "\n" << faults;
        game.pop_back();
    }
}

}  // namespace
}  // namespace content
