#include "platform/files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "base/log.h"

namespace platform {
namespace {

struct FilesTest : testing::Test {
    FilesTest() {
        base::Trace::to([this](base::LogLevel, std::string_view line) { lines.emplace_back(line); });
    }
    ~FilesTest() override { base::Trace::to({}); }

    std::vector<std::string> lines;

    std::unique_ptr<Files> files = Files::forThisRun("nowhere");
};

TEST_F(FilesTest, AreWrittenReadMovedAndRemoved) {
    EXPECT_TRUE(files->write(Folder::temporary, "deep/er/a.bin", std::string("a\0b", 3)));
    EXPECT_TRUE(files->append(Folder::temporary, "deep/er/a.bin", "c"));
    EXPECT_TRUE(files->write(Folder::cache, "art/b.bin", "old"));
    EXPECT_TRUE(files->move(Folder::temporary, "deep/er/a.bin", Folder::cache, "art/b.bin"));
    EXPECT_EQ(files->read(Folder::cache, "./art//b.bin"), std::string("a\0bc", 4));
    EXPECT_FALSE(files->exists(Folder::temporary, "deep/er/a.bin"));
    EXPECT_FALSE(files->move(Folder::temporary, "missing", Folder::cache, "art/b.bin"));
    EXPECT_FALSE(files->read(Folder::cache, "art"));  // a folder
    EXPECT_TRUE(files->remove(Folder::cache, "art"));
    EXPECT_FALSE(files->exists(Folder::cache, "art"));
    EXPECT_TRUE(lines.empty());
}

TEST_F(FilesTest, NeverLeaveTheirFolder) {
    namespace fs = std::filesystem;
    ASSERT_TRUE(files->write(Folder::storage, "kept", "mine"));
    ASSERT_TRUE(files->write(Folder::cache, "a", ""));
    const fs::path cache = files->path(Folder::cache, "a")->parent_path();
    fs::create_directory_symlink(cache.parent_path() / "storage", cache / "link");
    fs::create_symlink(cache.parent_path() / "storage" / "new", cache / "dangling");
    for (const std::string name : {"../storage/kept", "a/../../storage/kept", "link/kept", "/etc/passwd", "", ".", "a/..", ".."}) {
        EXPECT_FALSE(files->read(Folder::cache, name)) << name;
        EXPECT_FALSE(files->write(Folder::cache, name, "x")) << name;
        EXPECT_FALSE(files->remove(Folder::cache, name)) << name;
    }
    EXPECT_FALSE(files->append(Folder::cache, "dangling", "x"));
    EXPECT_FALSE(files->exists(Folder::storage, "new"));
    EXPECT_EQ(files->read(Folder::storage, "kept"), "mine");
    EXPECT_FALSE(files->write(Folder::package, "kept", "x"));
}

TEST_F(FilesTest, BelongToOneCopyOfTheGame) {
    const std::filesystem::path own = *files->path(Folder::storage, "own");
    auto first = std::make_unique<Files>("nowhere", own);
    Files second("nowhere", own);
    EXPECT_TRUE(first->claim());
    EXPECT_FALSE(second.claim());
    first.reset();
    EXPECT_TRUE(second.claim());
}

TEST_F(FilesTest, WithSecretsAreTheirOwnersAlone) {
    ASSERT_TRUE(files->write(Folder::storage, "key", "public"));
    ASSERT_TRUE(files->write(Folder::storage, "key", "secret", true));
    const auto rights = std::filesystem::status(*files->path(Folder::storage, "key")).permissions();
    EXPECT_EQ(static_cast<int>(rights), 0600);
}

TEST_F(FilesTest, KeepTheirOldContentOnAFullDiskAndSaySoOnce) {
    ASSERT_TRUE(files->write(Folder::storage, "progress", "old"));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool first = files->write(Folder::storage, "progress", std::string(5000, 'x'));
    const bool second = files->write(Folder::storage, "progress", std::string(5000, 'x'));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(first || second);
    EXPECT_EQ(files->read(Folder::storage, "progress"), "old");
    EXPECT_EQ(lines.size(), 1u);
    EXPECT_FALSE(files->exists(Folder::storage, "progress.part"));
    EXPECT_TRUE(files->write(Folder::storage, "progress", std::string(5000, 'x')));
}

}  // namespace
}  // namespace platform
