/*
 * Turns merged patches into typed rows, kept in one ordered table for each row type, and answers
 * lookups from these tables. Reading picks the row type by the sheet's name and either makes a row
 * or takes an equal one from made_. As made_ shares ownership of the rows, replacing or clearing
 * table entries leaves pointers to them valid.
 */
#include "content/meta_data.h"

#include <utility>

#include "base/encoding.h"
#include "base/text.h"
#include "content/row_types.h"
#include "content/rows/text_rows.h"
#include "frame/ilog.h"

namespace content {
MetaData::MetaData(frame::ILog& log) : log_(log), tables_(rowTypes().size()) {}
MetaData::~MetaData() = default;

void MetaData::read(const std::vector<Patch>& patches) {
    const auto sheets = mergePatches(
        patches, [this](const std::string& warning) { log_.warning(warning, "MetaData"); },
        [this](std::string_view uid) { return getStringValue(uid); });
    // A sheet without a row type is skipped with a warning, and the others are still read.
    for (const auto& [name, sheet] : sheets) {
        const RowType* type = findRowType(name);
        if (!type) {
            log_.warning(
                "._createVOObject unable to create VO (" + name + "VO) of " + name + " need an instance of the class listed: " + sheet.file,
                "MetaData");
            continue;
        }
        Rows& table = tables_[rowTypeIndex(type->type)];
        for (const auto& [uid, cells] : sheet.rows) {
            // The sheet's name belongs in the key: without it, equal cells under one uid in two
            // sheets would share a row of the wrong type, which find<Row> casts unchecked.
            std::shared_ptr<const BaseVO>& row = made_[std::hash<std::string>()(name + " " + uid + base::writeJson(cells.values))];
            if (!row) row = type->row(cells);
            table[uid] = row;
        }
    }
}

void MetaData::clearData() {
    for (Rows& table : tables_) table.clear();
}

const BaseVO* MetaData::find(std::string_view uid) const {
    // Tables are searched in the order of the row types, so the first match wins.
    for (const Rows& table : tables_)
        if (const auto* row = table.find(uid)) return row->get();
    return nullptr;
}

std::vector<const BaseVO*> MetaData::getAllDataByName(std::string_view sheet) const {
    std::vector<const BaseVO*> rows;
    if (const RowType* type = findRowType(sheet))
        for (const auto& entry : tables_[rowTypeIndex(type->type)]) rows.push_back(entry.second.get());
    else
        log_.warning(".getAllDataByName unable to create VO of " + std::string(sheet) + " need an instance of the class listed",
                     "MetaData");
    return rows;
}

std::string MetaData::getStringValue(std::string_view uid, std::string_view fallback) const {
    const auto* row = find<StringsVO>(uid);
    return row && !row->value.empty() ? row->value : std::string(fallback);
}

std::string MetaData::getStringFor(double amount, std::string_view textOrKey) const {
    // The argument is its own fallback, so a plain word comes back as it is. For exactly 1, "gems"
    // tries "gems_one" and then the plural; 0 and 0.5 take the plural at once.
    const std::string many = getStringValue(textOrKey, textOrKey);
    return amount == 1 ? getStringValue(std::string(textOrKey) + "_one", many) : many;
}

std::string MetaData::getConstantsString(std::string_view uid, std::string_view fallback) const {
    const auto* row = find<ConstantsVO>(uid);
    return row && !row->value.empty() ? row->value : std::string(fallback);
}

double MetaData::getConstantsNumber(std::string_view uid, double fallback) const {
    const auto* row = find<ConstantsVO>(uid);
    return row && !row->value.empty() ? base::Value(row->value).number() : fallback;
}

bool MetaData::getConstantsBoolean(std::string_view uid, bool fallback) const {
    const auto* row = find<ConstantsVO>(uid);
    // Case doesn't matter, so "TRUE" is true. The fallback is for a missing or empty value only:
    // "yes" or "1" gives false even when the fallback is true.
    return row && !row->value.empty() ? base::lowerCase(row->value) == "true" : fallback;
}

}  // namespace content
