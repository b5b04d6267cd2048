#pragma once
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "frame/ilog.h"
#include "platform/platform.h"
#include "stage/text_field.h"

namespace frame {

// Numbers each line, puts the time before it, and writes it to "QZ.log" in the game's storage folder, to the debug console and to
// the developer's trace. Until the console is there the last lines are kept for it. The rooms below report here, too. Without its
// file, what goes wrong stands on standard error.
class Log : public ILog, public base::Object {
public:
    Log(platform::Platform& platform, std::string_view name);  // which stands in the first line
    // Empties the file. Whoever begins anew in the same run goes on with it: it tells why.
    static void forgetEarlierRun(platform::Platform& platform);
    ~Log() override;

    // What the console keeps, and one line that shows the latest. Either may be missing.
    struct Console {
        base::Callback<void(std::string_view line)> append{};
        std::shared_ptr<stage::TextField> singleLine{};
    };
    // Shows what was kept, and every line from now on. Only the first call counts.
    void init(bool showTime, bool showLineNumbers, bool echo, Console console, bool mobile);

    void info(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) override;
    void warning(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) override;
    void error(std::string_view message, const Caller& caller = {}, std::string_view tag = {}) override;
    void handleError(const std::exception& error);   // with the place that reports it
    void appendMessageToLog(std::string_view line);  // only to the file, as it is

    std::string logFilter;                                 // hides ordinary lines without this text
    std::function<void(std::string_view line)> complain;   // hears warnings and errors
    std::function<void(std::string_view line)> developer;  // sees every line as well: standard error, a test

private:
    struct Line {
        std::string message, caller;
        int number;
        std::int64_t time;
    };
    std::optional<std::string> format(const Line& line) const;  // none when the filter hides it
    void show(const std::string& line);
    void urgent(const std::string& message, const Caller& caller);
    void write();
    void writeEnded();

    platform::Platform& platform_;
    Console console_;
    bool showTime_ = true, showLineNumbers_ = true, echo_ = true, configured_ = false;
    int lineCount_ = 0;
    std::vector<Line> early_;

    bool fileOpen_ = false, writing_ = false;
    std::string pending_;
    platform::Timers::Timer rhythm_;
};

}  // namespace frame
