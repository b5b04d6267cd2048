#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/ordered_map.h"
#include "base/value.h"
#include "content/patch.h"
#include "content/row_data.h"
#include "content/row_types.h"

namespace frame {
class ILog;
}

namespace content {

// What the designers write: levels, dishes, customers, prices, texts and the constants that tune the game, as typed rows by uid.
//
//   if (const LevelsVO* level = metaData.find<LevelsVO>("land001_lvl0003")) …
//   const double factor = metaData.get<ScaleVO>("scale_machinePendingProduct").factor;
//   for (const LandVO* land : metaData.all<LandVO>()) …
//   const double angry = metaData.getConstantsNumber("c_angry_percent", 30);
//
// No reading fails: a uid that isn't there gives null, a row of defaults, or the default of the call. Rows can't be changed. They
// stay valid as long as this index, also when newer content has taken their place; key events carry them as shared pointers
// (`row->shared_from_this()`).
class MetaData {
public:
    explicit MetaData(frame::ILog& log);
    ~MetaData();

    template <class Row>
    const Row* find(std::string_view uid) const {
        const auto* row = table<Row>().find(uid);
        return row ? static_cast<const Row*>(row->get()) : nullptr;
    }
    template <class Row>
    const Row& get(std::string_view uid) const {
        static const auto defaults = std::make_shared<const Row>();
        const Row* row = find<Row>(uid);
        return row ? *row : *defaults;
    }
    // All rows of a sheet in the order of the files; a row that a later file changes keeps its place. The list is the caller's own.
    template <class Row>
    std::vector<const Row*> all() const {
        std::vector<const Row*> rows;
        for (const auto& entry : table<Row>()) rows.push_back(static_cast<const Row*>(entry.second.get()));
        return rows;
    }

    // Where the type isn't known. All sheets share one set of uids.
    const BaseVO* find(std::string_view uid) const;
    std::vector<const BaseVO*> getAllDataByName(std::string_view sheet) const;

    // Texts for people, and the tuning constants. Both sheets write every value as a JSON text.
    std::string getStringValue(std::string_view uid, std::string_view fallback = "") const;
    // For so many things. Where one is called otherwise, there is a text KEY_one: "gem" beside "gems".
    std::string getStringFor(double amount, std::string_view textOrKey) const;
    std::string getConstantsString(std::string_view uid, std::string_view fallback = "") const;
    double getConstantsNumber(std::string_view uid, double fallback = 0) const;
    bool getConstantsBoolean(std::string_view uid, bool fallback = false) const;  // only "true" is

    // Reads patch files in their order; a row that was read before is replaced whole.
    void read(const std::vector<Patch>& patches);
    void clearData();

private:
    using Rows = base::OrderedMap<std::shared_ptr<const BaseVO>>;

    template <class Row>
    const Rows& table() const {
        static const std::size_t index = rowTypeIndex(typeid(Row));
        return tables_[index];
    }

    frame::ILog& log_;
    std::vector<Rows> tables_;  // one for each row type
    // All that were ever read, for whoever still looks at them, by what is written in them: the same cells give the same row again.
    std::unordered_map<std::size_t, std::shared_ptr<const BaseVO>> made_;
};

}  // namespace content
