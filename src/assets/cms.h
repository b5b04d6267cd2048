#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "assets/file_manifest.h"
#include "base/callback.h"
#include "base/object.h"

namespace frame {
class SystemContext;
}

namespace assets {

class CacheableURLStream;

// Knows the address of each content file. A build that plays from its package finds them all under one prefix. One that gets new
// content from the web ("cmsUseAPI" in its start parameters) asks a service for the list of its files; what the package holds in the
// same version is not fetched again.
class CMS : public base::Object {
public:
    explicit CMS(frame::SystemContext& context) : context_(context) {}
    ~CMS() override;

    // The start parameters know better than these names, when they say something. Waits for the service as long as it takes.
    void init(std::string codeName, std::string environment, base::Callback<void()> ready);

    // Empty, with a warning, when there is no such file.
    std::string getFileUri(std::string_view relativePath) const;
    bool has(std::string_view relativePath) const;  // also when only the folder for screens of this size has it

private:
    void fetch(std::string address, const char* name, int retries, base::Callback<void(const std::string& bytes)> read,
               base::Callback<void()> next);
    void compareWithPackage(const std::string& bytes);
    void finish();

    frame::SystemContext& context_;
    std::optional<HashVersionedFileManifest> manifest_;
    std::shared_ptr<CacheableURLStream> stream_;
    base::Once<> ready_;
};

}  // namespace assets
