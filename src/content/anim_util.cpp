#include "content/anim_util.h"

#include "base/log.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/interfaces.h"

namespace content::AnimUtil {

bool hasAnimSequence(const MetaData& metaData, std::string_view uid) {
    return metaData.find<SheetsVO>(metaData.get<AnimsVO>(uid).sheet) != nullptr;
}

std::string getAnimAsset(const MetaData& metaData, std::string_view uid) {
    const auto* const anim = metaData.find<AnimsVO>(uid);
    const auto* const sheet = anim ? metaData.find<SheetsVO>(anim->sheet) : nullptr;
    if (sheet) return sheet->base;
    const std::string what = anim ? "Sheet " + anim->sheet + " for anim " + std::string(uid) + " is null, make sure it's a Sheet "
                                  : "anim " + std::string(uid) + " is null, make sure it's an Anim ";
    base::Trace::write(base::LogLevel::warning, "AnimUtil.getAnimAsset() " + what);
    return "";
}

std::vector<stage::Picture> createAnimSequence(const MetaData& metaData, frame::IBitmaps& pictures, std::string_view uid,
                                               std::size_t sequence) {
    const auto& sequences = metaData.get<AnimsVO>(uid).anims;
    std::vector<stage::Picture> frames;
    if (sequence >= sequences.size()) return frames;
    const std::string sheet = getAnimAsset(metaData, uid);
    for (const std::string& frame : base::split(sequences[sequence], "|")) frames.push_back(pictures.getBitmapData(sheet + frame));
    return frames;
}

}  // namespace content::AnimUtil
