/*
 * Picks a device profile by name, sets its language from a locale string and finds the matching
 * row in the locale file. `speak` writes the two fields that `localeIn` reads, so it has to come
 * first.
 */
#include "platform/device.h"

#include "base/text.h"

namespace platform {

std::optional<DeviceProfile> DeviceProfile::named(std::string_view name) {
    // `endsUnseen` and `isPage` follow from the name and `webVersion` given here; the empty entry
    // is the desktop.
    const DeviceProfile profiles[] = {
        {},
        {.name = "android", .manufacturer = "Android", .operatingSystem = "Android 9", .processor = "ARM", .touchType = "finger"},
        {.name = "ios", .manufacturer = "iOS", .operatingSystem = "iPhone OS 9.3.1 iPad4,1", .processor = "ARM", .touchType = "finger"},
        {.name = "web", .mobileVersion = false, .webVersion = true},
        {.name = "webtouch", .touchType = "finger", .webVersion = true},
    };
    for (const DeviceProfile& profile : profiles)
        if (profile.name == name) return profile;
    return std::nullopt;
}

void DeviceProfile::speak(std::string_view locale) {
    // "de_AT.UTF-8" loses its ending and becomes "de-AT", with the code "de".
    const std::string id = base::replaceAll(locale.substr(0, locale.find_first_of(".@")), "_", "-");
    const std::string code = id.substr(0, id.find('-'));
    // "C" and "POSIX" end here, with both fields unchanged.
    if (code.size() != 2 || code.find_first_not_of("abcdefghijklmnopqrstuvwxyz") != std::string::npos) return;
    language = code;
    localeId = id;
}

base::Value DeviceProfile::localeIn(const base::Value& file) const {
    const std::size_t region = localeId.find('-');
    // The file joins with an underscore: "de-AT" looks for "de_AT", a bare "de" for "de".
    const std::string wanted = language + (region == std::string::npos ? "" : "_" + localeId.substr(region + 1));
    const base::Value& supported = file["locales"][language]["supported"];
    for (const base::Value& row : supported.items())
        if (row["realID"].text() == wanted) return row;
    return supported[0];
}

}  // namespace platform
