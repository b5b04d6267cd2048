#include "assets/cms.h"

#include <fmt/format.h>

#include "base/has.h"
#include "base/log.h"
#include "base/numbers.h"
#include "frame/mobile_context.h"
#include "frame/system_context.h"
#include "start/startup_sequence.h"

namespace assets {
namespace {

// "host" of "https://host/cloud-cms/". Empty when an address names none.
std::string contentDomain(const std::string& address) {
    const std::size_t host = address.find("://"), end = address.rfind('/', address.find_last_not_of("/ "));
    return host == std::string::npos || end < host + 3 ? "" : address.substr(host + 3, end - host - 3);
}

}  // namespace

// Until somebody asks the service, the game plays from its package.
CMS::CMS(frame::SystemContext& context) : context_(context), loader_(std::make_unique<BasicFileManifestLoader>(context)) {}

void CMS::init(std::string codeName, std::string environment, Ready ready) {
    init(startOptions(std::move(codeName), std::move(environment)), std::move(ready));
}

CmsOptions CMS::startOptions(std::string codeName, std::string environment) const {
    base::Value& parameters = context_.parameters;
    const auto setting = [this](const char* name) { return context_.mobileContext->systemConfiguration(name); };
    CmsOptions options;
    options.codeName = parameters["cmsCodeName"].truthy() ? parameters["cmsCodeName"].text() : std::move(codeName);
    options.environment = parameters["cmsEnvironment"].truthy() ? parameters["cmsEnvironment"].text() : std::move(environment);
    options.version = parameters["cmsVersion"].toInt();
    options.apiTarget = setting("API_TARGET");
    const base::Value roots = parameters["getContentVersionResponse"]["cdnRoots"];
    options.defaultCdnDomain = contentDomain((roots.isList() ? roots[0] : roots["0"]).text());
    if (options.defaultCdnDomain.empty()) options.defaultCdnDomain = contentDomain(setting("CDN_ROOT"));
    if (parameters["cmsUseAPI"].text() != "true" || context_.localDev) return options;
    if (options.apiTarget.empty() && options.defaultCdnDomain.empty()) {
        context_.log->warning("Nobody has said where the content service is: the game plays from its package.", this);
        parameters.set("cmsUseAPI", "false");
    } else {
        options.mode = CmsOptions::MODE_USEAPI;
    }
    return options;
}

void CMS::init(CmsOptions options, Ready ready) {
    if (ready && !base::has(waiting_, ready)) waiting_.push_back(std::move(ready));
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
    if (options_.mode == CmsOptions::MODE_PASSTHROUGH)
        loader_ = std::make_unique<BasicFileManifestLoader>(context_);
    else
        loader_ = std::make_unique<CmsApiFileManifestLoader>(context_);
    loader_->load(options_, base::on<&CMS::fileManifestLoaded>(this));
}

void CMS::fileManifestLoaded() {
    initializing_ = false;
    ready_ = true;
    context_.log->info(
        fmt::format("CMS.fileManifestLoaded: file init process finished successfully. The CMS is ready. ->  Load time: {}ms. "
                    "Manifest version: {}",
                    context_.platform->time->sinceStart() - initStart_, loader_->manifest()->version()),
        this);
    context_.log->info(".animate: SS 4 - manifest loaded", this);
    if (context_.startupSeq) context_.startupSeq->incLoader(5);
    for (const Ready& ready : std::exchange(waiting_, {})) ready();
}

void CMS::onReady(Ready ready) {
    if (ready_)
        ready();
    else
        waiting_.push_back(std::move(ready));
}

const IFileManifest* CMS::getFileManifest() const {
    if (!loader_->isLoaded())
        context_.log->error(
            "CMS.getFileManifest: The File Manifest Loader is not ready. Did you call CMS.init()? Did you wait for the readyCallback? "
            "Try using the CMS.*Async() functions instead.",
            this);
    return loader_->manifest();
}

bool CMS::has(std::string_view relativePath) const {
    const IFileManifest* const files = getFileManifest();
    return files && (files->has(relativePath) || files->has(context_.mobileDeployPath + std::string(relativePath)));
}

std::string CMS::checked(std::string address, std::string_view relativePath) const {
    if (address.empty() && loader_->isLoaded())
        context_.log->warning(".translateUri: Unable to find URI in the manifest hashes map. -> " + std::string(relativePath), this);
    return address;
}

std::string CMS::getFileUri(std::string_view relativePath) const {
    const IFileManifest* const files = getFileManifest();
    return checked(files ? files->translateFileUri(relativePath) : "", relativePath);
}

std::string CMS::getGroupBaseUri(std::string_view relativePath) const {
    const IFileManifest* const files = getFileManifest();
    return checked(files ? files->translateGroupBaseUri(relativePath) : "", relativePath);
}

void CMS::getFileManifestAsync(base::Callback<void(const IFileManifest*)> found) {
    onReady([this, found = std::move(found)] { found(getFileManifest()); });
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
