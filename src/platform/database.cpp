#include "platform/database.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <iterator>
#include <limits>
#include <set>

#include "base/has.h"
#include "base/log.h"
#include "platform/system.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

base::Value column(sqlite3_stmt* statement, int index) {
    switch (sqlite3_column_type(statement, index)) {
        case SQLITE_INTEGER:
            return sqlite3_column_int64(statement, index);
        case SQLITE_FLOAT:
            return sqlite3_column_double(statement, index);
        case SQLITE_NULL:
            return {};
        default: {
            const void* const bytes = sqlite3_column_blob(statement, index);
            return std::string(static_cast<const char*>(bytes), static_cast<std::size_t>(sqlite3_column_bytes(statement, index)));
        }
    }
}

int bind(sqlite3_stmt* statement, int index, const base::Value& value) {
    switch (value.kind()) {
        case base::Value::Kind::none:
            return sqlite3_bind_null(statement, index);
        case base::Value::Kind::flag:
        case base::Value::Kind::integer:
            return sqlite3_bind_int64(statement, index, value.toInt64());
        case base::Value::Kind::real:
            return sqlite3_bind_double(statement, index, value.number());
        case base::Value::Kind::text: {
            const std::string text = value.text();
            return sqlite3_bind_text64(statement, index, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        }
        default:
            throw DatabaseError("A list or record doesn't fit into a column.");
    }
}

constexpr std::size_t pageSize = 4096;

// The first page tells what lies where. All databases of one schema begin with the same one.
void copyHead(const std::string& from, const std::string& to) {
    constexpr std::size_t pageCount = 28;
    std::string page(pageSize, '\0');
    std::ifstream(from, std::ios::binary).read(page.data(), pageSize);
    page.replace(pageCount, 4, 4, '\0');  // as many as the file has
    std::fstream(to, std::ios::in | std::ios::out | std::ios::binary).write(page.data(), pageSize);
    fs::resize_file(to, std::max(fs::file_size(to), fs::file_size(from)));  // where it was cut off, the other tables are empty
}

// One flipped bit is enough, and SQLite takes the file for one of its later versions, which it may not write or not even read.
bool seemsLater(const fs::path& file) {
    constexpr std::size_t writeVersion = 18, schemaFormat = 47;
    std::string head(schemaFormat + 1, '\0');
    std::ifstream(file, std::ios::binary).read(head.data(), static_cast<std::streamsize>(head.size()));
    return static_cast<unsigned char>(head[writeVersion]) > 2 || static_cast<unsigned char>(head[schemaFormat]) > 4;
}

// The pages of a database file, numbered from 1. The rows of a table lie in leaves, and a tree of other pages leads to them.
class Pages {
public:
    explicit Pages(const fs::path& file) {
        std::ifstream in(file, std::ios::binary);
        bytes_.assign(std::istreambuf_iterator(in), {});
        std::set<std::uint32_t> lists;
        for (std::uint32_t list = number(32); exists(list) && lists.insert(list).second; list = number(start(list)))
            for (std::uint32_t i = 0; i < std::min<std::uint32_t>(number(start(list) + 4), pageSize / 4 - 2); ++i)
                free_.insert(number(start(list) + 8 + 4 * i));
    }

    // Adds those of one table. False when the tree is broken somewhere.
    bool follow(std::uint32_t page, std::set<std::uint32_t>& found) const {
        if (!exists(page) || !found.insert(page).second) return false;
        if (kind(page) == leaf) return true;
        if (kind(page) != branch) return false;
        const std::size_t head = start(page);
        const std::size_t cells = std::min<std::size_t>(twoBytes(head + 3), pageSize / 2 - 6);
        bool whole = follow(number(head + 8), found);
        for (std::size_t i = 0; i < cells; ++i)
            whole = follow(number(head + std::min<std::size_t>(twoBytes(head + 12 + 2 * i), pageSize - 4)), found) && whole;
        return whole;
    }

    // Leaves to which none of these trees leads.
    std::vector<std::uint32_t> strayLeaves(const std::set<std::uint32_t>& known) const {
        std::vector<std::uint32_t> leaves;
        for (std::uint32_t page = 2; exists(page); ++page)
            if (kind(page) == leaf && !known.contains(page) && !free_.contains(page)) leaves.push_back(page);
        return leaves;
    }
    std::string_view page(std::uint32_t page) const { return std::string_view(bytes_).substr(start(page), pageSize); }

private:
    static constexpr int leaf = 13, branch = 5;

    static std::size_t start(std::uint32_t page) { return (page - 1) * pageSize; }
    bool exists(std::uint32_t page) const { return page > 0 && page <= bytes_.size() / pageSize; }
    int kind(std::uint32_t page) const { return static_cast<unsigned char>(bytes_[start(page)]); }
    std::uint32_t twoBytes(std::size_t at) const {
        return static_cast<unsigned char>(bytes_[at]) * 256u + static_cast<unsigned char>(bytes_[at + 1]);
    }
    std::uint32_t number(std::size_t at) const { return at + 4 <= bytes_.size() ? twoBytes(at) * 65536u + twoBytes(at + 2) : 0; }

    std::string bytes_;
    std::set<std::uint32_t> free_;
};

}  // namespace

