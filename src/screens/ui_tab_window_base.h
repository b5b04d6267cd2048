#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "screens/clip_event_handler.h"

namespace screens {

// One of the panels that a popup shows under its tabs. It fills its part of the popup's clip, hears the taps there, and lets go of all
// that it has connected when another tab is chosen. The popup hands it what it doesn't deal with itself.
class UITabWindowBase : public base::Object {
public:
    explicit UITabWindowBase(ClipEventHandler& parent) : parent_(parent) {}

    virtual void init(stage::Container& clip) { clip_ = &clip; }  // it shows from now on
    virtual void destroy();                                       // until it is told so again
    virtual bool selectItem(std::string_view) { return false; }   // true: the tap was its own
    virtual void selectRowData(const content::BaseVO&, stage::DisplayObject&) {}
    virtual std::vector<std::string> getAssetList() const { return {}; }  // art that must be there first

protected:
    stage::Clip* connectButton(std::string_view name, stage::Container* container = nullptr);
    void connectRowData(stage::DisplayObject& object, const content::BaseVO& row);
    void disconnect(stage::DisplayObject& object);

    ClipEventHandler& parent_;
    stage::Container* clip_ = nullptr;

private:
    std::vector<std::shared_ptr<stage::DisplayObject>> connected_;
};

}  // namespace screens
