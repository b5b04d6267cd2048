#include "frame/hashtable.h"

#include <gtest/gtest.h>

#include <cmath>

namespace frame {
namespace {

TEST(Hashtable, ReadsWhatWasWrittenInAnyWay) {
    Hashtable table;
    table.setBoolean("flag", true);
    table.setInt("zero", 0);
    table.setNumber("big", 1000000);
    for (const auto& [key, text] :
         {std::pair{"real", "12.9"}, {"hex", "0x1A"}, {"word", "Yes"}, {"none", "NaN"}, {"kg", "2.5kg"}, {"", "x"}})
        table.setString(key, text);
    EXPECT_TRUE(table.getBoolean("flag"));
    EXPECT_FALSE(table.getBoolean("word", true));
    EXPECT_TRUE(table.getBoolean("missing", true));
    EXPECT_EQ(table.getInt("zero", 7), 0);
    EXPECT_EQ(table.getInt("big"), 1000000);
    EXPECT_EQ(table.getInt("real"), 12);
    EXPECT_EQ(table.getInt("hex"), 26);
    EXPECT_EQ(table.getInt("word", 7), 0);
    EXPECT_EQ(table.getNumber("none", 3), 3);
    EXPECT_EQ(table.getNumber("kg"), 2.5);
    EXPECT_TRUE(std::isnan(table.getNumber("word", 3)));
    EXPECT_EQ(table.getString("", "default"), "default");
    table.setObject("number", 0);
    EXPECT_EQ(table.getObject("number", 7), base::Value(7));
}

TEST(Hashtable, CountsUpAndDown) {
    Hashtable table;
    EXPECT_EQ(table.incValue("a", -5), -5);
    EXPECT_EQ(table.getString("a"), "-5");
    EXPECT_EQ(table.incValue("a", -1, 0), 0);
    table.setString("word", "x");
    table.incValue("word", 1);
    EXPECT_EQ(table.getNumber("word", 4), 4);
}

TEST(Hashtable, WorksOnTheRecordItWasGiven) {
    base::Value shared = base::Value::record({{"a", 1}});
    Hashtable table(shared);
    Hashtable copy = table.clone();
    table.setInt("a", 2);
    copy.setInt("a", 3);
    EXPECT_EQ(shared["a"], base::Value("2"));
}

TEST(Hashtable, TellsEachSet) {
    SubscribableHashtable table;
    std::string heard;
    table.addKeyListener("a", [&](const std::string&, const base::Value& value) {
        EXPECT_EQ(table.getString("a"), value.text());
        heard += value.isText() ? value.text() + " " : "?";
    });
    table.setInt("a", 3);
    table.setInt("a", 3);
    table.setBoolean("a", true);
    table.incValue("b", 1);
    table.setString("", "x");
    EXPECT_EQ(heard, "3 3 true ");
}

}  // namespace
}  // namespace frame
