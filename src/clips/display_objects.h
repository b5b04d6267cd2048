#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "stage/bitmap.h"
#include "stage/container.h"

// Making, placing, taking down and describing what is on the stage. An object that isn't there is skipped.
namespace clips::ViewUtils {

// A layer lets taps through between its children, unless it takes them itself.
std::shared_ptr<stage::Container> makeLayer(std::string_view name, stage::Container& parent, bool mouse = false);
std::shared_ptr<stage::Container> makeBox(int x, int y, int width, int height, stage::Argb colour, double alpha,
                                          stage::Container* parent = nullptr);
// Wraps an object: its middle lies on the origin of the new "centerer".
std::shared_ptr<stage::Container> makeCenteringSprite(const std::shared_ptr<stage::DisplayObject>& object);

void initDob(const std::shared_ptr<stage::DisplayObject>& object, int x, int y, stage::Container* layer);  // on top of it
void move(stage::DisplayObject* object, int x, int y);
void resize(stage::DisplayObject* object, int width, int height);
void moveToFront(stage::Container& container, stage::DisplayObject* child);
void toggleVisible(stage::DisplayObject* object);
void removeAllChildren(stage::Container& container);  // and theirs, down to the last

// Drawings and pixels
void drawRect(stage::Drawing& drawing, int x, int y, int width, int height, stage::Argb colour, double alpha = 1, int corner = 0);
void drawScaledBitmap(const stage::Picture& picture, stage::Container& target, const stage::Rect& area);  // fills the area
std::shared_ptr<stage::Pixels> copyBitmapData(const stage::Pixels& from, const stage::Rect& area);        // null for less than a pixel
void copyScaleClip(const stage::Pixels& from, const stage::Rect& area, stage::Pixels& to, const stage::Rect& place);

// For the console: one line, and a whole tree.
std::string describe(const stage::DisplayObject* object, std::size_t indent = 0);
std::string logAllChildren(const stage::Container* container, bool visibleOnly = false, std::size_t indent = 0);

}  // namespace clips::ViewUtils
