#pragma once
#include <memory>
#include <string>

namespace base {

// What a Value can carry beside plain data: rows, display objects, customers, machines. Shared ownership, since a value
// that is on its way through the event bus may outlive the screen that sent it.
struct Object : std::enable_shared_from_this<Object> {
    virtual ~Object() = default;
};

// The short name of an object's class, without its namespace: "PopupSettings". For log lines and error texts.
std::string className(const Object& object);

}  // namespace base
