#pragma once
#include <string>
#include <vector>

#include "platform/extensions.h"

namespace game {

// The page around the web version. It remembers what it is told of the journey: "level_start land001 5".
struct HearingPage : platform::HostPage {
    bool available() const override { return true; }
    base::Value call(std::string_view function, const base::Value::List& words) override {
        if (function != "trackTeakEvent") return {};
        const std::string more = words[2].text();
        heard.push_back(words[0].text() + " " + words[1].text() + (more.empty() ? "" : " " + more));
        return {};
    }
    std::vector<std::string> heard;
};

}  // namespace game
