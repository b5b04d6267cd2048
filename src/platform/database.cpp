#include "platform/database.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/log.h"

namespace platform {
namespace {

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

}  // namespace

void Database::End::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }
void Database::End::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

Database::Database(std::filesystem::path file, const char* schema, bool secret) : file_(std::move(file)) {
    if (open(schema, secret)) return;
    statements_.clear();
    connection_.reset();
    const std::string name = file_.string();
    for (const char* const part : {"", "-wal", "-shm"}) std::rename((name + part).c_str(), (name + ".damaged" + part).c_str());
    base::Trace::write(base::LogLevel::error, name + " is damaged. It lies beside it as " + name + ".damaged now, and a fresh one begins.");
    if (!open(schema, secret)) fail();
}

bool Database::open(const char* schema, bool secret, bool alone) {
    if (secret) {  // before anything is in it; the files that lie beside it get the same rights
        const int made = ::open(file_.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
        if (made >= 0) {
            fchmod(made, 0600);
            close(made);
        }
    }
    sqlite3* connection = nullptr;
    const int code =
        sqlite3_open_v2(file_.empty() ? ":memory:" : file_.c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    connection_.reset(connection);
    if (code != SQLITE_OK) fail();
    sqlite3_busy_timeout(connection, 1000);
    try {
        if (alone) run("PRAGMA locking_mode=EXCLUSIVE");
        run("PRAGMA journal_mode=WAL");
        run("PRAGMA synchronous=NORMAL");
        if (run("PRAGMA quick_check(1)").at(0).at(0).text() != "ok") return false;
        if (sqlite3_exec(connection, schema, nullptr, nullptr, nullptr) != SQLITE_OK) fail();
    } catch (const DatabaseError&) {
        const int reason = sqlite3_errcode(connection);
        if (reason == SQLITE_CORRUPT || reason == SQLITE_NOTADB) return false;
        if (alone) throw;
        statements_.clear();
        return open(schema, secret, true);  // what connections share needs a file, which a full disk doesn't take
    }
    return true;
}

void Database::playOn() {
    try {
        run("PRAGMA user_version=1");
    } catch (const DatabaseError& error) {
        base::Trace::write(base::LogLevel::error, "What is reached now can't be kept: " + std::string(error.what()) +
                                                      " Free some space, make the folder writable, and start the game again.");
        sqlite3* memory = nullptr;
        const int code = sqlite3_open(":memory:", &memory);
        std::unique_ptr<sqlite3, End> copy(memory);
        sqlite3_backup* const all = code == SQLITE_OK ? sqlite3_backup_init(memory, "main", connection_.get(), "main") : nullptr;
        if (!all) throw;
        sqlite3_backup_step(all, -1);
        if (sqlite3_backup_finish(all) != SQLITE_OK) throw;
        statements_.clear();
        connection_ = std::move(copy);
    }
}

void Database::fail() const {
    throw DatabaseError("The database " + file_.string() + ": " + (connection_ ? sqlite3_errmsg(connection_.get()) : "no memory") + ".");
}

std::vector<Database::Row> Database::run(const std::string& statement, std::initializer_list<base::Value> arguments) {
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
    std::vector<Row> rows;
    int code = sqlite3_step(prepared.get());
    for (; code == SQLITE_ROW; code = sqlite3_step(prepared.get())) {
        Row& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(prepared.get()); ++i) row.push_back(column(prepared.get(), i));
    }
    if (code != SQLITE_DONE) fail();
    return rows;
}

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
