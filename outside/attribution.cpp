#include "outside/attribution.h"

#include "base/log.h"
#include "base/masked.h"
#include "outside/paint.h"

namespace outside {

base::Value Attribution::call(std::string_view function, const base::Value::List& arguments) {
    const std::string what = function == "trackEvent" && !arguments.empty() ? " " + base::masked(arguments[0]) : "";
    base::Trace::write(base::LogLevel::info, "Attribution: " + std::string(function) + what);
    return {};
}

base::Value Share::call(std::string_view function, const base::Value::List& arguments) {
    if (function != "share" || arguments.size() < 2) return {};
    platform::Dialog sheet{arguments[0].text(), arguments[1].text(), {world_.say("OK")}, {}};
    sheet.from = world_.say("Test share sheet: the text is in your clipboard now");
    if (arguments.size() > 2) sheet.picture = paint::picture(world_.platform, arguments[2].text(), {0, 0, 260, 260});
    if (!arguments[1].text().empty()) world_.platform.application->setClipboard(arguments[1].text());
    world_.platform.dialogs->show(std::move(sheet));
    return world_.now(function, true);
}

}  // namespace outside
