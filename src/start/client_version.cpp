/*
 * Glues string-literal macros from the build into constant version texts, at compile time.
 */
#include "start/client_version.h"

namespace start::ClientVersion {

const char* const DATE_TIME = BUILD_DATE;
const char* const GIT_VERSION = BUILD_BRANCH "@" BUILD_COMMIT;
const char* const SVN_VERSION = BUILD_BRANCH "@" BUILD_REVISION;

}  // namespace start::ClientVersion
