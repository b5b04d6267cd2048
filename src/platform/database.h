#pragma once
#include <filesystem>
#include <initializer_list>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/value.h"

struct sqlite3;
struct sqlite3_stmt;

namespace platform {

struct DatabaseError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A database that survives the death of the program at any moment: each statement, and each transaction, counts whole or not at
// all. Everything here throws DatabaseError.
class Database {
public:
    using Row = std::vector<base::Value>;

    // Makes the file where there is none; an empty path is a database in memory. A damaged file is put aside beside it, with
    // one line in the log, and a fresh one begins. Only its owner can read a secret one.
    Database(std::filesystem::path file, const char* schema, bool secret = false);

    // Where nothing can be written, it goes on as a copy in memory, with one line in the log.
    void playOn();

    // One statement, with a value for each of its question marks. Lists and records don't fit into a column.
    std::vector<Row> run(const std::string& statement, std::initializer_list<base::Value> arguments = {});

    // The changes in its life count together; without `commit` none of them. One may lie within another.
    class Transaction {
    public:
        explicit Transaction(Database& database);
        ~Transaction();
        void commit();

    private:
        Database& database_;
        bool open_ = true;
    };

private:
    struct End {
        void operator()(sqlite3* connection) const;
        void operator()(sqlite3_stmt* statement) const;
    };

    bool open(const char* schema, bool secret, bool alone = false);  // false when the file is damaged
    [[noreturn]] void fail() const;

    std::filesystem::path file_;
    std::unique_ptr<sqlite3, End> connection_;
    std::map<std::string, std::unique_ptr<sqlite3_stmt, End>> statements_;
};

}  // namespace platform
