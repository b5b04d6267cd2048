#include "kitchen/rules/modifiers.h"

#include <set>

#include "reel/anim_control.h"
#include "reel/anim_list.h"
#include "tests/kitchen/kitchen_models_fixture.h"

namespace kitchen {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct ModifiersTest : KitchenModelsTest {
    // Puts everything on one list, and writes down what it hears.
    struct Listener : IModifierListener {
        explicit Listener(std::string name, ModifiersTest& test)
            : name(std::move(name)), list(std::make_shared<ModifierList>(test.content)), heard(test.heard) {}
        void modifierActivated(const Modifier& modifier, ModifierData& data) override {
            heard.push_back(name + " " + modifier.modifierKey + " " + modifier.target + " " + modifier.modifierAnimID);
            data.add(list, modifier);
        }
        void modifierDeactivated(const Modifier& modifier, ModifierData& data) override {
            heard.push_back(name + " end");
            data.removeFromAll(modifier);
        }
        const std::string name;
        std::shared_ptr<ModifierList> list;
        std::vector<std::string>& heard;
    };

    void passTime(int milliseconds) {
        for (; milliseconds > 0; milliseconds -= 20) platform->step(20);
    }

    std::vector<std::string> heard;
    std::shared_ptr<reel::AnimList> steps = system.animControl->attachAnimList(nullptr, nullptr, true);
    std::shared_ptr<ModifierController> modifiers = std::make_shared<ModifierController>(*steps, *platform->random);
    Listener first{"first", *this}, second{"second", *this};
};

TEST_F(ModifiersTest, AmountsOfOneKeyComeToOneValue) {
    read(R"({"ModifierRule": [{"uid": "sub", "operation": "-"}, {"uid": "mul", "operation": "*"}, {"uid": "mean", "operation": "average"},
                              {"uid": "most", "operation": ">"}, {"uid": "least", "operation": "<"}, {"uid": "odd", "operation": "?"}]})");
    const struct {
        const char* key;
        std::vector<double> amounts;
        double value;
    } cases[] = {{"plain", {2, 3}, 5},   {"plain", {}, 1500},    {"sub", {2}, -2},        {"mul", {2}, 3000}, {"mul", {2, 3}, 6},
                 {"mean", {1, 2, 6}, 3}, {"most", {-3, -1}, -1}, {"least", {4, 2, 9}, 2}, {"odd", {2}, 1500}};
    for (const auto& [key, amounts, value] : cases) {
        ModifierList list(content);
        for (const double amount : amounts) list.addModifier(key, amount);
        EXPECT_EQ(list.getModifierValue(key, 1500), value) << key;
    }
}

TEST_F(ModifiersTest, AnEffectShowsUntilTheLastAmountOfItsKeyHasGone) {
    int changes = 0;
    bool shows = true;
    ModifierList list(content, {}, [&] { ++changes; });
    list.addModifier("patience", 2, base::whenAllLetGo([&] { shows = false; }));
    for (const double amount : {2, 5}) list.addModifier("patience", amount);
    list.removeModifier("patience", 2);
    list.removeModifier("patience", 9);
    EXPECT_THAT(list.getModifierValueList("patience"), ElementsAre(2, 5));
    EXPECT_TRUE(shows);
    list.removeModifier("patience");
    EXPECT_FALSE(list.hasModifier("patience"));
    EXPECT_FALSE(shows);
    EXPECT_EQ(changes, 3);
}

TEST_F(ModifiersTest, WhoCameLastHearsFirstOnceForEachTarget) {
    modifiers->registerModifierListeners({"patience", "@"}, &first);
    modifiers->registerModifierListeners({"patience", "patience"}, &second);
    modifiers->modifyObject({"0.5*patience", "@spicy"}, -1, {"self", "other"}, "anim_sweat");
    EXPECT_THAT(heard, ElementsAre("second patience self anim_sweat", "first patience self anim_sweat", "second patience other anim_sweat",
                                   "first patience other anim_sweat", "first @spicy self ", "first @spicy other "));
    EXPECT_THAT(second.list->getModifierValueList("patience"), ElementsAre(0.5, 0.5));
    EXPECT_THROW(modifiers->modifyObject({"2*3*patience"}, 0), std::invalid_argument);
}

TEST_F(ModifiersTest, TheyEndWhenTheirTimeIsUpAndAPauseDelaysIt) {
    modifiers->registerModifierListener("patience", &first);
    modifiers->modifyObject({"patience"}, 0);
    EXPECT_THAT(heard, ElementsAre("first patience any ", "first end"));

    modifiers->modifyObject({"patience"}, 2.5);
    passTime(2000);
    {
        const auto pause = system.animControl->pause();
        passTime(5000);
    }
    EXPECT_TRUE(first.list->hasModifier("patience"));
    passTime(600);
    EXPECT_FALSE(first.list->hasModifier("patience"));

    // Whoever has left meanwhile is left out, and nobody hears of a level that is over.
    modifiers->modifyObject({"patience"}, 1);
    first.list = std::make_shared<ModifierList>(content);
    passTime(1100);
    modifiers->modifyObject({"patience"}, 1);
    heard.clear();
    modifiers = nullptr;
    passTime(1100);
    EXPECT_THAT(heard, IsEmpty());
}

TEST_F(ModifiersTest, ARandomTargetStaysTheSameToItsEnd) {
    modifiers->registerModifierListener("patience", &first);
    std::set<std::string> targets;
    for (int i = 0; i < 40; ++i) {
        heard.clear();
        modifiers->modifyObject({"patience", "patience"}, -1, {"rand(a,b,c)"});
        EXPECT_EQ(heard[0], heard[1]);
        targets.insert(heard[0]);
    }
    EXPECT_THAT(targets, ElementsAre("first patience a ", "first patience b ", "first patience c "));
}

}  // namespace
}  // namespace kitchen
