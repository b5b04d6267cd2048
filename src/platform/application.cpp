#include "platform/application.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"

namespace platform {

void Application::focusChanged(bool inForeground) {
    focus_ = inForeground;
    look();
}

void Application::look() {
    const bool now = focus_ && !away_.held();
    if (std::exchange(foreground_, now) != now) (now ? activated : deactivated).call();
}

void Application::quit(int exitCode) {
    if (quitAsked()) return;
    exitCode_ = exitCode;
    quitAskedAt_ = time_.sinceStart();
    quitting.call();
}

bool Application::ended() const {
    constexpr std::int64_t patience = 2000;
    return quitAsked() && (hold_.use_count() == 1 || time_.sinceStart() - quitAskedAt_ >= patience);
}

bool Application::openAddress(std::string_view address) {
    constexpr std::string_view allowed[] = {"http://", "https://", "mailto:", "market://", "itms-apps://", "amzn://"};
    const std::string start = base::lowerCase(address.substr(0, 16));
    std::string written;  // a mail's text comes with its line ends and letters as they are
    for (const char c : address)
        written += c > ' ' && c < 0x7f && c != '"' && c != '<' && c != '>' ? std::string(1, c) : base::uriEncode({&c, 1});
    const auto begins = [&](std::string_view scheme) { return base::startsWith(start, scheme); };
    if (std::any_of(std::begin(allowed), std::end(allowed), begins) && launch(written)) return true;
    base::Trace::write(base::LogLevel::warning, "This address is not opened: " + std::string(address.substr(0, address.find('?'))));
    return false;
}

}  // namespace platform
