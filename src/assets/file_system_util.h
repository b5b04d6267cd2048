#pragma once
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "base/value.h"

namespace frame {
class SystemContext;
}

namespace assets {

// What the game keeps in the folder "cache": files from the web, and small values, one in each file.
class FileSystemUtil {
public:
    static constexpr const char* CACHE_DIR_ASSETS = "cached-assets";
    static constexpr const char* CACHE_DIR_MANIFEST = "cached-manifest";

    explicit FileSystemUtil(frame::SystemContext& context) : context_(context) {}

    // The name of a file, or of the copy of an address: "https://host/path/file" lies in host/path/. What would lead out of
    // `cacheDir`, or what no folder can hold, lies under a digest.
    static std::string getCachedFileURL(std::string_view url, std::string_view cacheDir);
    bool doesFileExist(std::string_view url, std::string_view cacheDir) const;
    void deleteCachedFile(std::string_view url, std::string_view cacheDir) const;

    // Numbers have 4 bytes, or 8 if they have a fraction or are larger, the highest first. A text has its length in front.
    bool writeDataToFile(const std::string& file, const base::Value& data) const;
    // The last argument is the answer when there is no such file. So it is for a damaged one, with a warning.
    std::int32_t readIntFromFile(const std::string& file, std::int32_t missing = std::numeric_limits<std::int32_t>::max()) const;
    std::uint32_t readUIntFromFile(const std::string& file, std::uint32_t missing = std::numeric_limits<std::uint32_t>::max()) const;
    double readNumberFromFile(const std::string& file, double missing = std::numeric_limits<double>::max()) const;
    bool readBooleanFromFile(const std::string& file, bool missing = false) const;
    std::string readStringFromFile(const std::string& file, std::string missing = {}) const;
    base::Value readObjectFromFile(const std::string& file) const;  // an empty record

private:
    // The first bytes of a file; none when it has fewer.
    std::optional<std::uint64_t> readBytes(const std::string& file, std::size_t count) const;
    std::optional<std::string> read(const std::string& file) const;
    void damaged(const std::string& file) const;

    frame::SystemContext& context_;
};

}  // namespace assets
