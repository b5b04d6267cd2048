#include "assets/file_manifest.h"

#include <stdexcept>

#include "base/text.h"

namespace assets {

HashVersionedFileManifest::HashVersionedFileManifest(const base::Value& document, std::string codeName, std::string environment,
                                                     std::string defaultRoot) {
    if (!document["hashes"].isRecord()) throw std::runtime_error("This is no list of the game's files.");
    for (const auto& [path, hash] : document["hashes"].entries())
        if (hash.isText() && !hash.text().empty()) files_[base::lowerCase(path)] = {path, hash.text()};

    base::Value roots = document["cdn_roots"].isList() ? document["secure_cdn_roots"] : base::Value();
    if (roots[0].isList()) roots = base::Value(roots[0]);
    format_ = document["uri_format"].textOr("{root}{codename}/{environment}/{relativePath}/{hash}.{filename}");
    format_ = base::replaceFirst(format_, "{root}", roots[0].textOr(defaultRoot));
    format_ = base::replaceFirst(format_, "{codename}", codeName);
    format_ = base::replaceFirst(format_, "{environment}", environment);
}

std::string HashVersionedFileManifest::translateFileUri(std::string_view relativePath) const {
    const auto found = files_.find(base::lowerCase(relativePath));
    if (found == files_.end()) return {};
    const auto& [path, hash, packaged] = found->second;
    if (packaged) return path;
    std::string address = base::replaceFirst(format_, "{relativePath}", path);
    address = base::replaceFirst(address, "{hash}", hash);
    return base::replaceFirst(address, "{filename}", path.substr(path.find_last_of("/\\") + 1));
}

void HashVersionedFileManifest::takeFromPackage(std::string_view relativePath) {
    const auto found = files_.find(base::lowerCase(relativePath));
    if (found != files_.end()) found->second.packaged = true;
}

}  // namespace assets
