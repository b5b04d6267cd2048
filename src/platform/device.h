#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"

namespace platform {

// What the game knows about the machine it runs on. `--device` picks one; the same build plays all of them.
struct DeviceProfile {
    std::string name = "desktop";        // desktop, android, ios, web
    std::string manufacturer = "Linux";  // "iOS" or "Android" in it name a phone's platform
    std::string operatingSystem = "Linux";
    std::string processor = "x86";   // of every desktop, whatever is in it: the game tells desktops by it
    std::string language = "en";     // two letters
    std::string localeId = "en-US";  // language and region
    std::string runtimeVersion = "1.0";
    std::string appId = "com.tessel.zestoria";
    std::string appVersion = "1.0.0";
    double screenWidth = 2048, screenHeight = 1536, dotsPerInch = 160;  // of the window, in units of the stage
    double pixelAspectRatio = 1;                                        // width by height
    std::string colourMode = "color", touchType = "none";               // or "finger": taps mean what they nearly meet, too
    bool debugger = false;                                              // a runtime that lets developers look into it
    bool endsUnseen = isPhone();                                        // in the background the system may end the game without a word
    bool mobileVersion = true, mobileSim = false, webVersion = false;
    bool isPage = webVersion;  // in a browser, with a site around it or without

    bool isPhone() const { return name == "android" || name == "ios"; }  // or a tablet
    static std::optional<DeviceProfile> named(std::string_view name);
    // From "de", "de_AT.UTF-8" or "pt-BR"; anything else changes nothing.
    void speak(std::string_view locale);
    // Its row of "locale.json", by the region or else by the language. None when the game doesn't speak it.
    base::Value localeIn(const base::Value& file) const;
};

std::string systemLocale();  // "de_DE.UTF-8"; "" when nobody has said

struct NetworkInterface {
    std::string name, displayName, hardwareAddress;
    int mtu = 1500;
    bool active = false;
};

// Real interfaces, or what a test forces. The loopback counts only while the configured server is on this machine.
class NetworkInfo {
public:
    std::vector<NetworkInterface> findInterfaces() const;
    void force(std::optional<bool> up) { forced_ = up; }
    void setServerIsLocal(bool local) { serverIsLocal_ = local; }

private:
    std::optional<bool> forced_;
    bool serverIsLocal_ = true;
};

}  // namespace platform
