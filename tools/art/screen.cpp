/*
 * Turns an expanded SVG document into stage symbols whose pictures lie in atlases, and draws
 * finished symbols back into pixels, one frame or a sheet of them. The two walks speak to each
 * other through attributes written into the document: ids that begin with "run-", data-place and
 * data-more. compile() has to prepare the groups of every symbol before it makes the Builder,
 * because the renderer is given the document and the complete list of runs. While symbols are
 * being built, a picture holds its number in the atlas and positions count in units of the
 * drawing; Builder::finish packs the atlas and turns both into their final values, so symbols are
 * of no use before it.
 */
#include "screen.h"

#include <fmt/format.h>

#include <functional>
#include <set>
#include <sstream>

#include "atlas.h"
#include "drawing.h"
#include "stage/clip.h"
#include "stage/painter.h"
#include "text.h"

// Two walks over the drawing. The first takes it apart: what stands between named children becomes a group of its own with an id,
// transforms move from the groups that hold children into these, and each child remembers where it stands. The second walk renders
// the groups and builds the symbols.
namespace art {
namespace {

using stage::Matrix;
using stage::Placement;
using stage::Point;
using stage::Rect;
using stage::Symbol;

// An element with one of these becomes a placement of its own. When a shape gets a group around
// it, child() moves these attributes to that group.
constexpr const char* childMarks[] = {"data-name", "data-frame", "data-frames", "data-poses", "data-plays", "data-mask", "data-smallest"};

// These work on a group as a whole, so a group that is split into runs and children can't keep
// them.
constexpr const char* effects[] = {"filter", "clip-path", "mask"};

// Text nodes and comments count too. Both walks pass over these nodes and leave them in place.
bool isScenery(const pugi::xml_node& node) {  // holds no picture itself
    static const std::set<std::string_view> names{"defs", "style",          "title",          "desc",   "metadata", "clipPath",
                                                  "mask", "linearGradient", "radialGradient", "filter", "pattern",  "symbol"};
    return node.type() != pugi::node_element || names.count(node.name());
}
bool isArea(const pugi::xml_node& node) { return isElement(node, "rect") && std::string_view(node.attribute("class").value()) == "area"; }
// A blend mode makes a child even without a name: it is a property of a placement, which
// blendMode() reads, and not of the pixels in a run.
bool isChild(const pugi::xml_node& node) {
    return std::any_of(std::begin(childMarks), std::end(childMarks), [&](const char* mark) { return bool(node.attribute(mark)); }) ||
           std::string_view(node.attribute("style").value()).find("mix-blend-mode") != std::string_view::npos;
}
// Looks through plain groups at any depth, but doesn't ask whether the node itself is a child.
bool holdsChildren(const pugi::xml_node& node) {
    return std::any_of(node.begin(), node.end(), [](const pugi::xml_node& child) {
        return !isScenery(child) && (isChild(child) || isArea(child) || holdsChildren(child));
    });
}

// The order is that of matrix() in SVG, so one text serves both as the transform of a run and as
// the data-place that placeOf() reads back.
std::string text(const Matrix& m) {
    return fmt::format("{} {} {} {} {} {}", number(m.a), number(m.b), number(m.c), number(m.d), number(m.tx), number(m.ty));
}
// A place that is missing or hasn't six numbers counts as the identity.
Matrix placeOf(const pugi::xml_node& node) {
    const std::vector<double> v = numbers(node.attribute("data-place").value());
    return v.size() == 6 ? Matrix{v[0], v[1], v[2], v[3], v[4], v[5]} : Matrix{};
}

// One object serves all symbols of a drawing, so the ids of the runs are unique across them.
class Preparation {
public:
    // runs[i] has the id "run-i".
    std::vector<pugi::xml_node> runs;  // the groups to render

