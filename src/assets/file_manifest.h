#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/value.h"

namespace assets {

struct CmsOptions;

// The content files of one version of the game and their addresses on the web. Each address holds a digest of its file, so that a
// file that changes gets a new one.
class HashVersionedFileManifest {
public:
    HashVersionedFileManifest() = default;
    // {"hashes": {path: digest, …}, "version": 57, …}. Throws when it is anything else.
    HashVersionedFileManifest(const base::Value& document, const CmsOptions& options);

    // Upper and lower case don't matter. Empty when there is no such file.
    std::string translateFileUri(std::string_view relativePath) const { return translateUri(relativePath, fileFormat_); }
    std::string translateGroupBaseUri(std::string_view relativePath) const { return translateUri(relativePath, groupFormat_); }
    void takeFromPackage(std::string_view relativePath);  // its address is the path itself from now on
    std::int32_t version() const { return version_; }

private:
    std::string translateUri(std::string_view relativePath, const std::string& format) const;

    struct File {
        std::string path, hash;
        bool packaged = false;
    };
    std::map<std::string, File, std::less<>> files_;
    std::string fileFormat_, groupFormat_;  // of an address
    std::int32_t version_ = 0;
};

}  // namespace assets
