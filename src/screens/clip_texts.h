#pragma once
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/number_formatter.h"
#include "stage/container.h"
#include "stage/text_field.h"

namespace frame {
class SystemContext;
}

namespace screens {

// Puts the player's language into clips. The art names what belongs where: a field named "s_settings_title" shows the text that the
// content has under this key, and so does the field "txt" or "txt_label" of a container with such a name. A copy named
// "s_settings_title_shadow" shows the same. What the content lacks shows its key.
//
// Letters that don't fit become smaller; a plate named "bg" beside a text follows its width. What isn't there is skipped.
class ClipTexts {
public:
    // What the art calls the parts that belong to a text, and texts that many clips have.
    static constexpr const char *ID_TEXT = "txt", *TEXT_LABEL = "txt_label", *TEXT_COST = "txt_cost", *ID_BG = "bg",
                                *ID_BG_MASK = "bg_mask", *ID_IMG_CONT = "img_container", *IMG_CONT = ID_IMG_CONT;
    static constexpr const char *TEXT_NAME = "txt_name", *TEXT_DESCR = "txt_description", *ID_TEXT_HEADER = "txt_header",
                                *ID_TEXT_TITLE = "txt_title";

    explicit ClipTexts(const frame::SystemContext& context) : texts_(context) {}

    void convertTextFields(stage::Container* clip, bool disableMouse = false, bool shrinkToFit = true) const;  // all of them

    static stage::TextField* fieldOf(stage::DisplayObject* part);  // itself, or its label: "txt" or "txt_label". Null when there is none

    // One field. A key gives its text; anything else is a text itself.
    void setText(stage::TextField* field, std::string_view textOrKey, bool shrinkToFit = false) const;
    stage::TextField* setTextField(std::string_view name, std::string_view textOrKey, stage::Container* clip,
                                   bool shrinkToFit = false) const;  // the first of this name at any depth
    std::vector<stage::DisplayObject*> setTextFields(std::string_view name, std::string_view textOrKey, stage::Container* clip,
                                                     bool shrinkToFit = false) const;

    // How much waits behind a button, or none of it for 0: its child "message_counter", with the field "txt_counter".
    void showCount(std::size_t count, stage::Container* button) const;

    // "Version |version_num| for |player_id|": what stands between two bars is a key. One more can be given with its value.
    std::string formatString(std::string_view text, std::string_view customKey = {}, std::string_view customValue = {}) const;
    const base::NumberFormatter& getNumberFormatter() const;  // of the player's language: 12,345 or 12.345

    static void resizeTextInField(stage::TextField& field);  // smaller letters, as long as they can be read

    // Plates behind texts. Both sides move by the same whole number of units, unless the left one is given.
    static constexpr int BG_SIDE_MARGIN = 20;
    static void adjustBg(stage::TextField& field, stage::Container& container, std::optional<double> x = {});
    static void resizeBg(stage::DisplayObject& plate, double contentWidth, std::optional<double> x = {});
    static void resizeMask(const stage::DisplayObject& plate, const stage::Container& container);  // if it has one
    static void fitTo(stage::DisplayObject& object, const stage::DisplayObject& plate);            // as wide, and in the same place

private:
    void setTextOf(stage::TextField& field, std::string_view key, bool shrinkToFit) const;
    void convertField(stage::TextField& field, bool shrinkToFit) const;

    const frame::SystemContext& texts_;
};

}  // namespace screens
