#pragma once
#include <string_view>

#include "stage/text_field.h"

// Objects whose middle lies on the origin of their parent.
namespace clips::CenteringSprite {

void recenter(stage::DisplayObject& object);
void setCenteredText(stage::TextField* field, std::string_view text);
stage::DisplayObject* getCenteredDisplayObject(std::string_view name, const stage::Container* container);  // what the named one holds

}  // namespace clips::CenteringSprite
