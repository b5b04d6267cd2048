#pragma once
#include <memory>
#include <string>
#include <vector>

#include "assets/file_manifest.h"
#include "base/callback.h"
#include "base/object.h"

namespace assets {

class CacheableURLStream;

// Finds out what needn't be fetched: the files that the package holds in the very version that the service has now. Both have a
// list of them with a digest of each.
class BundleManifestLoader : public base::Object {
public:
    static constexpr const char* BUNDLE_FILE = "bundle/bundleManifest";  // {path: digest, …}

    explicit BundleManifestLoader(frame::SystemContext& context) : context_(context) {}
    ~BundleManifestLoader() override;

    // Only once. Calls back in any case: without a list nothing comes from the package.
    void start(const IFileManifest& fileManifest, base::Callback<void()> complete);
    const std::vector<std::string>& checksumMap() const;  // their paths, once it has called back

private:
    void compare(const std::string& current);
    void finish();

    frame::SystemContext& context_;
    std::shared_ptr<CacheableURLStream> stream_;
    base::Callback<void()> complete_;
    std::vector<std::string> same_;
    enum class State { start, loads, complete } state_ = State::start;
};
using IBundleManifestLoader = BundleManifestLoader;  // all builds compare in the same way

}  // namespace assets
