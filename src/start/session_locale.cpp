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
        if (!followDevice) return locale;

        if (!file["locales"].has(device.language)) {
            log.warning("Main() unsupported language: " + device.localeId + " defaulting to " + locale.language);
            return locale;
        }
        const std::size_t region = device.localeId.find('-');
        const std::string wanted = device.language + (region == std::string::npos ? "" : "_" + device.localeId.substr(region + 1));
        const base::Value& supported = file["locales"][device.language]["supported"];
        base::Value chosen = supported[0];
        for (const base::Value& entry : supported.items())
            if (entry["realID"].text() == wanted) {
                chosen = entry;
                break;
            }
        locale.language = chosen["patchID"].textOr(locale.language);
        locale.privacyURL = chosen["privacyURL"].textOr(locale.privacyURL);
    } catch (const base::ParseError&) {
        log.warning("Main() error trying to detect language, defaulting to " + locale.language);
    }
    return locale;
}

}  // namespace start
