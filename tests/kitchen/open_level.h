#pragma once
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "debug/level_jump.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/machines/product_factory.h"
#include "stage/tap.h"
#include "tests/game/game_test.h"

namespace kitchen {

// A level of the whole game that can be played, its goals read.
struct OpenLevelTest : game::GameTest {
    void enter(const std::string& level) {
        if (!program) start();
        platform->step(stage::doubleTap);  // nobody goes on tapping what was there before
        keepTimes();
        debug::jumpToLevel(world(), level);
        ASSERT_TRUE(waitForKitchen());
    }
    // Designers tune how long dishes take. Tests wait for as long as this.
    void keepTimes() const {
        for (const auto& [dish, seconds] :
             {std::pair{"p_patty", 4}, {"p_sausage", 3}, {"p_fries", 5}, {"p_soda", 3}, {"p_waffle", 5}, {"p_shake", 3}})
            const_cast<content::ProductVO&>(world().metaData->get<content::ProductVO>(dish)).cookTime = seconds;
    }
    // Guests come only when the test asks for them, and the level never ends.
    void enterAlone(const std::string& level) {
        enter(level);
        ASSERT_FALSE(HasFatalFailure());
        kitchen().stateMachine->destroy();
    }
    Kitchen& kitchen() const { return *world().kitchenController->kitchen(); }
    // With lettuce, where guests may want tomatoes as well.
    std::unique_ptr<Product> dish(const std::string& order) const {
        return std::move(kitchen().products->createProductFromIngredients(order, {"i_lettuce"})[0]);
    }

    stage::Stage& stage() const { return *platform->stage; }
    stage::Point middleOf(std::string_view name) const {
        const auto* const found = clips::FindChild::byName(name, &stage());
        if (!found) throw std::runtime_error(std::string(name) + " isn't there");
        const stage::Rect box = found->bounds(stage());
        return {box.x + box.width / 2, box.y + box.height / 2};
    }
    void tap(stage::Point point) const {
        stage().pointerMoved(point);
        stage().pointerPressed(point);
        stage().pointerReleased(point);
    }
};

}  // namespace kitchen
