/*
 * Parses patch files and merges them into untyped rows by sheet and uid. The merge walks the
 * patches in order and keeps its result in ordered maps, so later cells land on rows that earlier
 * files have made.
 */
#include "content/patch.h"

#include "base/encoding.h"
#include "base/text.h"

namespace content {

Patch Patch::read(const std::string& file, std::string_view bytes) {
    try {
        // The first two bytes of gzip data decide, not the file's ending, so a plain text under a
        // .gz name is read too.
        if (!base::startsWith(bytes, "\x1f\x8b")) return {file, base::parseJson(bytes)};
        const std::optional<std::string> text = base::gunzip(bytes);
        if (!text) throw base::ParseError("it is cut short or damaged");
        return {file, base::parseJson(*text)};
    } catch (const base::ParseError& error) {
        throw base::ParseError(file + ": " + error.what());
    }
}

RowData& SheetData::getRowData(std::string_view uid) {
    RowData& row = rows[uid];
    row.uid = uid;
    return row;
}

const RowData* SheetData::findValue(std::string_view column, const base::Value& value) const {
    for (const auto& [uid, row] : rows)
        if (base::Value::looselyEqual(row.getObject(column), value)) return &row;
    return nullptr;
}

base::OrderedMap<SheetData> mergePatches(const std::vector<Patch>& patches, const std::function<void(const std::string&)>& warn,
                                         const RowData::Strings& strings) {
    base::OrderedMap<SheetData> sheets;
    // The sheet is looked up at each call because it may appear or grow during the merge. Its
    // texts come before those from elsewhere.
    const RowData::Strings allStrings = [&](std::string_view uid) {
        const SheetData* texts = sheets.find("Strings");
        const RowData* row = texts ? texts->rows.find(uid) : nullptr;
        return row ? row->getString() : strings(uid);
    };
    for (const Patch& patch : patches) {
        for (const auto& [name, rows] : patch.json["content"]["objects"].entries()) {
            SheetData& sheet = sheets[name];
            if (sheet.file.empty()) sheet.file = patch.file;
            for (const base::Value& cells : rows.items()) {
                RowData row;
                row.uid = cells["uid"].text();
                if (row.uid.empty()) {
                    warn("._parseSheetVO: unable to create VO Object for sheet " + name + " in " + patch.file +
                         ": a row has no uid, and what follows it is left out");
                    // Only the rest of this sheet in this patch is dropped; its other sheets and
                    // later patches go on.
                    break;
                }
                row.store(cells, allStrings);
                RowData& known = sheet.rows[row.uid];
                // The lookup above has just made an empty entry if there was none, and its missing
                // uid gives that away.
                const bool isNew = known.uid.empty();
                if (const RowData* const model = isNew ? sheet.rows.find(row.getObject("like").text()) : nullptr) {
                    // A model with price 5 and time 3 and a row that says only price 7 give price
                    // 7 and time 3. The copy brings the model's uid along, so it is set back. A
                    // model that hasn't been merged yet isn't found, and the row is then taken as
                    // it stands.
                    known = *model;
                    known.uid = row.uid;
                    known.merge(row);
                    known.values.erase("like");
                } else if (isNew) {
                    known = std::move(row);
                } else {
                    known.merge(row);
                }
            }
        }
    }
    return sheets;
}

}  // namespace content
