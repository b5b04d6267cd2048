// What others have made ships with their licences.
#include <gmock/gmock.h>

#include <filesystem>
#include <regex>
#include <set>

#include "platform/files.h"
#include "platform/platform.h"

namespace {

TEST(Licences, ThereIsAWholeTextForEachPackageThatTheNoticeNamesAndForNoOther) {
    const auto platform = platform::Platform::headless();
    const auto read = [&](const std::string& name) { return platform->files->read(platform::Folder::package, "licences/" + name).value(); };
    const std::string notice = read("NOTICE");
    const std::regex package(R"(\((?:npm: @[^/]+/|Debian: )([^)]+)\))");
    std::set<std::string> named{"NOTICE"}, shipped;
    for (std::sregex_iterator each(notice.begin(), notice.end(), package), end; each != end; ++each)
        named.insert((*each)[1].str() + ".txt");
    for (const auto& file : std::filesystem::directory_iterator(platform::packageFolder() / "licences")) {
        const std::string name = file.path().filename();
        shipped.insert(name);
        EXPECT_THAT(read(name), testing::AllOf(testing::HasSubstr("Copyright"), testing::SizeIs(testing::Gt(1000)))) << name;
    }
    EXPECT_EQ(shipped, named);
}

}  // namespace
