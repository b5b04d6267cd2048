#include "start/session_locale.h"

#include "base/encoding.h"

namespace start {

SessionLocale SessionLocale::choose(std::string_view localeFile, const platform::DeviceProfile& device, bool followDevice,
                                    std::string_view usualPrivacyURL, frame::ILog& log) {
    SessionLocale locale{.privacyURL = std::string(usualPrivacyURL)};
    try {
        const base::Value file = base::parseJson(localeFile);
        if (!file["default"].isText()) throw base::ParseError("no default");
        locale.language = file["default"].text();
        const bool knowsIt = file["locales"].has(device.language);
        if (followDevice && !knowsIt) log.warning("Main() unsupported language: " + device.localeId + " defaulting to " + locale.language);
        platform::DeviceProfile usual;
        usual.speak(locale.language);
        const bool asDevice = followDevice && knowsIt;
        const base::Value row = (asDevice ? device : usual).localeIn(file);
        locale.numbers = row["realID"].textOr(locale.numbers);
        locale.currency = row["currency"].textOr(locale.currency);
        if (!asDevice) return locale;
        locale.language = row["patchID"].textOr(locale.language);
        locale.privacyURL = row["privacyURL"].textOr(locale.privacyURL);
    } catch (const base::ParseError&) {
        log.warning("Main() error trying to detect language, defaulting to " + locale.language);
    }
    return locale;
}

}  // namespace start
