#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/listener_list.h"
#include "base/value.h"

namespace platform {

// What others have written, called by name. It may lack any function, and any may fail: the game must be able to go on without.
class Neighbour {
public:
    virtual ~Neighbour() = default;
    virtual base::Value call(std::string_view function, const base::Value::List& arguments) = 0;  // throws what it likes

    // These two log a failure instead.
    base::Value ask(std::string_view function, const base::Value::List& arguments = {});  // answers none then
    bool tell(std::string_view function, const base::Value::List& arguments = {});        // whether it went through
};

// The native half of a feature that lives outside the game: purchases, push messages, social networks. It answers at once, and later
// with status events (code, level) between frames.
class Extension : public Neighbour {
public:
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
class HostPage : public Neighbour {
public:
    using Function = std::function<base::Value(const base::Value::List& arguments)>;

    virtual bool available() const { return false; }
    virtual bool has(std::string_view /*function*/) const { return available(); }  // else the game doesn't offer to do it
    // Throws std::runtime_error when there is no page, when it has no such function, and when that one fails.
    base::Value call(std::string_view function, const base::Value::List& arguments) override;

    // What the page may call in the game. The same name again takes the place of the earlier function; an empty one takes it back.
    void offer(std::string_view name, Function function) { offered_.insert_or_assign(std::string(name), std::move(function)); }
    base::Value callGame(std::string_view name, const base::Value::List& arguments) const;  // throws likewise

private:
    std::map<std::string, Function, std::less<>> offered_;
};

}  // namespace platform
