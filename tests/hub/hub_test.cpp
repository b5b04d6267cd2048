#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "hub/auto_retry_url_loader.h"
#include "hub/native_extension.h"
#include "hub/type_utility.h"

namespace hub {
namespace {

TEST(FormattedLoggerTest, FillsFormatsByItsOwnRules) {
    using base::Value;
    const struct {
        const char* format;
        Value::List arguments;
        const char* text;
    } cases[] = {
        {"%5s|%-5s|%.2s", {"ab", "ab", "abcdef"}, "   ab|ab   |ab"},
        {"%05d %+d %+.3d", {-42, 5, 7}, "-0042 +5 +007"},
        {"%d %d %ld %5ld", {3.9, -3.9, 12, 12}, "3 -3 12 12"},
        {"%#x %#X %#06x %X %x", {255, 255, 255, 255, 255}, "0xff 0XFF 0x00ff FF ff"},
        {"%o %#o %u", {8, 0, -1}, "10 0 4294967295"},
        {"%f %f %#.0f %.2f", {1.5, -0.5, 3, "2.345"}, "1.500000 -0.500000 3. 2.35"},
        {"%c%s%d%f", {65}, "Aundefined0NaN"},
        {"100%% %s", {Value(), "more"}, "100% null"},
        {"50% of all", {}, "500f all"},  // a blank and "o": an octal number that nobody gave
        {"ends in %5", {1}, "ends in %5"},
    };
    for (const auto& one : cases) EXPECT_EQ(sprintf(one.format, one.arguments), one.text) << one.format;
    EXPECT_EQ(sprintf("%999999999d", {1}).size(), 4096u);
}

struct Lines : ILogWriter {
    std::vector<std::string> lines;
    void add(std::string_view level, std::string_view source, std::string_view message) {
        lines.push_back(std::string(level) + " " + std::string(source) + ": " + std::string(message));
    }
    void error(std::string_view source, std::string_view message) override { add("error", source, message); }
    void warn(std::string_view source, std::string_view message) override { add("warn", source, message); }
    void info(std::string_view source, std::string_view message) override { add("info", source, message); }
    void verbose(std::string_view source, std::string_view message) override { add("verbose", source, message); }
};

struct Service {};
struct Client : Injected {
    void inject(Fields& fields) override { fields.add(service).add(log); }
    void postInject() override { ++injected; }
    Service* service = nullptr;
    FormattedLogger* log = nullptr;
    int injected = 0;
};

TEST(CentralHubTest, LooksInItsParentsAndFillsFields) {
    CentralHub root(deviceBuild), child(deviceBuild, &root);
    Client client;
    EXPECT_THROW(child.injectInto(client), std::logic_error);
    EXPECT_EQ(client.injected, 0);
    Service above, own;
    root.register_(&above);
    child.injectInto(client);
    EXPECT_EQ(client.service, &above);
    child.register_(&own);
    child.injectInto(client);
    EXPECT_EQ(client.service, &own);
    EXPECT_EQ(client.injected, 2);
    EXPECT_EQ(root.getInstance<Service>(), &above);
    child.unregister<Service>();
    EXPECT_EQ(child.getInstance<Service>(), &above);

    Lines lines;
    root.register_<ILogWriter>(&lines);
    client.log->info("Client", "%s", "heard");
    client.log->verbose("Client", "too much");
    EXPECT_THAT(lines.lines, testing::ElementsAre("info Client: heard")) << "the logger writes through the newest writer";
}

TEST(TypeUtilityTest, MakesWhatIsRegistered) {
    TypeUtility::registerInstantiator("thing", [] { return std::make_shared<base::Object>(); });
    EXPECT_NE(TypeUtility::instantiate("thing"), nullptr);
    EXPECT_EQ(TypeUtility::instantiate("nothing", true), nullptr);
}

struct Half : platform::Extension {
    base::Value call(std::string_view function, const base::Value::List&) override { return function; }
};

struct Context : ValtaraExtensionContext {
    explicit Context(platform::Platform& platform)
        : ValtaraExtensionContext(platform, socialBuild, {"com.test", "Context", [] { return std::make_shared<base::Object>(); }, {}, {}}) {
        hub.register_<ILogWriter>(&lines);
    }
    Lines lines;
};

TEST(ValtaraExtensionContextTest, CallsItsNativeHalfBetweenItsBeginningAndItsEnd) {
    const auto platform = platform::Platform::headless();
    const auto context = std::make_shared<Context>(*platform);
    EXPECT_THROW(context->call("early"), std::logic_error);
    EXPECT_THROW(context->initialize(), std::runtime_error) << "this device has no such extension";
    const auto half = std::make_shared<Half>();
    platform->extensions.add("com.test", [half](auto) { return half; });
    context->initialize();
    EXPECT_EQ(context->call("now").text(), "now");

    std::vector<std::string> heard;
    context->status.add([&](const std::string& code, const std::string& level) { heard.push_back(code + " " + level); });
    half->status.call("EXT_LOG_WARN", "100%s");
    half->status.call("EXT_LOG_INFO", "not at this level");
    half->status.call("done", "7");
    EXPECT_THAT(heard, testing::ElementsAre("done 7"));
    EXPECT_THAT(context->lines.lines, testing::ElementsAre("warn NATIVE com.test, null: 100%s"));

    context->destroy();
    context->destroy();
    half->status.call("late", "");
    EXPECT_EQ(heard.size(), 1u);
    EXPECT_THROW(context->call("late"), std::logic_error);
}

TEST(AutoRetryURLLoaderTest, TriesAgainForAWhile) {
    const auto platform = platform::Platform::headless();
    FormattedLogger log(FormattedLogger::LOGLEVEL_OFF);
    for (const int successfulAttempt : {1, 3, 9}) {
        int asked = 0;
        platform->http->bind("http://a.test/", [&](const auto&) {
            return platform::Http::LocalAnswer{{.status = ++asked == successfulAttempt ? 200 : 500, .body = "text"}};
        });
        const auto loader = std::make_shared<AutoRetryURLLoader>(
            *platform, AutoRetryURLLoaderOptions{.urlRequestFactory = [] { return platform::HttpRequest{"http://a.test/"}; }}, log);
        std::vector<std::string> heard;
        loader->events.add([&](const std::string& event) { heard.push_back(event); });
        loader->load();
        EXPECT_THROW(loader->load(), std::logic_error);
        platform->step(100000);
        const int attempts = std::min(successfulAttempt, 5);
        EXPECT_EQ(loader->attempt, attempts);
        EXPECT_EQ(std::count(heard.begin(), heard.end(), "RETRYING"), attempts - 1);
        EXPECT_EQ(std::count(heard.begin(), heard.end(), "ioError"), successfulAttempt > 5);
        EXPECT_EQ(heard.back(), "complete");
        EXPECT_EQ(loader->data, successfulAttempt > 5 ? "" : "text");
    }
}

}  // namespace
}  // namespace hub
