// What the game asks the machine about itself.
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>

#include <cstdlib>
#include <fstream>
#include <memory>

#include "base/encoding.h"
#include "base/log.h"
#include "platform/device.h"

namespace platform {

// The first variable that is set and not empty decides, in the order POSIX gives them. With only
// LANG=de_DE.UTF-8 set, the whole text comes back, encoding included.
std::string systemLocale() {
    for (const char* const name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* const value = std::getenv(name); value && *value) return value;
    return {};
}

// A forced state replaces the search altogether.
std::vector<NetworkInterface> NetworkInfo::findInterfaces() const {
    if (forced_) return {{.name = "forced", .active = *forced_}};
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) {
        base::Trace::write(base::LogLevel::info, "Assume we have internet if the connection tester itself has problems.");
        return {{.name = "unknown", .active = true}};
    }
    // Frees the list on each way out; the result keeps its own copies of the names.
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> all(first, freeifaddrs);
    std::vector<NetworkInterface> result;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) continue;  // each interface has exactly one of these
        const auto& hardware = *reinterpret_cast<const sockaddr_ll*>(entry->ifa_addr);
        // IFF_UP says that the interface is switched on, IFF_RUNNING that it can carry data.
        // Loopback counts as active only when the server is local.
        const bool running = (entry->ifa_flags & IFF_UP) && (entry->ifa_flags & IFF_RUNNING);
        NetworkInterface found{.name = entry->ifa_name,
                               .displayName = entry->ifa_name,
                               .active = running && (serverIsLocal_ || !(entry->ifa_flags & IFF_LOOPBACK))};
        // sll_addr has room for eight bytes, whatever sll_halen says; the six of an Ethernet card
        // are used whole.
        found.hardwareAddress =
            base::hexEncode({reinterpret_cast<const char*>(hardware.sll_addr), std::min<std::size_t>(hardware.sll_halen, 8)});
        // If the file can't be opened, mtu keeps its default.
        std::ifstream("/sys/class/net/" + found.name + "/mtu") >> found.mtu;
        result.push_back(std::move(found));
    }
    return result;
}

}  // namespace platform
