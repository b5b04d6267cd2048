#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "frame/hashtable.h"
#include "platform/platform.h"
#include "reel/anim_parser.h"
#include "reel/sheets.h"
#include "reel/simple_demo_manager.h"
#include "reel/special_effect.h"

namespace reel {

// The whole context, without a window.
struct ScriptTest : testing::Test {
    void SetUp() override { context.animVars->setString("name", "bo"); }
    void script(std::string_view text) { context.animParser->processString(text); }
    template <class T = stage::DisplayObject>
    T* find(std::string_view name) {
        return clips::FindChild::byName<T>(name, context.topLayer.get());
    }
    std::size_t objects() const { return count(*context.topLayer); }
    static std::size_t count(const stage::Container& container) {
        std::size_t all = container.childCount();
        for (const auto& child : container.children())
            if (const auto inner = std::dynamic_pointer_cast<stage::Container>(child)) all += count(*inner);
        return all;
    }
    std::string variable(std::string_view key) { return context.animVars->getString(key); }

    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext context{*platform};
    frame::Hashtable& vars = *context.animVars;
};

}  // namespace reel
