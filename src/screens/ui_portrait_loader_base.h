#pragma once
#include <memory>
#include <string>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"
#include "stage/container.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// A friend's picture in the place that the art has for it ("img_container"); a stranger's until it has been loaded. A friend is a
// record with an `id` and the key of the picture, `imgKey`. Without one the portrait hides.
class UIPortraitLoaderBase : public base::Object {
public:
    // `placed` is called for each of the two pictures.
    static std::shared_ptr<UIPortraitLoaderBase> make(game::CorvaneContext& context, std::shared_ptr<stage::Container> parent,
                                                      const base::Value& friendData, int width = 40, base::Callback<void()> placed = {});

private:
    explicit UIPortraitLoaderBase(game::CorvaneContext& context) : context_(context) {}
    void place();
    void loaded(const std::string& key, const base::Value& imageKey);

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> parent_;
    base::Value friendData_;
    int width_ = 0, loadRetries_ = 0;
    base::Callback<void()> placed_;
};

}  // namespace screens
