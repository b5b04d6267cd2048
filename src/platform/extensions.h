#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/listener_list.h"
#include "base/value.h"

namespace platform {

// The native half of a feature that lives outside the game: purchases, push messages, social networks. Called by name; answers
// at once, and later with status events (code, level) between frames.
class Extension {
public:
    virtual ~Extension() = default;
    virtual base::Value call(std::string_view function, const base::Value::List& arguments) = 0;
    base::ListenerList<void(const std::string& code, const std::string& level)> status;
};

class Extensions {
public:
    using Make = std::function<std::shared_ptr<Extension>(std::string_view contextType)>;
    void add(std::string id, Make make) { makers_[std::move(id)] = std::move(make); }
    std::shared_ptr<Extension> open(std::string_view id, std::string_view contextType = {}) const;  // null when this machine has none

private:
    std::map<std::string, Make, std::less<>> makers_;
};

// The web page around the game. There is none on phones and desktops.
class HostPage {
public:
    virtual ~HostPage() = default;
    virtual bool available() const { return false; }
    virtual base::Value call(std::string_view, const base::Value::List&) { return {}; }
};

}  // namespace platform
