#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kitchen/machines/machine.h"

namespace kitchen {

// By the "machine_class" of its row. Throws when there is no such kind.
std::shared_ptr<AbstractMachine> makeMachine(Kitchen& kitchen, const content::MachineVO& machineVO);

// Cooks the tapped ingredient, and serves it once or several times. What needs no cooking goes straight into the chef's hand: the same
// thing again goes back, another flavour of it takes its place.
class MachineOrigin : public AbstractMachine {
    using AbstractMachine::AbstractMachine;
    void doActionWaiting(Tap tap) override;
    void tryGiveAvatarProduct(Tap tap) override;
    void makeFinalProducts() override;
    void ready() override;
    Products nextDishes() const override;

    bool isInstant() const;
    void giveInstantItem(int place);

    std::optional<ProductComponent> productComponent_;
};

// Adds the tapped ingredient to a dish that the chef carries.
class MachineModify : public AbstractMachine {
    using AbstractMachine::AbstractMachine;
    bool hasHandFor(Tap tap) const override;
    void doActionWaiting(Tap tap) override;
    void tryGiveAvatarProduct(Tap tap) override;
    void makeFinalProducts() override;
    void emptied() override { product_ = nullptr; }

    const MachineButtonTouchData* addingButtonOf(Tap tap) const;
    bool isNextFor(const MachineButtonTouchData& button, const Product& carried) const;
    Rows productsWith(const MachineButtonTouchData& button, const Product& product) const;  // none: it doesn't take it
    bool isOrderedWith(const MachineButtonTouchData& button, const Product& dish) const;
    bool pleasesSomebody(const MachineButtonTouchData& button, const Product& dish) const;
    bool spoilsOrder(const MachineButtonTouchData& button, const Product& dish) const;
    std::shared_ptr<Product> carriedFor(const MachineButtonTouchData& button) const;  // null: he has none that takes it
    bool takesWhatLiesThere(const MachineButtonTouchData& button) const;
    void addProduct(const MachineButtonTouchData& button, std::shared_ptr<Product> product);
    Products dishesOf(const Rows& products, const Product& from, const ProductComponent& added) const;

    std::shared_ptr<Product> product_;  // the carried one
    std::optional<ProductComponent> added_;
};

// Puts dishes on each other: carried ones that are put down in its places, or a carried one and the tapped ingredient.
class MachineLayer : public AbstractMachine {
public:
    MachineLayer(Kitchen& kitchen, const content::MachineVO& machineVO);

private:
    void doActionWaiting(Tap tap) override;
    void tryGiveAvatarProduct(Tap tap) override;
    void makeFinalProducts() override;
    void emptied() override { pending_.assign(machineButtons.size(), nullptr); }

    bool fits(const Product& product, int place) const;
    const Rows& stacksOn(const Product& carried) const;  // with its own product on top
    Wanted wantedBy(const MachineButtonTouchData& button) const;
    void layer(const MachineButtonTouchData& button, std::shared_ptr<Product> below);
    int placeNear(int tapped, bool isFree) const;  // this one, or else another one like it; -1: none
    void tapPlace(int tapped);
    void operateWhenStacked();

    const content::ProductVO* makeable_ = nullptr;  // of its own ingredients; null: it has none
};

// Gathers carried dishes until a recipe is complete, and makes one of them, with the tapped ingredient.
class MachineCombine : public AbstractMachine {
public:
    MachineCombine(Kitchen& kitchen, const content::MachineVO& machineVO);

protected:
    bool hasHandFor(Tap tap) const override { return AbstractMachine::hasHandFor(tap) || chooseStep(); }
    void doActionWaiting(Tap tap) override;
    void tryGiveAvatarProduct(Tap tap) override;
    virtual bool canSwap(const Product& carried) const;  // for the same that has been put in already

    bool addProductFromMachinePart(const MachineButtonTouchData& button);  // does what can be done; false when that is nothing

private:
    using Uids = std::vector<std::string>;
    struct Combination {
        const content::ProductVO* product;
        Uids parts;
    };
    // What a tap does: it completes a recipe, puts a dish in, or exchanges it.
    struct Step {
        const Combination* complete = nullptr;
        std::shared_ptr<Product> deposit{}, swap{};
        explicit operator bool() const { return complete || deposit || swap; }
    };
    Step chooseStep() const;
    void carryOut(const Step& step, const MachineButtonTouchData& button);
    void combine(const Combination& recipe, const MachineButtonTouchData& button);
    bool hasAll(const Combination& recipe) const;
    bool isPartOf(const Combination& recipe, const Product& carried) const;

    std::vector<Combination> recipes_;
};

// The same, but it gives back what was put in when a tap finds nothing else to do.
class MachineCombineDeposit : public MachineCombine {
    using MachineCombine::MachineCombine;
    void doActionWaiting(Tap tap) override;
    bool canSwap(const Product& carried) const override;
};

// A plate for one dish. The next guest may order what lies on it.
class MachineStorage : public AbstractMachine, public IHoldingPlate {
public:
    using AbstractMachine::AbstractMachine;

    const Product* freeProduct() const override;
    double orderProbability() const override;
    void orderProduct() override { isProductOrdered_ = true; }

private:
    void doActionWaiting(Tap tap) override;
    void doActionReady(Tap tap) override;
    std::shared_ptr<Product> takeSpare();

    bool isProductOrdered_ = false;
};

// The bin: takes what is burned, or else what no guest needs, or what the main hand holds. That may cost coins.
class MachineRemove : public AbstractMachine {
public:
    using AbstractMachine::AbstractMachine;

    int penaltyTotal() const { return penaltyTotal_; }            // what the last tap has changed: 0 or less, or a bonus
    bool showView() { return std::exchange(throwAway_, false); }  // true once after each tap that has thrown something away
    void doAgain(Tap tap) override;                               // for another one like it, unless a guest needs that

private:
    void doActionWaiting(Tap tap) override;
    void throwAway(const Product& product);

    int penaltyTotal_ = 0;
    bool throwAway_ = false;
    std::shared_ptr<Product> thrown_;  // last
};

// Cooks the one thing that the level has for it, again and again.
class MachineAuto : public AbstractMachine {
public:
    using AbstractMachine::AbstractMachine;
    void begin() override;

private:
    void doActionWaiting(Tap tap) override;
    void tryGiveAvatarProduct(Tap tap) override;
    void cookAgain() { doAction(); }
};

}  // namespace kitchen
