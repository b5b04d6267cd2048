#pragma once
#include "screens/clip_event_handler.h"

namespace screens {

// The base of the panels that a popup shows under its tabs. A panel is written like a popup: its constructor says which buttons there
// are, and `initEveryTime` fills in the rest. It works on the popup's clip, and all that it has connected is let go when another tab is
// chosen. See "How to add a tabbed popup" in ARCHITECTURE.md.
class UITabWindowBase : public Page {
public:
    explicit UITabWindowBase(ClipEventHandler& popup) : Page(popup.context()), parent_(popup) {}

    void init(stage::Clip& clip);  // it shows from now on,
    void destroy();                // until it is told so again

    void slideOutThenClose(base::Callback<void()> then = {}) override { parent_.slideOutThenClose(std::move(then)); }
    void close() override { parent_.close(); }
    bool selectItem(std::string_view name) override { return pressOwnButton(name); }
    void selectItemObj(stage::DisplayObject&) override {}
    void selectRowData(const content::BaseVO&, stage::DisplayObject&) override {}
    PopupMouseControl& control() override { return parent_.control(); }

protected:
    ClipEventHandler& parent_;
};

using IUITabWindow = UITabWindowBase;

}  // namespace screens
