#pragma once

namespace frame {
class SystemContext;
}

namespace reel {

// The step tags of scene scripts: what each attribute is called, and what it is when it is missing.
class CoreTagHandlers {
public:
    explicit CoreTagHandlers(frame::SystemContext& context) : context_(context) {}
    void initHandlers();  // tells them to the context's parser

private:
    frame::SystemContext& context_;
};

}  // namespace reel
