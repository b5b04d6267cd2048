#include "content/content_checker.h"

#include "base/text.h"
#include "platform/files.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

using ContentCheckerTest = ContentTest;

TEST_F(ContentCheckerTest, NamesEachFaultWithFileAndRow) {
    const std::string faults = base::join(checkContent({patch(R"({
        "Strings": [{"uid": "s_a", "value": "{*limit*} guests"}, {"uid": "s_b", "value": "Hello"}],
        "Recipes": [{"uid": "x"}],
        "Land": [{"uid": "land1", "levels": ["lvl1", "lvl9"], "equip_types": ["typ_grill"], "colour": "red"}, {"descr": "nobody"}],
        "Levels": [{"uid": "lvl1", "limit_type": "tiemr", "goal": "10|20|30", "time": "soon", "customers": "anna|1",
                    "orders": ["p_patty|1", "p_burger|1"], "ingredients": ["i_beef|1", "i_pork|1"]}],
        "Machine": [{"uid": "grill", "type": "typ_grill", "machine_class": "class_origin", "buttons": ["btn"]}],
        "MachineButton": [{"uid": "btn"}],
        "Component": [{"uid": "c_meat", "machine": "typ_grill"}, {"uid": "c_bun", "machine": "typ_bin"}],
        "Ingredient": [{"uid": "i_beef", "component": "c_meat"}, {"uid": "i_pork", "component": "c_meat"}],
        "Product": [{"uid": "p_patty", "component": "c_meat"}, {"uid": "p_burger", "component": "c_bun", "base_product": ["p_patty"]},
                    {"uid": "p_steak", "component": "c_meat", "default_wait": "20"}]})",
                                                              "a.json"),
                                                        patch(R"({"Strings": [{"uid": "s_a", "value": "Gäste"}]})", "strings_de_DE.json")}),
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
         })
        EXPECT_TRUE(base::contains(faults, fault)) << fault << "\nis missing in\n" << faults;
    EXPECT_FALSE(base::contains(faults, "p_patty")) << faults;
}

TEST_F(ContentCheckerTest, TheGamesOwnContentIsSound) {
    EXPECT_EQ(base::join(checkContent(readPatchFolder(platform::packageFolder() / "patches")), "\n"), "");
}

}  // namespace
}  // namespace content
