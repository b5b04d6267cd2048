#include <emscripten.h>

#include "platform/device.h"

namespace {

EM_JS(bool, browserIsOnline, (), { return navigator.onLine; });

}  // namespace

namespace platform {

std::string systemLocale() { return ""; }  // browser/package.js says it on the command line

// A browser tells only whether there is any network.
std::vector<NetworkInterface> NetworkInfo::findInterfaces() const {
    return {{.name = "browser", .active = forced_.value_or(serverIsLocal_ || browserIsOnline())}};
}

}  // namespace platform
