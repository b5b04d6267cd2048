#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "stage/container.h"

// Finding and printing what is on the stage, for scripts and the console.
namespace debug {

// The object of this name that lies deepest in the tree, the topmost of several; hidden branches don't count. A path names some
// of its parents too, from the outside in: "popup_settings/btn_close".
std::shared_ptr<stage::DisplayObject> findVisible(stage::Container& root, std::string_view path);
std::string pathOf(const stage::DisplayObject& object);  // names from the top of the tree on
// One line an object: name, class, place, size, and what is unusual about it.
std::string treeText(const stage::DisplayObject& root);

}  // namespace debug
