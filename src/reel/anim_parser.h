#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "reel/loading.h"
#include "reel/script_tokenizer.h"

namespace reel {

// Where a script builds. Each element hands a copy to its children, so that a fault among them can't put the rest in a wrong place.
struct ParserHelper {
    AnimControl* control;
    std::shared_ptr<stage::Container> layer;     // takes display objects
    std::shared_ptr<stage::Container> objLayer;  // takes those inside a picture or a text: the playfield, or the group around them
    std::shared_ptr<stage::Container> bgLayer;   // takes the background of a scene
    std::shared_ptr<AnimList> alist{};           // takes steps; none at the top of a script
    std::shared_ptr<AnimList> parent{};          // takes the lists of display objects; without one they stand on their own
    std::shared_ptr<AnimList> made{};            // the latest of these lists
    int depth = 0;
};

// Who understands the elements of scene scripts.
class IAnimParser {
public:
    virtual ~IAnimParser() = default;
    virtual std::shared_ptr<AnimList> parseScript(const ScriptTokenizer& node, ParserHelper helper) = 0;  // all children of an element
    virtual void processChild(const ScriptTokenizer& node, ParserHelper& helper) = 0;
};

// Runs scene scripts: XML whose elements make display objects, with the steps that animate them inside. Named prototypes (`proto`)
// are kept, and built whenever somebody asks for one:
//
//     context.animVars->setInt("coin_hit.x", 300);
//     context.animControl->makeProto("coin_hit");
class AnimParser : public IAnimParser {
public:
    using TagHandler = std::function<void(const ScriptTokenizer& node, ParserHelper& helper)>;
    // Makes the step of a tag from the attributes that are its own; `options` tell its wait and duration. What all steps have is read
    // afterwards: easing, name, osc, loop, block, log, killDob, repeat.
    using StepMaker =
        std::function<std::shared_ptr<AnimBase>(const ScriptTokenizer& node, const ParserHelper& helper, const StepOptions& options)>;

    explicit AnimParser(frame::SystemContext& context);

    ScriptValues values;
    IAnimParser* nextParser = nullptr;                                   // gets the tags that this one doesn't know
    std::function<std::string(const std::string& text)> textTranslator;  // for each `text`
    std::function<void(stage::DisplayObject& image)> scaler;             // for each `image`
    // For `preload`, which waits as long as anybody holds `running`.
    std::function<void(const Preload& wanted, base::Hold running)> preloadHandler;

    void addTagHandler(const std::string& tag, TagHandler handler);
    void addStepTag(const std::string& tag, StepMaker maker, std::int32_t dur = 0);  // its duration where the script gives none

    // On the playfield, unless told otherwise. False when it is no script.
    bool processString(std::string_view text, std::shared_ptr<stage::Container> layer = nullptr);
    // Builds a prototype and gives the list of its object. `into` takes its steps instead, for an object that is there already.
    std::shared_ptr<AnimList> makeProto(const std::string& name, AnimControl& control, std::shared_ptr<AnimList> into = nullptr,
                                        std::shared_ptr<stage::Container> layer = nullptr);
    std::shared_ptr<AnimList> parseScript(const ScriptTokenizer& node, ParserHelper helper) override;
    void processChild(const ScriptTokenizer& node, ParserHelper& helper) override;

    std::shared_ptr<stage::Container> sceneOf(const AnimControl& control) const;  // where its scripts build; the playfield for most
    // The list of what has this name in the control's scene, or a new one for it; null when nothing has.
    std::shared_ptr<AnimList> findTarget(std::string_view name, AnimControl& control) const;
    // A variable, or what the configuration says under this name.
    std::string getSetting(std::string_view key, std::string_view fallback = {}) const;

private:
    void addStructureTags();
    std::shared_ptr<const ScriptTokenizer> bodyOf(const std::string& proto, const AnimControl& control);  // to build it; null for none
    std::shared_ptr<AnimList> makeProto(const std::string& name, ParserHelper helper, std::shared_ptr<AnimList> into);
    ParserHelper beginIn(AnimControl& control, std::shared_ptr<stage::Container> layer = nullptr) const;
    std::shared_ptr<AnimList> openList(const ParserHelper& helper, std::shared_ptr<stage::DisplayObject> dob);
    void parseDobAttributes(const ScriptTokenizer& node, std::shared_ptr<stage::DisplayObject> dob, ParserHelper& helper,
                            stage::Point position = {});
    void addObject(const ScriptTokenizer& node, const std::shared_ptr<stage::DisplayObject>& dob, ParserHelper& helper);

    void scene(const ScriptTokenizer& node, ParserHelper& helper);
    void background(const ScriptTokenizer& node, const ParserHelper& helper);
    void effect(const ScriptTokenizer& node, ParserHelper& helper);
    void define(const ScriptTokenizer& node);
    void instance(const ScriptTokenizer& node, ParserHelper& helper);
    void group(const ScriptTokenizer& node, ParserHelper& helper);
    void text(const ScriptTokenizer& node, ParserHelper& helper);
    void shape(const ScriptTokenizer& node, ParserHelper& helper);
    void image(const ScriptTokenizer& node, ParserHelper& helper);
    void artObject(const ScriptTokenizer& node, ParserHelper& helper);

    frame::SystemContext& context_;
    std::map<std::string, TagHandler> tagHandlers_;
    struct Proto {
        std::shared_ptr<const ScriptTokenizer> body;
        std::int64_t frame = 0;  // in which it was built last,
        int built = 0;           // so many times
    };
    std::map<std::string, Proto> protos_;
};

}  // namespace reel
