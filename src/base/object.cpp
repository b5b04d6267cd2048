#include "base/object.h"

#include <cxxabi.h>

#include <cstdlib>

namespace base {

std::string className(const Object& object) { return className(typeid(object)); }

std::string className(std::type_index type) {
    int status = 0;
    const std::unique_ptr<char, decltype(&std::free)> full(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status), &std::free);
    std::string name = full ? full.get() : type.name();
    // Templates keep their arguments; only the namespaces in front go.
    const std::size_t end = name.find('<');
    const std::size_t colons = name.rfind("::", end);
    return colons == std::string::npos ? name : name.substr(colons + 2);
}

}  // namespace base
