#pragma once
#include <string>

#include "frame/system_context.h"

namespace assets {
struct LoadItem;
}

namespace reel {

// Runs a scene script whenever the key event "next.demo" names one: "intro" is reel/intro.xml. The start parameter "xml" names a
// first one, xml/intro.xml.
class SimpleDemoManager : public base::Object {
public:
    explicit SimpleDemoManager(frame::SystemContext& context) : context_(context) {}
    ~SimpleDemoManager() override;
    void start(std::string first = {});  // a script to begin with

private:
    std::string addressOf(const std::string& name) const;  // empty when there is no such script
    void load(const std::string& url);
    void putItem(const assets::LoadItem& item);
    void watchNextDemo(const std::string& key, const base::Value& name);

    frame::SystemContext& context_;
};

}  // namespace reel
