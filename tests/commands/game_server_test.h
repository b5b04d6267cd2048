#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "base/encoding.h"
#include "base/text.h"
#include "frame/ilog.h"
#include "frame/system_context.h"
#include "localserver/server.h"
#include "platform/platform.h"

namespace commands {

// A game on a device without a display, in stepped time, and its game server, which outlives it.
struct GameServerTest : testing::Test, frame::ILog {
    GameServerTest() { start(); }
    ~GameServerTest() override { context.reset(); }

    void start() {
        platform->http->bind("http://game", [this](const platform::HttpRequest& request) {
            if (strangers > 0) return --strangers, platform::Http::LocalAnswer{.answer = {.status = 200, .body = page}};
            const std::size_t query = request.address.find("?batch=");
            const std::string text =
                query == std::string::npos ? request.field("batch") : *base::uriDecode(request.address.substr(query + 7));
            if (!text.empty()) batches.push_back(base::parseJson(text));
            return server.answer(request, platform->time->sinceEpoch() + clockError);
        });
        context = std::make_unique<frame::SystemContext>(*platform);
        context->log = this;
        context->parameters.set("serverUrl", "http://game/");
    }
    // The game is killed and started again.
    virtual void startAgain() {
        context.reset();
        platform = platform::Platform::headlessAgain(std::move(platform));
        start();
    }

    std::vector<std::string> actions(std::size_t batch) const {
        std::vector<std::string> names;
        for (const base::Value& command : batches.at(batch)["commands"].items()) names.push_back(command["action"].text());
        return names;
    }
    bool logged(std::string_view text) const {
        return std::any_of(lines.begin(), lines.end(), [&](const std::string& line) { return base::contains(line, text); });
    }

    void info(std::string_view message, const frame::Caller&, std::string_view) override { lines.emplace_back(message); }
    void warning(std::string_view message, const frame::Caller&, std::string_view) override { lines.emplace_back(message); }
    void error(std::string_view message, const frame::Caller&, std::string_view) override { lines.emplace_back(message); }

    // Longer frames than those of a real game, for tests in which minutes go by.
    void pass(double seconds) {
        for (int frame = 0; frame < 10 * seconds; ++frame) {
            dynamic_cast<base::SteppedTime&>(*platform->time).step(100);
            platform->turn(100);
        }
    }

    base::Value sheets, boards = base::parseJson(R"({"board": {"type": "serve"}})");  // what the server knows of the content
    localserver::Server server{{}, {.sheet = [this](std::string_view sheet) { return sheet == "Leaderboard" ? boards : sheets[sheet]; }, .testStoreReceipt = "validReceipt"}};
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<frame::SystemContext> context;
    std::vector<base::Value> batches;  // what the server was asked
    std::vector<std::string> lines;    // of the log
    int strangers = 0;                 // so many requests reach somebody else, who answers with this page
    std::string page;
    std::int64_t clockError = 0;  // of the server, in milliseconds
};

}  // namespace commands
