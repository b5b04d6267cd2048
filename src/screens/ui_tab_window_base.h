#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "screens/clip_event_handler.h"

namespace screens {

// One of the panels that a popup shows under its tabs. It fills its part of the popup's clip and hears the taps there that the popup
// doesn't deal with itself.
class IUITabWindow : public base::Object {
public:
    virtual void init(stage::Container& clip) = 0;                                      // it shows from now on
    virtual void destroy() = 0;                                                         // until it is told so again
    virtual bool selectItem(std::string_view name) = 0;                                 // true: the tap was its own
    virtual void selectRowData(const content::BaseVO& row, stage::DisplayObject&) = 0;  // that it has connected
    virtual std::vector<std::string> getAssetList() const = 0;                          // art that must be there first
};

// The base of them all. It lets go of all that the panel has connected when another tab is chosen.
class UITabWindowBase : public IUITabWindow {
public:
    explicit UITabWindowBase(ClipEventHandler& parent) : parent_(parent) {}

    void init(stage::Container& clip) override { clip_ = &clip; }
    void destroy() override;
    bool selectItem(std::string_view) override { return false; }
    void selectRowData(const content::BaseVO&, stage::DisplayObject&) override {}
    std::vector<std::string> getAssetList() const override { return {}; }

protected:
    // Without a container the name is looked for in the whole clip.
    stage::Clip* connectButton(std::string_view name, stage::Container* container = nullptr);
    void diconnectButton(std::string_view name, stage::Container* container = nullptr);
    void connectRowData(stage::DisplayObject& object, const content::BaseVO& row);
    void disconnectRowData(stage::DisplayObject& object);
    void disconnectAllButtons();
    void disconnectAllRowData();

    ClipEventHandler& parent_;
    stage::Container* clip_ = nullptr;

private:
    void disconnectButton(stage::DisplayObject& button);

    std::vector<std::shared_ptr<stage::DisplayObject>> buttons_, rows_;  // the newest last
};

}  // namespace screens
