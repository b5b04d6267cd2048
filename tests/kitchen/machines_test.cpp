#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_kinds.h"
#include "kitchen/machines/machine_view.h"
#include "screens/sound_switches.h"
#include "tests/kitchen/open_level.h"
#include "tests/platform/ear.h"

namespace kitchen {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The machines of a level, with a chef who is wherever the player taps.
struct MachinesTest : OpenLevelTest {
    AvatarController& chef() const { return *kitchen().avatar; }
    AbstractMachine& machine(const char* uid) const {
        return *kitchen().machines->getMachineModelByVO(world().metaData->get<content::MachineVO>(uid));
    }

    TouchData button(const char* uid, int index) const {
        return kitchen().machines->getMachineViewByVO(machine(uid).machineVO)->buttonTouchData(index);
    }
    void tap(const char* uid, int index = 0) const { kitchen().machines->doAction({button(uid, index)}); }
    void tapDish(const char* uid, int place = 0) const {
        const auto& last = static_cast<const MachineButtonTouchData&>(*button(uid, 0));
        kitchen().machines->doAction({std::make_shared<FinalProductMachineButtonTouchData>(last, place)});
    }
    void tapWhole(const char* uid) const { kitchen().machines->doAction({std::make_shared<MachineTouchData>(machine(uid).machineVO)}); }

    void pass(int milliseconds) const { platform->step(milliseconds); }
    // The ingredients of what the chef carries, the main hand first.
    std::vector<std::string> carried() const {
        std::vector<std::string> all;
        for (const auto& product : chef().getAvatarProducts()) {
            std::vector<std::string> ingredients;
            for (const Product* layer = product.get(); layer; layer = layer->child())
                for (const ProductComponent& component : layer->components()) ingredients.push_back(component.ingredientUID().substr(2));
            all.push_back(product->productUID().substr(2) + ": " + base::join(ingredients, " "));
        }
        return all;
    }
    void emptyHands() const {
        while (!chef().getAvatarProducts().empty()) chef().removeAvatarProduct(*chef().getAvatarProducts().front());
    }
};

TEST_F(MachinesTest, OnlyPlacesWithoutAMachineAreDressedAndEachOnce) {
    enter("land001_lvl0002");
    const stage::Container& worktop = *kitchen().view->layerKitchenFront;
    EXPECT_EQ(std::ranges::count(worktop.children(), "img_no_fryer", [](const auto& child) { return child->name; }), 1);
    EXPECT_FALSE(worktop.childByName("img_no_soda"));
}

TEST_F(MachinesTest, TheOwnPictureOfAButtonMayDependOnItsIngredient) {
    enter("land001_lvl0008");
    content::MachineButtonVO row;
    row.imagePath = "img_bin_(c_patty)";
    const MachineButton button{row, ProductComponent(*world().metaData, "c_patty", "i_beef"), nullptr};
    const MachineButtonView view(world(), machine("app_grill").machineVO, button, 0);
    EXPECT_GT(view.displayObj()->width(), 0);
}

TEST_F(MachinesTest, ADishCooksWaitsAndBurns) {
    enter("land001_lvl0008");
    AbstractMachine& grill = machine("app_grill");
    tap("app_grill");
    pass(3900);
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_WORKING);
    pass(200);
    ASSERT_EQ(grill.state(), AbstractMachine::STATE_READY);
    EXPECT_EQ(values().getPlayerScalar("og_dishMadep_patty"), 1) << "others may hear of the first one";
    tap("app_grill", 1);  // takes the patty, and puts sausages on
    EXPECT_THAT(carried(), ElementsAre("patty: beef"));
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_WORKING);
    pass(3100);
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_READY);
    pass(9000);
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_BURN);
    tapDish("app_grill");
    EXPECT_THAT(carried(), ElementsAre("patty: beef", "BURNED: ash"));
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_WAITING);

    // The bin takes only what is burned, as long as there is any.
    tapWhole("app_trash");
    EXPECT_THAT(carried(), ElementsAre("patty: beef"));
    tapWhole("app_trash");
    EXPECT_THAT(carried(), IsEmpty());
}