    // toFrame leads from the coordinates of parent's children to those of the symbol being taken
    // apart. With a plain group at translate(10 0) that holds a path and a named group at
    // translate(5 0), the path lands in a run with "matrix(1 0 0 1 10 0)" and the named group gets
    // the data-place "1 0 0 1 15 0".
    void group(pugi::xml_node parent, const Matrix& toFrame) {
        pugi::xml_node run;
        for (pugi::xml_node node = parent.first_child(); node;) {
            // Taken before anything moves: once the node is in a run it is the last one there and
            // has no next sibling.
            const pugi::xml_node next = node.next_sibling();
            // Scenery doesn't end a run, since it draws nothing: pieces before and after a <defs>
            // share one picture.
            if (isScenery(node)) {
                node = next;
                continue;
            }
            if (isChild(node) || isArea(node)) {
                // A child ends the run, because what follows must lie above it. Path, path, child,
                // path gives a run of two, the child and a second run.
                run = {};
                child(node, toFrame * takeTransform(node));
            } else if (holdsChildren(node)) {
                run = {};
                // The pieces would fade one by one and show through each other. A named child
                // fades as a whole, by the alpha of its placement.
                if (node.attribute("opacity")) throw Mistake(node, "what has an opacity and named children needs a data-name itself");
                refuseEffects(node);
                // The nested call starts with no run of its own, so a run doesn't reach across the
                // border of a group.
                group(node, toFrame * takeTransform(node));
            } else {
                if (!run) {
                    run = parent.insert_child_before("g", node);
                    run.append_attribute("id") = fmt::format("run-{}", runs.size()).c_str();
                    runs.push_back(run);
                    // The groups around have lost their transforms, so the run carries the whole
                    // way to the symbol. The pieces keep their own transforms inside it.
                    run.append_attribute("transform") = fmt::format("matrix({})", text(toFrame)).c_str();
                }
                run.append_move(node);
            }
            node = next;
        }
    }

private:
    // Reading and removing go together: a transform that stayed on the group would count a second
    // time, as its matrix already goes into the runs and places below.
    static Matrix takeTransform(pugi::xml_node node) {
        const Matrix matrix = matrixOf(node);
        node.remove_attribute("transform");
        return matrix;
    }

    static void refuseEffects(const pugi::xml_node& node) {
        for (const char* effect : effects)
            if (node.attribute(effect))
                throw Mistake(node,
                              fmt::format("a group with named children can't have \"{}\": move it to the pieces that need it", effect));
    }

