#include "kitchen/machines/product_factory.h"

#include <algorithm>
#include <map>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/weighted_table.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "frame/ilog.h"
#include "game/corvane_context.h"
#include "kitchen/machines/product_view.h"

namespace kitchen {
namespace {

using content::ProductVO;
using ProductPtr = std::unique_ptr<Product>;
using Components = Product::Components;
using Uids = std::vector<std::string>;

// Making a product may hide components or use them up. Of a part that is filled twice with the same only one stays.
void cleanComponents(Components& components, const ProductVO& product) {
    std::map<std::string_view, std::string_view> last;  // by component
    for (std::size_t i = components.size(); i-- > 0;) {
        ProductComponent& each = components[i];
        const auto remove = [&] { components.erase(components.begin() + static_cast<std::ptrdiff_t>(i)); };
        if (base::has(product.hiddenComponents, each.componentUID())) each.isHidden = true;
        if (base::has(product.destroyedComponents, each.componentUID()))
            remove();
        else if (const auto [later, isLast] = last.emplace(each.componentUID(), each.ingredientUID());
                 !isLast && later->second == each.ingredientUID())
            remove();
    }
}

// The entries in a random order.
template <class T>
std::vector<T> shuffled(std::vector<T> list, base::Random& random) {
    for (std::size_t left = list.size(); left > 1; --left) std::swap(list[left - 1], list[random.index(left)]);
    return list;
}

}  // namespace

Recipe::Recipe(const std::string& text) {
    const std::size_t open = text.find('('), close = text.rfind(')');
    if (open == std::string::npos || close == std::string::npos || close < open) {
        parts = {text};
        return;
    }
    const std::string_view word = std::string_view(text).substr(0, open);
    if (word != "combine" && word != "layer")
        throw std::invalid_argument("ProductFactory._buildProduct() " + text + " is an unsupported syntax, please fix");
    kind = word == "layer" ? Kind::layer : Kind::combine;
    const std::string inside = text.substr(open + 1, close - open - 1);
    parts = base::split(inside, ":");
    if (parts.size() < 2) throw std::invalid_argument("ProductFactory._getProductArray() could not find ':' in " + inside);
}

// Makes products by their recipes, with ingredients that are drawn by their weights.
class ProductFactory::Builder {
public:
    Builder(const ProductFactory& factory, const Weights& ingredients) : factory_(factory), random_(*factory.context_.platform->random) {
        for (const auto& [uid, weight] : ingredients)
            if (const auto* row = factory.metaData_.find<content::IngredientVO>(uid); row && weight > 0 && !row->component.empty())
                candidates_[row->component].addItem(uid, weight);
    }

    // Null when no recipe of it works. Throws NoComponentError when something is missing that it can't do without.
    ProductPtr build(const std::string& uid) const { return build(uid, uid, {}, nullptr); }

private:
    // Makes `uid` on the way to `finalUID`, which the result will be. It joins the components that are there already.
    ProductPtr build(const std::string& finalUID, const std::string& uid, Components components, const Product* child) const {
        if (const auto* alias = factory_.metaData_.find<content::ProductAliasVO>(uid)) return buildAny(*alias, finalUID, components, child);
        const auto* product = factory_.metaData_.find<ProductVO>(uid);
        if (!product) throw std::invalid_argument("ProductFactory._buildProduct product of UID " + uid + " not found.");

        cleanComponents(components, *product);
        if (!product->component.empty()) addComponent(finalUID, *product, components);
        if (product->baseProduct.empty()) return finish(finalUID, std::move(components), child);
        for (const std::string& text : shuffled(product->baseProduct, random_)) {
            const Recipe recipe(text);
            if (!std::all_of(recipe.parts.begin(), recipe.parts.end(), [this](const std::string& part) { return isThere(part); })) continue;
            switch (recipe.kind) {
                case Recipe::Kind::plain:
                    if (ProductPtr made = build(finalUID, recipe.parts.front(), components, child)) return made;
                    break;
                case Recipe::Kind::combine:
                    if (ProductPtr made = combine(finalUID, recipe.parts, components, child)) return made;
                    break;
                case Recipe::Kind::layer: {
                    const ProductPtr below = stack(recipe.parts);
                    if (below) return build(finalUID, recipe.parts.back(), components, below.get());
                }
            }
        }
        factory_.say("_buildProduct could not build any base product for " + finalUID);
        return nullptr;
    }

