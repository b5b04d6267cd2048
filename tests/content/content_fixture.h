#pragma once
#include <gtest/gtest.h>

#include "base/encoding.h"
#include "base/log.h"
#include "content/meta_data.h"
#include "frame/ilog.h"

namespace content {

struct LogLines : frame::ILog {
    void info(std::string_view, const frame::Caller&, std::string_view) override {}
    void warning(std::string_view message, const frame::Caller&, std::string_view) override { lines += std::string(message) + "\n"; }
    void error(std::string_view message, const frame::Caller&, std::string_view) override { lines += std::string(message) + "\n"; }
    std::string lines;
};

struct ContentTest : testing::Test {
    ContentTest() {
        base::Trace::to([this](base::LogLevel, std::string_view line) { log.lines += std::string(line) + "\n"; });
    }
    ~ContentTest() override { base::Trace::to({}); }

    // Sheets as the patch files write them; several of them are read in one go.
    static Patch patch(std::string_view sheets, std::string file = "patches/test.json") {
        return {std::move(file), base::parseJson("{\"content\": {\"objects\": " + std::string(sheets) + "}}")};
    }
    void read(std::string_view sheets) { metaData.read({patch(sheets)}); }

    LogLines log;
    MetaData metaData{log};
};

}  // namespace content
