#include "reel/script_tokenizer.h"

#include <pugixml.hpp>
#include <stdexcept>

#include "base/text.h"

namespace reel {

ScriptTokenizer ScriptTokenizer::source(std::string_view text, ScriptValues& values) {
    const std::string whole = base::contains(text, "<data>") ? std::string(text) : "<data>" + std::string(text) + "</data>";
    const auto document = std::make_shared<pugi::xml_document>();
    // Comments, document types and blank text are left out; entities from elsewhere are never read.
    if (const auto result = document->load_buffer(whole.data(), whole.size()); !result)
        throw std::runtime_error(std::string("XML parse failed: ") + result.description() + " at " + std::to_string(result.offset));
    return {document, document->document_element().internal_object(), &values};
}

std::string ScriptTokenizer::getTag() const {
    const std::string tag = pugi::xml_node(node_).name();
    return tag.substr(tag.find(':') + 1);
}

std::string ScriptTokenizer::getAttribute(std::string_view name) const {
    return pugi::xml_node(node_).attribute(std::string(name).c_str()).value();
}

std::vector<ScriptTokenizer> ScriptTokenizer::getChildren() const {
    std::vector<ScriptTokenizer> children;
    for (const pugi::xml_node child : pugi::xml_node(node_)) children.push_back({document_, child.internal_object(), values_});
    return children;
}

bool ScriptTokenizer::hasChildren() const { return !pugi::xml_node(node_).first_child().empty(); }

}  // namespace reel
