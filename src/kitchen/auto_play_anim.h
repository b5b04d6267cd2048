#pragma once
#include "reel/anim_list.h"

namespace kitchen {

// Will cook by itself. It does nothing yet; what stands behind it in its list waits until it is destroyed.
class AutoPlayAnim : public reel::AnimBase {
public:
    static std::shared_ptr<AutoPlayAnim> make(reel::AnimList& alist, std::int64_t wait) {
        return alist.add(std::make_shared<AutoPlayAnim>(), {.wait = wait, .block = true});
    }
};

}  // namespace kitchen
