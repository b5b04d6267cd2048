#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "stage/picture.h"

namespace frame {
class IBitmaps;
}

namespace content {

class MetaData;

// Moving pictures by the uid of their Anims row.
namespace AnimUtil {

bool hasAnimSequence(const MetaData& metaData, std::string_view uid);
std::string getAnimAsset(const MetaData& metaData, std::string_view uid);  // the picture with its frames, to be loaded first
// The frames in the order in which they play. Some rows have several sequences to choose from.
std::vector<stage::Picture> createAnimSequence(const MetaData& metaData, frame::IBitmaps& pictures, std::string_view uid,
                                               std::size_t sequence = 0);

}  // namespace AnimUtil
}  // namespace content
