#pragma once
#include <string>
#include <string_view>

#include "base/object.h"
#include "base/value.h"

namespace hub {

// Fills a format of the C library's kind, with rules of its own: "%5.2s" and the like for d, i, o, u, x, X, f, F, c, s and %. A
// missing argument is "undefined", 0 or "NaN"; it never fails.
std::string sprintf(std::string_view format, const base::Value::List& arguments);

class ILogWriter {
public:
    virtual ~ILogWriter() = default;
    virtual void error(std::string_view source, std::string_view message) = 0;
    virtual void warn(std::string_view source, std::string_view message) = 0;
    virtual void info(std::string_view source, std::string_view message) = 0;
    virtual void verbose(std::string_view source, std::string_view message) = 0;
};

// Standard error, for developers: "WARN: [Source] Message".
class TraceLogWriter : public ILogWriter {
public:
    void error(std::string_view source, std::string_view message) override { write("ERROR", source, message); }
    void warn(std::string_view source, std::string_view message) override { write("WARN", source, message); }
    void info(std::string_view source, std::string_view message) override { write("INFO", source, message); }
    void verbose(std::string_view source, std::string_view message) override { write("VERBOSE", source, message); }

private:
    static void write(const char* level, std::string_view source, std::string_view message);
};

// The log of the native extensions. The game's own log hears nothing of it.
class FormattedLogger {
public:
    enum Level : unsigned { LOGLEVEL_OFF, LOGLEVEL_ERROR, LOGLEVEL_WARN, LOGLEVEL_INFO, LOGLEVEL_VERBOSE };

    explicit FormattedLogger(unsigned level) : logLevel(level) {}
    ILogWriter* logWriter = nullptr;
    unsigned logLevel;

    // The format is filled only when the line is written.
    template <class... Arguments>
    void error(std::string_view source, std::string_view format, const Arguments&... arguments) const {
        write(LOGLEVEL_ERROR, &ILogWriter::error, source, format, {arguments...});
    }
    template <class... Arguments>
    void warn(std::string_view source, std::string_view format, const Arguments&... arguments) const {
        write(LOGLEVEL_WARN, &ILogWriter::warn, source, format, {arguments...});
    }
    template <class... Arguments>
    void info(std::string_view source, std::string_view format, const Arguments&... arguments) const {
        write(LOGLEVEL_INFO, &ILogWriter::info, source, format, {arguments...});
    }
    template <class... Arguments>
    void verbose(std::string_view source, std::string_view format, const Arguments&... arguments) const {
        write(LOGLEVEL_VERBOSE, &ILogWriter::verbose, source, format, {arguments...});
    }

private:
    using Write = void (ILogWriter::*)(std::string_view source, std::string_view message);
    void write(Level level, Write write, std::string_view source, std::string_view format, const base::Value::List& arguments) const;
};

}  // namespace hub
