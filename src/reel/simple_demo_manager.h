#pragma once
#include <string>

#include "frame/system_context.h"

namespace reel {

// Runs a scene script whenever the key event "next.demo" names one: "intro" is reel/intro.xml. The start parameter "xml" names a
// first one, xml/intro.xml.
class SimpleDemoManager : public base::Object {
public:
    explicit SimpleDemoManager(frame::SystemContext& context) : context_(context) {}
    ~SimpleDemoManager() override;
    void start();
    bool run(const std::string& file);  // false when there is no such file

private:
    void watchNextDemo(const std::string& key, const base::Value& name);

    frame::SystemContext& context_;
};

}  // namespace reel
