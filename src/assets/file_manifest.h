#pragma once
#include <map>
#include <string>
#include <string_view>

#include "base/value.h"

namespace assets {

// The content files of one version of the game and their addresses on the web. Each address holds a digest of its file, so that a
// file that changes gets a new one.
class HashVersionedFileManifest {
public:
    HashVersionedFileManifest() = default;
    // {"hashes": {path: digest, …}, …}. Throws when it is anything else. `defaultRoot` begins the addresses if it names no server.
    HashVersionedFileManifest(const base::Value& document, std::string codeName, std::string environment, std::string defaultRoot);

    // Upper and lower case don't matter. Empty when there is no such file.
    std::string translateFileUri(std::string_view relativePath) const;
    void takeFromPackage(std::string_view relativePath);  // its address is the path itself from now on

private:
    struct File {
        std::string path, hash;
        bool packaged = false;
    };
    std::map<std::string, File, std::less<>> files_;
    std::string format_;  // of an address
};

}  // namespace assets
