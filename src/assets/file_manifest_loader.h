#pragma once
#include <memory>
#include <optional>
#include <string>

#include "assets/bundle_manifest_loader.h"
#include "assets/cms_options.h"

namespace assets {

// Gets the list of the game's files.
class IFileManifestLoader : public base::Object {
public:
    virtual void load(CmsOptions options, base::Callback<void()> complete) = 0;
    virtual const IFileManifest* manifest() const = 0;  // null until it has called back
    bool isLoaded() const { return manifest() != nullptr; }
};

// There is none: all is where the game is.
class BasicFileManifestLoader : public IFileManifestLoader {
public:
    explicit BasicFileManifestLoader(frame::SystemContext& context) : manifest_(context) {}

    void load(CmsOptions, base::Callback<void()> complete) override { complete(); }
    const IFileManifest* manifest() const override { return &manifest_; }

private:
    BasicFileManifest manifest_;
};

// Asks the content service, as long as it takes.
class CmsApiFileManifestLoader : public IFileManifestLoader {
public:
    explicit CmsApiFileManifestLoader(frame::SystemContext& context) : context_(context), bundle_(context) {}
    ~CmsApiFileManifestLoader() override;

    void load(CmsOptions options, base::Callback<void()> complete) override;
    const IFileManifest* manifest() const override { return isLoaded_ ? &*manifest_ : nullptr; }

private:
    std::string address(std::int32_t version) const;
    void read(const std::string& bytes);
    void loadBundleManifest();
    void finish();
    void retryLoad(const std::string& why, std::int64_t pause);

    frame::SystemContext& context_;
    CmsOptions options_;
    base::Callback<void()> complete_;
    std::shared_ptr<CacheableURLStream> stream_;
    std::optional<HashVersionedFileManifest> manifest_;
    BundleManifestLoader bundle_;
    int attempts_ = 0;  // that have failed
    bool isLoaded_ = false;
};

}  // namespace assets
