#pragma once
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/value.h"
#include "kitchen/customers/customer_state.h"
#include "kitchen/kitchen_part.h"
#include "kitchen/rules/modifiers.h"
#include "stage/geometry.h"

namespace content {
struct CustomerVO;
struct PowerUpsVO;
}  // namespace content
namespace reel {
class TaskAnim;
}

namespace kitchen {

class CustomerModel;
class CustomerOrder;
class CustomerView;
class OrderBubbleView;
class Product;

// The guests: who comes, where they sit, and what power-ups and twists do to them.
class CustomerController : public IKitchenObjectController, public IModifierListener {
public:
    static constexpr double endlessPatience = 100;  // from here on a guest's hearts are filled, too

    explicit CustomerController(Kitchen& kitchen);
    ~CustomerController() override;

    std::vector<std::string> buildAssetList() override;
    void init(reel::AnimList& animList) override;
    void render(stage::Container* layer) override;
    void selectElement(const TouchData& tapped) override;
    void destroy() override;

    // A new guest, who arrives after the level's delay or at once. Gives the seat, or -1 when nobody may come. `spawnCallback` hears the
    // seat when the guest has sat down. `preferred`: a guest's uid or tag.
    int makeCustomer(bool instantSpawn = false, base::Callback<void(int slot)> spawnCallback = {}, const std::string& preferred = {});
    void spawnWaitingCustomers(int maxAmount = std::numeric_limits<int>::max());  // so many arrive at once, the others stay away
    void destroyCustomer(int slot);                                               // the seat is free again
    void doAction(const ActionData& errand);                                      // the chef has arrived at a guest
    bool getsSomething(const ActionData& errand) const;                           // of what the chef carries

    int customerSlotsUsed() const;  // seats that are taken, or promised to somebody on the way
    bool hasFreeSlot() const { return customerSlotsUsed() < static_cast<int>(seats_.size()); }
    bool hasEmptyChair() const;                      // nobody sits there, though somebody may be on the way
    bool allHaveLeft() const;                        // nobody sits here or is on the way, though something of theirs may still lie there
    bool somebodyWants(const Product& dish) const;   // as it is
    bool nobodyNeeds(const Product& product) const;  // nor what it can become, until somebody has left
    std::int64_t countWhoNeed(const Product& dish) const;             // as it is, or with something on it
    int customerCreatedTotal() const { return createdTotal_; }        // asked for in this level,
    int customersAppearTotal() const { return appearTotal_; }         // sat down,
    int customersServed() const { return served_; }                   // were served,
    int customersFailed() const { return failed_; }                   // or left in anger
    int totalCustomersOrder() const { return totalCustomersOrder_; }  // dishes in the first courses of all who were served
    void updateCustomersServed() { ++served_; }
    void updateCustomersFailed() { ++failed_; }
    void countOrder(const CustomerOrder& order);
    void logCustomerProductsOrdered() const;

    std::shared_ptr<CustomerModel> getCustomer(int slot) const;  // null: the seat is free
    std::vector<std::shared_ptr<CustomerModel>> getCustomerModels() const;
    std::shared_ptr<CustomerView> getCustomerView(int slot) const;
    double getCustomerPatience(int slot) const;
    void setCustomerPatience(int slot, double patience, bool resetOrderTime = false);
    stage::Point getCustomerDooberCoordinate(int slot) const;  // on the stage: where the seat's drops start

    // Power-ups and twists, `customer_powers.cpp`

    // The guest wants something else now: this, or whatever he fancies. -1 is one of those who wait.
    void changeCustomerOrder(int slot = -1, std::unique_ptr<Product> mainOrder = nullptr, std::unique_ptr<Product> addOnOrder = nullptr);
    void forceOrderGoalProduct(int slot = -1);  // somebody orders what an open goal of the level wants

    // The player chooses a guest for a power-up: the bubbles of those who can be chosen blink.
    using MayBeChosen = bool (CustomerModel::*)() const;
    void blinkCustomers(MayBeChosen mayBeChosen, base::Callback<void()> someoneIsThere = {});
    void stopBlinkCustomers();
    bool isHeartFreezePowerUpApplicable() const;  // to anybody

    void startMagicWandAnim(const CustomerTouchData& customer, const content::PowerUpsVO& wand);
    void startCustomerServeAction(const CustomerTouchData& customer, base::Callback<void(bool served)> swung);
    std::map<int, stage::Point> serveCustomersFirstOrder();  // of all who wait: their seats, and where on the stage the dishes show
    void postPowerUpAnim();                                  // the show of a power-up is over

    // As long as one of these is here, all who come have green hearts.
    void addToBaronessCustomer(CustomerModel& customer) { baronesses_.push_back(&customer); }
    void removeFromBaronessCustomer(CustomerModel& customer) { std::erase(baronesses_, &customer); }
    bool isBaronessCustomerPresent() const { return !baronesses_.empty(); }
    CustomerModel* getFirstBaronessCustomer() const { return baronesses_.empty() ? nullptr : baronesses_.front(); }

    // For the console
    void abortCustomers();
    void cheatHeartGem();
    void logCustomersOrders() const;

private:
    struct Seat {
        std::shared_ptr<stage::Container> layer;
        std::shared_ptr<OrderBubbleView> bubble;
        const content::CustomerVO* guest = nullptr;  // who sits here, or is on the way. Null: the seat is free
        std::shared_ptr<reel::TaskAnim> arrival;     // while he is on the way
        std::shared_ptr<CustomerModel> model;
        std::shared_ptr<CustomerView> view;
    };
    using Guests = std::vector<std::shared_ptr<CustomerModel>>;

    int freeSeat() const;
    const content::CustomerVO* chooseGuest(const std::string& preferred);
    const content::CustomerVO* drawGuest(const std::function<bool(const content::CustomerVO&)>& mayCome, bool evenly = false) const;
    bool isHere(const content::CustomerVO& guest) const;
    bool somebodyIsActive() const;
    void arrive(int slot);
    void sitDown(int slot);
    int drawOrderCount(const content::CustomerVO& guest) const;

    // Power-ups and twists
    Guests guestsThat(const std::function<bool(const CustomerModel&)>& wanted) const;
    void patienceBought(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void patienceEnds(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void gemChanceChanged();
    void lootCollected(const std::string& key, const base::Value& loot);
    void rewardFullHearts();
    void blink();
    void modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) override;
    void modifierDeactivated(const Modifier& modifier, ModifierData& modifierExtraData) override;
    Guests targetsOf(const Modifier& modifier) const;
    base::Hold showModifier(const Modifier& modifier, CustomerModel& customer);

    std::vector<Seat> seats_;
    std::vector<std::string> spawnList_;  // who comes first
    int createdTotal_ = 0, appearTotal_ = 0, served_ = 0, failed_ = 0, totalCustomersOrder_ = 0;
    double spawnTimeOffset_ = 0;  // milliseconds until the last one who is on the way has come

    double patienceMultiplier_ = 1, gemChance_ = 1;
    base::Callback<void()> someoneCanBeChosen_;
    int blinkTimer_ = -1;
    MayBeChosen mayBeChosen_ = nullptr;
    std::vector<CustomerModel*> baronesses_;
};

}  // namespace kitchen
