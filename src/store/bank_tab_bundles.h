#pragma once
#include <memory>
#include <string_view>

#include "services/in_app_purchase_model.h"
#include "store/bank_tab_base.h"

namespace store {

// The bundle that the player may buy just now: several things for one price.
class BankTabBundles : public BankTabBase {
public:
    using BankTabBase::BankTabBase;
    bool selectItem(std::string_view name) override;
    std::vector<std::string> getAssetList() override;

protected:
    void setupProducts() override;
    void removeConnections() override;
    virtual std::shared_ptr<stage::Clip> makeTile() const;  // one that lies in the clip already stays there

    std::optional<services::MobileBundleIAPItem> bundle_;
    std::shared_ptr<stage::Clip> tile_;

private:
    void place(stage::Clip& tile) const;
    void showButton(bool show);
};

}  // namespace store
