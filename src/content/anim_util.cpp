#include "content/anim_util.h"

#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/interfaces.h"

namespace content::AnimUtil {

bool hasAnimSequence(const MetaData& metaData, std::string_view uid) {
    return metaData.find<SheetsVO>(metaData.get<AnimsVO>(uid).sheet) != nullptr;
}

std::string getAnimAsset(const MetaData& metaData, std::string_view uid) {
    return metaData.get<SheetsVO>(metaData.get<AnimsVO>(uid).sheet).base;
}

std::vector<stage::Picture> createAnimSequence(const MetaData& metaData, frame::IBitmaps& pictures, std::string_view uid,
                                               std::size_t sequence) {
    const auto& sequences = metaData.get<AnimsVO>(uid).anims;
    std::vector<stage::Picture> frames;
    if (sequence >= sequences.size()) return frames;
    for (const std::string& frame : base::split(sequences[sequence], "|"))
        frames.push_back(pictures.getBitmapData(getAnimAsset(metaData, uid) + frame));
    return frames;
}

}  // namespace content::AnimUtil
