/*
 * Walks down a display tree and stops the clips below the container it starts from.
 */
#include "clips/movie_clip_util.h"

namespace clips::MovieClipUtil {

void recursiveStop(const stage::Container& container) {
    for (const auto& child : container.children()) {
        if (auto* const clip = dynamic_cast<stage::Clip*>(child.get())) clip->stop();
        // What lies inside a loader keeps running.
        if (const auto* const inner = dynamic_cast<const stage::Container*>(child.get()); inner && !inner->isLoader) recursiveStop(*inner);
    }
}

}  // namespace clips::MovieClipUtil
