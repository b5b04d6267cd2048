#pragma once
#include "content/row_data.h"

namespace content {

// A picture or a symbol of an art library, "img_machine_grill".
struct AssetsVO : BaseVO {
    std::string value;              // its file
    stage::Point anchor;            // shifts what is made from it
    std::string group;              // the art library that holds it
    std::vector<std::string> load;  // the asset groups that load it

    void init(const RowData& row) override {
        row.read("value", value);
        row.read("anchor", anchor);
        row.read("group", group);
        row.read("load", load);
    }
};

struct SoundsVO : BaseVO {
    std::string value;        // its file
    bool streamable = false;  // played from the file, not loaded at start

    void init(const RowData& row) override {
        row.read("value", value);
        row.read("streamable", streamable);
    }
};

// A picture cut into a grid of frames: `base` followed by 0, 1, … row by row.
struct SheetsVO : BaseVO {
    std::string base;
    std::int32_t cols = 0, rows = 0;
    bool preload = false;  // cut at start, not when first needed

    void init(const RowData& row) override {
        row.read("base", base);
        row.read("cols", cols);
        row.read("rows", rows);
        row.read("preload", preload);
    }
};

// Sequences of frames, "0|1|2|1" each.
struct AnimsVO : BaseVO {
    std::string sheet;
    std::vector<std::string> anims;

    void init(const RowData& row) override {
        row.read("sheet", sheet);
        row.read("anims", anims);
    }
};

// Drawn digits: the pictures `base` followed by 0 to 14 show 0123456789-/#,.
struct DigitsVO : BaseVO {
    std::string base;
    std::vector<std::string> widths;
    std::int32_t spacing = 1;

    void init(const RowData& row) override {
        row.read("base", base);
        row.read("widths", widths);
        row.read("spacing", spacing);
    }
};

struct ScaleVO : BaseVO {
    double factor = 1;

    void init(const RowData& row) override { row.read("factor", factor); }
};

}  // namespace content
