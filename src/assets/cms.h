#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "assets/cms_options.h"
#include "assets/file_manifest_loader.h"
#include "base/callback.h"
#include "base/object.h"

namespace frame {
class SystemContext;
}

namespace assets {

// Knows the address of each content file. A build that plays from its package finds them all under one prefix. One that gets new
// content from the web ("cmsUseAPI" in its start parameters) asks a service for the list of its files; what the package holds in the
// same version is not fetched again.
class CMS : public base::Object {
public:
    using Ready = base::Callback<void()>;
    using Address = base::Callback<void(const std::string& address)>;

    explicit CMS(frame::SystemContext& context);

    // Waits for the service as long as it takes. Who starts it again meanwhile waits with the others.
    void init(CmsOptions options, Ready ready = {});
    // The start parameters know better than these names, when they say something.
    void init(std::string codeName, std::string environment, Ready ready = {});
    bool isReady() const { return ready_; }
    void onReady(Ready ready);  // at once when it is

    // Empty, with a warning, when there is no such file. The second one begins the addresses of what belongs to a folder.
    std::string getFileUri(std::string_view relativePath) const;
    std::string getGroupBaseUri(std::string_view relativePath) const;
    void getFileUriAsync(std::string relativePath, Address found);
    void getGroupBaseUriAsync(std::string relativePath, Address found);
    bool has(std::string_view relativePath) const;  // also when only the folder for screens of this size has it
    // The service itself gives this file, of this version or of the one that is played.
    std::string getFileServiceFileUri(std::string_view relativePath, std::int32_t version = 0) const;
    const IFileManifest* getFileManifest() const;  // null, with an error in the log, while the service is being asked
    void getFileManifestAsync(base::Callback<void(const IFileManifest* manifest)> found);

private:
    CmsOptions startOptions(std::string codeName, std::string environment) const;
    void fileManifestLoaded();
    std::string checked(std::string address, std::string_view relativePath) const;

    frame::SystemContext& context_;
    CmsOptions options_;
    std::unique_ptr<IFileManifestLoader> loader_;
    std::vector<Ready> waiting_;
    bool initializing_ = false, ready_ = false;
    std::int64_t initStart_ = 0;
};

}  // namespace assets
