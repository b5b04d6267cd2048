#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "stage/container.h"

namespace reel {

struct TestLog : frame::ILog {
    void info(std::string_view message, const frame::Caller&, std::string_view) override { lines.emplace_back(message); }
    void warning(std::string_view message, const frame::Caller&, std::string_view) override {
        lines.emplace_back("! " + std::string(message));
    }
    void error(std::string_view message, const frame::Caller&, std::string_view) override {
        lines.emplace_back("!!! " + std::string(message));
    }
    std::vector<std::string> lines;
};

// A control on stepped time, and an object to animate.
struct ReelTest : testing::Test {
    // Lets time pass in frames of 10 ms. The first one runs at once.
    void run(int milliseconds) {
        control.animate();
        for (int passed = 0; passed < milliseconds; passed += 10) {
            time.step(10);
            control.animate();
        }
    }

    std::string told;  // by the steps
    base::SteppedTime time;
    TestLog log;
    AnimControl control{time, &log};
    std::shared_ptr<stage::Container> dob = stage::Container::make("dob");
};

}  // namespace reel
