#pragma once
#include <string_view>

#include "stage/clip.h"

namespace clips::MovieClipUtil {

void recursiveStop(const stage::Container& container);  // all clips in it
inline bool hasFrameLabel(const stage::Clip* clip, std::string_view label) { return clip && clip->hasFrameLabel(label); }

}  // namespace clips::MovieClipUtil
