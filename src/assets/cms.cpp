#include "assets/cms.h"

#include <fmt/format.h>

#include "analytics/load_bi_tracking.h"
#include "assets/asset_loader.h"
#include "assets/cacheable_url_stream.h"
#include "assets/file_system_util.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "frame/mobile_context.h"
#include "frame/startup_sequence.h"
#include "frame/system_context.h"

namespace assets {
namespace {

using platform::Folder;

constexpr const char* bundleFile = "bundle/bundleManifest";  // {path: digest} of what the package holds
constexpr const char* bundleTiming = "manifest_bundle_remote_manifest";

// What lies on the disk: the version that was played last, and where its list for the package came from.
constexpr const char* versionNote = "cached-manifest/manifestVersion";
constexpr const char* bundleNote = "cached-manifest/manifestBundleURL";

// "host" of "https://host/cloud-cms/". Empty when an address names none.
std::string contentDomain(const std::string& address) {
    const std::size_t host = address.find("://"), end = address.rfind('/', address.find_last_not_of("/ "));
    return host == std::string::npos || end < host + 3 ? "" : address.substr(host + 3, end - host - 3);
}

}  // namespace

CMS::~CMS() = default;

void CMS::init(std::string codeName, std::string environment, Ready ready) {
    init(startOptions(std::move(codeName), std::move(environment)), std::move(ready));
}

CmsOptions CMS::startOptions(std::string codeName, std::string environment) const {
    const base::Value& parameters = context_.parameters;
    const auto setting = [this](const char* name) { return context_.mobileContext->systemConfiguration(name); };
    CmsOptions options;
    options.codeName = parameters["cmsCodeName"].truthy() ? parameters["cmsCodeName"].text() : std::move(codeName);
    options.environment = parameters["cmsEnvironment"].truthy() ? parameters["cmsEnvironment"].text() : std::move(environment);
    if (parameters["cmsUseAPI"].text() == "true" && !context_.localDev) options.mode = CmsOptions::MODE_USEAPI;
    options.version = parameters["cmsVersion"].toInt();
    options.apiTarget = setting("API_TARGET");
    const base::Value roots = parameters["getContentVersionResponse"]["cdnRoots"];
    options.defaultCdnDomain = contentDomain((roots.isList() ? roots[0] : roots["0"]).text());
    if (options.defaultCdnDomain.empty()) options.defaultCdnDomain = contentDomain(setting("CDN_ROOT"));
    return options;
}

void CMS::init(CmsOptions options, Ready ready) {
    if (ready && std::find(waiting_.begin(), waiting_.end(), ready) == waiting_.end()) waiting_.push_back(std::move(ready));
    if (initializing_)
        return context_.log->warning(
            "The CMS is currently initializing. The originally provided CmsOptions object will be used rather than the one on this call. "
            "Your readyCallback will, however, be called when the CMS is ready.",
            this);
    context_.log->info(".animate: SS 3 - starting CMS", this);
    options_ = std::move(options);
    initializing_ = true;
    ready_ = false;
    initStart_ = context_.platform->time->sinceStart();
    manifest_.reset();
    if (options_.mode == CmsOptions::MODE_PASSTHROUGH)
        finish();
    else
        loadManifest();
}

// Each kind of screen has a list of its own.
std::string CMS::manifestAddress(std::int32_t version) const {
    const std::string format = version == CmsOptions::VERSION_LATEST ? "{apiroot}/manifest/{codename}/{environment}"
                               : options_.staticManifestEnabled      ? options_.staticManifestUri()
                                                                     : "{apiroot}/manifest/{codename}/{environment}?version={version}";
    return options_.fill(
        format, base::numberToText(std::int64_t(version)) + "_" + context_.mobileDeployPath.substr(0, context_.mobileDeployPath.find('/')));
}

// Only the list of the present version stays on the disk. The latest one changes under its address: it is always asked for anew.
void CMS::loadManifest() {
    analytics::LoadBITracking(context_).trackDataLoadingStart("manifest");
    const FileSystemUtil disk(context_);
    const std::int32_t before = disk.readIntFromFile(versionNote, options_.version);
    if (before != options_.version) disk.deleteCachedFile(manifestAddress(before), FileSystemUtil::CACHE_DIR_ASSETS);
    disk.writeDataToFile(versionNote, options_.version);
    fetch(
        manifestAddress(options_.version), options_.version != CmsOptions::VERSION_LATEST, 0,
        [this](const std::string& bytes) {
            analytics::LoadBITracking loading(context_);
            loading.trackPageLoadStep("manifest_json_file_loaded");
            const base::Value document = base::parseJson(bytes);
            loading.trackPageLoadStep("manifest_json_file_parsed");
            manifest_.emplace(document, options_);
            loading.trackPageLoadStep("manifest_json_object_processed");
        },
        base::on<&CMS::loadBundleManifest>(this));
}

void CMS::loadBundleManifest() {
    if (context_.startupSeq) context_.startupSeq->incLoader(5);
    const std::string address = manifest_->translateFileUri(bundleFile);
    if (address.empty()) return finish();
    analytics::LoadBITracking(context_).trackDataLoadingStart(bundleTiming);
    const FileSystemUtil disk(context_);
    const std::string before = disk.readStringFromFile(bundleNote);
    if (!before.empty() && before != address) disk.deleteCachedFile(before, FileSystemUtil::CACHE_DIR_ASSETS);
    disk.writeDataToFile(bundleNote, address);
    fetch(address, true, AssetLoader::retries, base::on<&CMS::compareWithPackage>(this), [this] {
        analytics::LoadBITracking(context_).trackDataLoadingEnd(bundleTiming);
        finish();
    });
}

void CMS::fetch(std::string address, bool keep, int retries, base::Callback<void(const std::string&)> read, Ready next) {
    stream_ = std::make_shared<CacheableURLStream>(
        context_,
        CacheableURLStream::Request{
            .address = std::move(address), .read = std::move(read), .complete = next, .failed = next, .keep = keep, .retries = retries});
    const auto stream = stream_;  // its end may begin the next one
    stream->loadStream();
}

void CMS::compareWithPackage(const std::string& bytes) {
    analytics::LoadBITracking loading(context_);
    const auto shipped = context_.platform->files->read(Folder::package, bundleFile);
    if (shipped) loading.trackPageLoadStep("manifest_bundle_local_manifest_loaded");
    const base::Value current = base::parseJson(bytes);
    loading.trackPageLoadStep("manifest_bundle_remote_manifest_json_parsed");
    base::guard(bundleFile, [&] {
        for (const auto& [path, digest] : base::parseJson(shipped.value_or("{}")).entries())
            if (digest == current[path] && context_.platform->files->exists(Folder::package, path)) manifest_->takeFromPackage(path);
    });
    context_.log->info("Bundle manifest loading complete", this);
}

void CMS::finish() {
    stream_.reset();
    initializing_ = false;
    ready_ = true;
    context_.log->info(
        fmt::format("CMS.fileManifestLoaded: file init process finished successfully. The CMS is ready. ->  Load time: {}ms. "
                    "Manifest version: {}",
                    context_.platform->time->sinceStart() - initStart_, manifest_ ? manifest_->version() : 0),
        this);
    context_.log->info(".animate: SS 4 - manifest loaded", this);
    if (manifest_) analytics::LoadBITracking(context_).trackDataLoadingEnd("manifest");
    if (context_.startupSeq) context_.startupSeq->incLoader(5);
    for (const Ready& ready : std::exchange(waiting_, {})) ready();
}

void CMS::onReady(Ready ready) {
    if (ready_)
        ready();
    else
        waiting_.push_back(std::move(ready));
}

bool CMS::has(std::string_view relativePath) const {
    if (!manifest_) return !context_.assetLoader->inPackage(relativePath).empty();
    const std::string path(relativePath);
    return !manifest_->translateFileUri(path).empty() || !manifest_->translateFileUri(context_.mobileDeployPath + path).empty();
}

std::string CMS::checked(std::string address, std::string_view relativePath) const {
    if (address.empty())
        context_.log->warning(".translateUri: Unable to find URI in the manifest hashes map. -> " + std::string(relativePath), this);
    return address;
}

std::string CMS::getFileUri(std::string_view relativePath) const {
    return manifest_ ? checked(manifest_->translateFileUri(relativePath), relativePath) : context_.urlPrefix + std::string(relativePath);
}

std::string CMS::getGroupBaseUri(std::string_view relativePath) const {
    return manifest_ ? checked(manifest_->translateGroupBaseUri(relativePath), relativePath)
                     : context_.urlPrefix + std::string(relativePath);
}

void CMS::getFileUriAsync(std::string relativePath, Address found) {
    onReady([this, path = std::move(relativePath), found = std::move(found)] { found(getFileUri(path)); });
}

void CMS::getGroupBaseUriAsync(std::string relativePath, Address found) {
    onReady([this, path = std::move(relativePath), found = std::move(found)] { found(getGroupBaseUri(path)); });
}

std::string CMS::getFileServiceFileUri(std::string_view relativePath, std::int32_t version) const {
    if (version <= 0) version = options_.version;
    return options_.fill(options_.fileServiceUri,
                         version == CmsOptions::VERSION_LATEST ? "latest" : base::numberToText(std::int64_t(version)), relativePath);
}

}  // namespace assets
