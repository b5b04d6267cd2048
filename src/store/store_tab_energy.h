#pragma once
#include <string_view>
#include <vector>

#include "screens/popup.h"
#include "screens/ui_tab_window_base.h"

namespace store {

// Energy: all that is missing for gems, or some for a film or from friends.
class StoreTabEnergy : public screens::UITabWindowBase {
public:
    using UITabWindowBase::UITabWindowBase;
    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
    void removeConnections() override;
    void valueChanged(const std::string& key, const base::Value& change);
    void showOffers();
    stage::Container* addOffer(const char* symbol, const char* button);

    std::vector<double> slots_;  // where they stand when all are used
    std::size_t used_ = 0;
};

}  // namespace store
