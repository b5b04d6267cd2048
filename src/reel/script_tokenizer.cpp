/*
 * Parses a scene script as XML and presents its nodes as tokenizers. source() returns the root
 * element, and getChildren() wraps the nodes below in new tokenizers that share the document and
 * the values. The nodes are plain pointers into the document, so each tokenizer holds a share of
 * it to keep them valid.
 */
#include "reel/script_tokenizer.h"

#include <iterator>
#include <pugixml.hpp>

#include "base/text.h"
#include "frame/ilog.h"

namespace reel {

std::shared_ptr<XMLScriptTokenizer> XMLScriptTokenizer::source(std::string_view text, ScriptValues& values, frame::ILog& log) {
    // Removed before the wrapping below, which would otherwise enclose the mark.
    if (constexpr std::string_view byteOrderMark = "\xef\xbb\xbf"; text.starts_with(byteOrderMark))
        text.remove_prefix(byteOrderMark.size());
    // XML wants a single root: "<a/><b/>" becomes "<data><a/><b/></data>". The offset in the log
    // then counts the six added characters too.
    const std::string whole = base::contains(text, "<data>") ? std::string(text) : "<data>" + std::string(text) + "</data>";
    const auto document = std::make_shared<pugi::xml_document>();
    // Comments, document types and blank text are left out; entities from elsewhere are never read.
    if (const auto result = document->load_buffer(whole.data(), whole.size()); !result) {
        log.error(".source: XML parse failed: " + std::string(result.description()) + " at " + std::to_string(result.offset),
                  "XMLScriptTokenizer");
        return nullptr;
    }
    return std::shared_ptr<XMLScriptTokenizer>(new XMLScriptTokenizer(document, document->document_element().internal_object(), values));
}

std::string XMLScriptTokenizer::getTag() const {
    const std::string tag = pugi::xml_node(node_).name();
    // Without a colon, npos + 1 wraps round to 0 and the whole name is kept.
    return tag.substr(tag.find(':') + 1);
}

std::string XMLScriptTokenizer::getAttribute(std::string_view name) const {
    return pugi::xml_node(node_).attribute(std::string(name).c_str()).value();
}

std::vector<std::shared_ptr<const ScriptTokenizer>> XMLScriptTokenizer::getChildren() const {
    std::vector<std::shared_ptr<const ScriptTokenizer>> children;
    for (const pugi::xml_node child : pugi::xml_node(node_))
        children.emplace_back(new XMLScriptTokenizer(document_, child.internal_object(), values_));
    return children;
}

std::size_t XMLScriptTokenizer::getNumChildren() const {
    const pugi::xml_node node(node_);
    return std::distance(node.begin(), node.end());
}

}  // namespace reel
