#include "kitchen/machines/product.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/machines/product_view.h"
#include "kitchen/rules/modifiers.h"
#include "stage/bitmap.h"

namespace kitchen {
namespace {

template <class Row>
const Row& rowOf(const content::MetaData& metaData, std::string_view uid) {
    if (const auto* row = metaData.find<Row>(uid)) return *row;
    throw std::invalid_argument("a dish needs \"" + std::string(uid) + "\", which the content doesn't have");
}

// In the order in which they are drawn; of equal ones the last is the newest.
void addComponent(Product::Components& components, const ProductComponent& added) {
    const auto above = [](const ProductComponent& one, const ProductComponent& other) {
        return one.componentVO->order < other.componentVO->order;
    };
    components.insert(std::upper_bound(components.begin(), components.end(), added, above), added);
}

}  // namespace

ProductComponent::ProductComponent(const content::MetaData& metaData, std::string_view componentUID, std::string_view ingredientUID)
    : componentVO(&rowOf<content::ComponentVO>(metaData, componentUID)),
      ingredientVO(&rowOf<content::IngredientVO>(metaData, ingredientUID)) {}

ProductComponent ProductComponent::filledBy(const content::MachineVO& machine) const {
    ProductComponent filled = *this;
    filled.machineVO = machine.type == componentVO->machine ? &machine : nullptr;
    return filled;
}

const std::string& ProductComponent::componentUID() const { return componentVO->uid; }
const std::string& ProductComponent::ingredientUID() const { return ingredientVO->uid; }

Product::Product(const game::CorvaneContext& context, const content::ProductVO& productVO, Components components,
                 std::unique_ptr<Product> child)
    : modifierList(std::make_shared<ModifierList>(*context.metaData)), context_(context), productVO_(productVO), child_(std::move(child)) {
    for (const ProductComponent& component : components) addComponent(components_, component);
    if (child_) shareDown();
}

Product::~Product() = default;

// A sauce that is poured over a stack reaches all of its layers.
void Product::shareDown() {
    const content::ProductVO* row = &productVO_;
    while (row && !row->component.empty()) {
        const auto fills = [&](const ProductComponent& component) { return component.componentUID() == row->component; };
        if (const auto own = std::find_if(components_.rbegin(), components_.rend(), fills); own != components_.rend())
            for (Product* layer = child_.get(); layer; layer = layer->child_.get())
                if (std::none_of(layer->components_.begin(), layer->components_.end(), fills)) addComponent(layer->components_, *own);
        row = row->baseProduct.empty() ? nullptr : context_.metaData->find<content::ProductVO>(row->baseProduct.front());
    }
}

const std::string& Product::productUID() const { return productVO_.uid; }

bool Product::isMysteryDish() const { return productUID() == "p_MYSTERY_DISH"; }

bool Product::equals(const Product& ordered, bool softEquals) const {
    const bool canBeOrdered = !productVO_.reward.empty() && productVO_.defaultWait > 0;
    if (ordered.isMysteryDish() && (canBeOrdered || isMysteryDish())) return true;
    if (!softEquals && productUID() != ordered.productUID()) return false;
    if (components_.size() != ordered.components_.size() || !child_ != !ordered.child_) return false;

    const auto isThere = [&](const ProductComponent& component) {
        return std::any_of(ordered.components_.begin(), ordered.components_.end(), [&](const ProductComponent& other) {
            return softEquals ? other.componentUID() == component.componentUID() : other.ingredientUID() == component.ingredientUID();
        });
    };
    return std::all_of(components_.begin(), components_.end(), isThere) && (!child_ || child_->equals(*ordered.child_, softEquals));
}

bool Product::containsIngredientOrComponent(std::string_view ingredientUID, std::string_view componentUID) const {
    return std::any_of(components_.begin(), components_.end(),
                       [&](const ProductComponent& component) {
                           return component.ingredientUID() == ingredientUID || component.componentUID() == componentUID;
                       }) ||
           (child_ && child_->containsIngredientOrComponent(ingredientUID, componentUID));
}

const std::vector<std::string>& Product::getRewards() const {
    if (rewards_) return *rewards_;
    rewards_ = productVO_.reward;
    for (const Product* layer = this; layer; layer = layer->child())
        for (const ProductComponent& component : layer->components_) {
            const std::vector<std::string>& byLevel = component.ingredientVO->rewardGroup;
            const double level = context_.scalarUtil->getScalar(component.ingredientUID());
            if (level >= 0 && level < static_cast<double>(byLevel.size())) rewards_->push_back(byLevel[static_cast<std::size_t>(level)]);
        }
    return *rewards_;
}

int Product::price() const { return base::toInt32(context_.scalarUtil->getScalarTotals(getRewards(), "ps_softCash")); }

double Product::heartRewards() const { return context_.scalarUtil->getScalarTotals(getRewards(), "customer_heart"); }

const std::shared_ptr<stage::Bitmap>& Product::displayObj() {
    if (!displayObj_) displayObj_ = buildProductImage(context_, *this);
    return displayObj_;
}

bool Product::isBurned() const {
    return productUID() == base::split(context_.metaData->getConstantsString("c_burned_product", "p_BURNED"), "|").front();
}

void Product::showAsBurned(Product& dish) { displayObj_ = buildBurnedImage(context_, dish.displayObj()->picture); }

std::unique_ptr<Product> Product::clone() const {
    return std::make_unique<Product>(context_, productVO_, components_, child_ ? child_->clone() : nullptr);
}

base::Value Product::serialize() const {
    base::Value ingredients = base::Value::list(), machines = base::Value::list();
    for (const ProductComponent& component : components_) {
        ingredients.push(component.ingredientUID());
        machines.push(component.machineVO ? base::Value(component.machineVO->uid) : base::Value());
    }
    base::Value all = base::Value::record({{"productUID", productUID()}, {"components", ingredients}, {"machineUIDs", machines}});
    if (child_) all.set("child", child_->serialize());
    return all;
}

std::string Product::productLog() const {
    std::string log = "PRODUCT: " + productUID();
    for (const ProductComponent& component : components_)
        log += "\nCOMPONENT: " + component.componentUID() + ", INGREDIENT: " + component.ingredientUID();
    if (child_) log += "\n---CHILD " + child_->productLog();
    return log;
}

}  // namespace kitchen
