#include "assets/cms.h"

#include "analytics/load_bi_tracking.h"
#include "assets/asset_loader.h"
#include "assets/cacheable_url_stream.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "frame/mobile_context.h"
#include "frame/startup_sequence.h"
#include "frame/system_context.h"

namespace assets {
namespace {

using platform::Folder;

constexpr const char* bundleFile = "bundle/bundleManifest";  // {path: digest} of what the package holds
constexpr const char* bundleTiming = "manifest_bundle_remote_manifest";

// The folder of content on the server that an address names, "https://host/cloud-cms/". Empty when it names none.
std::string contentRoot(const std::string& address) {
    const std::size_t host = address.find("://"), end = address.rfind('/', address.find_last_not_of("/ "));
    if (host == std::string::npos || end < host + 3) return {};
    return "https" + address.substr(host, end - host) + "/cloud-cms/";
}

}  // namespace

CMS::~CMS() = default;

void CMS::init(std::string codeName, std::string environment, base::Callback<void()> ready) {
    const base::Value& parameters = context_.parameters;
    ready_ = std::move(ready);
    manifest_.reset();
    context_.log->info(".animate: SS 3 - starting CMS", this);
    if (parameters["cmsUseAPI"].text() != "true" || context_.localDev) return finish();

    const auto setting = [&](const char* name) { return context_.mobileContext->systemConfiguration(name); };
    if (parameters["cmsCodeName"].truthy()) codeName = parameters["cmsCodeName"].text();
    if (parameters["cmsEnvironment"].truthy()) environment = parameters["cmsEnvironment"].text();
    const std::int64_t version = parameters["cmsVersion"].toInt();
    analytics::LoadBITracking(context_).trackDataLoadingStart("manifest");
    const base::Value roots = parameters["getContentVersionResponse"]["cdnRoots"];
    std::string root = contentRoot((roots.isList() ? roots[0] : roots["0"]).text());
    if (root.empty()) root = setting("CDN_ROOT");
    const std::string list = "manifest/" + codeName + "/" + environment;
    const std::string device = context_.mobileDeployPath.substr(0, context_.mobileDeployPath.find('/'));
    const std::string address =
        version == 0 ? setting("API_TARGET") + "/" + list : root + list + "/" + base::numberToText(version) + "_" + device + ".json";

    fetch(
        address, version == 0 ? nullptr : "manifestVersion", 0,
        [=, this](const std::string& bytes) {
            analytics::LoadBITracking loading(context_);
            loading.trackPageLoadStep("manifest_json_file_loaded");
            const base::Value document = base::parseJson(bytes);
            loading.trackPageLoadStep("manifest_json_file_parsed");
            manifest_.emplace(document, codeName, environment, root);
            loading.trackPageLoadStep("manifest_json_object_processed");
        },
        [this] {
            const std::string bundle = manifest_->translateFileUri(bundleFile);
            if (bundle.empty()) return finish();
            analytics::LoadBITracking(context_).trackDataLoadingStart(bundleTiming);
            fetch(bundle, "manifestBundleURL", AssetLoader::retries, base::on<&CMS::compareWithPackage>(this), [this] {
                analytics::LoadBITracking(context_).trackDataLoadingEnd(bundleTiming);
                finish();
            });
        });
}

// Reads a list from the web and goes on. Of each list only the latest version stays on the disk; `name` remembers which one that is.
// One without a name is always asked for anew.
void CMS::fetch(std::string address, const char* name, int retries, base::Callback<void(const std::string&)> read,
                base::Callback<void()> next) {
    if (name) {
        const std::string note = std::string("cached-manifest/") + name;
        const auto before = context_.platform->files->read(Folder::cache, note);
        if (before && *before != address) CacheableURLStream::forget(context_, *before);
        if (before != address) context_.platform->files->write(Folder::cache, note, address);
    }
    stream_ = std::make_shared<CacheableURLStream>(context_, CacheableURLStream::Request{.address = std::move(address),
                                                                                         .read = std::move(read),
                                                                                         .complete = next,
                                                                                         .failed = next,
                                                                                         .keep = name != nullptr,
                                                                                         .retries = retries});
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
}

void CMS::finish() {
    stream_.reset();
    context_.log->info(manifest_ ? ".init: the files come from the web" : ".init: the files come from the package", this);
    context_.log->info(".animate: SS 4 - manifest loaded", this);
    if (manifest_) analytics::LoadBITracking(context_).trackDataLoadingEnd("manifest");
    if (context_.startupSeq) context_.startupSeq->incLoader(5);
    ready_();
}

bool CMS::has(std::string_view relativePath) const {
    if (!manifest_) return !context_.assetLoader->inPackage(relativePath).empty();
    const std::string path(relativePath);
    return !manifest_->translateFileUri(path).empty() || !manifest_->translateFileUri(context_.mobileDeployPath + path).empty();
}

std::string CMS::getFileUri(std::string_view relativePath) const {
    if (!manifest_) return context_.urlPrefix + std::string(relativePath);
    std::string address = manifest_->translateFileUri(relativePath);
    if (address.empty()) context_.log->warning(".getFileUri: the manifest has no file -> " + std::string(relativePath), this);
    return address;
}

}  // namespace assets