    void child(pugi::xml_node node, const Matrix& place) {
        // A text with another mark but no data-name is no text field: it gets a group around it
        // like a shape and ends up as a picture.
        const bool isText = isElement(node, "text") && node.attribute("data-name");
        if (!isText && !isElement(node, "g") && isChild(node)) {  // a named shape: a group with this shape
            pugi::xml_node holder = node.parent().insert_child_before("g", node);
            // The marks have to leave the shape, or group() would find a child in the new holder
            // again where it should find a piece for a run.
            for (const char* mark : childMarks)
                if (const pugi::xml_attribute attribute = node.attribute(mark)) {
                    holder.append_copy(attribute);
                    node.remove_attribute(mark);
                }
            holder.append_move(node);
            node = holder;
        }
        node.append_attribute("data-place") = text(place).c_str();
        // Texts and areas have no runs: placement() builds them from their attributes.
        if (isText || isArea(node)) return;

        // A part that stretches is kept at the smallest size at which it looks right.
        const std::vector<double> size = numbers(node.attribute("data-size").value()),
                                  smallest = numbers(node.attribute("data-smallest").value());
        if (size.size() == 2 && smallest.size() == 2) {
            if (holdsChildren(node)) throw Mistake(node, "what stretches can't hold children; put them beside it");
            // With data-size "100 40" and data-smallest "30 60" the size kept is 30 by 40: the
            // drawing changes by -70 and 0, and data-more becomes "70 0" for content() to add
            // again. The minimum keeps a part from growing when its smallest size is the larger
            // one.
            const double width = std::min(size[0], smallest[0]), height = std::min(size[1], smallest[1]);
            grow(node, width - size[0], height - size[1]);
            node.append_attribute("data-more") = fmt::format("{} {}", number(size[0] - width), number(size[1] - height)).c_str();
        }
        if (holdsChildren(node)) {
            refuseEffects(node);
        } else {  // effects belong to the picture inside
            // All contents move into one new group, in their order, so group() finds a single
            // piece and the child becomes one picture. The effects go along because this inner
            // group, not the node, is what lies in the run.
            pugi::xml_node inside = node.prepend_child("g");
            while (inside.next_sibling()) inside.append_move(inside.next_sibling());
            for (const char* effect : effects)
                if (const pugi::xml_attribute attribute = node.attribute(effect)) {
                    inside.append_copy(attribute);
                    node.remove_attribute(effect);
                }
        }
        // A placement takes just the translation of its place; scale and rotation go into what
        // lies inside. At "2 0 0 2 30 10" the child stands at 30, 10, its paths are rendered at
        // twice their size, and a child within it at translate(5 0) stands at 10, 0.
        Matrix linear = place;
        linear.tx = linear.ty = 0;
        group(node, linear);
    }
};

// ---- symbols

Rect boundsOf(const Symbol& symbol) {
    // Each kind of content gives its box in its own coordinates. A picture counts one unit for
    // each pixel, which holds until finish() sets its density.
    struct Measure {
        Rect operator()(const stage::PicturePart& part) const {
            return {part.corner.x, part.corner.y, double(part.picture.columns), double(part.picture.rows)};
        }
        Rect operator()(const stage::TextPart& part) const { return part.field; }
        Rect operator()(const stage::SymbolPart& part) const { return boundsOf(*part); }
    };
    Rect bounds;
    for (const Placement& placement : symbol.placements) {
        // The first pose stands for the placement: later keys and rotation don't enter the bounds.
        const stage::Pose& pose = placement.poses[0].pose;
        const Matrix matrix{pose.scaleX, 0, 0, pose.scaleY, pose.x, pose.y};
        bounds = bounds.united(matrix.box(std::visit(Measure(), placement.content)));
    }
    return bounds;
}

// Moves each key of each placement by the same amount, so that movements keep their shape. Nested
// symbols follow with their placement and stay as they are.
void shift(Symbol& symbol, double x, double y) {
    for (Placement& placement : symbol.placements)
        for (stage::PoseKey& key : placement.poses) key.pose.x += x, key.pose.y += y;
}

// Holds the one atlas for the pictures of a drawing. Call symbol() for each group, then finish()
// once: a second call would scale positions again and take places in the atlas for numbers.
class Builder {
public:
    Builder(pugi::xml_document& drawing, const std::vector<pugi::xml_node>& runs, stage::Fonts& fonts, double unit)
        : styles_(drawing), fonts_(fonts), unit_(unit), renderer_(drawing, runs) {}

    std::shared_ptr<Symbol> symbol(const pugi::xml_node& element) {
        const auto symbol = std::make_shared<Symbol>();
        // The timeline comes first: the children look up their frames in it, and their placements
        // last until its end.
        readTimeline(element, *symbol);
        children(element, *symbol);
        // Popups are centred by their border: it starts where they start.
        for (const Placement& placement : symbol->placements)
            if (placement.name == "border") {
                // content() has already moved the corner of what the border shows into this pose,
                // so it is the visible corner that comes to 0, 0.
                const stage::Pose corner = placement.poses[0].pose;
                shift(*symbol, -corner.x, -corner.y);
                break;
            }
        return symbol;
    }

