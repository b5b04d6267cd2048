#pragma once
#include <string>
#include <string_view>

#include "frame/ilog.h"
#include "platform/device.h"

namespace start {

// In which language this session speaks, how it writes numbers and prices, and where its privacy policy stands.
struct SessionLocale {
    std::string language = "en_US", numbers = language, currency = "USD", privacyURL;

    // By the languages of "locale.json": that of the device, if the game has it and `followDevice` is set, else the default one.
    static SessionLocale choose(std::string_view localeFile, const platform::DeviceProfile& device, bool followDevice,
                                std::string_view usualPrivacyURL, frame::ILog& log);
};

}  // namespace start
