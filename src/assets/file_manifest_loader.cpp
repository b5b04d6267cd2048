#include "assets/file_manifest_loader.h"

#include <fmt/format.h>

#include "analytics/load_bi_tracking.h"
#include "assets/cacheable_url_stream.h"
#include "assets/file_system_util.h"
#include "base/encoding.h"
#include "base/numbers.h"
#include "frame/system_context.h"
#include "start/startup_sequence.h"

namespace assets {

CmsApiFileManifestLoader::~CmsApiFileManifestLoader() = default;

// Each kind of screen has a list of its own.
std::string CmsApiFileManifestLoader::address(std::int32_t version) const {
    const std::string format = version == CmsOptions::VERSION_LATEST ? "{apiroot}/manifest/{codename}/{environment}"
                               : options_.staticManifestEnabled      ? options_.staticManifestUri()
                                                                     : "{apiroot}/manifest/{codename}/{environment}?version={version}";
    return options_.fill(
        format, base::numberToText(std::int64_t(version)) + "_" + context_.mobileDeployPath.substr(0, context_.mobileDeployPath.find('/')));
}

// Only the list of the present version stays on the disk. The latest one changes under its address: it is always asked for anew.
void CmsApiFileManifestLoader::load(CmsOptions options, base::Callback<void()> complete) {
    options_ = std::move(options);
    complete_ = std::move(complete);
    analytics::LoadBITracking(context_).trackDataLoadingStart("manifest");
    const FileSystemUtil disk(context_);
    const std::string note = FileSystemUtil::getCachedFileURL("manifestVersion", FileSystemUtil::CACHE_DIR_MANIFEST);
    const std::int32_t before = disk.readIntFromFile(note, options_.version);  // which one was played last
    if (before != options_.version) disk.deleteCachedFile(address(before), FileSystemUtil::CACHE_DIR_ASSETS);
    disk.writeDataToFile(note, options_.version);
    const auto stream = stream_ =
        std::make_shared<CacheableURLStream>(context_, CacheableURLStream::Request{
                                                           .address = address(options_.version),
                                                           .read = base::on<&CmsApiFileManifestLoader::read>(this),
                                                           .complete = base::on<&CmsApiFileManifestLoader::loadBundleManifest>(this),
                                                           .triesAgain = base::on<&CmsApiFileManifestLoader::retryLoad>(this),
                                                           .keep = options_.version != CmsOptions::VERSION_LATEST,
                                                           .pauses = context_.mobileVersion ? frame::RetryPauses() : options_.retryPauses(),
                                                       });
    stream->loadStream();
}

void CmsApiFileManifestLoader::retryLoad(const std::string& why, std::int64_t pause) {
    context_.log->warning("IO Error when loading manifest. -> " + why, this);
    context_.log->warning(fmt::format(".retryLoad: Manifest load failed -> attempt number {}. Retrying in {}ms.  _fullApiUri = {}",
                                      ++attempts_, pause, address(options_.version)),
                          this);
}

void CmsApiFileManifestLoader::read(const std::string& bytes) {
    analytics::LoadBITracking loading(context_);
    loading.trackPageLoadStep("manifest_json_file_loaded");
    const base::Value document = base::parseJson(bytes);
    loading.trackPageLoadStep("manifest_json_file_parsed");
    manifest_.emplace(document, options_);
    loading.trackPageLoadStep("manifest_json_object_processed");
}

void CmsApiFileManifestLoader::loadBundleManifest() {
    if (context_.startupSeq) context_.startupSeq->incLoader(5);
    if (context_.webVersion) return finish();  // it has no package
    bundle_.start(*manifest_, base::on<&CmsApiFileManifestLoader::finish>(this));
}

void CmsApiFileManifestLoader::finish() {
    if (!context_.webVersion)
        for (const std::string& path : bundle_.checksumMap()) manifest_->takeFromPackage(path);
    isLoaded_ = true;
    analytics::LoadBITracking(context_).trackDataLoadingEnd("manifest");
    const auto complete = std::exchange(complete_, nullptr);
    complete();
}

}  // namespace assets
