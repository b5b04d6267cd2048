#pragma once
#include <functional>

#include "base/object.h"
#include "base/value.h"

namespace platform {

// A function of the game on its way to a native half, which may call it as long as the call lasts that brought it.
struct GameFunction : base::Object {
    explicit GameFunction(std::function<void(const base::Value::List& arguments)> call) : call(std::move(call)) {}
    const std::function<void(const base::Value::List& arguments)> call;
};

}  // namespace platform
