#pragma once
#include <cstdint>
#include <memory>
#include <string_view>

#include "stage/container.h"
#include "stage/text_field.h"

namespace game {
class CorvaneContext;
}

namespace screens::Floaters {

// Words and pictures that rise for two seconds and fade.
std::shared_ptr<stage::Container> makeChainFloater(const game::CorvaneContext& context, stage::Container& layer,
                                                   stage::Point place);  // for guests served in a row
std::shared_ptr<stage::TextField> makeFloaterText(const game::CorvaneContext& context, std::string_view text, stage::Point place,
                                                  stage::Container& layer, std::int64_t wait = 0, stage::Argb colour = 0xff0000,
                                                  double size = 20);

// A number in the pictures of a row of the sheet "Digits". Only digits and -/#,. have one; it is empty where the content has none.
std::shared_ptr<stage::Container> makeBitmapNumbers(const game::CorvaneContext& context, std::string_view text, std::string_view digits,
                                                    stage::Container& layer);

}  // namespace screens::Floaters
