#include "screens/clip_texts.h"

#include <algorithm>

#include "assets/font_manager.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "frame/localization_utils.h"
#include "frame/system_context.h"

namespace screens {
namespace {

using clips::FindChild::byName;
using stage::Container;
using stage::DisplayObject;
using stage::TextField;

constexpr std::string_view keyPrefix = "s_", shadowSuffix = "_shadow", extraCustomers = "{*ad_on_customers*}";
constexpr double smallestReadable = 8;  // points

std::string keyOf(std::string_view name) {
    std::string key = base::trimString(name);
    if (key.ends_with(shadowSuffix)) key.resize(key.size() - shadowSuffix.size());
    return key;
}

// Art may be drawn around its middle or from a corner; its left edge is where it shows.
double leftOf(const DisplayObject& object) { return object.bounds(*object.parent()).x; }
void moveLeftTo(DisplayObject& object, double x) { object.x += x - leftOf(object); }

// Only the letters that are there now become smaller: the next text begins in the size that the art gives it.
void shrink(TextField& field, double leastSize) {
    const stage::TextFormat drawn = field.defaultFormat();
    clips::ViewUtils::resizeTextInField(field, leastSize);
    field.setDefaultFormat(drawn);
}

// Names may be of any length. What needed letters less than half as large as they are drawn loses its end: nobody could read it.
void cutOff(TextField& line) {
    constexpr std::size_t mostLetters = 200;
    const double room = 2 * (line.width() - 2 * TextField::margin);
    const std::string whole = line.text();
    for (std::size_t length = std::min(base::characterCount(whole), mostLetters); length > 1 && line.textWidth() > room; --length)
        line.setText(base::trimString(base::characters(whole, 0, length - 1)) + "…");
}

// A price: the words, the picture of the currency and the amount, side by side on their plate.
void layOutCost(Container& container, DisplayObject& plate, TextField& cost) {
    auto* const label = container.child<TextField>(ClipTexts::TEXT_LABEL);
    DisplayObject* const icon = container.childByName(ClipTexts::ID_IMG_CONT);
    if (!label || !icon) return;
    for (TextField* const field : {label, &cost}) field->setAutoSize(stage::AutoSize::left);
    ClipTexts::resizeBg(plate, label->width() + icon->width() + cost.width());
    ClipTexts::resizeMask(plate, container);
    double x = leftOf(plate) + ClipTexts::BG_SIDE_MARGIN;
    for (DisplayObject* const part : std::initializer_list<DisplayObject*>{label, icon, &cost}) {
        moveLeftTo(*part, x);
        x += part->width();
    }
}

}  // namespace

void ClipTexts::convertTextFields(Container* clip, bool disableMouse, bool shrinkToFit) const {
    if (!clip) return;
    for (std::size_t i = 0; i < clip->childCount(); ++i) {
        DisplayObject* const child = clip->childAt(i);
        const bool keyed = child->name.starts_with(keyPrefix);
        auto* const inner = dynamic_cast<Container*>(child);
        auto* const field = inner && !keyed ? nullptr : fieldOf(child);
        if (field && disableMouse) field->mouseEnabled = false;
        assets::FontManager::setFontTextField(field);
        if (field && keyed) setTextOf(*field, keyOf(child->name), shrinkToFit);
        if (field && !inner) convertField(*field, shrinkToFit);
        if (field) adjustBg(*field, inner ? *inner : *clip);
        if (inner && !inner->isLoader) convertTextFields(inner, disableMouse, shrinkToFit);
    }
}

TextField* ClipTexts::fieldOf(DisplayObject* part) {
    const auto* const holder = dynamic_cast<const Container*>(part);
    if (!holder) return dynamic_cast<TextField*>(part);
    auto* const field = byName<TextField>(ID_TEXT, holder);
    return field ? field : byName<TextField>(TEXT_LABEL, holder);
}

void ClipTexts::setTextOf(TextField& field, std::string_view key, bool shrinkToFit) const {
    field.setText(texts_.text(key));
    if (shrinkToFit) resizeTextInField(field);
}

// A field can also hold a key as its text.
void ClipTexts::convertField(TextField& field, bool shrinkToFit) const {
    const content::MetaData* const content = texts_.metaData;
    for (const std::string& candidate : {field.text(), field.name}) {
        const std::string key = base::trimString(candidate);
        if (!candidate.starts_with(keyPrefix) || !content || !content->find(key)) continue;
        const std::string text = content->getStringValue(key), customers = "c_extra_customers_string";
        if (!text.empty()) field.setText(base::replaceFirst(text, extraCustomers, content->getConstantsString(customers, customers)));
        break;
    }
    if (shrinkToFit) resizeTextInField(field);
    field.filters.clear();
}

void ClipTexts::setText(TextField* field, std::string_view textOrKey, bool shrinkToFit) const {
    if (!field) return;
    field->setText(texts_.text(textOrKey));
    if (!shrinkToFit) return;
    if (!field->wordWrap()) cutOff(*field);
    shrink(*field, 1);
}

TextField* ClipTexts::setTextField(std::string_view name, std::string_view textOrKey, Container* clip, bool shrinkToFit) const {
    auto* const field = byName<TextField>(name, clip);
    setText(field, textOrKey, shrinkToFit);
    return field;
}

std::vector<DisplayObject*> ClipTexts::setTextFields(std::string_view name, std::string_view textOrKey, Container* clip,
                                                     bool shrinkToFit) const {
    const auto found = clips::FindChild::byNameWithDuplicates(name, clip);
    for (DisplayObject* const object : found) setText(dynamic_cast<TextField*>(object), textOrKey, shrinkToFit);
    return found;
}

void ClipTexts::showCount(std::size_t count, Container* button) const {
    constexpr std::size_t most = 100;
    auto* const counter = byName<Container>("message_counter", button);
    if (!counter) return;
    counter->visible = count > 0;
    setTextField("txt_counter", count < most ? std::to_string(count) : std::to_string(most) + "+", counter, true);
}

std::string ClipTexts::formatString(std::string_view text, std::string_view customKey, std::string_view customValue) const {
    const auto valueOf = [&](const std::string& key) -> std::string {
        if (key == "player_id") return texts_.playerId;
        if (key == "version_num") return texts_.appVersion;
        if (!customKey.empty() && key == customKey) return std::string(customValue);
        const std::string missing = "COULD NOT FIND STRING: \"" + key + "\"";
        return texts_.metaData ? texts_.metaData->getStringValue(key, missing) : missing;
    };
    std::string result;
    bool isKey = false;
    for (const std::string& piece : base::split(text, "|")) {
        result += isKey ? valueOf(piece) : piece;
        isKey = !isKey;
    }
    return result;
}

const base::NumberFormatter& ClipTexts::getNumberFormatter() const { return texts_.localization->numberFormatter; }

void ClipTexts::resizeTextInField(TextField& field) { shrink(field, field.largestSize() < smallestReadable ? 1 : smallestReadable); }

void ClipTexts::adjustBg(TextField& field, Container& container, std::optional<double> x) {
    DisplayObject* const plate = container.childByName(ID_BG);
    if (!plate) return;
    if (container.childCount() == 5 && field.name == TEXT_COST) return layOutCost(container, *plate, field);
    if (container.childCount() != 2 && container.childCount() != 3) return;
    resizeBg(*plate, field.textWidth(), x);
    if (field.textWidth() > field.width()) field.setWidth(plate->width());
    moveLeftTo(field, leftOf(*plate) + (plate->width() - field.width()) / 2);
    resizeMask(*plate, container);
}

void ClipTexts::resizeBg(DisplayObject& plate, double contentWidth, std::optional<double> x) {
    const int width = base::toInt32(plate.width()), wanted = base::toInt32(contentWidth + 2 * BG_SIDE_MARGIN),
              change = (wanted - width) / 2;
    const double left = leftOf(plate);
    plate.setWidth(width + 2 * change);
    moveLeftTo(plate, x.value_or(left - change));
}

void ClipTexts::resizeMask(const DisplayObject& plate, const Container& container) {
    if (DisplayObject* const mask = container.childByName(ID_BG_MASK)) fitTo(*mask, plate);
}

void ClipTexts::fitTo(DisplayObject& object, const DisplayObject& plate) {
    object.setWidth(plate.width());
    moveLeftTo(object, leftOf(plate));
}

}  // namespace screens
