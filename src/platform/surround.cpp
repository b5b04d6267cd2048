#include "platform/surround.h"

#include "base/log.h"
#include "platform/pictures.h"

namespace platform {
namespace {

constexpr const char *boardsFile = "deploy_ipad1/images/img_frame.png", *carvingFile = "deploy_ipad1/images/img_frame_carving.png";

}  // namespace

stage::Picture Surround::read(const char* name) const {
    stage::Picture picture;
    base::guard(name, [&] {
        const auto bytes = files_.read(Folder::package, name);
        if (bytes) picture = readPicture(files_, name, *bytes, 1);
    });
    return picture;
}

std::shared_ptr<stage::Container> Surround::around(stage::Point size, stage::Point room) {
    constexpr double least = 8;  // less shows nothing but the dark edge
    if (std::max(room.x, room.y) < least) return nullptr;
    if (shown_ && size == size_ && room == room_) return shown_;
    size_ = size;
    room_ = room;
    if (!shown_) {
        const bool boardsAreHere = pictureIsHere(files_, boardsFile), carvingIsHere = pictureIsHere(files_, carvingFile);  // asks for both
        if (!boardsAreHere || !carvingIsHere) return nullptr;
        boards_ = read(boardsFile);
        carving_ = read(carvingFile);
    }
    shown_ = stage::Container::make("surround");
    if (room.x >= least) {
        addBoards({size.x, 0}, 0, size.y, room.x, false);
        addBoards({0, 0}, 0, size.y, room.x, true);
    }
    if (room.y >= least) {
        addBoards({size.x, size.y}, 90, size.x, room.y, false);
        addBoards({0, 0}, -90, size.x, room.y, false);
    }
    return shown_;
}

// They are drawn standing at the right side of the stage, and turned by `direction` to the others.
void Surround::addBoards(stage::Point corner, double direction, double length, double width, bool mirrored) {
    constexpr double rail = 36, leastCarving = 60;
    if (!boards_) return;
    const auto side = stage::Container::make();
    side->x = corner.x;
    side->y = corner.y;
    side->rotation = direction;
    if (mirrored) side->scaleX = -1;
    const auto boards = stage::Bitmap::make(boards_);
    boards->scaleX = std::max(1.0, width / boards_.width());
    boards->scaleY = length / boards_.height();
    side->addChild(boards);
    const double carved = std::min(carving_ ? carving_.width() : 0, (width - rail) * 0.7);
    if (carved >= leastCarving) {
        const auto carving = stage::Bitmap::make(carving_);
        carving->rotation = -direction;  // lit from above
        carving->scaleX = carving->scaleY = carved / carving_.width();
        const double turn = direction * M_PI / 180, half = carved / 2;
        carving->x = (rail + width) / 2 - half * std::cos(turn) - half * std::sin(turn);
        carving->y = length / 2 - half * std::cos(turn) + half * std::sin(turn);
        side->addChild(carving);
    }
    shown_->addChild(side);
}

}  // namespace platform
