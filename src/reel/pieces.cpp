/*
 * Walks a picture's pixels row by row over several steps and builds a prototype for some of the
 * visible ones. start() picks the picture, scan() keeps its place between calls, and make()
 * publishes a chosen pixel in the shared variables before it builds the piece, which the subclass
 * places in made(). Disassemble stores its pieces in the control's dobGroups under the group's
 * name, and Assemble takes its starting points from there.
 */
#include "reel/pieces.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "frame/hashtable.h"
#include "reel/anim_control.h"
#include "reel/script_values.h"
#include "stage/container.h"

namespace reel {

// The modulo is at least 1, since scan() divides by it.
Pieces::Pieces(const frame::Services& context, std::string proto, std::string group, int modulo)
    : context_(context), group_(std::move(group)), proto_(std::move(proto)), modulo_(std::max(1, modulo)) {}

void Pieces::start() {
    const auto container = std::dynamic_pointer_cast<stage::Container>(alist->dob);
    const auto image =
        std::dynamic_pointer_cast<stage::Bitmap>(container && container->childCount() > 0 ? container->children().front() : alist->dob);
    if (image) picture_ = image->picture;
    // A picture inside a container has an offset of its own there; for a bare bitmap the display
    // object's position is enough.
    if (image && container) corner_ = {image->x, image->y};
}

bool Pieces::scan() {
    if (!picture_) return true;
    constexpr int atOnce = 4000;
    for (const int limit = index_ + atOnce; y_ < picture_.rows; ++y_, x_ = 0)
        for (; x_ < picture_.columns; ++x_) {
            // x_ and y_ stay on the pixel that is not yet handled, so the next call goes on with
            // it.
            if (index_ == limit) return false;
            const bool wanted = index_ % modulo_ == 0;
            const stage::Argb colour = wanted ? picture_.pixels->get(picture_.x + x_, picture_.y + y_) : 0;
            // index_ stands still here, so the next visible pixel is taken instead. With a modulo
            // of 3, index 0 waits for a visible pixel, 1 and 2 pass over whatever comes, and 3
            // waits again.
            if (wanted && colour >> 24 == 0) continue;
            if (wanted) make(colour, {x_ / picture_.density, y_ / picture_.density});
            ++index_;
        }
    return true;
}

void Pieces::make(stage::Argb colour, stage::Point place) {
    const int x = base::toInt32(dob().x + corner_.x + place.x), y = base::toInt32(dob().y + corner_.y + place.y);
    frame::Hashtable& variables = *context_.animVars;
    variables.setInt("pixelIndex", index_);
    variables.setNumber("pixelARGB", colour);
    variables.setString("pixelColor", hexText(colour));
    variables.setNumber("pixelAlpha", (colour >> 24) / 255.0);
    variables.setInt("pixelX", x);
    variables.setInt("pixelY", y);
    variables.setNumber("pixelDur", static_cast<double>(dur));
    const auto piece = alist->control->makeProto(proto_);
    if (piece && piece->dob) made(*piece, {double(x), double(y)});
}

std::shared_ptr<Disassemble> Disassemble::make(AnimList& alist, const frame::Services& context, std::string proto, std::string group,
                                               int modulo, const StepOptions& options) {
    return alist.add(std::make_shared<Disassemble>(context, std::move(proto), std::move(group), modulo), options);
}

bool Disassemble::step() {
    if (!picture_) return true;
    dob().visible = false;
    if (!scan()) return false;
    // The group is replaced in one go, once the scan is through; until then its former pieces stay
    // available.
    if (!group_.empty()) alist->control->dobGroups[group_] = std::move(pieces_);
    return true;
}

void Disassemble::made(AnimList& piece, stage::Point place) {
    piece.dob->x = place.x;
    piece.dob->y = place.y;
    if (!group_.empty()) pieces_.push_back(std::static_pointer_cast<AnimList>(piece.shared_from_this()));
}

std::shared_ptr<Assemble> Assemble::make(AnimList& alist, const frame::Services& context, std::string proto, std::string group, int modulo,
                                         const StepOptions& options) {
    return alist.add(std::make_shared<Assemble>(context, std::move(proto), std::move(group), modulo), options);
}

// Ends when both the scan and the time are over: with stime 1000, wait 200 and dur 500 not before
// 1700, however early the scan was through.
bool Assemble::step() {
    scanned_ = scanned_ || scan();
    if (!scanned_ || time() < stime + wait + dur) return false;
    // Taken out of the map first, so the loop walks a list that nobody else can reach by the
    // group's name.
    const auto left = alist->control->dobGroups.extract(group_);
    for (std::size_t i = 0; left && i < left.mapped().size(); ++i) {
        left.mapped()[i]->destroyDob();
        left.mapped()[i]->destroy(alist);
    }
    return true;
}

// Uses up the group from its back, one entry for each piece, even if that entry has no display
// object any more.
void Assemble::made(AnimList& piece, stage::Point) {
    const auto group = alist->control->dobGroups.find(group_);
    if (group == alist->control->dobGroups.end() || group->second.empty()) return;
    const auto taken = std::move(group->second.back());
    group->second.pop_back();
    if (!taken->dob) return;  // it has left by itself
    piece.dob->x = taken->dob->x;
    piece.dob->y = taken->dob->y;
    taken->destroyDob();
    taken->destroy(alist);
}

}  // namespace reel