    void finish(const std::vector<std::shared_ptr<Symbol>>& symbols) {
        // Packing has to wait until every symbol has added its pictures. places_ is then looked up
        // by the numbers that add() gave.
        places_ = atlas_.pack();
        for (const auto& symbol : symbols) finish(*symbol);
    }

private:
    // data-frames="in:10 still out:8", or whatever frames the children speak of.
    void readTimeline(const pugi::xml_node& element, Symbol& symbol) {
        symbol.frames = 0;
        std::istringstream spans(element.attribute("data-frames").value());
        for (std::string span; spans >> span;) {
            const std::size_t colon = span.find(':');
            const bool unnamed = std::isdigit(static_cast<unsigned char>(span[0]));
            // The label is set before its frames are counted. "in:10 still out:8" puts in at 1,
            // still at 11 and out at 12, with 19 frames in all. An entry that begins with a digit,
            // such as "20", adds frames without a label.
            if (!unnamed) symbol.labels.push_back({span.substr(0, colon), symbol.frames + 1});
            symbol.frames += unnamed ? std::stoi(span) : colon == span.npos ? 1 : std::stoi(span.substr(colon + 1));
        }
        if (symbol.frames == 0) collectFrames(element, symbol);
        // A symbol that speaks of no frames still has one, which frame numbers and placements rely
        // on.
        symbol.frames = std::max(symbol.frames, 1);
        if (const pugi::xml_attribute plays = element.attribute("data-plays")) {
            symbol.plays = true;
            symbol.framesPerSecond = plays.as_double(15);
            // Text that is no number reads as 0 and is refused here; written this way round, the
            // test refuses NaN too.
            if (!(symbol.framesPerSecond > 0)) throw Mistake(element, "data-plays needs the frames for each second, such as 15");
        }
    }

    // Gives nothing without data-frame, one entry for "up" and two for "3-20"; callers take the
    // first and the last. The hyphen always separates, so the name of a frame can't contain one.
    static std::vector<std::string> ends(const pugi::xml_node& element) {  // "up", "3-20" or "in-out"
        std::vector<std::string> result;
        std::istringstream frames(element.attribute("data-frame").value());
        for (std::string end; std::getline(frames, end, '-');) result.push_back(end);
        return result;
    }

    // A number raises the count to itself, a new name takes the next frame. Children with "up",
    // "over" and "3-20", in this order, give up 1, over 2 and 20 frames; a name that comes after
    // "5" gets 6.
    void collectFrames(const pugi::xml_node& element, Symbol& symbol) {
        for (const pugi::xml_node& child : element.children()) {
            for (const std::string& end : ends(child)) {
                if (std::isdigit(static_cast<unsigned char>(end[0])))
                    symbol.frames = std::max(symbol.frames, std::stoi(end));
                else if (symbol.frameOf(end) == 0)
                    symbol.labels.push_back({end, ++symbol.frames});
            }
            // What lies in a marked child speaks of the frames of that child's own symbol. Plain
            // groups belong to this one.
            if (!isChild(child)) collectFrames(child, symbol);
        }
    }

    // Says where a frame begins or, with last, where it ends. With in at 1, still at 11, out at 12
    // and 19 frames, "in" begins at 1 and ends at 10, and "out" ends at 19. A number is both its
    // own beginning and end, and must lie within the symbol.
    static int frameNumber(const pugi::xml_node& element, const Symbol& symbol, const std::string& frame, bool last) {
        if (std::isdigit(static_cast<unsigned char>(frame[0]))) {
            const int number = std::stoi(frame);
            if (number >= 1 && number <= symbol.frames) return number;
            throw Mistake(element, fmt::format("the child that this lies in has {} frames, not {}; say data-frames=\"{}\" there",
                                               symbol.frames, frame, frame));
        }
        const int first = symbol.frameOf(frame);
        if (first == 0) throw Mistake(element, fmt::format("the group around it has no frame \"{}\"; its data-frames must name it", frame));
        if (!last) return first;
        int end = symbol.frames;  // a label holds until the next one
        for (const stage::Label& label : symbol.labels)
            if (label.frame > first) end = std::min(end, label.frame - 1);
        return end;
    }

