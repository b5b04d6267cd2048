#include "debug/command_line.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "hub/central_hub.h"
#include "platform/fonts.h"
#include "platform/platform.h"
#include "platform/window.h"

namespace debug {
namespace {

[[noreturn]] void refuse(const std::string& sentence) { throw std::runtime_error(sentence + " Try --help."); }

struct Option {
    const char* name;
    const char* value;  // what follows it; empty for a switch
    const char* help;
    void (*take)(Options&, const std::string& value);
};

const Option table[] = {
    {"--device", "desktop|android|ios|web|webtouch", "play as this kind of device; F12 shows what can happen to a phone",
     [](Options& options, const std::string& value) {
         const auto profile = platform::DeviceProfile::named(value);
         if (!profile) refuse("There is no device \"" + value + "\".");
         options.device = *profile;
     }},
    {"--language", "de", "play in this language instead of the system's",
     [](Options& options, const std::string& value) {
         platform::DeviceProfile device{.language = ""};
         device.speak(value);
         if (device.language.empty()) refuse("\"" + value + "\" is no language like \"de\" or \"en_US\".");
         options.language = value;
     }},
    {"--server", "URL", "use the game server at this address instead of the one inside the program",
     [](Options& options, const std::string& value) {
         if (!value.starts_with("http://") && !value.starts_with("https://")) refuse("A server's address begins with http:// or https://.");
         options.server = value.ends_with('/') ? value : value + "/";
     }},
    {"--level", "UID", "begin in this level, land001_lvl0003, with all that the way there gives",
     [](Options& options, const std::string& value) { options.level = value; }},
    {"--popup", "NAME", "open this popup: settings, pause, success. A wrong name lists them all",
     [](Options& options, const std::string& value) { options.popup = value; }},
    {"--bot", "", "let the levels play themselves", [](Options& options, const std::string&) { options.bot = true; }},
    {"--headless", "", "run without window and sound, as fast as it goes",
     [](Options& options, const std::string&) { options.headless = true; }},
    {"--shot", "FILE.png", "take a picture of the first screen and end",
     [](Options& options, const std::string& value) { options.shot = value; }},
    {"--script", "FILE", "do what this file says: taps, waits, pictures",
     [](Options& options, const std::string& value) { options.script = value; }},
    {"--speed", "N", "let time pass N times as fast",
     [](Options& options, const std::string& value) {
         options.speed = base::wholeNumber(value);
         if (!(options.speed >= 0.1 && options.speed <= 100)) refuse("The speed is a number from 0.1 to 100.");
     }},
    {"--fresh", "", "begin as a new player; what was reached before is gone",
     [](Options& options, const std::string&) { options.fresh = true; }},
    {"--date", "2030/01/11", "with --headless: begin on this day, to see what is on offer then",
     [](Options& options, const std::string& value) {
         const auto date = base::getUTCTime(value);
         if (!date || *date < base::SteppedTime().sinceEpoch())
             refuse("A date looks like 2030/01/11; earlier ones than 2030/01/02 don't work.");
         options.date = *date;
     }},
    {"--size", "1280x960", "size of the window",
     [](Options& options, const std::string& value) {
         const std::vector<std::string> sides = base::split(value, "x");
         if (sides.size() == 2) {
             options.width = base::parseInt(sides[0]);
             options.height = base::parseInt(sides[1]);
         }
         if (sides.size() != 2 || options.width < 320 || options.height < 200 || options.width > 8192 || options.height > 8192)
             refuse("A size looks like 1280x960.");
     }},
    {"--browser", "", "as the first word of ./play: build the page, serve it on this machine and open it in the browser",
     [](Options&, const std::string&) { refuse("The page is opened by ./play --browser."); }},
    {"--site", "", "likewise: on a site with accounts, friends and a shop",
     [](Options&, const std::string&) { refuse("The site is opened by ./play --site."); }},
    {"--help", "", "say all this", [](Options& options, const std::string&) { options.help = true; }},
};

}  // namespace

Options readCommandLine(const std::vector<std::string>& arguments) {
    Options options;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string name = arguments[i].substr(0, arguments[i].find('='));
        const Option* option = nullptr;
        for (const Option& candidate : table)
            if (candidate.name == name) option = &candidate;
        if (!option) refuse("There is no option \"" + arguments[i] + "\".");
        std::string value;
        if (*option->value) {
            if (name.size() < arguments[i].size())
                value = arguments[i].substr(name.size() + 1);
            else if (i + 1 < arguments.size())
                value = arguments[++i];
            if (value.empty()) refuse(name + " needs a value: " + option->value + ".");
        }
        option->take(options, value);
    }
    options.device.speak(!options.language.empty() || options.headless ? options.language : platform::systemLocale());
    return options;
}

std::string helpText() {
    std::string text = "Zestoria: cook against the clock.\n\n";
    for (const Option& option : table) {
        std::string line = std::string("  ") + option.name + (*option.value ? " " : "") + option.value;
        line.resize(std::max<std::size_t>(line.size() + 2, 36), ' ');
        text += line + option.help + "\n";
    }
    return text;
}

std::unique_ptr<platform::Platform> openHeadless(const Options& options) {
    hub::CentralHub::instance(hub::deviceBuild).log()->logLevel = hub::FormattedLogger::LOGLEVEL_WARN;  // nobody reads along
    auto platform = platform::Platform::headless();
    if (options.date > 0) static_cast<base::SteppedTime&>(*platform->time).sleep(options.date - platform->time->sinceEpoch());
    if (!options.server.empty()) platform->secureRandomBytes = base::secureRandomBytes;  // it remembers the players of earlier runs
    platform->stage = stage::Stage::make(stage::Stage::standardWidth, platform::stageHeightFor(options.width, options.height));
    platform->device = options.device;
    platform->device.screenHeight = platform->stage->stageHeight();
    stage::TextField::useFonts(platform::openFonts(*platform->files));
    return platform;
}

void complain(std::string_view line) { std::fprintf(stderr, "%.*s\n", static_cast<int>(line.size()), line.data()); }

}  // namespace debug
