/*
 * Builds display objects and their animation lists from the elements of a scene script.
 * parseScript walks the children of a node, processChild looks up each tag in a map of handlers,
 * and a handler for an element with contents calls parseScript again. What surrounds an element
 * travels in a ParserHelper: handlers change a copy for their children, and write to the one they
 * were given to tell the next siblings what was made. Prototypes are kept as nodes and walked anew
 * for each build. A handler gives up by throwing, which processChild logs before the siblings go
 * on.
 */
#include "reel/anim_parser.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "frame/hashtable.h"
#include "frame/interfaces.h"
#include "platform/platform.h"
#include "reel/anim_background.h"
#include "reel/sheets.h"
#include "reel/special_effect.h"

namespace reel {
namespace {

using enum stage::BlendMode;
// Looked up by the exact word; one that isn't here leaves the blend mode of the object as it was.
const std::map<std::string, stage::BlendMode> blendModes{
    {"add", add},         {"darken", darken},   {"difference", difference}, {"hardlight", hardlight},
    {"invert", invert},   {"lighten", lighten}, {"multiply", multiply},     {"normal", normal},
    {"overlay", overlay}, {"screen", screen},   {"subtract", subtract}};

void setView(const ScriptTokenizer& node, ParserHelper& helper) {
    // A missing side comes from the control's view: w="400" alone in a view of 800 by 600 shows
    // 400 by 600, from the layer's origin.
    const auto width = node.getInt("w", helper.control->viewWidth), height = node.getInt("h", helper.control->viewHeight);
    helper.layer->scrollRect = stage::Rect{0, 0, double(width), double(height)};
}

void linkPicture(const ScriptTokenizer& node, ParserHelper& helper) {
    const std::string key = node.getString("key");
    if (const auto picture = helper.control->bitmap(node.getString("file")); picture && !key.empty())
        helper.control->bitmapAssets->putBitmapData(key, picture);
}

// Cuts a picture into the frames of a sheet, or makes one picture of many.
void makeSheet(const ScriptTokenizer& node, ParserHelper& helper) {
    frame::IBitmaps* const bitmaps = helper.control->bitmapAssets;
    const std::string base = node.getString("base"), name = node.getString("name"), dest = node.getString("dest");
    // There must be a base to cut under or a dest to store the strip under. When both are given,
    // base wins and nothing is combined.
    if (!bitmaps || (base.empty() && dest.empty())) return;
    if (!base.empty()) {
        // insert succeeds once per name, so a named sheet isn't cut again when its script runs
        // again. One without a name is cut at each run.
        if (name.empty() || helper.control->sheetNames.insert(name).second)
            sliceImage(*bitmaps, node.getString("src", base), base, node.getInt("cols", 1), node.getInt("rows", 1));
    } else if (const auto strip = combineImages(*bitmaps, base::split(node.getString("list"), ","), node.getBoolean("horiz", true))) {
        bitmaps->putBitmapData(dest, strip);
    }
}

void colourPicture(const ScriptTokenizer& node, ParserHelper& helper) {
    if (helper.control->bitmapAssets)
        colorOverlay(*helper.control->bitmapAssets, node.getString("src"), node.getString("dest"), node.getInt("hue"));
}

}  // namespace

// The variables, the platform and both controls must be in the context already, since they are
// used here. The controls keep the address of this parser, and it keeps a reference to the
// context.
AnimParser::AnimParser(frame::SystemContext& context) : values(*context.animVars, *context.platform->random), context_(context) {
    addStructureTags();
    for (AnimControl* const control : {context.animControl, context.pauseAnimControl}) control->parser = this;
}

// Takes the place of an earlier handler for the tag, built-in ones included.
void AnimParser::addTagHandler(const std::string& tag, TagHandler handler) { tagHandlers_[tag] = std::move(handler); }

void AnimParser::addStepTag(const std::string& tag, StepMaker maker, std::int32_t dur) {
    addTagHandler(tag, [maker = std::move(maker), dur](const ScriptTokenizer& node, ParserHelper& helper) {
        // alist is empty at the top of a script, and the maker must not run without a list to put
        // its step in.
        if (!helper.alist) throw std::runtime_error("a step needs an object or a scene around it");
        const auto step = maker(node, helper, {.wait = node.getInt("wait"), .dur = node.getInt("dur", dur)});
        const std::string easing = node.getString("easing");
        // These fields are written after the maker returns, so whatever it gave them is lost. A
        // word that isn't known for easing means none.
        step->easing = easing == "in" ? EASE_IN : easing == "out" ? EASE_OUT : easing == "both" ? EASE_BOTH : EASE_NONE;
        step->name = node.getString("name");
        step->osc = node.getBoolean("osc");
        // Swinging back and forth needs a run that repeats, so osc turns loop on whatever the loop
        // attribute says.
        step->loop = step->osc || node.getBoolean("loop");
        step->block = node.getBoolean("block");
        step->verbose = node.getBoolean("log");
        step->killDob = node.getBoolean("killDob");
        step->repeat = node.getInt("repeat", -1);
    });
}

std::shared_ptr<stage::Container> AnimParser::sceneOf(const AnimControl& control) const {
    return control.scene ? control.scene : context_.playfieldLayer;
}

ParserHelper AnimParser::beginIn(AnimControl& control, std::shared_ptr<stage::Container> layer) const {
    // alist, parent and made stay empty and depth is 0, as at the top of a script. A control with
    // a scene of its own keeps its backgrounds there too, instead of on the shared background
    // layer.
    return {.control = &control,
            .layer = layer ? std::move(layer) : sceneOf(control),
            .objLayer = sceneOf(control),
            .bgLayer = control.scene ? control.scene : context_.bgLayer};
}

std::shared_ptr<AnimList> AnimParser::findTarget(std::string_view name, AnimControl& control) const {
    return control.listOf(clips::FindChild::byName(name, sceneOf(control).get()));
}

std::string AnimParser::getSetting(std::string_view key, std::string_view fallback) const {
    const std::string variable = context_.animVars->getString(key);
    // An empty variable counts as missing, so setting one to nothing brings back the configured
    // value.
    return variable.empty() ? context_.config->getString(key, fallback) : variable;
}

bool AnimParser::processString(std::string_view text, std::shared_ptr<stage::Container> layer) {
    // False tells that there was nothing to parse. A script that fails later is logged below and
    // still gives true.
    const auto script = text.empty() ? nullptr : XMLScriptTokenizer::source(text, values, *context_.log);
    if (!script) return false;
    try {
        parseScript(*script, beginIn(*context_.animControl, std::move(layer)));
    } catch (...) {
        context_.log->error(".processString: " + base::exceptionText(), "AnimParser");
    }
    return true;
}

std::shared_ptr<AnimList> AnimParser::parseScript(const ScriptTokenizer& node, ParserHelper helper) {
    // helper is a copy, so this counts nesting and not elements: 100 levels pass and the next one
    // throws. The processChild around it catches that, so the innermost element is lost and the
    // outer ones go on.
    if (++helper.depth > 100) throw std::runtime_error("the script contains itself");
    // Forgets the list made before this element, so that the result is one that these children
    // opened, the latest of them, or null.
    helper.made = nullptr;
    for (const auto& child : node.getChildren()) {
        if (child->getTag().empty()) {
            context_.log->error(".parseScript: there is text between the elements of " + node.getTag(), "AnimParser");
            // The siblings behind the text are left out; those before it are built already and
            // stay.
            break;
        }
        processChild(*child, helper);
    }
    return helper.made;
}

// Own handlers come first, then nextParser, so a tag registered here hides the same tag there. The
// helper goes on by reference because a handler may change made and alist for the siblings that
// follow.
void AnimParser::processChild(const ScriptTokenizer& node, ParserHelper& helper) {
    const std::string tag = node.getTag();
    const auto handler = tagHandlers_.find(tag);
    try {
        if (handler != tagHandlers_.end())
            TagHandler(handler->second)(node, helper);  // a copy, since `ignore` may replace it
        else if (nextParser)
            nextParser->processChild(node, helper);
        else
            context_.log->warning(".processChild: unhandled tag = " + tag, "AnimParser");
    } catch (...) {
        context_.log->warning(".processChild: " + tag + "   " + base::exceptionText(), "AnimParser");
    }
}

std::shared_ptr<const ScriptTokenizer> AnimParser::bodyOf(const std::string& name, const AnimControl& control) {
    const auto found = protos_.find(name);
    if (found == protos_.end()) return nullptr;
    // The frame would never end if one that emits itself at once went on. Pictures that fall to pieces need some thousands.
    constexpr int mostInAFrame = 20000;
    Proto& proto = found->second;
    // The count begins anew when the control's time differs from that of the last build. With the
    // limit of 20000, the build after that within one time removes the proto.
    if (std::exchange(proto.frame, control.time) != control.time) proto.built = 0;
    // The caller gets its own shared_ptr, which keeps the node alive if the proto is replaced or
    // erased while its children are still being walked.
    if (++proto.built <= mostInAFrame) return proto.body;
    context_.log->error("the proto " + name + " makes itself without end, and is left out from now on", "AnimParser");
    protos_.erase(found);
    return nullptr;
}

std::shared_ptr<AnimList> AnimParser::makeProto(const std::string& name, AnimControl& control, std::shared_ptr<AnimList> into,
                                                std::shared_ptr<stage::Container> layer) {
    return makeProto(name, beginIn(control, std::move(layer)), std::move(into));
}

std::shared_ptr<AnimList> AnimParser::makeProto(const std::string& name, ParserHelper helper, std::shared_ptr<AnimList> into) {
    const auto body = bodyOf(name, *helper.control);
    if (!body) return nullptr;
    // Replaces the lists of the place that asked. With into, steps at the top of the proto land in
    // that list; without it they fail until an object in the proto opens one.
    helper.alist = helper.parent = into;
    const auto made = parseScript(*body, helper);
    // An object that was there already is the result even if the proto made further lists inside
    // it.
    return into ? into : made;
}

std::shared_ptr<AnimList> AnimParser::openList(const ParserHelper& helper, std::shared_ptr<stage::DisplayObject> dob) {
    // Inside another list the new one becomes part of it; otherwise it is attached to the control
    // itself.
    if (helper.parent) return helper.parent->add(AnimList::make(this, std::move(dob), *helper.control));
    return helper.control->attachAnimList(nullptr, std::move(dob));
}

void AnimParser::image(const ScriptTokenizer& node, ParserHelper& helper) {
    const auto bitmap = stage::Bitmap::make(helper.control->bitmap(node.getString("src")));
    // Inside an anchor the picture must have its size before its middle is looked for.
    const bool anchored = !node.getAttribute("anchor").empty();
    if (scaler && anchored) scaler(*bitmap);
    addObject(node, bitmap, helper);
    // Without an anchor the attributes set scaleX and scaleY on the bitmap itself and would
    // overwrite the scaler's work, so it comes after them. With one, they go to the container
    // around it.
    if (scaler && !anchored) scaler(*bitmap);
}

void AnimParser::addStructureTags() {
    const auto at = [this](void (AnimParser::*method)(const ScriptTokenizer&, ParserHelper&)) {
        return [this, method](const ScriptTokenizer& node, ParserHelper& helper) { (this->*method)(node, helper); };
    };
    // Handlers are what walk the contents of an element, so a discarded tag drops everything
    // inside it as well.
    const auto discard = [](const ScriptTokenizer&, ParserHelper&) {};
    // Assigns the whole map, which would wipe out handlers added earlier; the constructor calls
    // this before anybody can add one. A proto is stored without being walked, and a second one
    // under the same name replaces the first along with its count.
    tagHandlers_ = {
        {"config", at(&AnimParser::scene)},
        {"data", at(&AnimParser::scene)},
        {"scene", at(&AnimParser::scene)},
        {"instance", at(&AnimParser::instance)},
        {"group", at(&AnimParser::group)},
        {"text", at(&AnimParser::text)},
        {"shape", at(&AnimParser::shape)},
        {"artObject", at(&AnimParser::artObject)},
        {"effect", at(&AnimParser::effect)},
        {"kitonly", discard},
        {"define", [this](const ScriptTokenizer& node, ParserHelper&) { define(node); }},
        {"proto", [this](const ScriptTokenizer& node, ParserHelper&) { protos_[node.getString("name")] = {node.shared_from_this()}; }},
        {"ignore",
         [this, discard](const ScriptTokenizer& node, ParserHelper&) {
             // Spaces around the names don't matter, as in "a, b". The map belongs to the parser,
             // so the tags stay ignored for later scripts too.
             for (const std::string& tag : base::split(node.getString("list"), ",")) addTagHandler(base::trimString(tag), discard);
         }},
        {"image", at(&AnimParser::image)},
        {"view", setView},
        {"link", linkPicture},
        {"sheet", makeSheet},
        {"overlay", colourPicture},
    };
}

// The attributes that all display objects have. Its children stand on a container, or beside anything else, and their steps
// animate it.
void AnimParser::parseDobAttributes(const ScriptTokenizer& node, std::shared_ptr<stage::DisplayObject> dob, ParserHelper& helper,
                                    stage::Point position) {
    // Taken before an anchor can replace dob: children stand on the object itself, not on the
    // container around it.
    auto container = std::dynamic_pointer_cast<stage::Container>(dob);
    // For a container that has children already, such as the object of a proto, smoothing goes to
    // the first child if that is a bitmap.
    const auto bitmap =
        std::dynamic_pointer_cast<stage::Bitmap>(container && container->childCount() > 0 ? container->children().front() : dob);
    if (bitmap) bitmap->smoothing = node.getBoolean("smoothing", bitmap->smoothing);
    const bool mouse = node.getBoolean("mouse", true);
    // Turns the mouse off but not on, so a group, which starts without it, isn't changed by the
    // default.
    if (!mouse) dob->mouseEnabled = false;
    if (!mouse && container) container->mouseChildren = false;
    if (const std::string tint = node.getString("tint"); !tint.empty())
        dob->colour = stage::ColourTransform::paint(base::hexadecimal(tint));

    // An object with an anchor moves, turns and grows around it: a container takes its place.
    if (const std::string anchor = node.getString("anchor"); !anchor.empty()) {
        // "10,20" hands -10 and -20 to addAnchor. A single number or "center" leaves the place to
        // addAnchor itself.
        const auto corner = base::split(anchor, ",");
        const bool given = anchor != "center" && corner.size() > 1;
        dob = given ? clips::RecyclableSprite::addAnchor(dob, -base::parseInt(corner[0]), -base::parseInt(corner[1]))
                    : clips::RecyclableSprite::addAnchor(dob);
        // dob is now the container, which needs the setting as well. Blur, blend, mask, position
        // and scale below also go to it, while smoothing and tint stay on the object inside.
        if (!mouse) dob->mouseEnabled = false;
    }
    if (const double blur = node.getNumber("blur"); blur > 0) dob->filters = {stage::Filter::blur(blur, blur)};
    if (const auto mode = blendModes.find(node.getString("blend")); mode != blendModes.end()) dob->blendMode = mode->second;
    // Searched from the stage that dob stands on, so the mask must exist by now, and addObject has
    // to put dob on its layer before it reads the attributes.
    if (const auto mask = clips::FindChild::byName(node.getString("mask"), dob->stage())) dob->setMask(mask->shared());

    dob->x = node.getInt("x", base::toInt32(position.x));
    dob->y = node.getInt("y", base::toInt32(position.y));
    // 0 counts as missing: nobody asks for an object without size.
    const double scaleX = node.getNumber("scalex"), scaleY = node.getNumber("scaley");
    // scale fills in for the axis that has no value of its own: scalex="2" scale="3" gives 2
    // across and 3 down.
    const double scale = scaleX != 0 && scaleY != 0 ? 1 : node.getNumber("scale", 1);
    dob->scaleX = scaleX != 0 ? scaleX : scale;
    dob->scaleY = scaleY != 0 ? scaleY : scale;
    // Missing alpha, visible and scale are set to their defaults, while rotation and name keep
    // what dob has. This matters for an instance, whose object the proto has set up before.
    dob->alpha = node.getNumber("alpha", 1);
    dob->visible = node.getBoolean("visible", true);
    dob->rotation = node.getNumber("rotation", dob->rotation);
    dob->name = node.getString("name", dob->name);

    // An object without contents opens no list here, and helper.made stays as it was.
    if (node.getNumChildren() == 0) return;
    ParserHelper inside = helper;
    // The list animates dob, which is the anchor if there is one. Writing it to helper.made tells
    // the caller, while the changes to inside end with this element.
    inside.alist = inside.parent = helper.made = openList(helper, dob);
    inside.layer = container ? container : helper.objLayer;
    parseScript(node, inside);
}

void AnimParser::addObject(const ScriptTokenizer& node, const std::shared_ptr<stage::DisplayObject>& dob, ParserHelper& helper) {
    helper.layer->addChild(dob);
    parseDobAttributes(node, dob, helper);
}

void AnimParser::scene(const ScriptTokenizer& node, ParserHelper& helper) {
    background(node, helper);
    ParserHelper inside = helper;
    // A scene makes no object: its list shares the one of the list around it, or has none, and its
    // children stand on the same layer as before.
    inside.alist = inside.parent = helper.made = openList(helper, helper.parent ? helper.parent->dob : nullptr);
    parseScript(node, inside);
}

// One picture or colour behind everything; a later one takes its place.
void AnimParser::background(const ScriptTokenizer& node, const ParserHelper& helper) {
    AnimControl& control = *helper.control;
    const std::string picture = node.getString("bg");
    // Without either attribute the background of an earlier scene stays.
    if (picture.empty() && node.getString("bgColor").empty()) return;
    if (!control.bg) control.bg = AnimBackground::make(control.viewWidth, control.viewHeight);
    // Index 0 puts it behind whatever the layer holds. One that was taken off its layer is used
    // again.
    if (!control.bg->parent()) helper.bgLayer->addChildAt(control.bg, 0);
    // The picture wins when both are given, and the colour isn't read.
    if (picture.empty())
        control.bg->reset(node.getHex("bgColor"));
    else
        control.bg->reset(0, stage::Bitmap::make(control.bitmap(picture)));
}

void AnimParser::effect(const ScriptTokenizer& node, ParserHelper& helper) {
    const std::string name = node.getString("name");
    if (name.empty()) return;
    if (const auto older = clips::FindChild::byName<SpecialEffect>(name, context_.topLayer.get())) older->removeFromParent();
    const auto effect = SpecialEffect::make(*helper.control, node.getInt("w", 10), node.getInt("h", 10), node.getInt("buffer", 1));
    effect->name = name;
    effect->x = node.getInt("x");
    effect->y = node.getInt("y");
    effect->alpha = node.getNumber("alpha", 1);
    effect->visible = node.getBoolean("visible", true);
    helper.layer->addChild(effect);
    // The effect has a control of its own, so its contents build in that one's scene with no list
    // around them.
    ParserHelper inside = beginIn(effect->animControl);
    // beginIn starts at 0. Without this, a proto with an effect that holds the same proto would
    // not reach the limit on nesting.
    inside.depth = helper.depth;
    parseScript(node, inside);
}

void AnimParser::define(const ScriptTokenizer& node) {
    const std::string key = node.getString("key"), type = node.getString("type", "string");
    frame::Hashtable& variables = *context_.animVars;
    if (key.empty()) return;
    // inc wins over value: with 3 in the variable, inc="2" makes it 5. It counts for int alone,
    // and a type that isn't known is stored as a string.
    if (type == "int" && !node.getAttribute("inc").empty())
        variables.setInt(key, variables.getInt(key) + node.getInt("inc"));
    else if (type == "int")
        variables.setInt(key, node.getInt("value"));
    else if (type == "float")
        variables.setNumber(key, node.getNumber("value"));
    else
        variables.setString(key, node.getString("value"));
}

void AnimParser::instance(const ScriptTokenizer& node, ParserHelper& helper) {
    // The results are dropped, so what counts is the effect of evaluating them, which must come
    // before the proto's attributes are read.
    for (const std::string& definition : base::split(node.getAttribute("defs"), ",")) values.text(definition);
    const std::string proto = node.getString("proto");
    if (const std::string target = node.getString("target"); !target.empty()) {
        // The target's list takes the steps. The other attributes of the instance and its children
        // aren't read in this case.
        makeProto(proto, helper, findTarget(target, *helper.control));
        return;
    }
    if (!helper.parent) helper.alist = nullptr;  // the steps behind one that fails don't belong to the one before it
    const auto body = bodyOf(proto, *helper.control);
    if (!body) throw std::runtime_error("there is no proto " + proto);
    ParserHelper inside = helper;
    // Steps at the top of the proto go to the list around the instance, not to that of an object
    // before it.
    inside.alist = inside.parent;
    const auto made = parseScript(*body, inside);
    // made is the last list that the proto opened. An image, text or shape opens one when it has
    // children, a group in either case; the list of a scene at the top has no object and fails
    // here.
    if (!made || !made->dob) throw std::runtime_error("the proto " + proto + " has no object with steps");
    // Steps written inside the instance get a list of their own under the proto's, so both animate
    // the object. Passing its present place keeps x and y from the proto where the instance gives
    // none.
    inside.parent = made;
    parseDobAttributes(node, made->dob, inside, {made->dob->x, made->dob->y});
    helper.made = made;
    if (!helper.parent) helper.alist = made;  // the steps that follow it belong to it
}

void AnimParser::group(const ScriptTokenizer& node, ParserHelper& helper) {
    const auto container = stage::Container::make();
    const double width = node.getInt("w"), height = node.getInt("h");
    const bool filled = !node.getString("bg").empty();
    // Without bg the rectangle is drawn with alpha 0, so the group has its size but shows nothing.
    if (width != 0 || height != 0) container->drawing.rectangle({0, 0, width, height}, filled ? node.getHex("bg") : 0, filled ? 1 : 0);
    container->mouseEnabled = false;
    ParserHelper inside = helper;
    // Objects inside a picture or text of this group then stand in the group and move with it, not
    // on the playfield.
    inside.objLayer = container;
    addObject(node, container, inside);
    // With children, parseDobAttributes has opened the list and left it in inside.made. Without
    // them that still holds an older one, so the list is opened here.
    helper.made = node.getNumChildren() > 0 ? inside.made : openList(helper, container);
    std::vector<double> view;
    for (const std::string& number : base::split(node.getString("panRect"), ",")) view.push_back(base::wholeNumber(number));
    // Takes exactly four whole numbers: "0,0,200,100" shows 200 by 100, while "0,0,200" is
    // ignored. It comes after the children, so it overrides a view among them.
    if (view.size() == 4 && std::none_of(view.begin(), view.end(), [](double number) { return std::isnan(number); }))
        container->scrollRect = stage::Rect{view[0], view[1], view[2], view[3]};
}

void AnimParser::text(const ScriptTokenizer& node, ParserHelper& helper) {
    const std::string words = node.getString("text");
    const auto field = clips::RecyclableTextField::make(textTranslator ? textTranslator(words) : words, node.getHex("color"),
                                                        node.getInt("size", 12), nullptr, node.getString("font", "Arial"));
    field->setWordWrap(node.getBoolean("wrap"));
    if (!node.getString("bg").empty()) field->background = node.getHex("bg");
    addObject(node, field, helper);
}

void AnimParser::shape(const ScriptTokenizer& node, ParserHelper& helper) {
    const auto container = clips::RecyclableShape::make(nullptr, node.getString("type", "rect"), node.getHex("color", 0xff0000),
                                                        node.getNumber("alpha", 1), node.getInt("w", 10), node.getInt("h", 10));
    addObject(node, container, helper);
}

void AnimParser::artObject(const ScriptTokenizer& node, ParserHelper& helper) {
    frame::IArtObject* const assets = helper.control->assets;
    const auto dob = assets ? assets->getDisplayObject(node.getString("src"), node.getString("art", "art.assets")) : nullptr;
    // Without the art its children are left out too, and nothing is logged.
    if (!dob) return;
    const std::string frame = node.getString("frame");
    // gotoAndStop tells whether the frame exists; if not, the clip stops at its first one. Without
    // a frame attribute the clip is left alone.
    if (const auto clip = std::dynamic_pointer_cast<stage::Clip>(dob); clip && !frame.empty() && !clip->gotoAndStop(frame))
        clip->gotoAndStop(1);
    addObject(node, dob, helper);
}

}  // namespace reel
