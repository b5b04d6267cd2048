#include "reel/loading.h"

#include <utility>

namespace reel {

std::shared_ptr<Load> Load::make(AnimList& alist, Begin begin, const StepOptions& options) {
    auto load = std::make_shared<Load>();
    load->begin_ = std::move(begin);
    return alist.add(std::move(load), options);
}

void Load::start() { begin_(loads_.hold()); }

}  // namespace reel
