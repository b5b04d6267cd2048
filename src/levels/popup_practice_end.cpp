#include "levels/popup_practice_end.h"

#include "analytics/open_graph.h"
#include "content/rows/kitchen_rows.h"
#include "frame/key_dispatcher.h"

namespace levels {

PopupPracticeEnd::PopupPracticeEnd(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupPracticeEnd", .clip = "popup_kitchen_practiceEnd"}) {
    buttons_ = {
        {"btn_checkmark", [this] { shares_ = !shares_, showCheckMark(); }},
        {"s_done", [this] { finish(); }, {}, "practice_close_click"},
        {"s_practice_again",
         [this] {
             context_.dispatcher->dispatchKeyEvent("restart.practice");
             slideOutThenClose();
         },
         {},
         "practice_retry_click"},
    };
}

void PopupPracticeEnd::show(game::CorvaneContext& context, const content::ProductVO* dish) {
    getInstance(context).dish_ = dish;
    getInstance(context).open();
}

void PopupPracticeEnd::initEveryTime() {
    showCheckMark();
    setNextButton("s_done");
    if (!dish_) return;
    setIcon("ui_recipe_img_container", dish_->icon);
    setTextField("recipe_name", dish_->descr);
}

bool PopupPracticeEnd::selectItem(std::string_view name) {
    const bool counts = Popup::selectItem(name);
    if (counts) context_.fromPracticeMode = true;
    return counts;
}

void PopupPracticeEnd::finish() {
    if (dish_) context_.openGraph->dishMade(dish_->uid, shares_);
    slideOutThenClose();
}

}  // namespace levels
