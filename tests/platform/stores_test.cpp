/*
 * Tests what is left of saved values after restarts, kills, full disks and damaged files, both
 * through Stores and through the Database beneath it. Restarts are played by opening the same
 * folder or file again, often as a temporary that closes at the end of its statement. Damage is
 * done to the bytes of a closed file, and the next opening has to mend it or save what can be
 * read. The fixture collects the log, since ordinary work should log nothing and a rescue should
 * be told.
 */
#include "platform/stores.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "base/log.h"
#include "platform/database.h"
#include "platform/files.h"

namespace platform {
namespace {

using base::Value;

struct StoresTest : testing::Test {
    StoresTest() {
        base::Trace::to([this](base::LogLevel, std::string_view line) { lines.emplace_back(line); });
    }
    // The callback holds this, so it has to go before the fixture does.
    ~StoresTest() override { base::Trace::to({}); }

    std::vector<std::string> lines;
    std::unique_ptr<Files> files = Files::forThisRun({});
    std::filesystem::path folder = *files->path(Folder::storage, "stores");
};

TEST_F(StoresTest, KeepExactValuesInTheirOrder) {
    // The number is 2^53 + 1, which a double can't hold: it would come back as 9007199254740992.
    // The keys are out of alphabetical order to show that the order of insertion is kept.
    const Value values =
        Value::record({{"z", 9007199254740993}, {"a", Value::list({1.5, "ü", true, Value()})}, {"m", Value::record({{"x", 0}})}});
    for (const bool secret : {false, true}) {
        auto stores = Stores::onDisk(folder);
        Store& store = stores->open("corvane.player.data", secret);
        EXPECT_TRUE(store.setAll(values));
        EXPECT_TRUE(store.set("gone", 1));
        EXPECT_TRUE(store.erase("gone"));
        // get hands out a value of its own, so this push must not show up in what is read back
        // below.
        store.get("a").push("a copy changes nothing");
        EXPECT_TRUE(stores->open("other", secret).all().entries().empty());

        // Reads through new stores, so the values must come from the disk. The old stores end
        // here, so the reference above must not be used any more.
        stores = Stores::onDisk(folder);
        EXPECT_EQ(stores->open("corvane.player.data", secret).all(), values);
        EXPECT_EQ(stores->open("corvane.player.data", secret).all().entries().at(0).first, "z");
        EXPECT_TRUE(stores->open("corvane.player.data", secret).clear());
        EXPECT_EQ(Stores::onDisk(folder)->open("corvane.player.data", secret).all().size(), 0u);
    }
    EXPECT_TRUE(Stores::inMemory()->open("any").set("key", 1));
    EXPECT_EQ(static_cast<int>(std::filesystem::status(folder / "secrets.db").permissions()), 0600);
    // The text behind << is evaluated only when the check fails, so front() isn't called on an
    // empty list.
    EXPECT_TRUE(lines.empty()) << lines.front();
}

TEST_F(StoresTest, ChangeTogether) {
    const auto stores = Stores::onDisk(folder);
    Store& store = stores->open("journal");
    // Opens the folder a second time, and so sees what is on the disk and not what is still held
    // back.
    const auto kept = [this] { return Stores::onDisk(folder)->open("journal").all(); };
    store.set("command", 1);
    {
        // Holds changes back until keep() or the end of the block. The store itself already shows
        // them, while a second reader still finds the old state.
        const Stores::Together together(*stores);
        store.erase("command");
        store.set("coins", 16);
        EXPECT_EQ(store.get("coins"), 16);
        EXPECT_EQ(kept(), Value::record({{"command", 1}}));
        // Writes both changes at once in the middle of the block. What follows is held back again,
        // until the block ends.
        stores->keep();
        EXPECT_EQ(kept(), Value::record({{"coins", 16}}));
        store.set("coins", 17);
    }
    EXPECT_EQ(kept(), Value::record({{"coins", 17}}));
}

// A child writes pairs of equal numbers and tells each one that is kept; it is killed somewhere on its way.
TEST_F(StoresTest, SurviveBeingKilledAtAnyMoment) {
    std::int64_t told = 0;
    for (int round = 0; round < 5; ++round) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t child = fork();
        if (child == 0) {
            // The child leaves this block only by _exit or by being killed, so it never goes on
            // with the parent's tests.
            const auto stores = Stores::onDisk(folder);
            for (std::int64_t i = told + 1;; ++i) {
                const bool kept =
                    stores->open("player").setAll(Value::record({{"coins", i}, {"padding", std::string(9000, 'x')}, {"twin", i}}));
                if (!kept || write(ends[1], &i, sizeof i) != sizeof i) _exit(1);
            }
        }
        // While the parent holds a writing end itself, the pipe doesn't end with the child, and
        // the loop below would wait forever.
        close(ends[1]);
        // Waits for 20, 27, 34, 41 and 48 saves, so that the kills fall at different moments.
        for (int i = 0; i < 20 + 7 * round; ++i) ASSERT_EQ(read(ends[0], &told, sizeof told), static_cast<ssize_t>(sizeof told));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        // Takes in what the child told before it died. At the end of the pipe, read gives 0 and
        // leaves told as it was.
        while (read(ends[0], &told, sizeof told) > 0) {
        }
        close(ends[0]);
        const Value left = Stores::onDisk(folder)->open("player").all();
        EXPECT_EQ(left["coins"], left["twin"]);
        // May be greater, since the child can be killed after a save was kept and before it was
        // told. The next round goes on from what was found.
        EXPECT_GE(left["coins"].toInt64(), told);
        told = left["coins"].toInt64();
    }
    EXPECT_TRUE(lines.empty()) << lines.front();
}

TEST_F(StoresTest, SaveWhatCanBeReadOfADamagedDatabase) {
    constexpr std::streamoff page = 4096;
    int copies = 0;
    // Pairs a page to destroy with the number of entries that must survive. Pages count from 0
    // here; the first holds the header and the list of tables, and losing it may cost no entry.
    for (const auto& [damaged, least] : {std::pair{0, 50u}, {5, 35u}, {6, 35u}}) {
        {
            const auto stores = Stores::onDisk(folder);
            for (int i = 0; i < 50; ++i) stores->open("player").set("key" + std::to_string(i), std::string(300, 'x'));
        }
        // The temporary stream closes at the end of the statement, so the bytes are in the file
        // before it is opened again. Page 5 begins at 20480.
        std::fstream(folder / "stores.db", std::ios::in | std::ios::out | std::ios::binary).seekp(damaged * page) << std::string(page, '?');
        lines.clear();
        const auto stores = Stores::onDisk(folder);
        EXPECT_GE(stores->open("player").all().size(), least) << damaged;
        EXPECT_TRUE(stores->open("player").set("key", "fresh"));
        EXPECT_EQ(lines.size(), 1u);
        // Each rescue keeps the damaged file under a new name: stores.db.damaged, then
        // stores.db.damaged2 and stores.db.damaged3.
        const std::string copy = ++copies == 1 ? "stores.db.damaged" : "stores.db.damaged" + std::to_string(copies);
        EXPECT_TRUE(std::filesystem::exists(folder / copy)) << copy;
    }
}

TEST_F(StoresTest, TellWhatIsWrongWithTheDisk) {
    const auto open = [this] { return Database(folder / "server.db", "CREATE TABLE IF NOT EXISTS kept (value)"); };
    std::filesystem::create_directories(folder);
    open().run("INSERT INTO kept VALUES (7)");
    // Writing beyond the size limit sends this signal, which would end the program. Ignored, it
    // turns into a failed write, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Lowers the soft limit alone. The hard one stays, so the old value can be set again
    // afterwards.
    const rlimit none{0, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &none);
    {
        Database full = open();
        EXPECT_THROW(full.checkWritable(), DatabaseError);
        // A disk that takes nothing more must not keep the rows from being read.
        EXPECT_EQ(full.run("SELECT sum(value) FROM kept").at(0).at(0), 7);
    }
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_NO_THROW(open().checkWritable());
}

TEST_F(StoresTest, GiveRoomBack) {
    const std::filesystem::path file = *files->path(Folder::storage, "server.db");
    std::filesystem::create_directories(file.parent_path());
    const auto open = [&] { return Database(file, "CREATE TABLE IF NOT EXISTS kept (key INTEGER, value)"); };
    {
        Database database = open();
        for (int i = 0; i < 1500; ++i) database.run("INSERT INTO kept VALUES (?, ?)", {i, std::string(3000, 'x')});
        // The rows make about 4.5 million bytes, so the log stays this small only if it is moved
        // into the file again and again along the way.
        EXPECT_LT(std::filesystem::file_size(file.string() + "-wal"), 1100000u) << "what wasn't moved into the file yet";
        database.run("DELETE FROM kept WHERE key < 1400");
    }
    // Deleting leaves free pages in the file. The next opening gives them back, and 100 rows of
    // 3000 bytes remain, about 300000.
    EXPECT_GT(std::filesystem::file_size(file), 4000000u);
    Database again = open();
    EXPECT_LT(std::filesystem::file_size(file), 500000u);
    EXPECT_EQ(again.run("SELECT count(*) FROM kept").at(0).at(0), 100);
    EXPECT_TRUE(lines.empty()) << lines.front();
}

TEST_F(StoresTest, SaveWhatIsLeftOfAFileThatWasCutOff) {
    const std::filesystem::path file = *files->path(Folder::storage, "server.db");
    std::filesystem::create_directories(file.parent_path());
    const auto open = [&] { return Database(file, "CREATE TABLE IF NOT EXISTS kept (value); CREATE TABLE IF NOT EXISTS lost (value)"); };
    open().run("INSERT INTO kept VALUES (7)");
    std::filesystem::resize_file(file, 2 * 4096);  // the second table begins behind it
    EXPECT_EQ(open().run("SELECT sum(value) FROM kept").at(0).at(0), 7);
}

// The page that leads to all others of a table is gone.
TEST_F(StoresTest, SaveTheRowsToWhichNothingLeads) {
    constexpr std::int64_t page = 4096;
    const std::filesystem::path file = *files->path(Folder::storage, "server.db");
    std::filesystem::create_directories(file.parent_path());
    const auto open = [&] {
        return Database(file,
                        "CREATE TABLE IF NOT EXISTS kept (player TEXT, key TEXT, value, UNIQUE (player, key));"
                        "CREATE TABLE IF NOT EXISTS note (player TEXT, value TEXT)");
    };
    std::int64_t root = 0;
    {
        Database whole = open();
        EXPECT_FALSE(whole.hasLost());
        for (int i = 0; i < 600; ++i) {
            // The value's length is ten times the number in its key, so each row can be checked on
            // its own: key37 has 370 letters. The longest, with 5990, don't fit on one page.
            whole.run("INSERT INTO kept VALUES ('ann', ?, ?)",
                      {"key" + std::to_string(i), std::string(static_cast<std::size_t>(i) * 10, 'x')});
            whole.run("INSERT INTO note VALUES ('ann', 'this one stays where it is')");
        }
        // Leaves 300 notes. A rescue that took the old rows on free pages for living ones would
        // bring deleted notes back, and the count below would show it.
        whole.run("DELETE FROM note WHERE rowid > 300");  // free pages hold old rows
        // Asks the database where the table begins, as the page depends on the order in which the
        // tables and their indexes were made.
        root = whole.run("SELECT rootpage FROM sqlite_master WHERE name = 'kept'").at(0).at(0).toInt64();
    }
    // SQLite counts pages from 1, so page n begins at (n - 1) * 4096.
    std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp((root - 1) * page) << std::string(page, '?');
    Database saved = open();
    EXPECT_TRUE(saved.hasLost());
    EXPECT_EQ(saved.run("SELECT count(*) FROM kept WHERE key = 'key' || (length(value) / 10)").at(0).at(0), 600);
    EXPECT_EQ(saved.run("SELECT count(*) FROM note").at(0).at(0), 300);
    // The loss is told by the opening that did the rescue. The file it leaves is whole, so another
    // opening finds nothing missing.
    EXPECT_FALSE(open().hasLost());
}

// Somebody has put a copy back and left the log of the newer file beside it. So pages of both come together, with rows out of order.
TEST_F(StoresTest, SaveWhatIsLeftOfTwoFilesInOne) {
    const std::filesystem::path file = *files->path(Folder::storage, "server.db"), copy = file.string() + ".copy",
                                log = file.string() + "-wal", oldLog = file.string() + ".log";
    std::filesystem::create_directories(file.parent_path());
    const auto open = [&] { return Database(file, "CREATE TABLE IF NOT EXISTS kept (value)"); };
    {
        Database newer = open();
        for (int i = 0; i < 300; ++i) newer.run("INSERT INTO kept VALUES (?)", {std::string(300, 'x')});
        newer.run("DELETE FROM kept WHERE rowid % 3 = 0");
        // Writes a tidy copy of the 200 rows that are left. The updates after it go only to the
        // newer file and its log.
        newer.run("VACUUM INTO ?", {copy.string()});
        // Steps of 7 modulo 300 hit 200 different row numbers all over the table, so many pages
        // get into the log. Numbers of deleted rows change nothing.
        for (int i = 0; i < 200; ++i) newer.run("UPDATE kept SET value = ? WHERE rowid = ?", {std::string(310, 'x'), i * 7 % 300});
        // The log has to be copied while the database is open, since SQLite moves it into the file
        // and removes it when the last connection closes.
        std::filesystem::copy_file(log, oldLog);
    }
    std::filesystem::rename(copy, file);
    std::filesystem::rename(oldLog, log);
    Database saved = open();
    EXPECT_TRUE(saved.hasLost());
    EXPECT_GT(saved.run("SELECT count(*) FROM kept").at(0).at(0).toInt(), 100);
}

// The rows are whole, but one flipped bit lies in what finds them: in an index, a column's name, or the version of the file's format.
TEST_F(StoresTest, MendWhatLeadsToTheRows) {
    const std::filesystem::path file = *files->path(Folder::storage, "server.db");
    std::filesystem::create_directories(file.parent_path());
    const auto open = [&] { return Database(file, "CREATE TABLE IF NOT EXISTS kept (key TEXT UNIQUE, value)"); };
    open().run("INSERT INTO kept VALUES ('coins', 7)");
    const std::string whole = files->read(Folder::storage, "server.db").value();
    for (const std::size_t place : {whole.rfind("coins"), whole.find("value"), std::size_t{18}, std::size_t{47}}) {
        std::string bytes = whole;
        // Changes one letter to its neighbour, such as "coins" to "boins". Each round starts from
        // the whole file again, so the flips don't add up.
        bytes.at(place) ^= 1;
        ASSERT_TRUE(files->write(Folder::storage, "server.db", bytes));
        // Needs the index to find the old row. If it led nowhere, a second row would be added and
        // the sum would be 15 instead of 8.
        open().run("INSERT INTO kept VALUES ('coins', 8) ON CONFLICT DO UPDATE SET value = excluded.value");
        EXPECT_EQ(open().run("SELECT sum(value) FROM kept").at(0).at(0), 8) << place;
    }
}

TEST_F(StoresTest, TakeNoOlderFileForADamagedOne) {
    const std::filesystem::path file = *files->path(Folder::storage, "server.db");
    std::filesystem::create_directories(file.parent_path());
    Database(file, "CREATE TABLE IF NOT EXISTS kept (key TEXT UNIQUE)").run("INSERT INTO kept VALUES ('coins')");
    // The file has fewer columns than this layout asks for. It must be kept and read as it is, not
    // set aside as damaged.
    Database later(file, "CREATE TABLE IF NOT EXISTS kept (key TEXT UNIQUE, value, changed)");
    EXPECT_EQ(later.run("SELECT key FROM kept").at(0).at(0), "coins");
    EXPECT_FALSE(std::filesystem::exists(file.string() + ".damaged"));
}

// Root may write everywhere. Here it does without.
void heedPermissions(bool heeds) {
    __user_cap_header_struct header{.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
    __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3] = {};
    syscall(SYS_capget, &header, rights);
    // Takes the right out of the effective set but leaves it in the permitted one, from which the
    // second call can fetch it back. Without that, later tests would run with fewer rights.
    rights[0].effective = heeds ? rights[0].effective & ~(1u << CAP_DAC_OVERRIDE) : rights[0].permitted;
    syscall(SYS_capset, &header, rights);
}

TEST_F(StoresTest, CanBeWrittenAgainWhenTheirFolderCan) {
    using std::filesystem::perms;
    Stores::onDisk(folder)->open("player").set("coins", 5);
    const auto allow = [this](perms rights) {
        for (const auto& file : std::filesystem::directory_iterator(folder))
            std::filesystem::permissions(file, rights & ~perms::owner_exec);
        std::filesystem::permissions(folder, rights);
    };
    const auto stores = Stores::onDisk(folder);
    heedPermissions(true);
    // Reading and searching the folder stay allowed, so its files can still be listed when the
    // rights are given back.
    allow(perms::owner_read | perms::owner_exec);
    // Tries twice, since the first failure must not leave something behind that makes the second
    // attempt look like a success.
    for (int tries = 0; tries < 2; ++tries) EXPECT_THROW(stores->openFiles(), DatabaseError);
    allow(perms::owner_all);
    // The same object has to recover, without the program being started again.
    EXPECT_NO_THROW(stores->openFiles());
    EXPECT_TRUE(stores->open("player").set("coins", 6));
    heedPermissions(false);
    EXPECT_EQ(Stores::onDisk(folder)->open("player").get("coins"), 6);
}

// Nobody may take an old player for a new one.
TEST_F(StoresTest, AreNotEmptyBecauseTheyCantBeRead) {
    Stores::onDisk(folder)->open("player").set("coins", 5);
    const auto stores = Stores::onDisk(folder);
    std::filesystem::rename(folder, folder.string() + " elsewhere");
    // With a file in its place, the folder can be neither opened nor made anew. An empty store
    // would look like a new player here, so both calls must throw.
    ASSERT_TRUE(files->write(Folder::storage, "stores", "a file in the folder's place"));
    EXPECT_THROW(stores->openFiles(), DatabaseError);
    EXPECT_THROW(stores->open("player"), DatabaseError);
    std::filesystem::remove(folder);
    std::filesystem::rename(folder.string() + " elsewhere", folder);
    EXPECT_EQ(stores->open("player").get("coins"), 5);
}

}  // namespace
}  // namespace platform
