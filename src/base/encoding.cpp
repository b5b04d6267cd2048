#include "base/encoding.h"

#include <simdjson.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "base/text.h"

namespace base {
namespace {

Value fromElement(simdjson::dom::element element) {
    using Type = simdjson::dom::element_type;
    switch (element.type()) {
        case Type::ARRAY: {
            const simdjson::dom::array items(element);
            Value::List list;
            list.reserve(items.size());
            for (const auto item : items) list.push_back(fromElement(item));
            return list;
        }
        case Type::OBJECT: {
            const simdjson::dom::object entries(element);
            Value::Record record;
            record.reserve(entries.size());
            for (const auto [key, entry] : entries) record[key] = fromElement(entry);
            return record;
        }
        case Type::INT64:
            return std::int64_t(element);
        case Type::UINT64:
        case Type::DOUBLE:
            return double(element);
        case Type::STRING:
            return std::string_view(element);
        case Type::BOOL:
            return bool(element);
        default:
            return {};
    }
}

void writeText(std::string& out, std::string_view text) {
    if (!simdjson::validate_utf8(text.data(), text.size())) {  // no reader would take the whole text for one broken byte
        std::string mended;
        for (const char32_t character : toCodePoints(text)) mended += fromCodePoint(character);
        return writeText(out, mended);
    }
    out += '"';
    for (const char c : text) {
        switch (c) {
            case '"':
                out += "\\\"";
                break;
            case '\\':
                out += "\\\\";
                break;
            case '\n':
                out += "\\n";
                break;
            case '\r':
                out += "\\r";
                break;
            case '\t':
                out += "\\t";
                break;
            default:
                if (static_cast<unsigned char>(c) < 0x20)
                    out.append("\\u00").append(hexEncode(std::string_view(&c, 1)));
                else
                    out += c;
        }
    }
    out += '"';
}

// `indent` below 0 writes everything on one line.
void write(std::string& out, const Value& value, int indent) {
    const auto newLine = [&](int depth) {
        if (indent >= 0) out.append("\n").append(static_cast<std::size_t>(depth) * 2, ' ');
    };
    const int inner = indent < 0 ? indent : indent + 1;
    bool first = true;
    const auto separate = [&] {
        if (!first) out += ',';
        first = false;
        newLine(inner);
    };
    switch (value.kind()) {
        case Value::Kind::list:
            out += '[';
            for (const Value& item : value.items()) {
                separate();
                write(out, item, inner);
            }
            if (!first) newLine(indent);
            out += ']';
            break;
        case Value::Kind::record:
            out += '{';
            for (const auto& [key, entry] : value.entries()) {
                separate();
                writeText(out, key);
                out += indent < 0 ? ":" : ": ";
                write(out, entry, inner);
            }
            if (!first) newLine(indent);
            out += '}';
            break;
        case Value::Kind::text:
            writeText(out, value.text());
            break;
        case Value::Kind::real:
            out += std::isfinite(value.number()) ? value.text() : "null";
            break;
        case Value::Kind::flag:
        case Value::Kind::integer:
            out += value.text();
            break;
        default:
            out += "null";
    }
}

constexpr const char* hexDigits = "0123456789ABCDEF";

std::string percentEncode(std::string_view text, std::string_view kept) {
    std::string result;
    for (const char c : text) {
        const bool plain =
            (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || kept.find(c) != std::string_view::npos;
        if (plain) {
            result += c;
        } else {
            const auto byte = static_cast<unsigned char>(c);
            result += {'%', hexDigits[byte >> 4], hexDigits[byte & 15]};
        }
    }
    return result;
}

constexpr std::string_view base64Signs = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

bool beginInflating(z_stream& stream, std::string_view bytes) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    return inflateInit2(&stream, 15 + 16) == Z_OK;  // 16: with the header of gzip
}

}  // namespace

Value parseJson(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    simdjson::dom::parser parser;
    simdjson::dom::element root;
    const auto error = parser.parse(text.data(), text.size()).get(root);
    if (error) throw ParseError("This is no valid JSON: " + std::string(simdjson::error_message(error)));
    return fromElement(root);
}

std::string writeJson(const Value& value) {
    std::string out;
    write(out, value, -1);
    return out;
}

std::string writeJsonLines(const Value& value) {
    std::string out;
    write(out, value, 0);
    return out + "\n";
}

std::string uriEncode(std::string_view text) { return percentEncode(text, "-_.!~*'()"); }
std::string uriEncodeWhole(std::string_view address) { return percentEncode(address, "-_.!~*'();/?:@&=+$,#"); }

std::optional<std::string> uriDecode(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') {
            result += text[i];
            continue;
        }
        const std::string_view digits = text.substr(i + 1, 2);
        if (digits.size() < 2 || digits.find_first_not_of("0123456789abcdefABCDEF") != std::string_view::npos) return std::nullopt;
        result += static_cast<char>(hexadecimal(digits));
        i += 2;
    }
    return result;
}

