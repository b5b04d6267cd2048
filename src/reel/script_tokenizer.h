#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "reel/script_values.h"

namespace frame {
class ILog;
}
namespace pugi {
struct xml_node_struct;
}

namespace reel {

// An element of a scene script, whatever the script is written in. It holds no values: each getter reads its attribute anew, so
// that the body of a prototype gives other numbers each time it is used.
class ScriptTokenizer : public std::enable_shared_from_this<ScriptTokenizer> {
public:
    virtual ~ScriptTokenizer() = default;
    virtual std::string getTag() const = 0;                             // empty for text between the elements
    virtual std::string getAttribute(std::string_view name) const = 0;  // as it is written; empty when there is none
    virtual std::vector<std::shared_ptr<const ScriptTokenizer>> getChildren() const = 0;
    virtual std::size_t getNumChildren() const = 0;

    std::string getString(std::string_view name, std::string_view fallback = {}) const {
        return values_.text(getAttribute(name), fallback);
    }
    std::int32_t getInt(std::string_view name, std::int32_t fallback = 0) const { return values_.integer(getAttribute(name), fallback); }
    double getNumber(std::string_view name, double fallback = 0) const { return values_.number(getAttribute(name), fallback); }
    bool getBoolean(std::string_view name, bool fallback = false) const { return values_.flag(getAttribute(name), fallback); }
    std::uint32_t getHex(std::string_view name, std::uint32_t fallback = 0) const { return values_.hex(getAttribute(name), fallback); }

protected:
    explicit ScriptTokenizer(ScriptValues& values) : values_(values) {}

    ScriptValues& values_;
};

class XMLScriptTokenizer : public ScriptTokenizer {
public:
    // A whole text; its children are what there is to do. Null for a broken one, which the log tells.
    static std::shared_ptr<XMLScriptTokenizer> source(std::string_view text, ScriptValues& values, frame::ILog& log);

    std::string getTag() const override;  // without a prefix
    std::string getAttribute(std::string_view name) const override;
    std::vector<std::shared_ptr<const ScriptTokenizer>> getChildren() const override;
    std::size_t getNumChildren() const override;

private:
    XMLScriptTokenizer(std::shared_ptr<const void> document, pugi::xml_node_struct* node, ScriptValues& values)
        : ScriptTokenizer(values), document_(std::move(document)), node_(node) {}

    std::shared_ptr<const void> document_;  // all elements of a text share it
    pugi::xml_node_struct* node_;
};

}  // namespace reel
