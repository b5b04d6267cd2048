#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "base/encoding.h"
#include "commands/player_values.h"
#include "content/content_checker.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/machines/product_factory.h"
#include "platform/platform.h"

namespace kitchen {

// The content and the player's values, which is all that dishes and orders need.
struct KitchenModelsTest : testing::Test {
    KitchenModelsTest() {
        game.metaData = &content;
        game.scalarUtil = &scalars;
    }
    void read(std::string_view sheets) {
        content.read({{"test.json", base::parseJson(R"({"content": {"objects": )" + std::string(sheets) + "}}")}});
    }
    void readPackage() { content.read(content::readPatchFolder(platform::packageFolder() / "patches")); }

    ProductComponent component(std::string_view ingredient) const {
        return {content, content.get<content::IngredientVO>(ingredient).component, ingredient};
    }
    std::unique_ptr<Product> dish(std::string_view uid, const std::vector<const char*>& ingredients,
                                  std::unique_ptr<Product> child = nullptr) const {
        Product::Components components;
        for (const char* each : ingredients) components.push_back(component(each));
        return std::make_unique<Product>(game, content.get<content::ProductVO>(uid), components, std::move(child));
    }

    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext system{*platform};
    content::MetaData content{*system.log};
    commands::PlayerValues values{*system.dispatcher};
    content::ScalarUtil scalars{content, values};
    game::CorvaneContext game{system};
};

}  // namespace kitchen
