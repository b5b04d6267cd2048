#include "analytics/name_values_container.h"

#include <gtest/gtest.h>

#include "base/encoding.h"
#include "tests/content/content_fixture.h"

namespace analytics {
namespace {

TEST(NameValuesContainer, LeavesOutWhatIsEmpty) {
    content::LogLines log;
    NameValuesContainer record{{"", "x"}, {"tag", "money"}, {"subtype", nullptr}, {"level_seq", -1}, {"amount", "0"}, {"balance", 0}};
    EXPECT_EQ(record.toURL(), "tag=money&level_seq=-1&amount=0");
    EXPECT_FALSE(record.addPair("empty", ""));
    record.addObject(base::parseJson(R"({"level": 5, "score": 0, "name": "", "replay": false, "extra": {"coins": 100000}, "used": ["b"]})"),
                     log);
    record.addNVC({{"tag", "other"}, {"app", "a&b"}}, true);
    record.addNVC({{"level", 6}});
    EXPECT_EQ(record.toURL(), "tag=money&level_seq=-1&amount=0&level=6&replay=false&coins=100000&0=b&app=a&b");
    EXPECT_EQ(NameValuesContainer({{"a", ""}, {"b", 0}}).toURL(), "NVC is empty");
}

}  // namespace
}  // namespace analytics
