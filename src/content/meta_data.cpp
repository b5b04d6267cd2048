#include "content/meta_data.h"

#include <utility>

#include "base/text.h"
#include "content/row_types.h"
#include "content/rows/text_rows.h"
#include "frame/ilog.h"

namespace content {
namespace {

// The rows of a sheet while they are being read; columns of later patches are still to come.
struct Sheet {
    const RowType* type = nullptr;
    base::OrderedMap<RowData> rows;
};

}  // namespace

MetaData::MetaData(frame::ILog& log) : log_(log) {}
MetaData::~MetaData() = default;

void MetaData::read(const std::vector<Patch>& patches) {
    base::OrderedMap<Sheet> sheets;
    const RowData::Strings strings = [&](std::string_view uid) {
        const Sheet* texts = sheets.find("Strings");
        const RowData* row = texts ? texts->rows.find(uid) : nullptr;
        return row ? row->values["value"].text() : getStringValue(uid);
    };

    for (const Patch& patch : patches) {
        for (const auto& [name, rows] : patch.json["content"]["objects"].entries()) {
            const std::string warning = "._parseSheetVO: unable to create VO Object for sheet " + name + " in " + patch.file;
            Sheet& sheet = sheets[name];
            if (!sheet.type) sheet.type = findRowType(name);
            if (!sheet.type) {
                log_.warning(warning + ": there is no such sheet", "MetaData");
                continue;
            }
            for (const base::Value& cells : rows.items()) {
                RowData row;
                row.uid = cells["uid"].text();
                if (row.uid.empty()) {
                    log_.warning(warning + ": a row has no uid, and what follows it is left out", "MetaData");
                    break;
                }
                for (const auto& [header, cell] : cells.entries()) row.store(header, cell, strings);
                if (RowData* earlier = sheet.rows.find(row.uid))
                    earlier->merge(row);
                else
                    sheet.rows[row.uid] = std::move(row);
            }
        }
    }

    for (const auto& [name, sheet] : sheets) {
        if (!sheet.type) continue;
        Rows& table = tables_[sheet.type->type];
        for (const auto& [uid, cells] : sheet.rows) {
            std::shared_ptr<const BaseVO>& row = table[uid];
            if (row) replaced_.push_back(std::move(row));
            row = sheet.type->row(cells);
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