void Database::End::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }
void Database::End::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

Database::Database(fs::path file, const char* schema, bool secret) : file_(std::move(file)) {
    if (!open(schema, secret)) {
        close();
        rescue(schema, secret);
        if (!open(schema, secret)) fail();
    }
    giveRoomBack();
}

Database::Database(fs::path file, Damaged) : file_(std::move(file)) { connect(SQLITE_OPEN_READWRITE); }

void Database::connect(int flags) {
    sqlite3* connection = nullptr;
    const int code = sqlite3_open_v2(file_.empty() ? ":memory:" : file_.c_str(), &connection, flags, nullptr);
    connection_.reset(connection);
    if (code != SQLITE_OK) fail();
    sqlite3_busy_timeout(connection, 1000);
}

// The log beside the file, where there is one, is read at each start, too, and may hold 1 MB: 250 pages. To move them into the file takes
// 10 ms, mostly the disk's, and a thousand up to three times as long.
void Database::setUp() {
    run(std::string("PRAGMA journal_mode=") + journalMode);
    for (const char* const setting : {"synchronous=NORMAL", "wal_autocheckpoint=250", "journal_size_limit=1048576"})
        run(std::string("PRAGMA ") + setting);
}

// What was deleted leaves empty pages. Where they are most of the file, it is written anew without them.
void Database::giveRoomBack() try {
    constexpr std::int64_t few = 64;
    const auto count = [this](const char* pages) { return run(std::string("PRAGMA ") + pages).at(0).at(0).toInt64(); };
    if (count("freelist_count") <= std::max(few, count("page_count") / 2)) return;
    run("VACUUM");
    run("PRAGMA wal_checkpoint(TRUNCATE)");
} catch (const DatabaseError&) {  // there is no room for that at the moment
}

void Database::close() {
    statements_.clear();
    connection_.reset();
}

