#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/ordered_map.h"
#include "kitchen/kitchen_part.h"
#include "kitchen/rules/modifiers.h"

namespace content {
struct DooberVO;
struct TutorialTriggerFlagVO;
}  // namespace content
namespace reel {
class TaskAnim;
}

namespace kitchen {

class KitchenDoober;

// What guests leave, until somebody picks it up, and how much of it this level has brought. Raises "loot_collected" with the player's
// value whenever there is more or less of it.
class LootDropController : public IKitchenObjectController, public IModifierListener {
public:
    using Totals = base::OrderedMap<std::int32_t>;  // by the player's value, in the order in which they came first

    explicit LootDropController(Kitchen& kitchen);
    ~LootDropController() override;

    std::vector<std::string> buildAssetList() override;
    void init(reel::AnimList& animList) override;
    void selectElement(const TouchData& tapped) override;  // picks it up; nothing when it is gone
    void destroy() override;

    // "5*ps_softCash" falls at the guest's seat. It waits there for the player, or until it jumps into the till by itself.
    void dropRewards(const std::vector<std::string>& rewards, int slot);
    bool isDropInSlot(int slot) const;  // something still lies there
    void collectAll();                  // at once, but for cookies: they are worth a tap

    std::int32_t getAmount(std::string_view type) const;
    const Totals& getAllLoopDrops() const { return totals_; }
    void setLootDropAmount(const std::string& type, std::int32_t amount);  // never below 0

private:
    struct Drop {
        std::shared_ptr<DooberTouchData> touchData;
        std::shared_ptr<KitchenDoober> doober;
        std::shared_ptr<reel::TaskAnim> timer{};
    };
    const content::DooberVO* rowOf(std::string_view type) const;  // null: it never drops
    Drop* find(std::string_view type, int slot);
    Drop take(const Drop& drop);
    void drop(const content::DooberVO& row, int slot, std::int32_t amount);
    void collectLater(Drop& drop, const content::DooberVO& row);
    void collect(const std::string& type, int slot);
    void collectNextTo(const DooberTouchData& collected);
    void reportOrders(DooberTouchData& coins);
    void showChain(int slot) const;
    bool openCookie(const DooberTouchData& cookie, KitchenDoober& doober);
    void addAmount(const std::string& type, std::int32_t amount);

    void tellTutorials(const std::string& type);
    bool holds(const content::TutorialTriggerFlagVO& flag) const;

    void modifierActivated(const Modifier& modifier, ModifierData&) override { autoCollectFactor_ = modifier.modifierValue; }
    void modifierDeactivated(const Modifier&, ModifierData&) override { autoCollectFactor_ = 1; }

    reel::AnimList* animList_ = nullptr;
    std::vector<Drop> drops_;  // those that lie there
    Totals totals_;
    double autoCollectFactor_ = 1;
};

}  // namespace kitchen
