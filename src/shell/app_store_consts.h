#pragma once
#include <string>

namespace shell {

// A store through which the game reaches people. Everything that differs by store is looked up with one of these texts.
struct AppStore {
    std::string code;         // two rows with the same code are the same store
    std::string name;         // the vendor of a purchase's receipt
    std::string suffix;       // its sections in "config-app.json" and its rows in the content
    std::string network;      // for analytics
    std::string viewNetwork;  // likewise
    std::string biPrefix;     // of the analytics logger

    friend bool operator==(const AppStore& a, const AppStore& b) { return a.code == b.code; }
};

namespace AppStoreConsts {
inline constexpr const char* APP_STORE = "appStore";  // reserved
inline const AppStore iTunes{"i", "apple", "ios", "i", "i", "ios"};
inline const AppStore googlePlay{"gp", "googleV3", "gp", "a", "a", "android"};
inline const AppStore amazon{"am", "amazon", "amz", "z", "z", "amazon"};
inline const AppStore mockStore{"mk", "mockStore", "mock", "mock", "mock", "mock"};
inline const AppStore facebook{"fb", "facebook", "fb", "f", "p", "web"};
}  // namespace AppStoreConsts

}  // namespace shell