bool Database::open(const char* schema, bool secret, bool alone) {
    if (secret) {  // before anything is in it; the files that lie beside it get the same rights
        const int made = ::open(file_.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
        if (made >= 0) {
            fchmod(made, 0600);
            ::close(made);
        }
    }
    if (seemsLater(file_)) return false;
    connect(SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    try {
        if (alone) run("PRAGMA locking_mode=EXCLUSIVE");
        setUp();
        if (run("PRAGMA integrity_check(1)").at(0).at(0).text() != "ok") return false;
        if (sqlite3_exec(connection_.get(), schema, nullptr, nullptr, nullptr) != SQLITE_OK) fail();
        return hasColumnsOf(schema);
    } catch (const DatabaseError&) {
        const int reason = sqlite3_errcode(connection_.get());
        if (reason == SQLITE_CORRUPT || reason == SQLITE_NOTADB) return false;
        if (alone || reason == SQLITE_BUSY) throw;
        close();
        return open(schema, secret, true);  // what connections share needs a file, which a full disk doesn't take
    }
}

std::vector<Database::Row> Database::columnsOf(const std::string& table) { return run("SELECT name FROM pragma_table_info(?)", {table}); }

// A file describes its tables itself. Where a bit of that has flipped, a column has another name.
bool Database::hasColumnsOf(const char* schema) {
    Database fresh({}, Damaged());
    sqlite3_exec(fresh.connection_.get(), schema, nullptr, nullptr, nullptr);
    for (const Row& table : run("SELECT name FROM sqlite_master WHERE type = 'table'")) {
        const std::vector<Row> present = columnsOf(table[0].text()), wanted = fresh.columnsOf(table[0].text());
        if (present.size() < wanted.size()) continue;  // of an older schema: whoever opens it adds what is new
        for (const Row& column : wanted)
            if (!base::has(present, column)) return false;
    }
    return true;
}

bool Database::hasHead(const fs::path& file, const char* schema) try {
    return !seemsLater(file) && Database(file, Damaged()).hasColumnsOf(schema);
} catch (const DatabaseError&) {
    return false;
}

// The damaged file is replaced only when all that can be read of it lies in a new one: the program may end at any moment.
void Database::rescue(const char* schema, bool secret) try {
    const std::string name = file_.string(), fresh = name + ".new", work = name + ".work";
    std::string aside = name + ".damaged";
    for (int number = 2; fs::exists(aside); ++number) aside = name + ".damaged" + std::to_string(number);
    for (const char* const part : {"", "-wal"})
        if (fs::exists(name + part))
            for (const std::string& copy : {aside, work}) fs::copy_file(name + part, copy + part, fs::copy_options::overwrite_existing);
    for (const char* const part : {"", "-wal", "-shm"}) fs::remove(fresh + part);
    std::size_t saved = 0;
    {
        Database target(fresh, schema, secret);
        target.run("PRAGMA wal_checkpoint(TRUNCATE)");
        if (!hasHead(work, schema)) copyHead(fresh, work);
        Transaction all(target);
        for (const Row& table : target.run("SELECT name FROM sqlite_master WHERE type = 'table'"))
            saved += target.copyTable(work, table[0].text());
        all.commit();
        lost_ = target.lost_;
    }
    for (const char* const part : {"", "-wal", "-shm"}) fs::remove(work + part);
    for (const char* const part : {"-wal", "-shm"}) fs::remove(name + part);
    fs::rename(fresh, name);
    base::Trace::write(base::LogLevel::error, name + " was damaged. " + std::to_string(saved) +
                                                  " entries of it could be saved; the damaged file lies beside it as " + aside + ".");
} catch (const fs::filesystem_error& error) {
    throw DatabaseError(error.what(), error.code() == std::errc::no_space_on_device);
}

// Where no way leads to the rows any more, each leaf takes the place of the whole tree for a moment.
std::size_t Database::copyTable(const fs::path& damaged, const std::string& table) {
    std::set<std::uint32_t> others;
    std::uint32_t root = 0;
    {
        Database whole(damaged, Damaged());
        whole.run("PRAGMA wal_checkpoint(TRUNCATE)");
        const Pages pages(damaged);
        for (const Row& one : whole.run("SELECT name, rootpage FROM sqlite_master WHERE type = 'table'")) {
            const auto first = static_cast<std::uint32_t>(one[1].toInt64());
            std::set<std::uint32_t> found;
            if (one[0].text() != table)
                pages.follow(first, others);
            else if (pages.follow(first, found))
                return copyRows(whole, table);
            else
                root = first;
        }
    }
    lost_ = true;
    if (root == 0) return 0;
    const Pages pages(damaged);
    std::size_t copied = 0;
    const auto place = [&](std::uint32_t page) {
        std::fstream(damaged, std::ios::in | std::ios::out | std::ios::binary).seekp((root - 1) * pageSize) << pages.page(page);
    };
    for (const std::uint32_t page : pages.strayLeaves(others)) {
        place(page);
        Database leaf(damaged, Damaged());
        copied += copyRows(leaf, table);
    }
    place(root);
    return copied;
}

// All that can be read, in the columns that are still there. Behind a page that can't, it goes on with steps that grow. Where pages of two
// files have come together, rows stand out of order: one that lies further back is saved, too, but nobody goes on from there.
std::size_t Database::copyRows(Database& damaged, const std::string& table) try {
    constexpr std::int64_t widestGap = std::int64_t{1} << 40, farthest = std::numeric_limits<std::int64_t>::max() - widestGap;
    std::string columns = "rowid", places = "?";
    const std::vector<Row> present = columnsOf(table);
    for (const Row& column : damaged.columnsOf(table)) {
        if (!base::has(present, column)) continue;
        columns += ", " + column[0].text();
        places += ", ?";
    }
    const std::string read = "SELECT " + columns + " FROM " + table + " NOT INDEXED WHERE rowid > ? ORDER BY rowid";
    const std::string write = "INSERT OR IGNORE INTO " + table + " (" + columns + ") VALUES (" + places + ")";
    const int before = changes();
    for (std::int64_t last = 0, gap = 0; gap < widestGap;) {
        try {
            damaged.eachRow(read, {last + gap}, [&](const Row& row) {
                run(write, row);
                const std::int64_t reached = std::min(row[0].toInt64(), farthest);
                if (reached > last + gap)
                    last = reached, gap = 0;
                else
                    lost_ = true;
            });
            break;
        } catch (const DatabaseError& error) {
            if (error.diskFull) throw;
            lost_ = true;
            gap += 1 + gap / 100;
        }
    }
    return static_cast<std::size_t>(changes() - before);
} catch (const DatabaseError& error) {
    if (error.diskFull) throw;
    lost_ = true;  // nothing of this table can be read
    return 0;
}

// Whoever opened a file while nobody could write it can't for as long as he keeps it open.
void Database::checkWritable() {
    if (sqlite3_db_readonly(connection_.get(), "main") == 1) {
        close();
        connect(SQLITE_OPEN_READWRITE);
        setUp();
    }
    run("PRAGMA user_version=1");
}

void Database::fail() const {
    sqlite3* const connection = connection_.get();
    const int reason = connection ? sqlite3_errcode(connection) : SQLITE_NOMEM;
    const int system = connection ? sqlite3_system_errno(connection) : 0;
    throw DatabaseError("The database " + file_.string() + ": " + (connection ? sqlite3_errmsg(connection) : "no memory") + ".",
                        reason == SQLITE_FULL || (reason == SQLITE_IOERR && (system == ENOSPC || system == EDQUOT)));
}

std::vector<Database::Row> Database::run(const std::string& statement, const Row& arguments) {
    std::vector<Row> rows;
    eachRow(statement, arguments, [&](Row row) { rows.push_back(std::move(row)); });
    return rows;
}

void Database::eachRow(const std::string& statement, const Row& arguments, const std::function<void(Row row)>& take) {
    auto& prepared = statements_[statement];
    if (!prepared) {
        sqlite3_stmt* fresh = nullptr;
        const int code = sqlite3_prepare_v2(connection_.get(), statement.data(), static_cast<int>(statement.size()), &fresh, nullptr);
        prepared.reset(fresh);
        if (code != SQLITE_OK || !fresh) fail();
    }
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> reset(prepared.get(), sqlite3_reset);
    int index = 0;
    for (const base::Value& argument : arguments)
        if (bind(prepared.get(), ++index, argument) != SQLITE_OK) fail();
    int code = sqlite3_step(prepared.get());
    for (; code == SQLITE_ROW; code = sqlite3_step(prepared.get())) {
        Row row;
        for (int i = 0; i < sqlite3_column_count(prepared.get()); ++i) row.push_back(column(prepared.get(), i));
        take(std::move(row));
    }
    if (code != SQLITE_DONE) fail();
}

int Database::changes() const { return sqlite3_total_changes(connection_.get()); }

Database::Transaction::Transaction(Database& database) : database_(database) { database_.run("SAVEPOINT part"); }

Database::Transaction::~Transaction() {
    if (!open_) return;
    try {
        database_.run("ROLLBACK TO part");
        database_.run("RELEASE part");
    } catch (const DatabaseError&) {  // some failures have rolled it back already
    }
}

void Database::Transaction::commit() {
    database_.run("RELEASE part");
    open_ = false;
}

}  // namespace platform
