#pragma once
#include "screens/popup.h"

namespace content {
struct StoryVO;
}

namespace guide {

// One step of a story, all over the screen: two people, of whom one says something, or a page of a book. What the player answers is told
// with the events "next.story.step" and "skip.story"; "story.step.destroy" comes when the step goes.
class PopupStoryChat : public screens::Popup<PopupStoryChat> {
public:
    explicit PopupStoryChat(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const content::StoryVO& step);  // instead of the one before
    static std::string backdropOf(const content::StoryVO& step);                    // people always stand somewhere
    bool selectItem(std::string_view name) override;
    void highlightItem(std::string_view, bool) override {}  // the scene lies under the mouse all the time

private:
    void initEveryTime() override;
    void removeConnections() override;
    void scaleAndPositionPopup() override;

    void fade(double from, double to) const;
    void showBackdrop() const;
    void showCharacter(const std::string& picture, bool right, bool slides) const;
    void fillBubble() const;
    std::int64_t untilWords() const;
    void showWords() const;
    void fillPage() const;
    void addButton(const char* name, const char* label, bool right);
    double lowerEdge(double distance = 0) const;

    const content::StoryVO* step_ = nullptr;
    bool ends_ = false;                        // it fades already
    std::shared_ptr<stage::Container> scene_;  // behind the words
};

}  // namespace guide
