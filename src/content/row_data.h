#pragma once
#include <cstdint>
#include <functional>
#include <limits>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "stage/geometry.h"

namespace content {

// One entry of a weight list, "cust_anna|3". Without exactly one bar the whole entry is the uid, and there is no weight.
struct WeightedUid {
    std::string uid;
    double weight = std::numeric_limits<double>::quiet_NaN();
};

// One entry of a list that is chosen from by its numbers, "100|img_coins_big". Without exactly one bar there is neither.
struct NumberStringValue {
    double number = std::numeric_limits<double>::quiet_NaN();
    std::string string;

    explicit NumberStringValue(std::string_view text, std::string_view delimiter = "|");
};

// The cells of one row as the patch files write them, on their way into the fields of a row type. `read` fills a field from its
// column; a cell that is missing or empty leaves the field as it is, so a field's initial value is the default of its column.
class RowData {
public:
    // For the content checker: what doesn't fit its field, and which columns there are at all.
    struct Inspection {
        std::function<void(std::string_view column, const std::string& what)> complain;
        std::set<std::string, std::less<>> columns;
    };
    // Gives the text of a Strings uid, "" without such a row.
    using Strings = std::function<std::string(std::string_view uid)>;

    std::string uid;
    base::Value values = base::Value::record();
    Inspection* inspection = nullptr;

    // Takes a whole row of a patch file.
    void store(const base::Value& cells, const Strings& strings);
    // Takes a member of a row in a patch file. Its name and its text may say what it is:
    //   "--note"          a comment, left out
    //   "[orders]"        a list; a text is split at its blanks. A JSON array makes a list of any column
    //   "title@Strings"   a Strings uid, replaced by its text; so is a cell "s_title@Strings", and each uid of a list
    // Empty texts, null, false and the number 0 count as missing; the text "0" doesn't.
    void store(std::string_view header, const base::Value& cell, const Strings& strings);
    // Takes over the columns that a later patch names. "EMPTY" removes one.
    void merge(const RowData& later);

    void read(std::string_view column, std::string& field) const;               // only texts
    void read(std::string_view column, std::vector<std::string>& field) const;  // only lists
    void read(std::string_view column, bool& field) const;                      // true for "1" and "true", else false
    void read(std::string_view column, std::int32_t& field) const;              // 0 where there is no number
    void read(std::string_view column, double& field) const;                    // NaN where there is no number
    void read(std::string_view column, stage::Point& field) const;              // "120|40"; unchanged without a bar
    void read(std::string_view column, std::optional<stage::Point>& field) const;
    void read(std::string_view column, std::vector<stage::Point>& field) const;  // a plain text is a list of one
    void read(std::string_view column, std::vector<double>& field) const;        // "100|250|400"
    void read(std::string_view column, std::vector<WeightedUid>& field) const;
    void read(std::string_view column, std::vector<NumberStringValue>& field) const;
    void readListOrText(std::string_view column, std::vector<std::string>& field) const;  // a plain text is a list of one

    // Single cells, for rows that get no type. They read as above, and a missing one gives the fallback.
    base::Value getObject(std::string_view column = "value", const base::Value& fallback = {}) const;
    std::string getString(std::string_view column = "value", std::string fallback = "") const { return get(column, std::move(fallback)); }
    std::vector<std::string> getArray(std::string_view column = "value", std::vector<std::string> fallback = {}) const {
        return get(column, std::move(fallback));
    }
    bool getBoolean(std::string_view column = "value", bool fallback = false) const { return get(column, fallback); }
    std::int32_t getInt(std::string_view column = "value", std::int32_t fallback = 0) const { return get(column, fallback); }
    double getNumber(std::string_view column = "value", double fallback = 0) const { return get(column, fallback); }
    bool hasTag(std::string_view tag) const;

private:
    template <class Field>
    Field get(std::string_view column, Field field) const {
        read(column, field);
        return field;
    }
    const base::Value* find(std::string_view column) const;
    const base::Value::List* findList(std::string_view column) const;
    std::optional<stage::Point> point(std::string_view column, const std::string& text) const;
    double number(std::string_view column, const base::Value& cell) const;
    void complain(std::string_view column, const std::string& what) const;
};

// What can be found by its uid.
struct IVO : base::Object {
    std::string uid;

    // Names the column of each field.
    virtual void init(const RowData& row) = 0;
};

// The base of every row type. A row type is named after its sheet, "Levels" gives LevelsVO; its fields are filled once and never
// change: what a run changes lives in the object that changes it.
struct BaseVO : IVO {
    std::vector<std::string> tags;
    bool hasTag(std::string_view tag) const;
};

}  // namespace content
