#pragma once
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"

namespace platform {

class Database;

// A named table of values that outlives the program, such as "QuillMobile". A change is on disk, whole, when the call returns; one
// that is made in a turn of the loop, when the turn ends, with all others of that turn. Changes that could not be kept (one line in
// the log tells why) hold for this run all the same, and each later change tries to keep them too.
class Store {
public:
    Store(std::string name, std::shared_ptr<Database> database, const int& held);
    ~Store();
    Store(const Store&) = delete;
    Store& operator=(const Store&) = delete;

    base::Value get(std::string_view key) const;  // the empty value when missing
    bool has(std::string_view key) const { return values_.contains(key); }
    base::Value all() const;  // a record

    // These answer false when the change could not be kept.
    bool set(std::string_view key, const base::Value& value);
    bool setAll(const base::Value& record);  // several changes that count together or not at all
    bool erase(std::string_view key) { return erase(std::vector<std::string>{std::string(key)}); }
    bool erase(const std::vector<std::string>& keys);  // together, like setAll
    bool clear();

private:
    friend class Stores;
    bool keep() { return held_ > 0 || write(); }
    bool write();

    std::string name_;
    std::shared_ptr<Database> database_;
    base::Value::Record values_;
    base::OrderedMap<bool> changed_;  // what the database doesn't know yet
    bool reported_ = false;
    const int& held_;
};

class Stores {
public:
    static std::unique_ptr<Stores> onDisk(std::filesystem::path folder);
    static std::unique_ptr<Stores> inMemory();

    // The same object for the same name. A secret store lies in a file that only its owner can read. Throws DatabaseError when there is
    // something that can't be read: an old player would look like a new one.
    Store& open(std::string_view name, bool secret = false);
    // All of them, for whoever can tell the player that it doesn't work. Throws DatabaseError also when nothing can be written.
    void openFiles();
    bool haveLost() const;                  // entries of a damaged file
    std::unique_ptr<Stores> openedAgain();  // by the next start of a program whose stores are in memory: what has been kept

    // All changes in the life of one of these count together or not at all. The loop has one for each turn, so whatever the player
    // does is one deed: paid for and received, or neither.
    class Together {
    public:
        explicit Together(Stores& stores) : stores_(stores) { ++stores.held_; }
        ~Together() {
            if (--stores_.held_ == 0) stores_.keep();
        }
        Together(const Together&) = delete;
        Together& operator=(const Together&) = delete;

    private:
        Stores& stores_;
    };
    void keep();  // now, also within a turn: before something leaves the device that mustn't be ahead of it

private:
    struct Shelf {
        std::string file;
        bool secret;
        std::shared_ptr<Database> database;
    };
    const std::shared_ptr<Database>& database(Shelf& shelf);

    std::filesystem::path folder_;  // empty: in memory
    Shelf plain_{"stores.db", false}, secrets_{"secrets.db", true};
    std::map<std::string, std::unique_ptr<Store>, std::less<>> stores_;
    int held_ = 0;
};

}  // namespace platform
