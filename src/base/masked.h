#pragma once
#include <string>

#include "base/value.h"

namespace base {

// A record as JSON for the log, without what nobody should read there: receipts, codes, keys, and numbers that name a device.
std::string masked(const base::Value& record);

}  // namespace base
