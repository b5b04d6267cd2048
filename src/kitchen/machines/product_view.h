#pragma once
#include <memory>
#include <string>
#include <vector>

#include "stage/bitmap.h"

namespace content {
struct LevelsVO;
class MetaData;
}  // namespace content
namespace game {
class CorvaneContext;
}

namespace kitchen {

class Product;
struct ProductComponent;

// Nobody draws whole dishes: each component has its picture, which depends on what fills it, and the dish is all of them on each other.

// The picture of a dish, no larger than what can be seen of it. It lies with its upper left corner at 0, 0.
std::shared_ptr<stage::Bitmap> buildProductImage(const game::CorvaneContext& context, const Product& product);

// The same dish, black and smoking. Its smoke is `smokeImage`.
std::shared_ptr<stage::Bitmap> buildBurnedImage(const game::CorvaneContext& context, const stage::Picture& dish);
inline constexpr const char* smokeImage = "img_smoke";

// All pictures that dishes made of these components can need.
std::vector<std::string> getProductAssets(const content::MetaData& metaData, const std::vector<ProductComponent>& components);

// "img_food_(c_patty)" with the patty of this component.
std::string parseProductImageKey(const std::string& imagePath, const ProductComponent& component);

}  // namespace kitchen