    // One of the alias's products, whichever can be made.
    ProductPtr buildAny(const content::ProductAliasVO& alias, const std::string& finalUID, const Components& components,
                        const Product* child) const {
        for (const std::string& chosen : shuffled(alias.productList, random_)) {
            try {
                if (ProductPtr made = build(alias.uid == finalUID ? chosen : finalUID, chosen, components, child)) return made;
            } catch (const NoComponentError&) {  // then another one
            }
        }
        return nullptr;
    }

    // All parts give their components to one product.
    ProductPtr combine(const std::string& finalUID, const Uids& parts, Components components, const Product* child) const {
        for (const std::string& part : parts) {
            const ProductPtr made = build(part, part, components, nullptr);
            if (!made) return nullptr;
            components = made->components();
        }
        return finish(finalUID, std::move(components), child);
    }

    // All but the highest part, on each other.
    ProductPtr stack(const Uids& parts) const {
        ProductPtr top;
        for (std::size_t i = 0; i + 1 < parts.size(); ++i) {
            top = build(parts[i], parts[i], {}, top.get());
            if (!top) break;
        }
        return top;
    }

    void addComponent(const std::string& finalUID, const ProductVO& product, Components& components) const {
        const std::string& component = product.component;
        const base::WeightedTable* const candidates = candidates_.find(component);
        if (!candidates)
            throw NoComponentError("ProductFactory._buildProduct no ingredients exist for component " + component + " for product " +
                                   finalUID);
        const std::string ingredient = candidates->getRandomItem(random_);
        if (std::none_of(components.begin(), components.end(),
                         [&](const ProductComponent& each) { return each.componentUID() == component; }))
            components.emplace_back(factory_.metaData_, component, ingredient);
    }

    // Whether the level has something for the component that a product is made by.
    bool isThere(const std::string& productUID) const {
        const std::string& component = factory_.metaData_.get<ProductVO>(productUID).component;
        return component.empty() || candidates_.contains(component);
    }

    ProductPtr finish(const std::string& uid, Components components, const Product* child) const {
        return factory_.createProduct(uid, std::move(components), child ? child->clone() : nullptr);
    }

