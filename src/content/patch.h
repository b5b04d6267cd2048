#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/ordered_map.h"
#include "base/value.h"
#include "content/row_data.h"

namespace content {

// A patch file: {"content": {"objects": {"Levels": [{"uid": "land001_lvl0001", …}, …], …}}}.
struct Patch {
    std::string file;  // "patches/lands.json", for messages
    base::Value json;

    // Plain or compressed. Throws base::ParseError, which names the file.
    static Patch read(const std::string& file, std::string_view bytes);
};

// The rows of a sheet before they get their types.
struct SheetData {
    std::string file;  // the first one that has it
    base::OrderedMap<RowData> rows;

    bool hasRowData(std::string_view uid) const { return rows.contains(uid); }
    RowData& getRowData(std::string_view uid);                                          // an empty one where there was none
    const RowData* findValue(std::string_view column, const base::Value& value) const;  // the first row with this cell, or null
};

// What several patches come to, in their order: a later one changes only the columns that it names. A new row whose column "like" names
// an earlier one says only what differs from it. `strings` knows texts from elsewhere.
base::OrderedMap<SheetData> mergePatches(
    const std::vector<Patch>& patches, const std::function<void(const std::string&)>& warn,
    const RowData::Strings& strings = [](std::string_view) { return std::string(); });

}  // namespace content
