#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "clips/recyclable.h"
#include "stage/container.h"

namespace frame {
class SystemContext;
}

namespace clips {

// What popups, screens and the HUD do with the clips of the art libraries. Whatever isn't there is skipped: a clip, a child, a
// picture. Parts are found by name, see find_child.h; buttons change their looks in button_states.h; display_objects.h has what
// needs no art.
namespace ViewUtils {

// Puts a text, or the one that the content has for this key ("s_ok"), into the field of this name right in the clip and into its
// shadow ("txt_title_shadow"). A text that is too long gets smaller letters, which the field keeps.
void setText(const frame::SystemContext& context, stage::Container* clip, std::string_view name, std::string_view textOrKey);
void resizeTextInField(stage::TextField& field, double leastSize = 1);
void setHtml(stage::Container* clip, std::string_view name, std::string_view html);                     // as it is
void setChildText(stage::Container* clip, std::string_view text, std::string_view name = "textField");  // likewise; shows the field

stage::DisplayObject* showChild(stage::Container* clip, std::string_view name, bool visible);  // gives the child

// Lays objects side by side, with a gap between them, in the frame that the art has for them ("align_container"). Of a field only
// its text counts. `offsets` moves single ones.
enum class Row { left, right, centre, topLeft, topRight, topCentre };  // top: also at the height of the frame
void alignObjects(Row row, const stage::DisplayObject* frame, const std::vector<stage::DisplayObject*>& objects, double gap = 0,
                  const std::vector<double>& offsets = {});

// Exchanges the icon in a holder ("img_container"). The new one fits into the middle of the room that the art left for the first
// one; in an empty holder it keeps its size and lies around the origin.
struct IconOptions {
    bool grey = false;            // this icon only, not the picture
    bool square = false;          // the room is as high as wide
    std::optional<double> scale;  // instead of fitting
};
std::shared_ptr<RecyclableBitmap> replaceImgContainerIcon(stage::Container* holder, std::string_view imageKey, frame::IBitmaps& store,
                                                          const IconOptions& options = {});
void replaceImgContainerIconWithBMP(stage::Container* holder, const std::shared_ptr<RecyclableBitmap>& icon,
                                    const IconOptions& options = {});

// Slides the fill of a meter: all of it shows at x 0. A rising meter takes this long, a falling one jumps.
void updateMeterBar(const frame::SystemContext& context, const std::shared_ptr<stage::DisplayObject>& bar, double current, double total,
                    std::int64_t milliseconds = 0);

// An invisible plate over the view on top: it takes all taps while something flies. There is one at a time.
std::shared_ptr<stage::Container> createAnimationLayer(frame::SystemContext& context);
void destroyAnimationLayer(frame::SystemContext& context);

// Where somebody taps or swipes
bool pixelHitTest(stage::Point global, const stage::DisplayObject* object);  // transparent pixels don't count
bool chechBoundingBox(const stage::Rect& box, double x, double y);           // edges included
stage::Point getClosestPoint(const stage::DisplayObject& object, const stage::DisplayObject& space, double x, double y);

}  // namespace ViewUtils
}  // namespace clips
