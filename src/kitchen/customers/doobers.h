#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/object.h"
#include "stage/geometry.h"

namespace content {
struct DooberVO;
struct NumberStringValue;
struct PrizesVO;
}  // namespace content
namespace stage {
class Container;
class DisplayObject;
}  // namespace stage

namespace kitchen {

class Kitchen;
struct DooberTouchData;

// A drop that lies at a guest's seat. It falls there with a bounce, and when it is collected a handful of it flies to its counter.
class KitchenDoober : public base::Object {
public:
    KitchenDoober(Kitchen& kitchen, const content::DooberVO& dooberVO, std::shared_ptr<DooberTouchData> touchData, stage::Point location);
    ~KitchenDoober() override;

    void updateDooberVO(const content::PrizesVO& prize);  // a fortune cookie turns out to be this
    void collect(bool flies = true);                      // it takes no more taps, and is gone a moment later

private:
    void show(stage::Point location);
    void bounce() const;
    void beckon(const std::shared_ptr<stage::Bitmap>& picture) const;
    void flyOut() const;
    void showEarned() const;
    void showPrize() const;
    stage::Point collectTarget() const;  // in the layer of the effects
    std::string bestImage(const std::vector<content::NumberStringValue>& images) const;

    Kitchen& kitchen_;
    const content::DooberVO& dooberVO_;
    const std::shared_ptr<DooberTouchData> touchData_;
    const std::shared_ptr<stage::Container> sprite_;
    std::string collectImage_, collectLocation_;  // what has no counter here flies nowhere
    const content::PrizesVO* prize_ = nullptr;    // of an opened cookie
    bool collected_ = false;
};

}  // namespace kitchen
