#include "assets/file_manifest.h"

#include <stdexcept>

#include "assets/cms_options.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace assets {
namespace {

std::string rootOf(const base::Value& document, const CmsOptions& options) {
    if (!options.rootUri.empty()) return options.rootUri;
    base::Value roots = document["cdn_roots"].isList() ? document["secure_cdn_roots"] : base::Value();
    if (roots[0].isList()) roots = base::Value(roots[0]);
    return roots[options.cdnRootIndex < roots.size() ? options.cdnRootIndex : 0].textOr(options.defaultCdnRootUri());
}

}  // namespace

bool BasicFileManifest::has(std::string_view relativePath) const {
    return context_.platform->files->exists(platform::Folder::package, relativePath);
}

std::string BasicFileManifest::translateFileUri(std::string_view relativePath) const {
    return context_.urlPrefix + std::string(relativePath);
}

HashVersionedFileManifest::HashVersionedFileManifest(const base::Value& document, const CmsOptions& options)
    : version_(document["version"].toInt()) {
    if (!document["hashes"].isRecord()) throw std::runtime_error("This is no list of the game's files.");
    for (const auto& [path, hash] : document["hashes"].entries())
        if (hash.isText() && !hash.text().empty()) files_[base::lowerCase(path)] = {path, hash.text()};

    const std::string root = rootOf(document, options);
    const auto format = [&](const char* key, const char* usual) {
        std::string text = base::replaceFirst(document[key].textOr(usual), "{root}", root);
        text = base::replaceFirst(text, "{codename}", options.codeName);
        return base::replaceFirst(text, "{environment}", options.environment);
    };
    fileFormat_ = format("uri_format", "{root}{codename}/{environment}/{relativePath}/{hash}.{filename}");
    groupFormat_ = format("group_uri_format", "{root}{codename}/{environment}/{relativePath}/{hash}");
}

std::string HashVersionedFileManifest::translateUri(std::string_view relativePath, const std::string& format) const {
    const auto found = files_.find(base::lowerCase(relativePath));
    if (found == files_.end()) return {};
    const auto& [path, hash, packaged] = found->second;
    if (packaged) return path;
    std::string address = base::replaceFirst(format, "{relativePath}", path);
    address = base::replaceFirst(address, "{hash}", hash);
    return base::replaceFirst(address, "{filename}", path.substr(path.find_last_of("/\\") + 1));
}

void HashVersionedFileManifest::takeFromPackage(std::string_view relativePath) {
    const auto found = files_.find(base::lowerCase(relativePath));
    if (found != files_.end()) found->second.packaged = true;
}

}  // namespace assets
