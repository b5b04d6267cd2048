#include "content/meta_data.h"

#include <utility>

#include "base/text.h"
#include "content/row_types.h"
#include "content/rows/text_rows.h"
#include "frame/ilog.h"

namespace content {
MetaData::MetaData(frame::ILog& log) : log_(log) {}
MetaData::~MetaData() = default;

void MetaData::read(const std::vector<Patch>& patches) {
    const auto sheets = mergePatches(
        patches, [this](const std::string& warning) { log_.warning(warning, "MetaData"); },
        [this](std::string_view uid) { return getStringValue(uid); });
    for (const auto& [name, sheet] : sheets) {
        const RowType* type = findRowType(name);
        if (!type) {
            log_.warning("._createVOObject unable to create VO (" + name + "VO) of " + name + " in " + sheet.file, "MetaData");
            continue;
        }
        Rows& table = tables_[type->type];
        for (const auto& [uid, cells] : sheet.rows) {
            std::shared_ptr<const BaseVO>& row = table[uid];
            if (row) replaced_.push_back(std::move(row));
            row = type->row(cells);
            byUid_[row->uid] = row.get();
        }
    }
}

void MetaData::clearData() {
    byUid_.clear();
    for (auto& [type, table] : tables_)
        for (auto& [uid, row] : table) replaced_.push_back(std::move(row));
    tables_.clear();
}

const MetaData::Rows* MetaData::findTable(std::type_index type) const {
    const auto table = tables_.find(type);
    return table == tables_.end() ? nullptr : &table->second;
}

const BaseVO* MetaData::find(std::type_index type, std::string_view uid) const {
    const Rows* table = findTable(type);
    const auto* row = table ? table->find(uid) : nullptr;
    return row ? row->get() : nullptr;
}

const BaseVO* MetaData::find(std::string_view uid) const {
    const auto row = byUid_.find(uid);
    return row == byUid_.end() ? nullptr : row->second;
}

std::vector<const BaseVO*> MetaData::getAllDataByName(std::string_view sheet) const {
    std::vector<const BaseVO*> rows;
    const RowType* type = findRowType(sheet);
    if (!type) log_.warning(".getAllDataByName unable to create VO of " + std::string(sheet), "MetaData");
    if (const Rows* table = type ? findTable(type->type) : nullptr)
        for (const auto& entry : *table) rows.push_back(entry.second.get());
    return rows;
}

std::string MetaData::getStringValue(std::string_view uid, std::string_view fallback) const {
    const auto* row = find<StringsVO>(uid);
    return row && !row->value.empty() ? row->value : std::string(fallback);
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
    return row && !row->value.empty() ? base::lowerCase(row->value) == "true" : fallback;
}

}  // namespace content
