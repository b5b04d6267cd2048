#include "reel/core_tag_handlers.h"

#include <algorithm>

#include "base/text.h"
#include "reel/anim_parser.h"
#include "reel/animate.h"
#include "reel/carousel.h"
#include "reel/emit.h"
#include "reel/events.h"
#include "reel/loading.h"
#include "reel/motion.h"
#include "reel/path.h"
#include "reel/pieces.h"
#include "reel/speller.h"

namespace reel {
namespace {

using Node = const ScriptTokenizer&;
using Helper = const ParserHelper&;
using Options = const StepOptions&;

stage::Point point(Node node, const char* x, const char* y, int fallback = 0) {
    const double first = node.getInt(x, fallback);
    return {first, double(node.getInt(y, fallback))};
}

struct Tag {
    const char* name;
    int dur;  // where the script gives none
    AnimParser::StepMaker maker;
};

std::vector<Tag> tweenTags() {
    return {
        {"fade", 1000,
         [](Node node, Helper at, Options o) { return Fade::make(*at.alist, node.getNumber("start", 1), node.getNumber("end"), o); }},
        {"rotate", 1000,
         [](Node node, Helper at, Options o) { return Rotate::make(*at.alist, node.getNumber("start", 1), node.getNumber("end"), o); }},
        {"blur", 1000,
         [](Node node, Helper at, Options o) { return Blur::make(*at.alist, node.getNumber("start", 1), node.getNumber("end"), o); }},
        {"scale", 1000,
         [](Node node, Helper at, Options o) {
             return Scale::make(
                 *at.alist, node.getNumber("start", 1), node.getNumber("end"), o,
                 {.horiz = node.getBoolean("horiz", true), .vert = node.getBoolean("vert", true), .center = node.getBoolean("center")});
         }},
        {"colorshift", 1000,
         [](Node node, Helper at, Options o) {
             return ColorShift::make(*at.alist, node.getHex("start", 0xff0000), node.getHex("end", 0x0000ff), o);
         }},
        {"seek", 1000,
         [](Node node, Helper at, Options o) { return Seek::make(*at.alist, node.getInt("start"), node.getInt("end", 100), o); }},
        {"path", 1000,
         [](Node node, Helper at, Options o) { return Path::make(*at.alist, point(node, "x", "y"), o, node.getBoolean("pan")); }},
        {"bpath", 1000,
         [](Node node, Helper at, Options o) {
             return BezierPath::make(*at.alist, point(node, "x1", "y1"), point(node, "x2", "y2", 100), point(node, "x3", "y3", 200), o);
         }},
        {"cpath", 1000,
         [](Node node, Helper at, Options o) {
             return CircularPath::make(*at.alist, node.getNumber("angle"), node.getNumber("radius", 100),
                                       node.getBoolean("clockwise", true), node.getInt("range", 360), o);
         }},
    };
}

std::vector<Tag> motionTags() {
    return {
        {"move", 0,
         [](Node node, Helper at, Options o) {
             return Move::make(*at.alist, node.getNumber("spd", 100), node.getNumber("dir"), o,
                               {node.getNumber("xacc"), node.getNumber("yacc")});
         }},
        {"follow", 0,
         [](Node node, Helper at, Options o) {
             return Follow::make(*at.alist, node.getString("target", "cursor"), node.getBoolean("seek"), o, at.objLayer);
         }},
        {"facing", 0, [](Node, Helper at, Options o) { return Facing::make(*at.alist, o); }},
        {"pos", 0, [](Node node, Helper at, Options o) { return Pos::make(*at.alist, point(node, "x", "y"), o); }},
        {"motionblur", 0,
         [](Node node, Helper at, Options o) { return MotionBlur::make(*at.alist, node.getNumber("div", 1), node.getInt("max", 10), o); }},
        {"animate", 1000,
         [](Node node, Helper at, Options o) {
             frame::IBitmaps* const bitmaps = at.alist->control->bitmapAssets;
             const std::string base = node.getString("base", "strip"), names = node.getString("seq");
             const int first = node.getInt("start", 1), last = node.getInt("end");
             std::vector<stage::Picture> seq;
             if (bitmaps) seq = names.empty() ? makeSeq(*bitmaps, base, first, last) : makeSeq(*bitmaps, base, base::split(names, ","));
             if (std::ranges::none_of(seq, &stage::Picture::operator bool)) seq.clear();  // a clip shows its own frames
             auto animate = Animate::make(*at.alist, std::move(seq), o, {.fps = double(node.getInt("fps"))});
             animate->setOffset(node.getInt("offset"));
             return animate;
         }},
        {"speller", 0, [](Node node, Helper at, Options o) { return Speller::make(*at.alist, node.getInt("speed"), o); }},
    };
}

std::vector<Tag> eventTags(frame::SystemContext& context) {
    const auto dispatch = [&context](EventStep::Type type) {
        return [&context, type](Node node, Helper at, Options o) {
            auto step = Dispatch::make(*at.alist, context, type, node.getString("key"), node.getString("value"), o);
            step->onclick = node.getBoolean("onclick");
            return step;
        };
    };
    return {
        {"event", 0, dispatch(EventStep::TYPE_EVENT)},
        {"state", 0, dispatch(EventStep::TYPE_STATE)},
        {"dispatch", 0, dispatch(EventStep::TYPE_NATIVE_EVENT)},
        {"listen", 0,
         [&context](Node node, Helper at, Options o) {
             const std::string type = node.getString("type", "event");
             return Listen::make(*at.alist, context,
                                 type == "state"      ? EventStep::TYPE_STATE
                                 : type == "dispatch" ? EventStep::TYPE_NATIVE_EVENT
                                                      : EventStep::TYPE_EVENT,
                                 node.getString("key"), node.getString("value"), o);
         }},
        {"counter", 0,
         [&context](Node node, Helper at, Options o) {
             return Counter::make(*at.alist, context, node.getString("trigger"), node.getString("key"), node.getString("value"),
                                  node.getInt("inc", 1), node.getInt("max", 10), o);
         }},
        {"onclick", 0,
         [&context](Node node, Helper at, Options o) {
             return OnClick::make(*at.alist, context, node.getString("proto"), node.getString("target"), o);
         }},
        {"play", 1000, [&context](Node node, Helper at, Options o) { return Play::make(*at.alist, context, node.getString("src"), o); }},
        {"set", 0,
         [](Node node, Helper at, Options o) {
             const std::string target = node.getAttribute("target");  // "~name" is no random number here
             return Set::make(*at.alist, node.getString("key"), node.getString("value"), o,
                              target.starts_with('~') ? target : node.getString("target"));
         }},
        {"var", 0,
         [&context](Node node, Helper at, Options o) {
             return Var::make(*at.alist, context, node.getString("key"), node.getString("value"), node.getString("type"), o);
         }},
    };
}

std::vector<Tag> protoTags(frame::SystemContext& context) {
    return {
        {"emit", 1,
         [&context](Node node, Helper at, Options o) {
             // A name in a variable is read now; a choice is made for each instance.
             const std::string raw = node.getAttribute("proto");
             return Emit::make(*at.alist, context, raw.starts_with('%') ? context.animParser->getSetting(raw.substr(1)) : raw, o,
                               {.vol = node.getInt("vol", 1),
                                .gap = node.getInt("gap", 100000),
                                .place = node.getString("place"),
                                .target = node.getString("target"),
                                .layer = node.getString("layer")});
         }},
        {"disassemble", 0,
         [&context](Node node, Helper at, Options o) {
             return Disassemble::make(*at.alist, context, node.getString("proto"), node.getString("group"), node.getInt("mod", 1), o);
         }},
        {"assemble", 1000,
         [&context](Node node, Helper at, Options o) {
             return Assemble::make(*at.alist, context, node.getString("proto"), node.getString("group"), node.getInt("mod", 1), o);
         }},
        {"carousel", 0,
         [&context](Node node, Helper at, Options o) {
             return Carousel::make(*at.alist, context, node.getString("prefix", "rack"), node.getInt("spacing", 200), o);
         }},
    };
}

std::vector<Tag> loadTags(frame::SystemContext& context) {
    return {
        {"load", 0,
         [&context](Node node, Helper at, Options o) {
             return Load::make(*at.alist, context, node.getString("src"), node.getString("key"), o);
         }},
        {"preload", 0,
         [&context](Node node, Helper at, Options o) {
             return Preload::make(*at.alist, context,
                                  {.list = node.getString("list"),
                                   .base = node.getString("base"),
                                   .metadata = node.getString("metadata"),
                                   .loadWeb = node.getBoolean("loadWeb"),
                                   .loadMobile = node.getBoolean("loadMobile"),
                                   .verbose = node.getBoolean("log")},
                                  o);
         }},
        {"cms", 0,
         [&context](Node node, Helper at, Options o) {
             return Cms::make(*at.alist, context, node.getString("codeName", "nocode"), node.getString("environment", "dev"), o);
         }},
        {"addTags", 0, [&context](Node node, Helper at, Options o) { return Tags::make(*at.alist, context, node.getString("frame"), o); }},
    };
}

}  // namespace

void CoreTagHandlers::initHandlers() {
    for (const auto& tags : {tweenTags(), motionTags(), eventTags(context_), protoTags(context_), loadTags(context_)})
        for (const Tag& tag : tags) context_.animParser->addStepTag(tag.name, tag.maker, tag.dur);
}

}  // namespace reel
