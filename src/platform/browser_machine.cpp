#include <emscripten.h>

#include <cstdlib>
#include <memory>

#include "platform/device.h"

namespace {

EM_JS(char*, browserLanguage, (), { return stringToNewUTF8(navigator.language || ""); });  // the caller frees it
EM_JS(bool, browserIsOnline, (), { return navigator.onLine; });

}  // namespace

namespace platform {

std::string systemLocale() {
    const std::unique_ptr<char, decltype(&std::free)> language(browserLanguage(), &std::free);
    return language.get();
}

// A browser tells only whether there is any network.
std::vector<NetworkInterface> NetworkInfo::findInterfaces() const {
    return {{.name = "browser", .active = forced_.value_or(serverIsLocal_ || browserIsOnline())}};
}

}  // namespace platform
