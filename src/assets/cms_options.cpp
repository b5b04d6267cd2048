#include "assets/cms_options.h"

#include "base/text.h"

namespace assets {

CmsOptions CmsOptions::load(const base::Value& args) {
    CmsOptions options;
    for (const auto& [name, field] : std::initializer_list<std::pair<const char*, std::string*>>{
             {"cms_mode", &options.mode},
             {"cms_codeName", &options.codeName},
             {"cms_environment", &options.environment},
             {"cms_apiTarget", &options.apiTarget},
             {"cms_fileServiceUri", &options.fileServiceUri},
             {"cms_defaultStaticManifestRelativeUri", &options.defaultStaticManifestRelativeUri},
             {"cms_rootUri", &options.rootUri},
             {"cms_defaultCdnProtocol", &options.defaultCdnProtocol},
             {"cms_defaultCdnDomain", &options.defaultCdnDomain},
             {"cms_defaultCdnRelativeUri", &options.defaultCdnRelativeUri}})
        *field = args[name].textOr(*field);
    options.version = args["cms_version"].toInt();
    options.cdnRootIndex = static_cast<std::uint32_t>(args["cms_cdnRootIndex"].toInt());
    for (const auto& [name, field] : {std::pair{"cms_manifestLoadRetryDelayMs", &options.manifestLoadRetryDelayMs},
                                      {"cms_manifestLoadRetryBackoffDelayBase", &options.manifestLoadRetryBackoffDelayBase}})
        if (args.has(name)) *field = args[name].number();
    if (args.has("cms_staticManifestEnabled")) options.staticManifestEnabled = args["cms_staticManifestEnabled"].truthy();
    return options;
}

frame::RetryPauses CmsOptions::retryPauses() const {
    const double growth = manifestLoadRetryBackoffDelayBase;
    return {.first = manifestLoadRetryDelayMs / growth, .growth = growth, .spread = 0};
}

std::string CmsOptions::fill(std::string_view format, std::string_view versionText, std::string_view relativePath) const {
    std::string text(format);
    for (const auto& [token, value] :
         std::initializer_list<std::pair<std::string_view, std::string_view>>{{"{apiroot}", apiTarget},
                                                                              {"{codename}", codeName},
                                                                              {"{environment}", environment},
                                                                              {"{version}", versionText},
                                                                              {"{relativePath}", relativePath}})
        text = base::replaceFirst(text, token, value);
    return text;
}

}  // namespace assets
