#pragma once
#include "outside/world.h"

namespace outside {

// Where campaigns are counted. It writes one line for each event, and sends nothing anywhere.
class Attribution : public Half {
public:
    base::Value call(std::string_view function, const base::Value::List& arguments) override;
};

// The share sheet. It has nobody to share with: what it is given goes to the clipboard, and it says so.
class Share : public Half {
public:
    explicit Share(World& world) : world_(world) {}
    base::Value call(std::string_view function, const base::Value::List& arguments) override;  // "share": title, text, picture's name

private:
    World& world_;
};

}  // namespace outside
