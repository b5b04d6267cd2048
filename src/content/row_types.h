#pragma once
#include <cstddef>
#include <memory>
#include <span>
#include <string_view>
#include <typeindex>

#include "content/row_data.h"

namespace content {

// A sheet of the content and the type of its rows. A new sheet is a struct in rows/ and a line in row_types.cpp.
struct RowType {
    std::string_view sheet;
    std::type_index type;
    std::shared_ptr<BaseVO> (*make)();

    std::shared_ptr<const BaseVO> row(const RowData& data) const;
};

std::span<const RowType> rowTypes();
const RowType* findRowType(std::string_view sheet);
std::size_t rowTypeIndex(std::type_index type);  // its place in the list; throws when it isn't there

}  // namespace content