TEST_F(MachinesTest, ThrowingAwayCostsWhatTheBinSaysAndNeverMoreThanThereIs) {
    enter("land001_lvl0008");
    auto& bin = const_cast<content::MachineVO&>(machine("app_trash").machineVO);
    const auto throwTwoAway = [&](const std::vector<std::string>& stats) {
        bin.bonusStats = stats;
        kitchen().lootDrops->setLootDropAmount("ps_softCash", 7);
        for (int i = 0; i < 2; ++i)
            chef().giveAvatarProduct(kitchen().products->createProduct("p_BURNED", {{*world().metaData, "c_ash", "i_ash"}}));
        tapWhole("app_trash");
        EXPECT_THAT(carried(), IsEmpty());
        return kitchen().lootDrops->getAmount("ps_softCash");
    };
    EXPECT_EQ(throwTwoAway({"-5*bonus_coin"}), 0);
    EXPECT_EQ(dynamic_cast<MachineRemove&>(machine("app_trash")).penaltyTotal(), -7);
    pass(1000);
    EXPECT_EQ(throwTwoAway({}), 7);
    EXPECT_EQ(kitchen().view->fxLayer->children().size(), 1) << "the player sees that it was free";
}

TEST_F(MachinesTest, AFryerServesTwice) {
    enter("land001_lvl0008");
    tap("app_fryer");
    pass(5100);
    tapDish("app_fryer");
    EXPECT_EQ(machine("app_fryer").state(), AbstractMachine::STATE_READY);
    tapDish("app_fryer");
    EXPECT_EQ(machine("app_fryer").state(), AbstractMachine::STATE_WAITING);
    EXPECT_THAT(carried(), ElementsAre("fries: potato", "fries: potato"));
    tapWhole("app_soda");  // no hand is free
    EXPECT_EQ(machine("app_soda").state(), AbstractMachine::STATE_READY);
}

TEST_F(MachinesTest, ATwistGivesMoreOfWhatIsCookedMeanwhileAndOnlyOfThat) {
    enter("land001_lvl0008");
    const auto servings = [&](int wait = 0) {
        tap("app_fryer");
        pass(5100 + wait);
        int taken = 0;
        for (; machine("app_fryer").state() == AbstractMachine::STATE_READY; ++taken) {
            tapDish("app_fryer");
            emptyHands();
        }
        return taken;
    };
    EXPECT_EQ(servings(), 2);
    kitchen().modifiers->modifyObject({"2*mod_bonus_serving"}, 8, {"typ_fryer"});
    EXPECT_EQ(servings(), 4);
    pass(4000);
    EXPECT_EQ(servings(), 2);
    kitchen().modifiers->modifyObject({"2*mod_bonus_serving"}, 6, {"typ_fryer"});
    EXPECT_EQ(servings(2000), 4) << "what is ready stays";
}

TEST_F(MachinesTest, ATappedIngredientPopsAndIsBack) {
    enter("land001_lvl0008");
    const auto& lettuce = *kitchen().machines->getMachineViewByVO(machine("app_toppings").machineVO)->buttonObj(1);
    const double width = lettuce.width(), x = lettuce.x, y = lettuce.y;
    kitchen().machines->selectElement(button("app_toppings", 1));
    pass(100);
    EXPECT_GT(lettuce.width(), width * 1.1);
    pass(150);
    kitchen().machines->selectElement(button("app_toppings", 1));
    pass(300);
    EXPECT_DOUBLE_EQ(lettuce.width(), width);
    EXPECT_NEAR(lettuce.x, x, 1e-6);
    EXPECT_NEAR(lettuce.y, y, 1e-6);
}

TEST_F(MachinesTest, WhatBurnsWhileItCooksLeavesTheMachineUsable) {
    enter("land001_lvl0008");
    const auto burn = [&] {
        tap("app_grill");
        pass(1000);
        machine("app_grill").modifierList->addModifier("instant_burn", 1);
        machine("app_grill").modifierList->removeModifier("instant_burn");
        return machine("app_grill").state();
    };
    EXPECT_EQ(burn(), AbstractMachine::STATE_BURN);
    tapDish("app_grill");
    EXPECT_THAT(carried(), ElementsAre("BURNED: ash"));
    EXPECT_EQ(machine("app_grill").state(), AbstractMachine::STATE_WAITING);

    world().metaData->read({{"test.json", base::parseJson(R"({"content": {"objects": {"Constants": [{"uid": "c_burned_product"}]}}})")}});
    EXPECT_EQ(burn(), AbstractMachine::STATE_WAITING) << "nothing is left of it";
}

