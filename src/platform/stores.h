#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "base/value.h"

namespace platform {

// A named table of values that outlives the program, such as "QuillMobile". Each change is on disk, whole, when the call
// returns; after a crash at any moment the old value is there or the new one.
class Store {
public:
    virtual ~Store() = default;
    virtual base::Value get(std::string_view key) const = 0;  // the empty value when missing
    virtual bool has(std::string_view key) const = 0;
    // False when it could not be kept; the value holds for this run all the same.
    virtual bool set(std::string_view key, const base::Value& value) = 0;
    virtual void erase(std::string_view key) = 0;
    virtual void clear() = 0;
    virtual base::Value all() const = 0;  // a record
    // Several changes that count together or not at all.
    virtual bool setAll(const base::Value& record) = 0;
};

class Stores {
public:
    virtual ~Stores() = default;
    // The same object for the same name. A secret store lies in a file that only its owner can read.
    virtual Store& open(std::string_view name, bool secret = false) = 0;

    static std::unique_ptr<Stores> onDisk(std::filesystem::path folder);
    static std::unique_ptr<Stores> inMemory();
};

}  // namespace platform
