#include "assets/sprite_sheets.h"

#include "assets/simple_assets.h"
#include "content/rows/art_rows.h"

namespace assets {

void SpriteSheets::addSheetData(const std::vector<const content::SheetsVO*>& rows) {
    for (const content::SheetsVO* row : rows) {
        if (row->base.empty()) continue;
        sheets_.insert_or_assign(row->base, Sheet{row->cols, row->rows});
        processImage(row->base);
    }
}

bool SpriteSheets::sheetIsReady(std::string_view key) const {
    const auto sheet = sheets_.find(key);
    return sheet != sheets_.end() && sheet->second.ready;
}

void SpriteSheets::processImage(std::string_view key) {
    const auto found = sheets_.find(key);
    if (found == sheets_.end() || found->second.ready || !store_.has(key)) return;
    Sheet& sheet = found->second;
    sheet.ready = prepareSpriteSheet(store_.getSpriteSheetMetaData(key), key, sheet.cols, sheet.rows);
}

// Frames needn't have whole pixels: each begins where it was drawn.
bool SpriteSheets::prepareSpriteSheet(const stage::Picture& source, std::string_view base, int cols, int rows) {
    if (!source) return false;
    for (int i = 0; i < cols * rows; ++i) {
        const int column = i % cols, row = i / cols;
        store_.putBitmapData(std::string(base) + std::to_string(i),
                             {source.pixels, source.x + column * source.columns / cols, source.y + row * source.rows / rows,
                              source.columns / cols, source.rows / rows, source.density});
    }
    return true;
}

void SpriteSheets::flushImage(std::string_view key) {
    if (!sheetIsReady(key) || !SimpleAssets::shouldFlush(key)) return;
    Sheet& sheet = sheets_.find(key)->second;
    sheet.ready = false;
    for (int frame = 0; frame < sheet.cols * sheet.rows; ++frame) store_.flushBitmapData(std::string(key) + std::to_string(frame));
    store_.flushBitmapData(key);
}

void SpriteSheets::flushAll() {
    for (const auto& [key, sheet] : sheets_) flushImage(key);
}

}  // namespace assets
