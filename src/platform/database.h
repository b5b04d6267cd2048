#pragma once
#include <filesystem>
#include <functional>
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
    explicit DatabaseError(const std::string& what, bool diskFull = false) : std::runtime_error(what), diskFull(diskFull) {}
    bool diskFull;
};

// A database that survives the death of the program at any moment: each statement, and each transaction, counts whole or not at
// all. Everything here throws DatabaseError.
class Database {
public:
    using Row = std::vector<base::Value>;

    // Makes the file where there is none; an empty path is a database in memory. From a damaged file it saves every row that can be
    // read, with one line in the log; the file itself stays beside it, and `hasLost` tells whether rows may be missing. One that is there
    // and can't be opened throws: nobody may take that for an empty one. Only its owner can read a secret one.
    Database(std::filesystem::path file, const char* schema, bool secret = false);

    void checkWritable();  // throws where nothing can be kept; asked again, it looks anew
    bool hasLost() const { return lost_; }

    // One statement, with a value for each of its question marks. Lists and records don't fit into a column.
    std::vector<Row> run(const std::string& statement, const Row& arguments = {});
    int changes() const;  // grows with each row that changes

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
    void connect(int flags);
    void close();
    void setUp();
    void giveRoomBack();
    void rescue(const char* schema, bool secret);
    std::vector<Row> columnsOf(const std::string& table);
    bool hasColumnsOf(const char* schema);
    static bool hasHead(const std::filesystem::path& file, const char* schema);
    std::size_t copyTable(const std::filesystem::path& damaged, const std::string& table);
    std::size_t copyRows(Database& damaged, const std::string& table);
    void eachRow(const std::string& statement, const Row& arguments, const std::function<void(Row row)>& take);
    [[noreturn]] void fail() const;

    struct Damaged {};
    Database(std::filesystem::path file, Damaged);  // as it is

    std::filesystem::path file_;
    bool lost_ = false;
    std::unique_ptr<sqlite3, End> connection_;
    std::map<std::string, std::unique_ptr<sqlite3_stmt, End>> statements_;
};

}  // namespace platform