    // Plain groups vanish here: their runs and children join the placements of the symbol around
    // them, in the order of the document.
    void children(const pugi::xml_node& element, Symbol& symbol) {
        for (const pugi::xml_node& child : element.children()) {
            if (isScenery(child)) continue;
            if (std::string_view(child.attribute("id").value()).starts_with("run-"))
                picture(child, symbol);
            else if (child.attribute("data-place"))
                symbol.placements.push_back(placement(child, symbol));
            else
                children(child, symbol);
        }
    }

    void picture(const pugi::xml_node& group, Symbol& symbol) {
        const Raster raster = renderer_.draw(group);
        // What renders to nothing gets no placement, so a symbol can be left without any;
        // content() checks for that.
        if (!raster.pixels) return;
        // The pose stays at 0, 0, since the corner of the picture already says where it lies in
        // the symbol.
        Placement placement = placed(0, 0, symbol);
        stage::PicturePart part;
        part.picture.columns = raster.pixels->width(), part.picture.rows = raster.pixels->height();
        part.corner = {double(raster.x), double(raster.y)};
        part.picture.x = atlas_.add(raster);  // its number, until the atlas is packed
        placement.content = part;
        symbol.placements.push_back(std::move(placement));
    }

    // Every placement starts with one pose at frame 1 and lasts to the end of the symbol;
    // data-frame and data-poses change that later. The code around relies on poses[0] being there.
    static Placement placed(double x, double y, const Symbol& symbol) {
        Placement placement;
        placement.lastFrame = symbol.frames;
        placement.poses.push_back({1, {x, y}});
        return placement;
    }

    // The order matters: the content sets the pose, data-frame and opacity adjust it, and
    // readPoses() then takes the result as the base of its keys.
    Placement placement(const pugi::xml_node& element, const Symbol& parent) {
        const Matrix place = placeOf(element);
        Placement result = placed(place.tx, place.ty, parent);
        result.name = element.attribute("data-name").value();
        if (isArea(element)) {
            area(element, place, result);
        } else if (isElement(element, "text")) {
            // A text stays text and isn't rendered, so the size of its place goes into the font:
            // the root of the determinant is 2 for a place that doubles both directions. The
            // rotation goes into the pose.
            result.content = textPart(element, styles_, fonts_, std::sqrt(std::abs(place.determinant())) * unit_);
            result.poses[0].pose.rotation = std::atan2(place.b, place.a) * 180 / M_PI;
        } else {
            content(element, result);
        }
        const std::vector<std::string> frames = ends(element);
        if (!frames.empty()) {
            result.firstFrame = frameNumber(element, parent, frames.front(), false);
            // "in" alone runs from its first frame to its last. A range written backwards would
            // end before it begins; the maximum leaves it a single frame.
            result.lastFrame = std::max(result.firstFrame, frameNumber(element, parent, frames.back(), true));
            result.poses[0].frame = result.firstFrame;
        }
        if (element.attribute("opacity")) result.poses[0].pose.alpha = element.attribute("opacity").as_double();
        readPoses(element, parent, result);
        result.blendMode = blendMode(element);
        if (const pugi::xml_attribute mask = element.attribute("data-mask")) {
            // The element itself isn't in the list yet, so just what stands before it can be
            // found. Placements are appended and not reordered, which keeps the index valid.
            const auto& others = parent.placements;
            const auto found =
                std::find_if(others.begin(), others.end(), [&](const Placement& other) { return other.name == mask.value(); });
            if (found == others.end())
                throw Mistake(element, fmt::format("its mask \"{}\" must stand before it, in the same group", mask.value()));
            result.maskedBy = static_cast<int>(found - others.begin());
        }
        return result;
    }

    // Takes room without being seen: one empty pixel, as large as needed.
    void area(const pugi::xml_node& element, const Matrix& place, Placement& result) {
        // The box around the transformed rectangle becomes position and scale of the pixel: 300 by
        // 200 at 10, 20 gives the scales 300 and 200. areaOf() recognises the result by its
        // picture of one by one.
        const Rect box = place.box({element.attribute("x").as_double(), element.attribute("y").as_double(),
                                    element.attribute("width").as_double(), element.attribute("height").as_double()});
        stage::PicturePart part;
        part.picture.columns = part.picture.rows = 1;
        part.picture.x = atlas_.add({std::make_shared<stage::Pixels>(1, 1), 0, 0});
        result.content = part;
        result.poses[0].pose = {box.x, box.y, box.width, box.height};
    }