std::string base64Encode(std::string_view bytes) {
    std::string result;
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const std::string_view three = bytes.substr(i, 3);
        std::uint32_t bits = 0;
        for (std::size_t byte = 0; byte < 3; ++byte) bits = bits << 8 | (byte < three.size() ? static_cast<unsigned char>(three[byte]) : 0);
        for (std::size_t sign = 0; sign < 4; ++sign) result += sign <= three.size() ? base64Signs[bits >> (18 - 6 * sign) & 63] : '=';
    }
    return result;
}

std::optional<std::string> base64Decode(std::string_view text) {
    std::string result;
    std::uint32_t bits = 0;
    std::size_t signs = 0, padding = 0;
    for (const char c : text) {
        if (c == '\n' || c == '\r' || c == ' ' || c == '\t') continue;
        const std::size_t value = c == '=' ? 0 : base64Signs.find(c);
        padding += c == '=';
        if (value == std::string_view::npos || (c != '=' && padding > 0) || padding > 2) return std::nullopt;
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        if (++signs % 4 == 0)
            for (const int shift : {16, 8, 0}) result += static_cast<char>(bits >> shift);
    }
    if (signs % 4 != 0) return std::nullopt;
    result.resize(result.size() - padding);
    return result;
}

std::string hexEncode(std::string_view bytes) {
    std::string result;
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        result += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    }
    return result;
}

std::optional<std::string> gunzip(std::string_view bytes, std::size_t limit) {
    z_stream stream{};
    if (!beginInflating(stream, bytes)) return std::nullopt;
    // The file ends with its size, but may lie: nothing packs better than this.
    constexpr std::size_t mostPacked = 1032, piece = 65536;
    std::uint32_t size = 0;
    if (bytes.size() >= sizeof size) std::memcpy(&size, bytes.end() - sizeof size, sizeof size);
    std::string result(std::min({std::size_t{size}, limit, bytes.size() * mostPacked}) + 1, '\0');
    int state = Z_OK;
    while (state == Z_OK && stream.total_out <= limit) {
        if (stream.total_out == result.size()) result.resize(2 * result.size() + piece);
        stream.next_out = reinterpret_cast<Bytef*>(&result[stream.total_out]);
        stream.avail_out = static_cast<uInt>(std::min<std::size_t>(result.size() - stream.total_out, 1u << 30));
        state = inflate(&stream, Z_NO_FLUSH);
    }
    inflateEnd(&stream);
    if (state != Z_STREAM_END || stream.total_out > limit) return std::nullopt;
    result.resize(stream.total_out);
    return result;
}

bool gunzipTo(std::string_view bytes, void* target, std::size_t size) {
    z_stream stream{};
    if (size > std::numeric_limits<uInt>::max() || !beginInflating(stream, bytes)) return false;
    stream.next_out = static_cast<Bytef*>(target);
    stream.avail_out = static_cast<uInt>(size);
    const int state = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    return state == Z_STREAM_END && stream.avail_out == 0;
}

std::string gzip(std::string_view bytes) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("Compression failed.");
    std::string result(deflateBound(&stream, static_cast<uLong>(bytes.size())), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = static_cast<uInt>(result.size());
    deflate(&stream, Z_FINISH);
    result.resize(stream.total_out);
    deflateEnd(&stream);
    return result;
}

}  // namespace base
