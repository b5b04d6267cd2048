#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "screens/ui_tab_window_base.h"

namespace screens {

// A popup whose tabs show a panel each, one at a time. The content says which tabs there are, in which order, and what their buttons
// show (the sheets "TabGroup" and "Tab"); the popup says which panel belongs to a type of tab. See "How to add a tabbed popup" in
// ARCHITECTURE.md.
class TabbedPopup : public ClipEventHandler {
public:
    using Panel = std::shared_ptr<UITabWindowBase>;

    TabbedPopup(game::CorvaneContext& context, PopupDescription description, std::string tabGroup = {})
        : ClipEventHandler(context, std::move(description)), tabGroup_(std::move(tabGroup)) {}

    // On the tab of this type, written in any case, or on the first one. When it is open already, it goes there.
    void open(std::string_view tabType = {});
    void goToTab(std::string_view tabType);  // in the next frame, as by a tap: a panel may ask for it while it is being built
    void updateSaleBadges();                 // asks anew what is on sale

    void selectItemObj(stage::DisplayObject& object) override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;
    std::vector<std::string> getAssetList() override;

protected:
    struct PanelType {
        std::string type;  // of a tab
        std::function<Panel()> make;
        std::function<bool()> shown = {};   // false: the tab is left out, and the others move up
        std::function<bool()> onSale = {};  // true: its button has a badge
    };
    std::vector<PanelType> panels_;  // written by the constructor

    struct Tab {
        std::string type, button;  // how others ask for it, and the name of its button in the clip
        Panel panel = nullptr;
        std::string image = {}, title = {};  // on the button, and above the panel
        std::string frame = {};              // of `pages`, where it has one for each tab
        std::function<bool()> onSale = {};
    };
    // Asked for each time that it opens. A popup whose tabs aren't rows of the content makes them itself.
    virtual std::vector<Tab> makeTabs();
    virtual stage::Clip* pages() const { return clip(); }  // has the frames of the tabs
    // Another panel than before? Then it takes the place of the one that shows.
    virtual Panel panelOf(const Tab& tab) { return tab.panel; }
    void showPanel(Panel panel);  // null: none
    const Panel& panel() const { return panel_; }

    // Whoever overrides these calls them, too.
    void initEveryTime() override;
    void removeConnections() override;
    bool pressOwnButton(std::string_view name) override;

private:
    void connectTabs();
    void choose(const Tab& tab);
    const Tab* find(std::string_view tabType) const;
    void goToWanted();

    const std::string tabGroup_;
    std::vector<Tab> tabs_;
    std::string wanted_;
    Panel panel_;  // that shows
};

}  // namespace screens
