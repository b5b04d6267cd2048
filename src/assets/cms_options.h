#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/value.h"
#include "frame/retry.h"

namespace assets {

// Which content the game plays with, and where the service for it is.
struct CmsOptions {
    static constexpr std::int32_t VERSION_LATEST = 0;
    static constexpr const char* MODE_PASSTHROUGH = "passthrough";  // all files lie in the package
    static constexpr const char* MODE_USEAPI = "useapi";            // they come from the web; any other text means this, too

    std::string mode = MODE_PASSTHROUGH;
    std::string codeName, environment;  // "zestoria", "prod"
    std::int32_t version = VERSION_LATEST;

    // The service, asked for the list of the latest version and for single files. Other lists lie beside the content, unless
    // `staticManifestEnabled` is off.
    std::string apiTarget;
    std::string fileServiceUri = "{apiroot}/file/{codename}/{environment}/{version}/{relativePath}";
    bool staticManifestEnabled = true;
    std::string defaultStaticManifestRelativeUri = "manifest/{codename}/{environment}/{version}.json";
    // How long a page in a browser waits before it asks for the list again: half of the delay, then each time so many times as long.
    double manifestLoadRetryDelayMs = 100, manifestLoadRetryBackoffDelayBase = 2;
    frame::RetryPauses retryPauses() const;

    // What addresses of files begin with: `rootUri` in any case, or what the list says, or the default.
    std::string rootUri;
    std::uint32_t cdnRootIndex = 0;  // which one of the list's
    std::string defaultCdnProtocol = "https://", defaultCdnDomain, defaultCdnRelativeUri = "/cloud-cms/";
    std::string defaultCdnRootUri() const { return defaultCdnProtocol + defaultCdnDomain + defaultCdnRelativeUri; }
    std::string staticManifestUri() const { return defaultCdnRootUri() + defaultStaticManifestRelativeUri; }

    static CmsOptions load(const base::Value& args);  // {"cms_codeName": "zestoria", "cms_version": 57, …}
    bool isReadyToInit() const { return !codeName.empty() && !environment.empty(); }
    std::string fill(std::string_view format, std::string_view versionText = {}, std::string_view relativePath = {}) const;
};

}  // namespace assets
