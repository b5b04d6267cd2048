#include "assets/sprite_sheets.h"

#include "assets/simple_assets.h"
#include "content/rows/art_rows.h"
#include "reel/sheets.h"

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
    reel::sliceImage(store_, key, key, sheet.cols, sheet.rows);
    sheet.ready = true;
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
