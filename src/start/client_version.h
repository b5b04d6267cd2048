#pragma once

// What this program was made from.
namespace start::ClientVersion {

extern const char* const DATE_TIME;    // "2030-01-31 12:00"
extern const char* const GIT_VERSION;  // the branch and the last commit that changed the program, "main@1e962a9…"
extern const char* const SVN_VERSION;  // the branch and the number of such commits, "main@412"

}  // namespace start::ClientVersion
