#pragma once
#include "screens/popup.h"

namespace content {
struct ProductVO;
}

namespace levels {

// The end of a practice run: the dish that was learned. The player may tell his friends of it.
class PopupPracticeEnd : public screens::Popup<PopupPracticeEnd> {
public:
    explicit PopupPracticeEnd(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const content::ProductVO* dish);  // null: as the art has drawn it

    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
    void showCheckMark() const { setFrame("btn_checkmark", shares_ ? "check" : "no_check"); }
    void finish();

    const content::ProductVO* dish_ = nullptr;
    bool shares_ = true;  // also the next time
};

}  // namespace levels
