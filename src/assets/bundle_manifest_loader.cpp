#include "assets/bundle_manifest_loader.h"

#include <stdexcept>

#include "analytics/load_bi_tracking.h"
#include "assets/asset_loader.h"
#include "assets/cacheable_url_stream.h"
#include "assets/file_system_util.h"
#include "base/encoding.h"
#include "base/log.h"
#include "frame/system_context.h"

namespace assets {
namespace {

using platform::Folder;

constexpr const char* timing = "manifest_bundle_remote_manifest";
constexpr const char* artFolder = "deploy_ipad0";  // a package without it is for builds that fetch all

}  // namespace

BundleManifestLoader::~BundleManifestLoader() = default;

void BundleManifestLoader::start(const IFileManifest& fileManifest, base::Callback<void()> complete) {
    if (state_ != State::start) throw std::logic_error("BundleManifestLoader: Should not process BundleManifest more than once.");
    state_ = State::loads;
    complete_ = std::move(complete);
    const std::string address = fileManifest.translateFileUri(BUNDLE_FILE);
    if (address.empty()) return finish();
    analytics::LoadBITracking(context_).trackDataLoadingStart(timing);
    const FileSystemUtil disk(context_);
    const std::string note = FileSystemUtil::getCachedFileURL("manifestBundleURL", FileSystemUtil::CACHE_DIR_MANIFEST);
    const std::string before = disk.readStringFromFile(note);  // where the list came from last
    if (!before.empty() && before != address) disk.deleteCachedFile(before, FileSystemUtil::CACHE_DIR_ASSETS);
    disk.writeDataToFile(note, address);
    const auto end = [this] {
        analytics::LoadBITracking(context_).trackDataLoadingEnd(timing);
        finish();
    };
    const auto stream = stream_ =
        std::make_shared<CacheableURLStream>(context_, CacheableURLStream::Request{.address = address,
                                                                                   .read = base::on<&BundleManifestLoader::compare>(this),
                                                                                   .complete = end,
                                                                                   .failed = end,
                                                                                   .retries = AssetLoader::retries});
    stream->loadStream();
}

void BundleManifestLoader::compare(const std::string& current) {
    analytics::LoadBITracking loading(context_);
    const platform::Files& files = *context_.platform->files;
    const auto shipped = files.read(Folder::package, BUNDLE_FILE);
    if (shipped) loading.trackPageLoadStep("manifest_bundle_local_manifest_loaded");
    const base::Value digests = base::parseJson(current);
    loading.trackPageLoadStep("manifest_bundle_remote_manifest_json_parsed");
    if (!files.exists(Folder::package, artFolder)) return;
    base::guard(BUNDLE_FILE, [&] {
        for (const auto& [path, digest] : base::parseJson(shipped.value_or("{}")).entries())
            if (digest == digests[path] && files.exists(Folder::package, path)) same_.push_back(path);
    });
}

void BundleManifestLoader::finish() {
    state_ = State::complete;
    context_.log->info("Bundle manifest loading complete", this);
    const auto complete = std::exchange(complete_, nullptr);
    complete();
}

const std::vector<std::string>& BundleManifestLoader::checksumMap() const {
    if (state_ != State::complete) throw std::logic_error("BundleManifestLoader: Cannot get checksum map because it is not ready.");
    return same_;
}

}  // namespace assets
