#include "screens/tabbed_popup.h"

#include <algorithm>
#include <stdexcept>

#include "assets/ui_factory.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/clock.h"

namespace screens {

using clips::FindChild::byName;

namespace {

constexpr const char *buttonPrefix = "btn_tab", *platePrefix = "bank_tab_off_", *badgeClip = "component_anim_burst_sale_sm";

}  // namespace

void TabbedPopup::open(std::string_view tabType) {
    if (isVisible()) return goToTab(tabType);
    wanted_ = tabType;
    ClipEventHandler::open();
}

void TabbedPopup::goToTab(std::string_view tabType) {
    wanted_ = tabType;
    context_.clock->schedule(base::on<&TabbedPopup::goToWanted>(this), 0);
}

// One that still waits for its pictures opens there anyway.
void TabbedPopup::goToWanted() {
    const Tab* const tab = find(wanted_);
    if (!tab || !isVisible() || !clip() || !clip()->stage()) return;
    selectItem(tab->button);
}

const TabbedPopup::Tab* TabbedPopup::find(std::string_view tabType) const {
    if (tabType.empty()) return tabs_.empty() ? nullptr : &tabs_.front();
    const auto tab = std::ranges::find(tabs_, base::lowerCase(tabType), [](const Tab& one) { return base::lowerCase(one.type); });
    return tab == tabs_.end() ? nullptr : &*tab;
}

std::vector<TabbedPopup::Tab> TabbedPopup::makeTabs() {
    const auto* const group = context_.metaData->find<content::TabGroupVO>(tabGroup_);
    if (!group) throw std::runtime_error(description_.id + ": tabUID " + tabGroup_ + " does not exist in metadata");
    std::vector<Tab> tabs;
    for (const std::string& uid : group->tabs) {
        const auto& row = context_.metaData->get<content::TabVO>(uid);
        const auto panel = std::ranges::find(panels_, row.type, &PanelType::type);
        if (panel == panels_.end())
            context_.log->warning(".makeTabs: " + uid + " has the type \"" + row.type + "\", which has no panel", this);
        else if (!panel->shown || panel->shown())
            tabs.push_back({.type = row.type,
                            .button = buttonPrefix + std::to_string(tabs.size() + 1),
                            .panel = panel->make(),
                            .image = row.image,
                            .title = row.title,
                            .frame = uid,
                            .onSale = panel->onSale});
    }
    return tabs;
}

std::vector<std::string> TabbedPopup::getAssetList() {
    tabs_ = makeTabs();
    std::vector<std::string> pictures;
    for (const Tab& tab : tabs_)
        if (tab.panel) std::ranges::copy(tab.panel->getAssetList(), std::back_inserter(pictures));
    return pictures;
}

void TabbedPopup::initEveryTime() {
    connectTabs();
    if (const Tab* const tab = find(wanted_)) choose(*tab);
}

void TabbedPopup::connectTabs() {
    for (int i = 1;; ++i) {
        auto* const spare = byName(buttonPrefix + std::to_string(i), clip());
        if (!spare) break;
        ScreenArt::showDob(spare, false);
        ScreenArt::showDob(byName(platePrefix + std::to_string(i), clip()), false);
    }
    for (const Tab& tab : tabs_) {
        stage::Clip* const button = connectTab(tab.button);
        if (!button) continue;
        button->visible = true;
        if (!tab.image.empty()) setIcon("img_container", tab.image, button);
        if (tab.button.starts_with(buttonPrefix))
            ScreenArt::showDob(byName(platePrefix + tab.button.substr(std::string_view(buttonPrefix).size()), clip()), true);
    }
    updateSaleBadges();
}

void TabbedPopup::updateSaleBadges() {
    for (const Tab& tab : tabs_) {
        auto* const button = byName<stage::Clip>(tab.button, clip());
        ScreenArt::removeChild(badgeClip, button);
        const auto badge = button && tab.onSale && tab.onSale() ? context_.uiFactory->getNewMovieClip(badgeClip) : nullptr;
        if (!badge) continue;
        badge->name = badgeClip;
        button->addChild(badge);
        setTextField("txt_label", "s_sale", badge.get());
    }
}

bool TabbedPopup::pressOwnButton(std::string_view name) {
    if (ClipEventHandler::pressOwnButton(name)) return true;
    const auto tab = std::ranges::find(tabs_, name, &Tab::button);
    if (tab != tabs_.end()) return choose(*tab), true;
    return panel_ && Panel(panel_)->selectItem(name.substr(0, name.find(':')));
}

void TabbedPopup::selectItemObj(stage::DisplayObject& object) {
    ClipEventHandler::selectItemObj(object);
    if (panel_) Panel(panel_)->selectItemObj(object);
}

void TabbedPopup::selectRowData(const content::BaseVO& row, stage::DisplayObject& object) {
    ClipEventHandler::selectRowData(row, object);
    if (panel_) Panel(panel_)->selectRowData(row, object);
}

void TabbedPopup::choose(const Tab& tab) {
    const Panel panel = panelOf(tab);
    setTab(byName<stage::Clip>(tab.button, clip()));
    if (panel == panel_) return;
    showPanel(nullptr);
    if (pages()->gotoAndStop(tab.frame)) context_.viewMaster->convertTextFields(pages());
    if (!tab.title.empty()) setTextField("txt_tab_label", tab.title);
    showPanel(panel);
    countAsNew();  // nobody pays for what he hasn't seen yet
}

void TabbedPopup::showPanel(Panel panel) {
    if (panel_) std::exchange(panel_, nullptr)->destroy();
    panel_ = std::move(panel);
    if (panel_) Panel(panel_)->init(*clip());
}

void TabbedPopup::removeConnections() {
    showPanel(nullptr);
    tabs_.clear();
}

}  // namespace screens
