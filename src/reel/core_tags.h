#pragma once

namespace frame {
class SystemContext;
}

namespace reel {

class AnimParser;

// The step tags of scene scripts: what each attribute is called, and what it is when it is missing.
void addCoreTags(AnimParser& parser, frame::SystemContext& context);

}  // namespace reel
