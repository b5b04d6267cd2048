#include "assets/file_system_util.h"

#include <bit>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace assets {
namespace {

using platform::Folder;

constexpr std::size_t longestText = 65535;

std::string highestFirst(std::uint64_t number, std::size_t count) {
    std::string bytes(count, '\0');
    for (; count > 0; number >>= 8) bytes[--count] = static_cast<char>(number & 255);
    return bytes;
}

std::string encode(const base::Value& data) {
    switch (data.kind()) {
        case base::Value::Kind::none:
            return {};
        case base::Value::Kind::flag:
            return highestFirst(data.truthy(), 1);
        case base::Value::Kind::integer: {
            const std::int64_t number = data.toInt64();
            if (number >= std::numeric_limits<std::int32_t>::min() && number <= std::numeric_limits<std::uint32_t>::max())
                return highestFirst(static_cast<std::uint64_t>(number), 4);
            [[fallthrough]];
        }
        case base::Value::Kind::real:
            return highestFirst(std::bit_cast<std::uint64_t>(data.number()), 8);
        case base::Value::Kind::text:
            if (data.textView().size() > longestText) throw std::length_error("The text is too long.");
            return highestFirst(data.textView().size(), 2) + data.text();
        default:
            return base::writeJson(data);
    }
}

}  // namespace

std::string FileSystemUtil::getCachedFileURL(std::string_view url, std::string_view cacheDir) {
    const std::size_t scheme = url.find("://");
    const std::string_view rest = scheme == std::string_view::npos ? url : url.substr(scheme + 3);
    bool plain = !rest.empty() && rest.size() < 1000;
    for (const std::string& part : base::split(rest, "/"))
        plain = plain && !part.empty() && part != "." && part != ".." && part.size() < 200;
    for (const char c : rest) plain = plain && static_cast<unsigned char>(c) > ' ';
    return std::string(cacheDir) + "/" + (plain ? std::string(rest) : base::hexEncode(base::sha256(rest)));
}

bool FileSystemUtil::doesFileExist(std::string_view url, std::string_view cacheDir) const {
    return context_.platform->files->exists(Folder::cache, getCachedFileURL(url, cacheDir));
}

void FileSystemUtil::deleteCachedFile(std::string_view url, std::string_view cacheDir) const {
    context_.platform->files->remove(Folder::cache, getCachedFileURL(url, cacheDir));
}

bool FileSystemUtil::writeDataToFile(const std::string& file, const base::Value& data) const {
    try {
        return context_.platform->files->write(Folder::cache, file, encode(data));
    } catch (...) {
        context_.log->warning("FileSystemUtil: Error writing to file " + file + " error is: " + base::exceptionText());
        return false;
    }
}

std::optional<std::string> FileSystemUtil::read(const std::string& file) const {
    return context_.platform->files->read(Folder::cache, file);
}

void FileSystemUtil::damaged(const std::string& file) const {
    context_.log->warning("FileSystemUtil: Error reading from file " + file + " error is: It holds something else.");
}

std::optional<std::uint64_t> FileSystemUtil::readBytes(const std::string& file, std::size_t count) const {
    const std::optional<std::string> bytes = read(file);
    if (!bytes) return std::nullopt;
    if (bytes->size() < count) {
        damaged(file);
        return std::nullopt;
    }
    std::uint64_t number = 0;
    for (std::size_t i = 0; i < count; ++i) number = number << 8 | static_cast<unsigned char>((*bytes)[i]);
    return number;
}

std::int32_t FileSystemUtil::readIntFromFile(const std::string& file, std::int32_t missing) const {
    const auto number = readBytes(file, 4);
    return number ? static_cast<std::int32_t>(*number) : missing;
}

std::uint32_t FileSystemUtil::readUIntFromFile(const std::string& file, std::uint32_t missing) const {
    return static_cast<std::uint32_t>(readBytes(file, 4).value_or(missing));
}

double FileSystemUtil::readNumberFromFile(const std::string& file, double missing) const {
    return std::bit_cast<double>(readBytes(file, 8).value_or(std::bit_cast<std::uint64_t>(missing)));
}

bool FileSystemUtil::readBooleanFromFile(const std::string& file, bool missing) const { return readBytes(file, 1).value_or(missing) != 0; }

std::string FileSystemUtil::readStringFromFile(const std::string& file, std::string missing) const {
    const auto length = readBytes(file, 2);
    if (!length) return missing;
    const std::string text = read(file).value_or("").substr(2, *length);
    if (text.size() == *length) return text;
    damaged(file);
    return missing;
}

base::Value FileSystemUtil::readObjectFromFile(const std::string& file) const {
    const std::optional<std::string> text = read(file);
    try {
        if (text) return base::parseJson(*text);
    } catch (const base::ParseError&) {
        damaged(file);
    }
    return base::Value::record();
}

}  // namespace assets
