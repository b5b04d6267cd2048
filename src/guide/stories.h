#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"

namespace content {
struct StoryVO;
}
namespace game {
class CorvaneContext;
}

namespace guide {

// The chats that tell the story of the lands, between levels. A row of the sheet "Story" is a step; the first one names the event that
// starts the story. While one loads or is told, nothing else that waits for the map comes.
class Stories : public base::Object {
public:
    explicit Stories(game::CorvaneContext& context) : context_(context) {}
    void connect();

    bool isShowing() const { return first_; }  // also while its pictures load
    // A task of whoever starts a level: true as long as a story is told before that. Raises the event, "level_start".
    bool checkForStory(const std::string& event);
    void expect(const std::string& event);                                     // brings the pictures of the story that it will start
    void triggerStoryEvent(const std::string& key, const base::Value& value);  // as if this event had been raised
    void tellEnd(const std::string& level, bool isNew);                        // it has been won, for the first time or again
    void startLoading(const content::StoryVO& first);                          // and tells it
    const content::StoryVO* getStepToLoad() const { return first_; }
    void doAndroidFinishStory();  // at once. It counts as seen
    void skipAll();               // as if the player knew them all

private:
    void tellMissed();
    const content::StoryVO* find(const std::string& key, std::string_view value) const;
    void loaded();
    void show(const content::StoryVO& step);
    void nextStep();
    void finish();
    void stepClosed(const std::string& key, const base::Value& uid);
    void end();

    game::CorvaneContext& context_;
    const content::StoryVO* first_ = nullptr;     // of the story that is told; null for none
    const content::StoryVO* expected_ = nullptr;  // by whoever looks at the card of its level
    const content::StoryVO* step_ = nullptr;      // that shows
    base::Hold mapQueue_;
    bool waitedFor_ = false;  // by `checkForStory`
};

}  // namespace guide
