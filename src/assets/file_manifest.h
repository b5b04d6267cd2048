#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/value.h"

namespace frame {
class SystemContext;
}

namespace assets {

struct CmsOptions;

// The content files of the game and their addresses.
class IFileManifest {
public:
    virtual ~IFileManifest() = default;
    virtual bool has(std::string_view relativePath) const = 0;
    // Empty when there is no such file. The second one begins the addresses of what belongs to a folder.
    virtual std::string translateFileUri(std::string_view relativePath) const = 0;
    virtual std::string translateGroupBaseUri(std::string_view relativePath) const = 0;
    virtual std::int32_t version() const = 0;
};

// All lie in the package, or below one address.
class BasicFileManifest : public IFileManifest {
public:
    explicit BasicFileManifest(const frame::SystemContext& context) : context_(context) {}

    bool has(std::string_view relativePath) const override;
    std::string translateFileUri(std::string_view relativePath) const override;
    std::string translateGroupBaseUri(std::string_view relativePath) const override { return translateFileUri(relativePath); }
    std::int32_t version() const override { return 0; }

private:
    const frame::SystemContext& context_;
};

// Those of one version, on the web. Each address holds a digest of its file, so that a file that changes gets a new one. Upper and
// lower case don't matter.
class HashVersionedFileManifest : public IFileManifest {
public:
    // {"hashes": {path: digest, …}, "version": 57, …}. Throws when it is anything else.
    HashVersionedFileManifest(const base::Value& document, const CmsOptions& options);

    bool has(std::string_view relativePath) const override { return !translateFileUri(relativePath).empty(); }
    std::string translateFileUri(std::string_view relativePath) const override { return translateUri(relativePath, fileFormat_); }
    std::string translateGroupBaseUri(std::string_view relativePath) const override { return translateUri(relativePath, groupFormat_); }
    std::int32_t version() const override { return version_; }
    void takeFromPackage(std::string_view relativePath);  // its address is the path itself from now on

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
