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
    using Function = std::function<base::Value(const base::Value::List& arguments)>;

    virtual ~HostPage() = default;
    virtual bool available() const { return false; }
    // Throws std::runtime_error when there is no page, when it has no such function, and when that one fails.
    virtual base::Value call(std::string_view function, const base::Value::List& arguments);

    // What the page may call in the game. The same name again takes the place of the earlier function; an empty one takes it back.
    void offer(std::string_view name, Function function) { offered_.insert_or_assign(std::string(name), std::move(function)); }
    base::Value callGame(std::string_view name, const base::Value::List& arguments) const;  // throws likewise

private:
    std::map<std::string, Function, std::less<>> offered_;
};

}  // namespace platform
