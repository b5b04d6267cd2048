#include "outside/paint.h"

#include <fmt/format.h>

#include "base/log.h"
#include "platform/pictures.h"
#include "stage/library.h"

namespace outside::paint {

std::shared_ptr<stage::TextField> words(std::string_view text, const Words& how, double x, double y, double width) {
    const char* const font = how.font ? how.font : how.bold ? "System Bold" : "System";
    auto field =
        stage::TextField::make(text, {.font = font, .size = how.size, .colour = how.colour, .align = how.align, .outline = how.outline});
    field->setWordWrap(true);
    field->setField({x, y, width, 2000});
    field->setField({x, y, width, field->textHeight() + 2 * stage::TextField::margin});
    return field;
}

std::shared_ptr<stage::Container> button(std::string_view name, const stage::Rect& area, stage::Argb colour, double corner,
                                         const std::function<void()>& tapped) {
    auto result = stage::Container::make(name);
    result->x = area.x;
    result->y = area.y;
    result->drawing.rectangle({0, 0, area.width, area.height}, colour, 1, corner);
    result->buttonMode = true;
    result->mouseChildren = false;
    result->addEventListener(stage::events::click, [tapped] { tapped(); });
    return result;
}

std::shared_ptr<stage::Container> button(std::string_view label, const stage::Rect& area, stage::Argb colour, double corner,
                                         const Words& how, const std::function<void()>& tapped) {
    auto result = button(label, area, colour, corner, tapped);
    auto text = words(label, how, 12, 0, area.width - 24);
    text->y = (area.height - text->fieldHeight()) / 2;
    result->addChild(text);
    return result;
}

std::shared_ptr<stage::Container> cross(const stage::Rect& area, const std::function<void()>& tapped) {
    auto result = button("btn_close", area, 0x000000, area.width / 2, tapped);
    result->drawing.clear();
    result->drawing.ellipse({0, 0, area.width, area.height}, 0x000000, 0.55);
    for (const double turn : {45.0, -45.0}) {
        const auto bar = stage::Shape::make();
        bar->drawing.rectangle({-30, -5, 60, 10}, 0xffffff, 1, 5);
        bar->x = area.width / 2;
        bar->y = area.height / 2;
        bar->rotation = turn;
        result->addChild(bar);
    }
    return result;
}

static void addImage(stage::Container& to, const platform::Files& files, const std::string& path, const stage::Rect& area, bool round) {
    const auto bytes = files.read(platform::Folder::package, path);
    if (!bytes) return;
    base::guard(path, [&] {
        const auto image = stage::Bitmap::make(platform::readPicture(files, path, *bytes, 1));
        const double scale = std::max(area.width / image->picture.width(), area.height / image->picture.height());
        image->scaleX = image->scaleY = scale;
        image->x = area.x + (area.width - image->picture.width() * scale) / 2;
        image->y = area.y + (area.height - image->picture.height() * scale) / 2;
        to.addChild(image);
        if (!round) return;
        const auto mask = stage::Shape::make();
        mask->drawing.ellipse(area, 0xffffff);
        to.addChild(mask);
        image->setMask(mask);
    });
}

std::shared_ptr<stage::Container> picture(const platform::Platform& platform, const std::string& name, const stage::Rect& area,
                                          bool round) {
    auto result = stage::Container::make(name);
    const auto add = [&files = *platform.files, to = result.get(), path = "deploy_ipad1/images/" + name + ".png", area, round] {
        if (!platform::pictureIsHere(files, path)) return false;
        addImage(*to, files, path, area, round);
        return true;
    };
    if (add()) return result;
    result->addEventListener(stage::events::enterFrame, [add, added = std::make_shared<bool>(false)] { *added = *added || add(); });
    return result;
}

std::string clock(const platform::Platform& platform) {
    const base::Date now = base::Date::local(platform.time->sinceEpoch());
    return fmt::format("{}:{:02}", now.hour, now.minute);
}

}  // namespace outside::paint
