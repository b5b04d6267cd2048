#include "kitchen/machines/product_view.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "assets/simple_assets.h"
#include "base/has.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/kitchen_rows.h"
#include "game/corvane_context.h"
#include "kitchen/machines/product.h"
#include "stage/container.h"
#include "stage/painter.h"

namespace kitchen {
namespace {

using Fillings = std::map<std::string_view, const content::IngredientVO*>;  // by component

Fillings fillingsOf(const Product::Components& components) {
    Fillings fillings;
    for (const ProductComponent& component : components) fillings[component.componentUID()] = component.ingredientVO;
    return fillings;
}

// "img_burger_(c_cheese)" with the cheese that is there. A component that nothing fills stays, and there is no such picture.
std::string fill(std::string_view imagePath, const Fillings& fillings) {
    std::string key;
    for (const std::string& piece : base::split(base::replaceAll(imagePath, ")", "("), "(")) {
        const auto filling = fillings.find(piece);
        key += filling == fillings.end() ? piece : filling->second->imagePostFix;
    }
    return key;
}

// Gathers the pictures of a dish from the bottom up, and makes one of them.
class Layers {
public:
    explicit Layers(const game::CorvaneContext& context) : context_(context) {}

    // A dish that has pictures of its own is drawn from these; where one is missing, this dish goes without it.
    void addImages(const Product& product) {
        const Fillings fillings = fillingsOf(product.components());
        for (const std::string& image : product.productVO().images)
            if (const std::string key = fill(image, fillings); hasPicture(key)) add(key);
    }

    // All others are drawn from the pictures of their components. `level` counts from the lowest dish of the stack, which is 1.
    void addComponents(const Product& product, int level, bool isTop) {
        const Product::Components& components = product.components();
        const Fillings fillings = fillingsOf(components);
        for (const ProductComponent& component : components) {
            const content::ComponentVO& row = *component.componentVO;
            if (component.isHidden || row.imagePath.empty() || (row.order == -1 && components.size() > 1)) continue;
            std::string key = fill(row.imagePath, fillings);
            if (level > 1) key += "_t" + std::to_string(level);
            if (isTop && row.checkTop) key += "_top";
            if (!row.checkTop || hasPicture(key)) add(key, component.ingredientVO->renderLast);
        }
    }

    void addBurned(const stage::Picture& dish) {
        const auto food = stage::Bitmap::make(dish);
        constexpr double red = 0.25, green = 0.28, blue = 0.42;  // of its own colours: coal is grey
        food->colour = {red, green, blue};
        const auto smoke = stage::Bitmap::make(context_.assetHash->getBitmapData(smokeImage));
        smoke->scaleX = smoke->scaleY = 1 / context_.artAssetScaleFactor;
        smoke->x = (food->width() - smoke->width()) / 2;
        smoke->y = -0.6 * smoke->height();
        layers_ = {{food, false}, {smoke, false}};
    }

    stage::Picture render() {
        std::stable_partition(layers_.begin(), layers_.end(), [](const Layer& layer) { return !layer.renderLast; });
        const auto all = stage::Container::make();
        for (const Layer& layer : layers_) all->addChild(layer.bitmap);

        // As fine as the pictures themselves, which may be larger or smaller than the room that they take.
        const double density = context_.artAssetScaleFactor;
        const stage::Rect area = all->localBounds();
        stage::Pixels drawn(pixelsFor(area.width * density), pixelsFor(area.height * density));
        stage::drawInto(drawn, *all, stage::Matrix::scaling(density, density) * stage::Matrix::translation(-area.x, -area.y));

        const stage::Rect seen = drawn.opaqueArea();
        const auto trimmed = std::make_shared<stage::Pixels>(pixelsFor(seen.width), pixelsFor(seen.height));
        trimmed->copy(drawn, seen, {});
        return stage::Picture::whole(trimmed, density);
    }

private:
    struct Layer {
        std::shared_ptr<stage::Bitmap> bitmap;
        bool renderLast;
    };

