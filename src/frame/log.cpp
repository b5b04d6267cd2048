#include "frame/log.h"

#include <cstdio>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "frame/string_utils.h"

namespace frame {
namespace {

constexpr const char* fileName = "QZ.log";
constexpr std::int64_t writePause = 2000;
constexpr std::size_t mostEarlyLines = 500, keptEarlyLines = 50;

// A message that begins with a dot, behind its mark or without one, is joined to the caller's name.
std::string withCaller(const std::string& message, const std::string& caller) {
    if (caller.empty()) return message;
    for (const std::string_view mark : {"", "! ", "!!! "})
        if (base::startsWith(message, std::string(mark) + ".")) return std::string(mark) + caller + message.substr(mark.size());
    return "[" + caller + "] " + message;
}

}  // namespace

void Log::forgetEarlierRun(platform::Platform& platform) {
    if (!platform.files->remove(platform::Folder::storage, fileName))
        base::Trace::write(base::LogLevel::warning, "Unable to delete log file.");
}

Log::Log(platform::Platform& platform, std::string_view name) : platform_(platform) {
    base::Trace::to([this](base::LogLevel level, std::string_view line) {
        if (level == base::LogLevel::error) return error(line);
        if (level == base::LogLevel::warning) return warning(line);
        info(line);
    });
    fileOpen_ = platform.files->append(platform::Folder::storage, fileName, "");
    if (!fileOpen_) info("Unable to log to file: " + std::string(fileName));
    info(std::string(name) + ".<init>");
}

Log::~Log() {
    if (!pending_.empty()) write();
    base::Trace::to({});
}

void Log::init(bool showTime, bool showLineNumbers, bool echo, Console console, bool mobile) {
    if (configured_) return;
    showTime_ = showTime;
    showLineNumbers_ = showLineNumbers;
    echo_ = echo;
    console_ = std::move(console);
    if (!mobile && console_.singleLine) std::exchange(console_.singleLine, nullptr)->removeFromParent();
    configured_ = true;
    for (const Line& line : std::exchange(early_, {}))
        if (const auto text = format(line)) show(*text);
}

void Log::info(std::string_view message, const Caller& caller, std::string_view) {
    Line line{std::string(message), caller.name(), ++lineCount_, platform_.time->sinceStart()};
    const auto text = format(line);
    if (text && configured_) show(*text);
    if (text && !configured_) early_.push_back(std::move(line));
    if (text) appendMessageToLog(*text);
    if (early_.size() > mostEarlyLines) early_.erase(early_.begin(), early_.end() - keptEarlyLines);
}

void Log::warning(std::string_view message, const Caller& caller, std::string_view) { urgent("! " + std::string(message), caller); }
void Log::error(std::string_view message, const Caller& caller, std::string_view) { urgent("!!! " + std::string(message), caller); }

void Log::handleError(const std::exception& problem) {
    error(std::string(".handleError: ") + problem.what() + "  " + StringUtils::getStackTrace(), this);
}

// What goes wrong before the console is there may be the last thing that is said: the developer sees it at once.
void Log::urgent(const std::string& message, const Caller& caller) {
    if (!configured_ && developer) developer(withCaller(message, caller.name()));
    if (complain)
        complain(withCaller(message, caller.name()));
    else if (!fileOpen_)
        std::fprintf(stderr, "%s\n", message.c_str());
    info(message, caller);
}

std::optional<std::string> Log::format(const Line& line) const {
    const std::string body = withCaller(line.message, line.caller);
    if (!logFilter.empty() && !base::startsWith(body, "!") && !base::contains(body, logFilter)) return {};
    std::string text;
    if (showTime_) text += "[" + base::numberToText(line.time) + "] ";
    if (showLineNumbers_) text += base::numberToText(std::int64_t{line.number}) + " ";
    return text + body;
}

void Log::show(const std::string& line) {
    if (echo_ && developer) developer(line);
    if (console_.singleLine) console_.singleLine->setText(line);
    if (console_.append) console_.append(line);
}

// A line goes out at once when nothing was written lately; the others wait and go out together.
void Log::appendMessageToLog(std::string_view line) {
    if (!fileOpen_) return;
    pending_ += line;
    pending_ += '\n';
    if (!writing_) write();
}

void Log::write() {
    writing_ = true;
    fileOpen_ = false;  // the file can't hold why it fails
    fileOpen_ = platform_.files->append(platform::Folder::storage, fileName, std::exchange(pending_, {}));
    if (fileOpen_)
        rhythm_ = platform_.timers->after(writePause, base::on<&Log::writeEnded>(this));
    else
        pending_.clear();
}

void Log::writeEnded() {
    if (pending_.empty())
        writing_ = false;
    else
        rhythm_ = platform_.timers->after(writePause, base::on<&Log::write>(this));
}

}  // namespace frame