    void content(const pugi::xml_node& element, Placement& result) {
        const std::shared_ptr<Symbol> symbol = this->symbol(element);
        const std::vector<double> more = numbers(element.attribute("data-more").value());
        const bool startsAtCorner = more.size() == 2 || result.name == "border";
        // Moves the zero point of the symbol to the corner of what it shows and the placement the
        // other way, so nothing shifts on the screen. An empty symbol has no corner and stays as
        // it is.
        if (startsAtCorner && !symbol->placements.empty()) {
            const Rect bounds = boundsOf(*symbol);
            stage::Pose& pose = result.poses[0].pose;
            pose.x += bounds.x, pose.y += bounds.y;
            shift(*symbol, -bounds.x, -bounds.y);
            if (more.size() == 2) {
                const Matrix place = placeOf(element);
                const double moreWidth = more[0] * std::abs(place.a), moreHeight = more[1] * std::abs(place.d);
                // Example: bounds of 30 by 40 from -15, -20, placed at 100, 50, with "70 0" more.
                // The pose is first 85, 30; half of the 70 to the left makes it 50, and the scale
                // 100 / 30 gives the full width around the same centre.
                pose.x = std::round(pose.x - moreWidth / 2), pose.y = std::round(pose.y - moreHeight / 2);
                pose.scaleX = (bounds.width + moreWidth) / bounds.width, pose.scaleY = (bounds.height + moreHeight) / bounds.height;
                // Two by two units around the old zero point, which the shift has moved to
                // -bounds.x, -bounds.y: in the example 14, 19, 2, 2.
                symbol->stretch = Rect{-bounds.x - 1, -bounds.y - 1, 2, 2};
            }
        }
        result.content = std::shared_ptr<const Symbol>(symbol);
    }

    // data-poses="1 alpha=0 scale=.5; 6 scale=1.1; 8": what differs from the place where it is drawn.
    void readPoses(const pugi::xml_node& element, const Symbol& parent, Placement& result) {
        std::istringstream keys(element.attribute("data-poses").value());
        // A copy, as the first key clears the list. Each key starts from this base and not from
        // the key before: offsets and rotation are added, scales and alpha multiplied. After "1
        // alpha=0; 6 scale=1.1" the alpha at 6 is that of the drawing again.
        const stage::Pose base = result.poses[0].pose;
        bool first = true;
        for (std::string key; std::getline(keys, key, ';'); first = false) {
            std::istringstream words(key);
            std::string word;
            if (!(words >> word)) continue;
            stage::PoseKey pose{frameNumber(element, parent, word, false), base};
            while (words >> word) {
                const std::size_t equals = word.find('=');
                const std::string_view name = std::string_view(word).substr(0, equals);
                const std::vector<double> value = numbers(equals == word.npos ? "" : word.substr(equals));
                if (value.size() != 1) throw Mistake(element, fmt::format("in data-poses \"{}\" is no value such as alpha=.5", word));
                stage::Pose& p = pose.pose;
                if (name == "x")
                    p.x += value[0];
                else if (name == "y")
                    p.y += value[0];
                else if (name == "alpha")
                    p.alpha *= value[0];
                else if (name == "rotation")
                    p.rotation += value[0];
                else if (name == "scale")
                    p.scaleX *= value[0], p.scaleY *= value[0];
                else if (name == "scaleX")
                    p.scaleX *= value[0];
                else if (name == "scaleY")
                    p.scaleY *= value[0];
                else
                    throw Mistake(element,
                                  fmt::format("data-poses knows x, y, scale, scaleX, scaleY, rotation and alpha, not \"{}\"", name));
            }
            if (first) result.poses.clear();
            // The same frame twice is refused as well.
            if (!result.poses.empty() && result.poses.back().frame >= pose.frame)
                throw Mistake(element, "the frames of data-poses must rise");
            result.poses.push_back(pose);
        }
    }

