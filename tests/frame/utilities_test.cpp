#include <gtest/gtest.h>

#include "base/encoding.h"
#include "base/json_util.h"
#include "base/weighted_table.h"
#include "clips/geom_utils.h"
#include "commands/server_clock.h"
#include "frame/localization_utils.h"
#include "frame/number_utils.h"
#include "frame/string_utils.h"
#include "frame/timer_util.h"
#include "tests/frame/fixtures.h"

namespace frame {
namespace {

TEST(Texts, OfNumbersAndTimes) {
    EXPECT_EQ(StringUtils::formatTime(5), "0:05");
    EXPECT_EQ(StringUtils::formatTime(3725), "62:05");
    EXPECT_EQ(StringUtils::formatTimeHMS(86400 + 3661), "01:01:01");
    EXPECT_EQ(StringUtils::leadingZero(2013, 2), "13");
    const auto field = stage::TextField::make("Grüße aus Zestoria", {.size = 20});
    StringUtils::addEllipsis(*field, 80);
    EXPECT_LE(field->textWidth(), 80);
    EXPECT_EQ(field->text(), "Grüße...");
    StringUtils::addEllipsis(*field, 1);
    EXPECT_EQ(field->text(), "...") << "it ends";
}

TEST(Texts, AreChanged) {
    using namespace StringUtils;
    const base::Value record = base::Value::record({{"a", "x"}, {"b", base::Value::record({{"c", 1}})}});
    for (const auto& [made, expected] : {std::pair<std::string, const char*>{replace("aaaa", "aa", "a"), "a"},
                                         {replace("a.json", ".json", ".gz"), "a.gz"},
                                         {replace("a", "a", "aa"), "aa"},
                                         {replace("a", "", "b"), "a"},
                                         {fixBackslashes("one\\ntwo"), "one\ntwo"},
                                         {insert("äbc", 1, "x"), "äxbc"},
                                         {insert("abc", -5, "x"), "xabc"},
                                         {insert("abc", 7, "x"), "abcx"},
                                         {removeAllWhitespace(" a\tb\r\n"), "ab"},
                                         {removeQuotes("\"ä\""), "ä"},
                                         {removeQuotes("\""), ""},
                                         {leadingSpaces("7", 3), "  7"},
                                         {arrayToString(base::Value::list({1, "b", true}), "-"), "1-b-true"},
                                         {JSONobjectToString(record), R"({"a":"x","b":"{"c":"{}"}"})"},
                                         {NumberUtils::toCommaSeparatedString(1234567), "1,234,567"},
                                         {NumberUtils::toCommaSeparatedString(-123), "-123"}})
        EXPECT_EQ(made, expected);
}

TEST(Numbers, AreReadFromTexts) {
    for (const auto& [text, number] : {std::pair{" 12abc", 12}, {"0x1f", 31}, {"", -1}, {"abc", -1}, {"2147483648", -1}, {"-7", -7}})
        EXPECT_EQ(NumberUtils::parseInteger(text), number) << text;
    EXPECT_EQ(NumberUtils::fetchInt(base::Value::list({"5"}), 0, 9), 5);
    EXPECT_EQ(NumberUtils::fetchInt(base::Value::list({"5"}), 1, 9), 0);
    EXPECT_EQ(NumberUtils::fetchInt({}, 0, 9), 9);
    base::Random random(1);
    std::string drawn;
    for (int i = 0; i < 100; ++i) drawn += random.randomSet("[a,b,c]");
    EXPECT_EQ(drawn.find_first_not_of("abc"), std::string::npos);
    for (const char letter : {'a', 'b', 'c'}) EXPECT_NE(drawn.find(letter), std::string::npos);
    EXPECT_EQ(random.randomSet("[]"), "");
}

TEST(Json, BecomesAStruct) {
    struct Friend {
        std::string name;
        int level = 0;
    };
    const auto read = [](const char* json) {
        return base::JSONUtil::convert<Friend>(base::parseJson(json), {{"name", &Friend::name}, {"level", &Friend::level}});
    };
    EXPECT_EQ(read(R"({"level": "12", "name": 7})").level, 12);
    EXPECT_EQ(read(R"({"level": "12", "name": 7})").name, "7");
    EXPECT_THROW(read(R"({"age": 1})"), std::invalid_argument);
}

TEST(Dates, AreReadAndStamped) {
    const base::Date july{.year = 2013, .month = 7, .day = 30}, march{.year = 2024, .month = 3, .day = 1};
    EXPECT_EQ(NumberUtils::dateStamp(july), "20130730");
    EXPECT_EQ(NumberUtils::dayOfYear(march), 61);
    const std::int64_t start = *base::getUTCTime("2030/01/31 12:00:00");
    const auto inRange = [&](std::int64_t now) {
        return NumberUtils::checkDateInRangeGMT(now, "2030/01/31 12:00:00", "2030/01/31 13:00:00");
    };
    EXPECT_TRUE(inRange(start) && inRange(start + 3600000));
    EXPECT_FALSE(inRange(start - 1) || inRange(start + 3600001));
    EXPECT_FALSE(NumberUtils::checkDateInRangeGMT(start, "soon", "2031/01/01"));
}

TEST(Places, AreReadAndMeasured) {
    EXPECT_EQ(NumberUtils::locToPoint("12|-30", 2), (stage::Point{24, -60}));
    EXPECT_EQ(NumberUtils::locToPoint("12"), (stage::Point{}));
    const stage::Point none{-1, -1};
    for (const auto& [from, to, crossing] : {std::tuple{stage::Point{0, 5}, stage::Point{20, 5}, stage::Point{5, 5}},
                                             {{20, 5}, {0, 5}, {10, 5}},
                                             {{7, 20}, {7, -20}, {7, 0}},
                                             {{6, -5}, {6, 5}, {6, 0}},
                                             {{6, 4}, {7, 5}, none},
                                             {{5, -5}, {5, 20}, none},
                                             {{0, 5}, {10, -5}, none},
                                             {{0, 20}, {20, 20}, none}})
        EXPECT_EQ(clips::GeomUtils::rayBoxIntersect(from, to, {10, 10}, {5, 0})[0].value_or(none), crossing);
    EXPECT_EQ(clips::GeomUtils::rayBoxIntersect({7, 20}, {7, -20}, {10, 10}, {5, 0})[1], (stage::Point{7, 10}));
    EXPECT_EQ(clips::GeomUtils::rayBoxIntersect2({0, 5}, {20, 5}, {10, 10}, {5, 0}), (std::vector<stage::Point>{{10, 5}, {5, 5}}));
    EXPECT_EQ(clips::GeomUtils::rayRayIntersect({0, 0}, {4, 4}, {4, 4}, {8, 0}), (stage::Point{4, 4}));
    EXPECT_EQ(clips::GeomUtils::rayRayIntersect({0, 0}, {4, 4}, {2, 2}, {8, 8}), std::nullopt);
    EXPECT_EQ(clips::GeomUtils::rayRayIntersect({0, 0}, {1, 1}, {4, 4}, {8, 0}), std::nullopt);
}

TEST(WeightedTable, DrawsByWeight) {
    base::Random random(1);
    base::WeightedTable table;
    EXPECT_EQ(table.getRandomItem(random), "");
    for (const auto& [id, weight] : {std::pair{"a", 1}, {"b", 3}, {"never", 0}, {"a", 1}}) table.addItem(id, weight);
    int b = 0;
    for (int i = 0; i < 4000; ++i) b += table.getRandomItem(random) == "b";
    EXPECT_NEAR(b, 3000, 100);
    table.removeItem("b");
    EXPECT_EQ(table.getRandomItem(random), "a");
}

TEST(Locales, AreFoundByLanguage) {
    const auto platform = platform::Platform::headless();
    const SystemContext context(*platform);
    LocalizationUtils& localization = *context.localization;
    for (const auto& [code, found] : {std::pair{"es_LA", "es_ES"}, {"pt_PT", "pt_BR"}, {"xx_YY", "en_US"}, {"gibberish", "gi_GI"}})
        EXPECT_EQ(localization.findLocaleConst(code).code, found);
    EXPECT_FALSE(localization.checkSupportedLanguages("de_DE"));
    localization.supportedLanguages.push_back(localization.findLocaleConst("de_DE"));
    EXPECT_TRUE(localization.checkSupportedLanguages("de_AT"));
    EXPECT_EQ(base::NumberFormatter("de_DE").number(1234567.8), "1.234.568");
    EXPECT_EQ(base::NumberFormatter("en_US").price(1234.5), "$1,234.50");
    EXPECT_EQ(base::NumberFormatter("fr_FR", "EUR").price(4.99), "4,99\u00a0€");
    EXPECT_EQ(base::NumberFormatter("en_US").percent(70), "70%");
    EXPECT_EQ(base::NumberFormatter("de_DE").percent(7.5, 1), "7,5\u00a0%");
}

TEST(Amounts, StandWhereTheTextWantsThem) {
    const auto platform = platform::Platform::headless();
    SystemContext context(*platform);
    content::MetaData content(*context.log);
    readStrings(content, {{"s_gems", "gems"}, {"s_gems_one", "gem"}, {"s_turbo", "turbo for {*amount*} h"}});
    context.metaData = &content;
    EXPECT_EQ(context.localization->amountOf("s_gems", 1200), "1,200 gems");
    EXPECT_EQ(context.localization->amountOf("s_gems", 1), "1 gem");
    EXPECT_EQ(context.localization->amountOf("s_turbo", 1), "turbo for 1 h") << "it has no word for one";
    EXPECT_EQ(context.localization->amountOf("s_turbo", 1.5, 2), "turbo for 1.5 h");
    EXPECT_EQ(context.localization->amountOf("Spoons", 2), "2 Spoons") << "no key, but a text";
}

TEST(RemainingTime, HasAFormForEachPlace) {
    const auto platform = platform::Platform::headless();
    SystemContext context(*platform);
    content::MetaData content(*context.log);
    readStrings(content, {{"s_day_abbrev", "d"},
                          {"s_hour_abbrev", "h"},
                          {"s_min_abbrev", "m"},
                          {"s_sec_abbrev", "s"},
                          {"s_special_land_icon_desc_one", "day"},
                          {"s_special_land_icon_desc", "days"}});
    context.metaData = &content;
    context.serverClock->reset(1000000000);
    const std::int64_t now = context.serverClock->curServerTimeMS();
    const auto texts = [&](std::int64_t seconds) {
        std::string all;
        for (const auto form :
             {TimerUtil::calculateRemainingTime, TimerUtil::calculateRemainingTimeHMS, TimerUtil::calculateRemainingTimeDHMS,
              TimerUtil::calculateRemainingTimeHms, TimerUtil::calculateRemainingTimeDayOrHMS})
            all += form(context, now + seconds * 1000) + "|";
        return all;
    };
    EXPECT_EQ(texts(93784), "1d 2h 3m 4s|1d 2h 3m 4s|1d 2h 3m|26:3:4|1 day|");
    EXPECT_EQ(texts(2 * 86400), "2d 0h 0m 0s|2d 0h 0m 0s|2d 0h 0m|48:0:0|2 days|");
    EXPECT_EQ(texts(45), "0d 0h 0m 45s|0h 0m 45s|0d 0h 0m 45s|0:0:45|0:0:45|");
    EXPECT_EQ(texts(180), "0d 0h 3m 0s|0h 3m 0s|3m|0:3:0|0:3:0|");
    EXPECT_EQ(TimerUtil::calculateRemainingTimeDHMS(context, now - 5000), "0d 0h 0m 0s") << "it is over";
    EXPECT_FALSE(TimerUtil::hasDatePast(context, now));
    EXPECT_TRUE(TimerUtil::hasDatePast(context, now - 1));
    content::MetaData poorer(*context.log);
    readStrings(poorer, {{"s_special_land_icon_desc", "days"}});
    context.metaData = &poorer;
    EXPECT_EQ(TimerUtil::calculateRemainingTimeDayOrHMS(context, now + 86400000), "1 days") << "content that has no word for one day";
}

}  // namespace
}  // namespace frame
