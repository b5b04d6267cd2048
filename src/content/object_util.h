#pragma once
#include "base/value.h"

// Records without a type of their own.
namespace content::ObjectUtil {

inline base::Value copy(const base::Value& record) { return base::Value::Record(record.entries()); }  // lists in it stay shared
inline std::size_t length(const base::Value& record) { return record.entries().size(); }

}  // namespace content::ObjectUtil