    static stage::BlendMode blendMode(const pugi::xml_node& element) {
        const std::string_view style = element.attribute("style").value();
        const std::size_t at = style.find("mix-blend-mode:");
        if (at == style.npos) return stage::BlendMode::normal;
        constexpr std::pair<std::string_view, stage::BlendMode> modes[] = {
            {"plus-lighter", stage::BlendMode::add}, {"multiply", stage::BlendMode::multiply},
            {"screen", stage::BlendMode::screen},    {"darken", stage::BlendMode::darken},
            {"lighten", stage::BlendMode::lighten},  {"difference", stage::BlendMode::difference},
            {"overlay", stage::BlendMode::overlay},  {"hard-light", stage::BlendMode::hardlight}};
        // 15 is the length of "mix-blend-mode:". What follows the value doesn't matter, since the
        // names are compared with its beginning.
        std::string_view value = style.substr(at + 15);
        // With nothing but spaces the search gives npos; the minimum keeps the prefix within the
        // text.
        value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
        for (const auto& [name, mode] : modes)
            if (value.starts_with(name)) return mode;
        throw Mistake(element,
                      "the game has no such mix-blend-mode; it knows plus-lighter, multiply, screen, darken, lighten, difference, "
                      "overlay and hard-light");
    }

    // From pixels of the drawing to units of the game. Texts count in these already.
    void finish(Symbol& symbol) {
        // Nested symbols are made anew for each placement, so the walk reaches each of them once,
        // and each value is scaled once.
        if (std::optional<Rect>& r = symbol.stretch) r = Rect{r->x * unit_, r->y * unit_, r->width * unit_, r->height * unit_};
        for (Placement& placement : symbol.placements) {
            for (stage::PoseKey& key : placement.poses) key.pose.x *= unit_, key.pose.y *= unit_;
            if (auto* part = std::get_if<stage::PicturePart>(&placement.content)) {
                const Atlas::Place& place = places_[std::size_t(part->picture.x)];
                part->picture.x = place.x, part->picture.y = place.y;
                // Pixels for each unit of the game. At a unit of .5 the density is 2, and a
                // picture of 100 pixels is 50 units wide.
                part->picture.density = 1 / unit_;
                part->picture.pixels = place.pixels;
                part->corner.x *= unit_, part->corner.y *= unit_;
            } else if (auto* nested = std::get_if<stage::SymbolPart>(&placement.content)) {
                // The symbol was made as a changeable one in symbol(), so casting the const away
                // is allowed.
                finish(const_cast<Symbol&>(**nested));
            }
        }
    }

