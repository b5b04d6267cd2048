#include "base/log.h"

#include <cstdio>
#include <exception>
#include <string>
#include <utility>

namespace base {
namespace {

Trace::Sink& sink() {
    static Trace::Sink current;
    return current;
}

}  // namespace

void Trace::to(Sink newSink) { sink() = std::move(newSink); }

void Trace::write(LogLevel level, std::string_view line) {
    if (sink()) return sink()(level, line);
    std::fprintf(stderr, "%.*s\n", static_cast<int>(line.size()), line.data());
}

std::string exceptionText() {
    try {
        throw;
    } catch (const std::exception& exception) {
        return exception.what();
    } catch (...) {
        return "unknown exception";
    }
}

void reportException(std::string_view place) noexcept {
    try {
        Trace::write(LogLevel::error, std::string(place) + ": " + exceptionText());
    } catch (...) {  // no memory, or a log that fails: nothing is left to tell it to
    }
}

}  // namespace base