TEST_F(MachinesTest, AChangeOfSpeedCountsForWhatIsLeft) {
    enter("land001_lvl0008");
    AbstractMachine& grill = machine("app_grill");
    tap("app_grill");
    pass(2000);
    grill.modifierList->addModifier("cook_time", 0.5);
    grill.onCookTimeUpdated();
    EXPECT_NEAR(grill.cooking().fill(), 0.5, 0.01);
    pass(500);
    EXPECT_NEAR(grill.cooking().fill(), 0.75, 0.02);  // the meter goes on from where it was
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_WORKING);
    pass(550);
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_READY);

    // Faster for a moment is never slower than not at all.
    tap("app_grill");
    pass(1000);
    grill.onCookTimeUpdated();
    grill.modifierList->removeModifier("cook_time");
    grill.onCookTimeUpdated();
    pass(3100);
    EXPECT_EQ(grill.state(), AbstractMachine::STATE_READY);
}

TEST_F(MachinesTest, AQuickStoveCooksFasterAllThroughTheLevel) {
    start();
    const auto& stove = world().metaData->get<content::PowerUpsVO>("pu_quick_stove");
    for (const bool chosen : {false, true}) {
        world().scalarUtil->setScalar(stove.uid, 1);
        world().kitchenController->activeBoosts.assign(chosen ? 1 : 0, &stove);
        enter("land001_lvl0008");
        pass(100);
        tap("app_grill");
        const int whole = 4000;
        EXPECT_EQ(kitchen().machines->getMachineCookTime(machine("app_grill").machineVO), chosen ? whole * stove.bonusAmt : whole);
    }
}

TEST_F(MachinesTest, RingsRiseAsLongAsSomethingMakesTheMachineFaster) {
    enter("land001_lvl0008");
    content::PowerUpsVO faster, fireproof;
    faster.modifier = {"cook_time"}, fireproof.modifier = {"burn_time"};
    MachineView& grill = *kitchen().machines->getMachineViewByVO(machine("app_grill").machineVO);
    const auto ringsRise = [&] {
        pass(9000);  // those that were there are gone, and new ones have come
        return !static_cast<const stage::Container&>(*grill.displayObj()->childByName("app_grill_fxSprite")).children().empty();
    };
    grill.activatePowerUp(faster);
    grill.activatePowerUp(fireproof);
    EXPECT_TRUE(ringsRise());
    grill.deactivatePowerUp(fireproof);
    EXPECT_TRUE(ringsRise());
    grill.deactivatePowerUp(faster);
    EXPECT_FALSE(ringsRise());
}

TEST_F(MachinesTest, APauseCostsNoTime) {
    enter("land001_lvl0008");
    tap("app_grill");
    pass(1000);
    auto pause = world().kitchenController->pause();
    pass(60000);
    pause = nullptr;
    pass(2900);
    EXPECT_EQ(machine("app_grill").state(), AbstractMachine::STATE_WORKING);
    pass(200);
    EXPECT_EQ(machine("app_grill").state(), AbstractMachine::STATE_READY);
}

TEST_F(MachinesTest, OneThatWorksIsHeardWhileSoundsAreOnAndTheLevelGoesOn) {
    enter("land001_lvl0008");
    const platform::Ear& ear = platform::Ear::listenTo(*platform);
    const auto isHeard = [&] { return ear.music() > 0; };
    tap("app_grill");
    EXPECT_TRUE(isHeard());
    screens::switchSounds(world(), false);
    EXPECT_FALSE(isHeard());
    auto pause = world().kitchenController->pause();
    screens::switchSounds(world(), true);
    EXPECT_FALSE(isHeard());
    pause = nullptr;
    EXPECT_TRUE(isHeard());
}

