#include "debug/tree.h"

#include <fmt/format.h>

#include "base/text.h"
#include "stage/clip.h"
#include "stage/text_field.h"

namespace debug {
namespace {

using stage::Container;
using stage::DisplayObject;

struct Search {
    std::vector<std::string> path;
    std::shared_ptr<DisplayObject> found;
    int depth = -1;

    void visit(const std::shared_ptr<DisplayObject>& object, std::size_t matched, int depth) {
        if (!object->visible || object->alpha <= 0) return;
        const bool named = object->name == path[matched];
        if (named && matched + 1 == path.size()) {
            if (depth >= this->depth) found = object, this->depth = depth;
        } else if (named) {
            ++matched;
        }
        if (const auto* container = dynamic_cast<const Container*>(object.get()))
            for (const auto& child : container->children()) visit(child, matched, depth + 1);
    }
};

void write(std::string& out, const DisplayObject& object, int depth) {
    out += fmt::format("{:{}}{} {} {:g},{:g} {:g}x{:g}", "", depth * 2, object.name.empty() ? "-" : object.name, base::className(object),
                       object.x, object.y, object.width(), object.height());
    if (!object.linkageName().empty()) out += " <" + object.linkageName() + ">";
    if (const auto* clip = dynamic_cast<const stage::Clip*>(&object); clip && clip->totalFrames() > 1)
        out += fmt::format(" frame {} of {} {}", clip->currentFrame(), clip->totalFrames(), clip->currentLabel());
    if (const auto* field = dynamic_cast<const stage::TextField*>(&object)) out += " \"" + field->text() + "\"";
    if (!object.visible) out += " hidden";
    if (object.alpha != 1) out += fmt::format(" alpha {:g}", object.alpha);
    if (!object.mouseEnabled) out += " no taps";
    out += "\n";
    if (const auto* container = dynamic_cast<const Container*>(&object))
        for (const auto& child : container->children()) write(out, *child, depth + 1);
}

}  // namespace

std::shared_ptr<DisplayObject> findVisible(Container& root, std::string_view path) {
    Search search{base::split(path, "/")};
    if (!search.path.empty())
        for (const auto& child : root.children()) search.visit(child, 0, 0);
    return search.found;
}

std::string pathOf(const DisplayObject& object) {
    std::string path = object.name.empty() ? base::className(object) : object.name;
    for (const DisplayObject* parent = object.parent(); parent; parent = parent->parent())
        if (!parent->name.empty()) path = parent->name + "/" + path;
    return path;
}

std::string treeText(const DisplayObject& root) {
    std::string text;
    write(text, root, 0);
    return text;
}

}  // namespace debug