    Styles styles_;
    stage::Fonts& fonts_;
    double unit_;  // of the game, for one unit of the drawing
    Renderer renderer_;
    Atlas atlas_;
    std::vector<Atlas::Place> places_;
};

}  // namespace

Screen compile(pugi::xml_document& drawing, stage::Fonts& fonts) {
    const pugi::xml_node root = drawing.document_element();
    const std::vector<double> view = numbers(root.attribute("viewBox").value());
    const double width = root.attribute("width").as_double();
    // Written as negations, the tests refuse NaN as well as zero and less. Both widths are divided
    // by below.
    if (view.size() != 4 || !(view[2] > 0) || !(width > 0)) throw Mistake("the <svg> element needs a width, a height and a viewBox");

    drawIcons(drawing);
    std::vector<pugi::xml_node> groups;
    for (const pugi::xml_node& group : root.children("g"))
        if (group.attribute("id")) groups.push_back(group);
    if (groups.empty()) throw Mistake("there is nothing to compile: a symbol is a <g> with an id, right below <svg>");
    Preparation preparation;
    for (pugi::xml_node group : groups) {
        group.remove_attribute("transform");  // where it lies on the sheet
        preparation.group(group, {});
    }
    // With a viewBox 1000 wide and a width of 500, one unit of the drawing is .5 of the game, and
    // the density returned below is 2.
    Builder builder(drawing, preparation.runs, fonts, width / view[2]);
    std::vector<std::shared_ptr<Symbol>> symbols;
    std::vector<int> columns;
    for (const pugi::xml_node& group : groups) {
        // Without data-sheet this gives one column; drawSheet() divides by the number, so it
        // mustn't be 0.
        columns.push_back(std::max(1, group.attribute("data-sheet").as_int()));
        symbols.push_back(builder.symbol(group));
        symbols.back()->linkageName = group.attribute("id").value();
    }
    builder.finish(symbols);
    return {{symbols.begin(), symbols.end()}, view[2] / width, columns};
}

std::optional<Rect> areaOf(const Symbol& symbol) {
    for (const Placement& placement : symbol.placements) {
        const auto* part = std::get_if<stage::PicturePart>(&placement.content);
        const stage::Pose& pose = placement.poses[0].pose;
        // The scale of the pixel is its size in the drawing, and the density brings it to units of
        // the game: 300 at a density of 2 is 150. Nested symbols aren't searched.
        if (part && part->picture.columns == 1 && part->picture.rows == 1)
            return Rect{pose.x, pose.y, pose.scaleX / part->picture.density, pose.scaleY / part->picture.density};
    }
    return std::nullopt;
}

std::shared_ptr<stage::Pixels> draw(const stage::DisplayObject& object, const Rect& area, double density) {
    // The hundredth absorbs rounding errors: an edge at 9.995 pixels counts as 10 and one at
    // 20.004 as 20, so the picture is 10 wide and not 12.
    const double left = std::floor(area.x * density + .01), top = std::floor(area.y * density + .01);
    const auto pixels = std::make_shared<stage::Pixels>(std::max(1, static_cast<int>(std::ceil(area.right() * density - left - .01))),
                                                        std::max(1, static_cast<int>(std::ceil(area.bottom() * density - top - .01))));
    // Scales first, then moves the corner of the area to pixel 0, 0.
    stage::drawInto(*pixels, object, Matrix::translation(-left, -top) * Matrix::scaling(density, density));
    return pixels;
}

// Expects at least one column. All cells use one box, so the figure keeps its position from frame
// to frame.
std::shared_ptr<stage::Pixels> drawSheet(const std::shared_ptr<const Symbol>& symbol, double density, int columns) {
    const auto clip = stage::Clip::make(symbol);
    const int count = clip->totalFrames();
    Rect box = areaOf(*symbol).value_or(Rect());
    if (box.empty()) {  // as large as what shows, and a little more, so that its edges stay smooth
        for (int frame = 1; frame <= count; ++frame) {
            clip->gotoAndStop(frame);
            box = box.united(clip->localBounds());
        }
        // One pixel on each side, expressed in units: the corner moves by one and the size grows
        // by two.
        box = {box.x - 1 / density, box.y - 1 / density, box.width + 2 / density, box.height + 2 / density};
    }
    // Rounds up: 7 frames in 3 columns need 3 rows, and frame 5, with i = 4, lies in column 1 of
    // row 1, counted from 0.
    const int rows = (count + columns - 1) / columns;
    std::shared_ptr<stage::Pixels> sheet;
    for (int i = 0; i < count; ++i) {
        clip->gotoAndStop(i + 1);
        const auto cell = draw(*clip, box, density);
        if (count == 1) return cell;
        const double width = cell->width(), height = cell->height();
        if (!sheet) sheet = std::make_shared<stage::Pixels>(columns * cell->width(), rows * cell->height());
        // Its last line and column stay clear, or the next frame's edge would show it.
        sheet->copy(*cell, {0, 0, width - 1, height - 1}, {i % columns * width, i / columns * height});
    }
    return sheet;
}

}  // namespace art