    const ProductFactory& factory_;
    base::Random& random_;
    base::OrderedMap<base::WeightedTable> candidates_;  // ingredients by component
};

ProductFactory::ProductFactory(const game::CorvaneContext& context, const content::LevelsVO& level)
    : context_(context), metaData_(*context.metaData), level_(level) {
    for (const auto* product : metaData_.all<ProductVO>()) readRecipes(*product);
    for (const auto& [ingredient, weight] : level.ingredients)
        components_.emplace_back(metaData_, metaData_.get<content::IngredientVO>(ingredient).component, ingredient);
}

void ProductFactory::say(const std::string& what) const { context_.log->info("." + what, "ProductFactory"); }

ProductPtr ProductFactory::buildProduct(const std::string& productUID, const Weights& ingredients) const {
    return Builder(*this, ingredients).build(productUID);
}

bool ProductFactory::isOnMenu(std::string_view productUID) const {
    return std::ranges::any_of(level_.orders, [&](const auto& order) { return base::has(base::split(order.uid, "+"), productUID); });
}

void ProductFactory::readRecipes(const ProductVO& product) {
    const auto addTo = [&](Rows& rows) {
        if (rows.empty() || rows.back() != &product) rows.push_back(&product);
    };
    if (!product.component.empty()) addTo(byComponent_[product.component]);
    for (const std::string& text : product.baseProduct) {
        const Recipe recipe(text);
        if (recipe.kind == Recipe::Kind::combine) addTo(combined_);
        if (recipe.kind != Recipe::Kind::layer) continue;
        addTo(layered_);
        // An alias stands for each of its products.
        Uids keys = {""};
        for (const std::string& part : recipe.parts) {
            const auto* alias = metaData_.find<content::ProductAliasVO>(part);
            Uids longer;
            for (const std::string& key : keys)
                for (const std::string& uid : alias ? alias->productList : Uids{part})
                    longer.push_back(key.empty() ? uid : key + ":" + uid);
            keys = std::move(longer);
        }
        for (const std::string& key : keys) addTo(byStack_[key]);
    }
}

bool ProductFactory::containsComponent(const std::string& productUID, const std::string& componentUID) const {
    const auto* const product = metaData_.find<ProductVO>(productUID);
    if (!product) return false;
    if (product->component == componentUID) return true;
    return std::any_of(product->baseProduct.begin(), product->baseProduct.end(), [&](const std::string& text) {
        const Uids parts = Recipe(text).parts;
        return std::any_of(parts.begin(), parts.end(), [&](const std::string& part) { return containsComponent(part, componentUID); });
    });
}

const ProductFactory::Rows& ProductFactory::getProductsMadeFromComponent(std::string_view componentUID) const {
    static const Rows none;
    const Rows* const rows = byComponent_.find(componentUID);
    return rows ? *rows : none;
}

ProductFactory::Rows ProductFactory::getProductsMadeOf(const ProductVO& base, std::string_view componentUID) const {
    Rows rows = getProductsMadeFromComponent(componentUID);
    std::erase_if(rows, [&](const ProductVO* row) { return !base::has(row->baseProduct, base.uid); });
    return rows;
}

ProductFactory::Rows ProductFactory::getProductsInOtherOrder(const ProductVO& dish, std::string_view componentUID) const {
    Rows found;
    for (const std::string& recipe : dish.baseProduct) {
        const auto* const below = metaData_.find<ProductVO>(recipe);
        if (!below) continue;  // it is put together of several
        for (const ProductVO* const other : getProductsMadeOf(*below, componentUID))
            for (const ProductVO* const both : getProductsMadeOf(*other, dish.component))
                if (isOnMenu(both->uid)) found.push_back(both);
    }
    return found;
}

const ProductFactory::Rows& ProductFactory::findStackedProductVOs(const Uids& productUIDs) const {
    static const Rows none;
    std::string key;
    for (const std::string& uid : productUIDs) {
        key += (key.empty() ? "" : ":") + uid;
        if (const Rows* const rows = byStack_.find(key)) return *rows;
    }
    return none;
}

bool ProductFactory::isValidStackedProduct(const ProductVO& finalProduct, const Uids& productUIDs) const {
    const Rows& rows = findStackedProductVOs(productUIDs);
    return base::has(rows, &finalProduct);
}

Components ProductFactory::getProductComponentsByLevel(std::string_view machineType) const {
    Components found;
    std::copy_if(components_.begin(), components_.end(), std::back_inserter(found),
                 [&](const ProductComponent& each) { return each.componentVO->machine == machineType; });
    return found;
}

Uids ProductFactory::getProductAssets() const { return kitchen::getProductAssets(metaData_, components_); }

ProductPtr ProductFactory::createProduct(std::string_view productUID, Components components, ProductPtr child) const {
    const auto* const alias = metaData_.find<content::ProductAliasVO>(productUID);
    const auto* const product = metaData_.find<ProductVO>(alias && !alias->productList.empty() ? alias->productList.front() : productUID);
    if (!product) throw std::invalid_argument("ProductFactory.createProduct there is no product " + std::string(productUID));
    cleanComponents(components, *product);

    for (const ProductVO* row = product; row && !row->component.empty();) {
        const bool isThere = std::any_of(components.begin(), components.end(),
                                         [&](const ProductComponent& each) { return each.componentUID() == row->component; });
        if (!isThere && !base::has(product->destroyedComponents, row->component))
            throw std::invalid_argument("ProductFactory.createProduct could not find component " + row->component + " for product " +
                                        product->uid);
        row = row->baseProduct.size() == 1 ? metaData_.find<ProductVO>(row->baseProduct.front()) : nullptr;
    }
    return std::make_unique<Product>(context_, *product, std::move(components), std::move(child));
}

ProductPtr ProductFactory::createStackedProduct(std::vector<ProductPtr> products, const ProductVO* finalProduct) const {
    products.erase(std::find(products.begin(), products.end(), nullptr), products.end());
    if (products.size() < 2)
        throw std::invalid_argument("ProductFactory.createStackedProduct need at least 2 things to layer for " +
                                    (finalProduct ? finalProduct->uid : ""));
    Uids uids;
    for (const ProductPtr& product : products) uids.push_back(product->productUID());
    if (finalProduct && !isValidStackedProduct(*finalProduct, uids))
        throw std::invalid_argument("ProductFactory.createStackedProduct unable to create product " + finalProduct->uid +
                                    " with children " + base::join(uids, ","));
    if (!finalProduct) {
        const Rows& rows = findStackedProductVOs(uids);
        if (rows.empty())
            throw std::invalid_argument("ProductFactory.createStackedProduct unable to create a stacked product with children " +
                                        base::join(uids, ","));
        finalProduct = rows.front();
    }

    ProductPtr stack = std::move(products.front());
    for (std::size_t i = 1; i < products.size(); ++i) {
        const ProductVO& row = i + 1 < products.size() ? products[i]->productVO() : *finalProduct;
        stack = std::make_unique<Product>(context_, row, products[i]->components(), std::move(stack));
    }
    return stack;
}

}  // namespace kitchen
