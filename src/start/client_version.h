#pragma once

// What this build was made from.
namespace start::ClientVersion {

extern const char* const DATE_TIME;    // "2030-01-31 12:00"
extern const char* const GIT_VERSION;  // the branch and its last commit, "main@1e962a9…"
extern const char* const SVN_VERSION;  // the branch and the number of its commits, "main@412"

}  // namespace start::ClientVersion
