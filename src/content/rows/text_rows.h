#pragma once
#include "content/row_data.h"

namespace content {

// A text for people, in the player's language. MetaData::getStringValue reads it.
struct StringsVO : BaseVO {
    std::string value = "DEFAULT VAL";

    void init(const RowData& row) override { row.read("value", value); }
};

// A number, text or switch that tunes the game. MetaData::getConstantsNumber and its sisters read it.
struct ConstantsVO : BaseVO {
    std::string value;

    void init(const RowData& row) override { row.read("value", value); }
};

// A named set of patch files, without folder and ending.
struct PatchesVO : BaseVO {
    std::vector<std::string> list;

    void init(const RowData& row) override { row.read("list", list); }
};

}  // namespace content