// One sound at a time, and to its end.
TEST_F(MachinesTest, SauceIsHeardThoughItNeedsNoTime) {
    struct Ear : platform::Ear {
        using platform::Ear::Ear;
        std::shared_ptr<platform::SoundChannel> play(const std::shared_ptr<platform::SoundData>& data, double from, int rounds,
                                                     double volume, double pan) override {
            const auto started = platform::Ear::play(data, from, rounds, volume, pan);
            if (data->length() == sauce) heard.push_back(started);
            return started;
        }
        double sauce = 0;
        std::vector<std::shared_ptr<platform::SoundChannel>> heard;
    };
    platform->sound = std::make_unique<Ear>(std::move(platform->sound));
    auto& ear = static_cast<Ear&>(*platform->sound);
    enter("land002_lvl0012");
    ear.sauce = world().audio->getSoundLength(machine("app_sauce").machineVO.soundUID);
    const auto pour = [&] {
        chef().giveAvatarProduct(kitchen().products->createProduct("p_waffle", {{*world().metaData, "c_waffle", "i_batter"}}));
        tap("app_sauce");
        tapDish("app_sauce");
        emptyHands();
        pass(100);
    };
    pour();
    ASSERT_EQ(ear.heard.size(), 1u);
    EXPECT_TRUE(ear.heard.front()->playing());
    pour();
    EXPECT_EQ(ear.heard.size(), 1u);
    pass(static_cast<int>(ear.sauce));
    EXPECT_FALSE(ear.heard.front()->playing());
    pour();
    EXPECT_EQ(ear.heard.size(), 2u);
}

TEST_F(MachinesTest, ToppingsGoOnWhatTheChefCarries) {
    enter("land001_lvl0008");
    tap("app_toppings");  // nothing to put it on
    EXPECT_EQ(machine("app_toppings").state(), AbstractMachine::STATE_WAITING);
    tap("app_grill");
    pass(4100);
    tapDish("app_grill");
    tap("app_buns");
    EXPECT_THAT(carried(), IsEmpty());
    tapDish("app_buns");
    tap("app_toppings");
    tapDish("app_toppings");
    EXPECT_THAT(carried(), ElementsAre("cheeseburger: bun beef cheese"));

    // A plate keeps it, and with full hands it is exchanged.
    tapWhole("app_plate");
    EXPECT_THAT(carried(), IsEmpty());
    for (int i = 0; i < 2; ++i) {
        pass(3200);
        tapWhole("app_soda");
    }
    tapWhole("app_plate");
    EXPECT_THAT(carried(), ElementsAre("soda: soda", "cheeseburger: bun beef cheese"));
}

TEST_F(MachinesTest, WhoTakesACheeseburgerKeepsThePlainOneInTheOtherHand) {
    enter("land001_lvl0004");  // here the toppings have only cheese
    for (int burger = 0; burger < 2; ++burger)
        chef().giveAvatarProduct(kitchen().products->createProduct(
            "p_burger", {{*world().metaData, "c_patty", "i_beef"}, {*world().metaData, "c_bun", "i_bun"}}));
    tap("app_toppings");
    tapDish("app_toppings");
    EXPECT_THAT(carried(), ElementsAre("burger: bun beef", "cheeseburger: bun beef cheese"));
    EXPECT_EQ(machine("app_toppings").state(), AbstractMachine::STATE_WAITING);
}

TEST_F(MachinesTest, TheSameAgainGoesBackAndAnotherFlavourTakesItsPlace) {
    enter("land002_lvl0016");
    const AbstractMachine& ice = machine("app_icecream");
    tap("app_icecream", 0);
    tap("app_fruit", 0);
    EXPECT_THAT(carried(), ElementsAre("scoop: vanilla", "fruit: banana"));
    for (int twice = 0; twice < 2; ++twice) {  // the second time he has just taken it
        tap("app_icecream", 1);
        EXPECT_THAT(carried(), ElementsAre("scoop: chocolate", "fruit: banana"));
    }
    EXPECT_EQ(ice.state(), AbstractMachine::STATE_WAITING);
    const auto& flying = kitchen().view->fxLayer->children();
    EXPECT_EQ(flying.size(), 1) << "the player sees where the first one goes";
    pass(500);
    EXPECT_TRUE(flying.empty());
    tap("app_icecream", 1);
    EXPECT_THAT(carried(), ElementsAre("fruit: banana"));
    EXPECT_EQ(ice.state(), AbstractMachine::STATE_WAITING);
}

TEST_F(MachinesTest, LayersAreStackedInTheirPlaces) {
    enter("land002_lvl0016");
    tap("app_icecream", 0);
    tap("app_glasses", 0);
    EXPECT_THAT(carried(), IsEmpty());
    pass(stage::toLookUp);
    tap("app_glasses", 0);  // and back
    EXPECT_THAT(carried(), ElementsAre("scoop: vanilla"));
    tap("app_glasses", 1);
    EXPECT_EQ(machine("app_glasses").state(), AbstractMachine::STATE_WAITING);  // the lowest is missing
    tap("app_icecream", 1);
    tap("app_glasses", 0);
    ASSERT_EQ(machine("app_glasses").state(), AbstractMachine::STATE_READY);
    tapDish("app_glasses");
    EXPECT_THAT(carried(), ElementsAre("sundae: vanilla chocolate"));

    const_cast<content::MachineVO&>(machine("app_glasses").machineVO).pendingProductLocation.clear();
    EXPECT_NO_THROW(machine("app_glasses").reset()) << "nothing lies there that needs a place";
}

