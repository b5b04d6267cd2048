#include "hub/central_hub.h"

namespace {

// Nobody reads along while tests run: extensions tell only what went wrong.
const unsigned quiet = hub::CentralHub::instance(hub::deviceBuild).log()->logLevel = hub::FormattedLogger::LOGLEVEL_WARN;

}  // namespace
