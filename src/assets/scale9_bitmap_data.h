#pragma once
#include "stage/picture.h"

namespace assets {

// A frame or a plate of any size, made from a small picture: its corners stay as they are, its edges stretch along their length, and
// only what lies inside `centre` stretches both ways.
//
//   bitmap->picture = Scale9BitmapData(context.assetHash->getBitmapData("img_tut_highlight"), 300, 200, {20, 20, 20, 20});
struct Scale9BitmapData : stage::Picture {
    Scale9BitmapData(const stage::Picture& source, double width, double height, const stage::Rect& centre);
};

}  // namespace assets
