#include "platform/stores.h"

#include "base/encoding.h"
#include "base/log.h"
#include "platform/database.h"

namespace platform {

Store::Store(std::string name, std::shared_ptr<Database> database, const int& held)
    : name_(std::move(name)), database_(std::move(database)), held_(held) {
    for (const auto& row : database_->run("SELECT key, value FROM entry WHERE store = ? ORDER BY rowid", {name_}))
        base::guard("store " + name_ + ", " + row[0].text(), [&] { values_[row[0].text()] = base::parseJson(row[1].text()); });
}

Store::~Store() { write(); }

base::Value Store::get(std::string_view key) const {
    const base::Value* const value = values_.find(key);
    return value ? value->copy() : base::Value();
}

base::Value Store::all() const { return base::Value(values_).copy(); }

bool Store::set(std::string_view key, const base::Value& value) { return setAll(base::Value().set(key, value)); }

bool Store::setAll(const base::Value& record) {
    for (const auto& [key, value] : record.entries()) {
        values_[key] = value.copy();
        changed_[key] = true;
    }
    return keep();
}

bool Store::erase(const std::vector<std::string>& keys) {
    bool any = false;
    for (const std::string& key : keys)
        if (values_.erase(key)) any = changed_[key] = true;
    return !any || keep();
}

bool Store::clear() {
    for (const auto& [key, value] : values_) changed_[key] = true;
    values_.clear();
    return keep();
}

bool Store::write() {
    if (changed_.empty()) return true;
    try {
        Database::Transaction changes(*database_);
        for (const auto& [key, changed] : changed_)
            if (const base::Value* const value = values_.find(key))
                database_->run("INSERT INTO entry (store, key, value) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET value = excluded.value",
                               {name_, key, base::writeJson(*value)});
            else
                database_->run("DELETE FROM entry WHERE store = ? AND key = ?", {name_, key});
        changes.commit();
        changed_.clear();
        return !(reported_ = false);
    } catch (const DatabaseError& error) {
        if (!std::exchange(reported_, true))
            base::Trace::write(base::LogLevel::error, "Progress can't be kept at the moment: " + std::string(error.what()) +
                                                          " Free some space and make the folder writable; the game plays on.");
        return false;
    }
}

std::unique_ptr<Stores> Stores::onDisk(std::filesystem::path folder) {
    auto stores = inMemory();
    stores->folder_ = std::move(folder);
    return stores;
}

std::unique_ptr<Stores> Stores::inMemory() { return std::make_unique<Stores>(); }

const std::shared_ptr<Database>& Stores::database(Shelf& shelf) {
    if (shelf.database) return shelf.database;
    std::error_code ignored;  // the database tells what is wrong with the folder
    if (!folder_.empty()) std::filesystem::create_directories(folder_, ignored);
    shelf.database = std::make_shared<Database>(folder_.empty() ? folder_ : folder_ / shelf.file,
                                                "CREATE TABLE IF NOT EXISTS entry (store TEXT, key TEXT, value TEXT, UNIQUE (store, key))",
                                                shelf.secret);
    return shelf.database;
}

void Stores::openFiles() {
    for (Shelf* const shelf : {&plain_, &secrets_}) database(*shelf)->checkWritable();
}

bool Stores::haveLost() const {
    const auto lost = [](const Shelf& shelf) { return shelf.database && shelf.database->hasLost(); };
    return lost(plain_) || lost(secrets_);
}

std::unique_ptr<Stores> Stores::openedAgain() {
    stores_.clear();
    auto stores = inMemory();
    stores->folder_ = folder_;
    stores->plain_ = plain_;
    stores->secrets_ = secrets_;
    return stores;
}

void Stores::keep() {
    for (const Shelf* const shelf : {&secrets_, &plain_})  // what moves from one to the other is never in neither
        for (const auto& [name, store] : stores_)
            if (store->database_ == shelf->database && !store->write()) return;
}

Store& Stores::open(std::string_view name, bool secret) {
    auto& store = stores_[std::string(name)];
    if (!store) store = std::make_unique<Store>(std::string(name), database(secret ? secrets_ : plain_), held_);
    return *store;
}

}  // namespace platform
