#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "reel/script_values.h"

namespace pugi {
struct xml_node_struct;
}

namespace reel {

// An element of a scene script. It holds no values: each getter reads its attribute anew, so that the body of a prototype gives
// other numbers each time it is used.
class ScriptTokenizer {
public:
    // A whole text; its children are what there is to do. Throws when it is broken.
    static ScriptTokenizer source(std::string_view text, ScriptValues& values);

    std::string getTag() const;                             // without a prefix; empty for text between the elements
    std::string getAttribute(std::string_view name) const;  // as it is written
    std::vector<ScriptTokenizer> getChildren() const;
    bool hasChildren() const;

    std::string getString(std::string_view name, std::string_view fallback = {}) const {
        return values_->text(getAttribute(name), fallback);
    }
    std::int32_t getInt(std::string_view name, std::int32_t fallback = 0) const { return values_->integer(getAttribute(name), fallback); }
    double getNumber(std::string_view name, double fallback = 0) const { return values_->number(getAttribute(name), fallback); }
    bool getBoolean(std::string_view name, bool fallback = false) const { return values_->flag(getAttribute(name), fallback); }
    std::uint32_t getHex(std::string_view name, std::uint32_t fallback = 0) const { return values_->hex(getAttribute(name), fallback); }

private:
    ScriptTokenizer(std::shared_ptr<const void> document, pugi::xml_node_struct* node, ScriptValues* values)
        : document_(std::move(document)), node_(node), values_(values) {}

    std::shared_ptr<const void> document_;  // all elements of a text share it
    pugi::xml_node_struct* node_;
    ScriptValues* values_;
};

}  // namespace reel
