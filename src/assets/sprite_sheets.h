#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "stage/picture.h"

namespace content {
struct SheetsVO;
}

namespace assets {

class SimpleAssets;

// Pictures that are a grid of frames. Once "an_grill_" is in the store it is cut, and there are "an_grill_0", "an_grill_1" and on, row
// by row.
class SpriteSheets {
public:
    explicit SpriteSheets(SimpleAssets& store) : store_(store) {}

    void addSheetData(const std::vector<const content::SheetsVO*>& rows);
    bool isSheet(std::string_view key) const { return sheets_.count(key) > 0; }
    bool sheetIsReady(std::string_view key) const;
    void processImage(std::string_view key);  // cuts it; nothing for one that is cut, that isn't there yet, or that is no sheet
    bool prepareSpriteSheet(const stage::Picture& source, std::string_view base, int cols, int rows = 1);  // any picture

    void flushImage(std::string_view key);  // a sheet that is cut, with its frames
    void flushAll();

private:
    struct Sheet {
        int cols = 0, rows = 0;
        bool ready = false;
    };
    SimpleAssets& store_;
    std::map<std::string, Sheet, std::less<>> sheets_;
};

}  // namespace assets
