#pragma once
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"

namespace content {
struct ComponentVO;
struct IngredientVO;
struct MachineVO;
class MetaData;
struct ProductVO;
}  // namespace content
namespace game {
class CorvaneContext;
}
namespace stage {
class Bitmap;
}

namespace kitchen {

class ModifierList;

// A part of a dish and what fills it: the topping, with cheese. A plain value: each dish has its own.
struct ProductComponent {
    const content::ComponentVO* componentVO;
    const content::IngredientVO* ingredientVO;
    const content::MachineVO* machineVO = nullptr;  // the one that put it there; null when it isn't of the kind that does
    bool isHidden = false;                          // not drawn

    // Throws when there is no such component or ingredient.
    ProductComponent(const content::MetaData& metaData, std::string_view componentUID, std::string_view ingredientUID);
    ProductComponent filledBy(const content::MachineVO& machine) const;  // the same, put there by this machine

    const std::string& componentUID() const;
    const std::string& ingredientUID() const;
};

// A recipe needs something that the level hasn't got.
struct NoComponentError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A dish, or something on the way to one: in a machine, in the chef's hands, in an order. A stacked one has the next lower layer as its
// child. It belongs to whoever has it, and is handed on with std::move. `ProductFactory` makes them.
class Product : public base::Object {
public:
    using Components = std::vector<ProductComponent>;

    // What the upper layers add themselves, the lower ones get too where they lack it.
    Product(const game::CorvaneContext& context, const content::ProductVO& productVO, Components components,
            std::unique_ptr<Product> child = nullptr);
    ~Product() override;

    const std::string& productUID() const;
    const content::ProductVO& productVO() const { return productVO_; }
    const Components& components() const { return components_; }  // in the order in which they are drawn
    const Product* child() const { return child_.get(); }         // the layer below; null for the lowest
    const std::shared_ptr<ModifierList> modifierList;

    // Whether this, as it is served, is what was ordered. Ask it this way round: `served.equals(ordered)`. A soft comparison looks only
    // at the kinds of components, not at what fills them.
    bool equals(const Product& ordered, bool softEquals = false) const;
    bool isMysteryDish() const;  // an order for any dish that could be ordered itself
    bool containsIngredientOrComponent(std::string_view ingredientUID, std::string_view componentUID = {}) const;  // in any layer

    // What it brings, with the upgrades of its ingredients that the player had when this was asked first.
    const std::vector<std::string>& getRewards() const;
    int price() const;
    double heartRewards() const;

    // How it looks. Drawn when it is first wanted; others who show it share its picture.
    const std::shared_ptr<stage::Bitmap>& displayObj();
    void showAsBurned(Product& dish);  // one can still see what it was
    bool isBurned() const;

    std::unique_ptr<Product> clone() const;
    base::Value serialize() const;  // for the game server
    std::string productLog() const;

private:
    void shareDown();

    const game::CorvaneContext& context_;
    const content::ProductVO& productVO_;
    Components components_;
    std::unique_ptr<Product> child_;
    mutable std::optional<std::vector<std::string>> rewards_;
    std::shared_ptr<stage::Bitmap> displayObj_;
};

}  // namespace kitchen
