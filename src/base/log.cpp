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

void reportException(std::string_view place) noexcept {
    try {
        std::string what = "unknown exception";
        try {
            throw;
        } catch (const std::exception& exception) {
            what = exception.what();
        } catch (...) {
        }
        Trace::write(LogLevel::error, std::string(place) + ": " + what);
    } catch (...) {  // no memory, or a log that fails: nothing is left to tell it to
    }
}

}  // namespace base