    static int pixelsFor(double length) { return std::max(1, static_cast<int>(std::ceil(length))); }
    bool hasPicture(const std::string& key) const { return context_.metaData->find<content::AssetsVO>(key) != nullptr; }

    void add(const std::string& key, bool renderLast = false) {
        const auto bitmap = stage::Bitmap::make(context_.assetHash->getBitmapData(key));
        const stage::Point anchor = context_.metaData->get<content::AssetsVO>(key).anchor;
        bitmap->scaleX = bitmap->scaleY = 1 / context_.artAssetScaleFactor;
        bitmap->x = anchor.x;
        bitmap->y = anchor.y;
        layers_.push_back({bitmap, renderLast});
    }

    const game::CorvaneContext& context_;
    std::vector<Layer> layers_;
};

// Every picture only once, and only those that there are.
class AssetList {
public:
    AssetList(const content::MetaData& metaData, const Product::Components& components) : metaData_(metaData), components_(components) {}

    std::vector<std::string> keys;

    void addComponent(const ProductComponent& component) {
        const std::string& path = component.componentVO->imagePath;
        const std::string filled = fillFirst(path, component);
        addVariants(path);
        if (filled != path) addVariants(filled);
        expand(filled);
    }
    void addImage(const std::string& image) {
        add(image);
        expand(image);
    }

private:
    static std::string fillFirst(const std::string& key, const ProductComponent& component) {
        return base::replaceFirst(key, "(" + component.componentUID() + ")", component.ingredientVO->imagePostFix);
    }

    bool add(const std::string& key) {
        if (!metaData_.find<content::AssetsVO>(key) || base::has(keys, key)) return false;
        keys.push_back(key);
        return true;
    }

    // Higher up in a stack, and on top of it, a component may look different.
    void addVariants(const std::string& key) {
        add(key);
        add(key + "_top");
        for (int level = 2;; ++level) {
            const std::string higher = key + "_t" + std::to_string(level);
            const bool plain = add(higher), top = add(higher + "_top");
            if (!plain && !top) return;
        }
    }

    // With everything that the level has for the components that are still open.
    void expand(const std::string& key) {
        const std::size_t from = key.find('('), to = key.find(')', from);
        if (from == std::string::npos || to == std::string::npos) return;
        const std::string_view open = std::string_view(key).substr(from + 1, to - from - 1);
        for (const ProductComponent& component : components_) {
            if (component.componentUID() != open) continue;
            const std::string filled = fillFirst(key, component);
            addVariants(filled);
            expand(filled);
        }
    }

    const content::MetaData& metaData_;
    const Product::Components& components_;
};

}  // namespace

std::shared_ptr<stage::Bitmap> buildProductImage(const game::CorvaneContext& context, const Product& product) {
    std::vector<const Product*> stack;  // from the top down
    for (const Product* layer = &product; layer; layer = layer->productVO().hasTag("@hideChildren") ? nullptr : layer->child())
        stack.push_back(layer);

    Layers layers(context);
    for (int level = 1; !stack.empty(); ++level, stack.pop_back()) {
        if (stack.back()->productVO().images.empty())
            layers.addComponents(*stack.back(), level, stack.back() == &product);
        else
            layers.addImages(*stack.back());
    }
    return stage::Bitmap::make(layers.render());
}

std::shared_ptr<stage::Bitmap> buildBurnedImage(const game::CorvaneContext& context, const stage::Picture& dish) {
    Layers layers(context);
    layers.addBurned(dish);
    return stage::Bitmap::make(layers.render());
}

std::vector<std::string> getProductAssets(const content::MetaData& metaData, const Product::Components& components) {
    AssetList assets(metaData, components);
    for (const ProductComponent& component : components) assets.addComponent(component);
    for (const auto* product : metaData.all<content::ProductVO>())
        for (const std::string& image : product->images) assets.addImage(image);
    return std::move(assets.keys);
}

std::string parseProductImageKey(const std::string& imagePath, const ProductComponent& component) {
    return fill(imagePath, {{component.componentUID(), component.ingredientVO}});
}

}  // namespace kitchen
