#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"

namespace frame {

// Who writes a line: an object, whose class is named, or a plain text.
class Caller {
public:
    Caller() = default;
    Caller(const base::Object* object) : name_(object ? base::className(*object) : std::string()) {}
    Caller(std::string_view name) : name_(name) {}
    Caller(const char* name) : name_(name) {}
    const std::string& name() const { return name_; }

private:
    std::string name_;
};

// Where all rooms write what happens. A message that begins with a dot is
// joined to the caller's name: ".init: ready".
class ILog {
public:
    virtual ~ILog() = default;
    virtual void info(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) = 0;
    virtual void warning(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) = 0;
    virtual void error(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) = 0;
};

}  // namespace frame
