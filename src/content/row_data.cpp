/*
 * Brings the cells of a patch file into typed fields in two stages. First store cleans a row: it
 * strips the marks from column names, puts texts in place of Strings uids and leaves out empty
 * cells; merge then lays later rows over it. Afterwards the read overloads convert single columns,
 * all of them reaching the cells through find. Content that doesn't fit stops nothing here: it
 * goes to complain, which is silent without an Inspection, and reading goes on with a substitute
 * value.
 */
#include "content/row_data.h"

#include <algorithm>
#include <cmath>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/object_util.h"

namespace content {
namespace {

bool isCapital(char one) { return one >= 'A' && one <= 'Z'; }
bool isLetter(char one) { return isCapital(one) || (one >= 'a' && one <= 'z'); }
bool isOfUid(char one) { return isLetter(one) || (one >= '0' && one <= '9') || one == '_'; }

// "s_title@Strings" refers to the row of another sheet. "help@example.org", "2 burgers @3 coins" and "Follow us @Zestoria" say what they
// mean: no uid ends before the "@", or no name of a sheet stands behind it.
bool isReference(std::string_view text, std::size_t at) {
    // In "s_title@Strings" the "@" is at 7, with "e" before it and "Strings" behind it. The checks
    // of the position must come first, since text[at - 1] would otherwise reach outside the text.
    if (at == text.npos || at < 2 || !isOfUid(text[at - 1])) return false;
    const std::string_view sheet = text.substr(at + 1);
    return !sheet.empty() && isCapital(sheet[0]) && std::ranges::all_of(sheet, isLetter);
}

// What compares equal to the empty text.
bool isEmptyCell(const base::Value& cell) {
    // A list that holds just one none or one empty text is as empty as a list without items.
    if (cell.isList()) return cell.size() == 0 || (cell.size() == 1 && (cell[0].isNone() || cell[0] == base::Value("")));
    // A record counts as content even when it has no members.
    return !cell.isRecord() && !cell.truthy();
}

// Whether it means what it says, as most cells do.
bool isPlain(std::string_view header, const base::Value& cell) {
    // Must turn down whatever the store of single cells would change or drop, because a row of
    // plain cells skips that step. Lists may hold items with an "@": there only the mark in the
    // column's name counts, and that is checked here.
    if (header.empty() || header[0] == '[' || header[0] == '-' || header.find('@') != std::string_view::npos || isEmptyCell(cell))
        return false;
    return !cell.isText() || cell.textView().find('@') == std::string_view::npos;
}

base::Value asList(const base::Value& cell) {
    if (isEmptyCell(cell)) return base::Value::list();
    if (cell.isList()) return cell;
    base::Value list = base::Value::list();
    // "a b" becomes a list of two.
    for (const std::string& part : base::split(cell.text(), " ")) list.push(part);
    return list;
}

}  // namespace

void RowData::store(const base::Value& cells, const Strings& strings) {
    const auto& entries = cells.entries();
    // One cell that isn't plain sends the whole row through the loop below. This way replaces all
    // of values while the loop adds to them, so a row should be stored into a fresh RowData.
    if (std::all_of(entries.begin(), entries.end(), [](const auto& entry) { return isPlain(entry.first, entry.second); }))
        values = cells;  // shared, not copied: content is megabytes
    else
        for (const auto& [header, cell] : entries) store(header, cell, strings);
}

void RowData::store(std::string_view header, const base::Value& cell, const Strings& strings) {
    if (base::startsWith(header, "--")) return;
    const bool isList = base::startsWith(header, "[") || cell.isList();
    // "[orders]" has 8 characters, so 6 are taken from the second on: "orders". The brackets have
    // to go before the "@" is looked for, so that "[title@Strings]" ends up as "title".
    if (base::startsWith(header, "[")) header = header.substr(1, std::max<std::size_t>(header.size(), 2) - 2);

    std::optional<std::string> sheet;
    if (const std::size_t at = header.find('@'); at != std::string_view::npos) {
        header = header.substr(0, at);
        sheet = "Strings";
    }
    base::Value content = cell;
    if (cell.isText()) {
        const std::string text = cell.text();
        const std::size_t at = text.find('@');
        if (isReference(text, at)) {
            // The mark in the cell wins over the one in the column's name. For a list, one mark at
            // the end serves all uids: "s_a s_b@Strings" is cut to "s_a s_b" and split later, and
            // each part is looked up.
            sheet = text.substr(at + 1);
            content = text.substr(0, at);
        }
    }

    const auto referred = [&](const base::Value& cell) {
        // A uid without a text stays as it is, so the uid itself shows up in the field.
        const std::string text = sheet == "Strings" ? strings(cell.text()) : "";
        return text.empty() ? cell : base::Value(text);
    };
    const bool wrongSheet = sheet && sheet != "Strings";
    if (wrongSheet) complain(header, "refers to the sheet \"" + *sheet + "\": only texts can be referred to");
    if (isList) {
        base::Value list = base::Value::list();
        // A list column is stored even when it has no items, and then empties the field on reading
        // instead of leaving its default. With a wrong sheet the uids stay in the list
        // untranslated.
        for (const base::Value& item : asList(content).items()) list.push(referred(item));
        // Names are stored without their marks, which is how the read methods ask for them.
        values.set(header, list);
    } else if (!isEmptyCell(content) && !wrongSheet) {
        // An empty cell or one with a wrong sheet is not stored, so the field keeps its default.
        values.set(header, referred(content));
    }
}

// Both rows must have gone through store, as columns are matched by their cleaned names. A column
// in both is replaced whole: lists are not joined.
void RowData::merge(const RowData& later) {
    values = ObjectUtil::copy(values);  // until now it may have been the patch file's own
    for (const auto& [column, cell] : later.values.entries()) {
        if (base::Value::looselyEqual(cell, "EMPTY"))  // a list column holds a list of it
            values.erase(column);
        else
            values.set(column, cell);
    }
}

const base::Value* RowData::find(std::string_view column) const {
    // Noted before the lookup, so that a column counts as known even when this row doesn't have
    // it.
    if (inspection) inspection->columns.emplace(column);
    return values.entries().find(column);
}

const base::Value::List* RowData::findList(std::string_view column) const {
    const base::Value* cell = find(column);
    if (!cell) return nullptr;
    if (!cell->isList()) complain(column, "must be a list: write the column as \"[" + std::string(column) + "]\"");
    return &cell->items();
}

void RowData::complain(std::string_view column, const std::string& what) const {
    if (inspection) inspection->complain(column, what);
}

void RowData::read(std::string_view column, std::string& field) const {
    const base::Value* cell = find(column);
    if (!cell) return;
    if (!cell->isText()) complain(column, "must be a text: put it in quotes");
    // A cell of another kind gives "", not the field's default: the number 7 is not turned into
    // "7".
    field = cell->isText() ? cell->text() : "";
}

void RowData::read(std::string_view column, std::vector<std::string>& field) const {
    const base::Value::List* list = findList(column);
    if (!list) return;
    // Cleared only once the column is found; a default list survives a missing column.
    field.clear();
    for (const base::Value& item : *list) field.push_back(item.text());
}

void RowData::readListOrText(std::string_view column, std::vector<std::string>& field) const {
    const base::Value* cell = find(column);
    if (cell && cell->isText())
        field = {cell->text()};
    else
        read(column, field);
}

void RowData::read(std::string_view column, bool& field) const {
    const base::Value* cell = find(column);
    if (!cell) return;
    const std::string text = cell->text();
    field = text == "1" || text == "true";
    // To switch off a field that starts as true, a row must write the text "0" or "false". The
    // bare 0 and false count as empty, and store leaves them out.
    if (!field && text != "0" && text != "false") complain(column, "must be \"true\" or \"false\"");
}

double RowData::number(std::string_view column, const base::Value& cell) const {
    const double number = cell.isList() ? base::wholeNumber(cell.text()) : cell.number();
    // An empty text is reported whatever number it converts to. The number is returned in either
    // case, so callers must cope with NaN.
    if (std::isnan(number) || cell.text().empty()) complain(column, "\"" + cell.text() + "\" is no number");
    return number;
}

void RowData::read(std::string_view column, std::int32_t& field) const {
    if (const base::Value* cell = find(column)) field = base::toInt32(number(column, *cell));
}

void RowData::read(std::string_view column, double& field) const {
    if (const base::Value* cell = find(column)) field = number(column, *cell);
}

std::optional<stage::Point> RowData::point(std::string_view column, const std::string& text) const {
    const std::vector<std::string> parts = base::split(text, "|");
    // "120|40" gives x 120 and y 40. Only the count of parts decides whether there is a point; a
    // part that is no number is reported by number() and the point is still made.
    if (parts.size() == 2) return stage::Point{number(column, parts[0]), number(column, parts[1])};
    complain(column, "\"" + text + "\" must be two numbers with a bar between them");
    return {};
}

void RowData::read(std::string_view column, stage::Point& field) const {
    // A malformed text leaves the point as it was.
    if (const base::Value* cell = find(column)) field = point(column, cell->text()).value_or(field);
}

void RowData::read(std::string_view column, std::optional<stage::Point>& field) const {
    // Here a malformed text empties the field, even if it had a default.
    if (const base::Value* cell = find(column)) field = point(column, cell->text());
}

void RowData::read(std::string_view column, std::vector<stage::Point>& field) const {
    std::vector<std::string> entries;
    readListOrText(column, entries);
    // Points are added behind those the field already holds. A malformed entry is left out, so
    // positions may not match those in the column.
    for (const std::string& entry : entries)
        if (const auto place = point(column, entry)) field.push_back(*place);
}

void RowData::read(std::string_view column, std::vector<double>& field) const {
    const base::Value* cell = find(column);
    if (!cell) return;
    field.clear();
    // A part that is no number still takes its place as NaN, so the others keep their positions.
    for (const std::string& part : base::split(cell->text(), "|")) field.push_back(number(column, part));
}

void RowData::read(std::string_view column, std::vector<WeightedUid>& field) const {
    std::vector<std::string> entries;
    read(column, entries);
    for (const std::string& entry : entries) {
        const std::vector<std::string> parts = base::split(entry, "|");
        if (parts.size() == 2)
            field.push_back({parts[0], number(column, parts[1])});
        else {
            // The entry stays in the list with NaN as its weight, so whoever adds up weights has
            // to expect that.
            field.push_back({entry});
            complain(column, "\"" + entry + "\" needs a uid and a weight with a bar between them");
        }
    }
}

void RowData::read(std::string_view column, std::vector<NumberStringValue>& field) const {
    std::vector<std::string> entries;
    read(column, entries);
    for (const std::string& entry : entries) {
        field.emplace_back(entry);
        // One check covers both mistakes, since a missing bar leaves the number at NaN too.
        if (std::isnan(field.back().number)) complain(column, "\"" + entry + "\" needs a number and a text with a bar between them");
    }
}

base::Value RowData::getObject(std::string_view column, const base::Value& fallback) const {
    const base::Value* cell = find(column);
    return cell ? *cell : fallback;
}

bool RowData::hasTag(std::string_view tag) const {
    // Reads the cells anew on each call, unlike BaseVO::hasTag, which uses the tags filled in when
    // the row was made.
    const std::vector<std::string> tags = getArray("tags");
    return base::has(tags, tag);
}

NumberStringValue::NumberStringValue(std::string_view text, std::string_view delimiter) {
    const std::vector<std::string> parts = base::split(text, delimiter);
    // Leaving early keeps the initial NaN and "".
    if (parts.size() != 2) return;
    number = base::wholeNumber(parts[0]);
    string = parts[1];
}

bool BaseVO::hasTag(std::string_view tag) const { return base::has(tags, tag); }

}  // namespace content
