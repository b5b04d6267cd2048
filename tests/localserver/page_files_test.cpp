#include "localserver/page_files.h"

#include <gtest/gtest.h>

#include "base/encoding.h"
#include "base/text.h"

namespace localserver {
namespace {

struct PageFilesTest : testing::Test {
    PageFilesTest() {
        ship("index.html", "<!doctype html><title>Zestoria</title><script src=\"game.3f9ac01d.js\"></script>");
        ship("game.3f9ac01d.js", script);
        ship("10006945610009911.png", script);
        ship("package/map.pack", script);
        ship("../secret.txt", "no file of the page");
    }
    void ship(const std::string& name, std::string_view bytes) { files->write(platform::Folder::cache, "site/" + name, bytes); }
    std::filesystem::path folder() const { return *files->path(platform::Folder::cache, "site"); }
    PageFiles::File get(std::string_view path, std::string_view encodings = "") {
        return page.find(path, encodings).value_or(PageFiles::File{});
    }

    const std::string script = std::string(5000, ' ') + "play();";
    const std::unique_ptr<platform::Files> files = platform::Files::forThisRun({});
    PageFiles page{folder(), true};
};

TEST_F(PageFilesTest, ABrowserGetsEachFileWithItsTypeAndTime) {
    const struct {
        const char *path, *type;
        bool forever;
    } cases[] = {
        {"/", "text/html; charset=utf-8", false},
        {"/game.3f9ac01d.js", "text/javascript; charset=utf-8", true},
        {"/10006945610009911.png", "image/png", false},
        {"/package/map.pack", "application/octet-stream", false},
    };
    for (const auto& expected : cases) {
        const PageFiles::File file = get(expected.path);
        EXPECT_EQ(file.type, expected.type) << expected.path;
        EXPECT_EQ(file.forever, expected.forever) << expected.path;
    }
    for (const char* const path : {"/missing.js", "/package", "/../secret.txt", "/package/../../secret.txt", "//etc/passwd"})
        EXPECT_FALSE(page.find(path, "")) << path;
}

TEST_F(PageFilesTest, WhatIsWorthItComesPacked) {
    const PageFiles::File packed = get("/game.3f9ac01d.js", "gzip, deflate"), plain = get("/game.3f9ac01d.js");
    EXPECT_EQ(packed.encoding, "gzip");
    EXPECT_EQ(base::gunzip(*packed.bytes), script);
    EXPECT_EQ(*plain.bytes, script);
    EXPECT_NE(packed.version, plain.version);
    EXPECT_EQ(get("/10006945610009911.png", "gzip").encoding, "");
}

TEST_F(PageFilesTest, ANewVersionTakesThePlaceOfTheOldOne) {
    const std::string before = get("/package/map.pack", "gzip").version;
    ship("package/map.pack", script + "more();");
    const PageFiles::File now = get("/package/map.pack", "gzip");
    EXPECT_NE(now.version, before);
    EXPECT_EQ(base::gunzip(*now.bytes), script + "more();");
}

TEST_F(PageFilesTest, OnlyWhoeverIsInvitedPlaysOnThisServer) {
    const std::string word = R"(<meta name="game-server" content="./">)";
    EXPECT_TRUE(base::contains(*get("/").bytes, word));
    PageFiles alone(folder(), false), amongFriends(folder(), true, true);
    EXPECT_TRUE(base::contains(*amongFriends.find("/", "")->bytes, R"(content="./" data-world>)"));
    EXPECT_FALSE(base::contains(*alone.find("/", "")->bytes, word));
    EXPECT_NE(alone.find("/", "")->version, get("/").version) << "a browser that has one of them needs the other";
}

}  // namespace
}  // namespace localserver