TEST_F(MachinesTest, WithFullHandsALayerIsExchangedForAnotherOneThatFitsOnlyThere) {
    start();
    const_cast<content::ProductVO&>(world().metaData->get<content::ProductVO>("p_sundae")).baseProduct = {"layer(p_scoop:p_waffle)"};
    enter("land002_lvl0016");
    tap("app_icecream", 0);
    tap("app_glasses");
    tap("app_icecream", 1);
    chef().giveAvatarProduct(dish("p_lemonade"));
    pass(stage::toLookUp);
    for (const int taps : {1, 2}) {  // the second one comes too soon to undo it
        tap("app_glasses");
        EXPECT_THAT(carried(), ElementsAre("lemonade: lemon", "scoop: vanilla")) << taps;
    }
    pass(stage::toLookUp);
    tap("app_glasses");
    EXPECT_THAT(carried(), ElementsAre("lemonade: lemon", "scoop: chocolate"));
}

TEST_F(MachinesTest, PartsAreGatheredUntilTheyAreADish) {
    enter("land002_lvl0016");
    AbstractMachine& blender = machine("app_blender");
    tap("app_icecream", 0);
    tap("app_blender");
    EXPECT_EQ(blender.pendingProducts().size(), 1u);
    pass(stage::toLookUp);
    tap("app_blender");  // gives it back
    EXPECT_THAT(carried(), ElementsAre("scoop: vanilla"));
    tap("app_blender");
    tap("app_fruit", 1);
    tap("app_blender");
    EXPECT_EQ(blender.state(), AbstractMachine::STATE_WORKING);
    pass(3100);

    // One tap takes the dish and puts the next part in.
    tap("app_icecream", 2);
    tap("app_blender");
    EXPECT_THAT(carried(), ElementsAre("shake: milk cherry"));
    EXPECT_EQ(blender.pendingProducts().size(), 1u);
}

TEST_F(MachinesTest, WhatLiesOnTheBrunchBoardCanBeTakenBack) {
    enter("land002_lvl0016");
    chef().giveAvatarProduct(kitchen().products->createProduct("p_waffle", {{*world().metaData, "c_waffle", "i_batter"}}));
    tap("app_brunch");
    EXPECT_THAT(carried(), IsEmpty());
    pass(stage::toLookUp);
    tap("app_brunch");
    EXPECT_THAT(carried(), ElementsAre("waffle: batter"));
}

TEST_F(MachinesTest, ModifiersFindWhatTheyMean) {
    enter("land001_lvl0008");
    const struct {
        const char* target;
        std::vector<std::string> machines;
    } cases[] = {
        {"app_grill", {"app_grill"}}, {"typ_fryer", {"app_fryer"}}, {"self", {"app_soda"}}, {"app_waffles", {}}, {"@hot", {"app_plate"}}};
    machine("app_plate").modifierList->addModifier("@hot", 1);
    const auto caller = machine("app_soda").shared_from_this();
    for (const auto& [target, expected] : cases) {
        kitchen().modifiers->modifyObject({"2*cook_time"}, 1, {target}, {}, caller);
        std::vector<std::string> found;
        for (const char* const uid : {"app_grill", "app_fryer", "app_soda", "app_plate", "app_toppings"})
            if (machine(uid).modifierList->hasModifier("cook_time")) found.push_back(uid);
        EXPECT_EQ(found, expected) << target;
        pass(1100);
        EXPECT_FALSE(machine("app_grill").modifierList->hasModifier("cook_time"));
    }

    // Below 0 servings a machine does nothing.
    kitchen().modifiers->modifyObject({"-1*mod_bonus_serving"}, 1, {"other"}, {}, machine("app_fryer").shared_from_this());
    tap("app_grill");
    tap("app_fryer");
    EXPECT_EQ(machine("app_grill").state(), AbstractMachine::STATE_WAITING);
    EXPECT_EQ(machine("app_fryer").state(), AbstractMachine::STATE_WORKING);
}

}  // namespace
}  // namespace kitchen
