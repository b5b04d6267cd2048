#pragma once
#include <algorithm>

#include "content/row_data.h"

namespace content {

// The player's values of these uids tell how far a sequence, a step and a goal have come.

struct TutorialSequenceVO : BaseVO {
    std::vector<std::string> step;
    std::string trigger;                  // starts when this requirement comes to hold; "": only at the start of the game
    std::vector<std::string> unlockCost;  // requirements beside it

    void init(const RowData& row) override {
        row.read("step", step);
        row.read("trigger", trigger);
        row.read("unlock_cost", unlockCost);
    }
};

struct TutorialStepVO : BaseVO {
    // The hole in the dark scrim
    std::string highlightObject;
    stage::Point highlightScale = {1, 1}, highlightOffset;
    double alpha = 0.5;
    std::string clickObject;  // nothing else takes taps

    std::string arrowImage, arrowAlignment;
    stage::Point arrowOffset;

    std::string speechText;  // a Strings uid, or the text itself
    std::string speechCharacterImage, speechAlignment, speechDirection;
    stage::Point speechOffset;
    std::string nextBtn;  // the label of the bubble's button; "": no button

    std::vector<std::string> startReward, endReward;
    double delay = 0, autoCompleteTime = 0;  // seconds

    void init(const RowData& row) override {
        row.read("highlight_object", highlightObject);
        row.read("highlight_scale", highlightScale);
        row.read("highlight_offset", highlightOffset);
        row.read("alpha", alpha);
        row.read("click_object", clickObject);
        row.read("arrow_image", arrowImage);
        row.read("arrow_alignment", arrowAlignment);
        row.read("arrow_offset", arrowOffset);
        row.read("speech_text", speechText);
        row.read("speech_character_image", speechCharacterImage);
        row.read("speech_alignment", speechAlignment);
        row.read("speech_direction", speechDirection);
        row.read("speech_offset", speechOffset);
        row.read("next_btn", nextBtn);
        row.read("start_reward", startReward);
        row.read("end_reward", endReward);
        row.read("delay", delay);
        row.read("auto_complete_time", autoCompleteTime);
    }
};

// A trigger that outlasts the session. Of something collected, "tut_doober_collected_magic_wand", the rest tells where it counts.
struct TutorialTriggerFlagVO : BaseVO {
    std::vector<std::string> levelExeceptionsInfo;  // not in these levels
    double levelCondition = 0;                      // from the level with this number on
    std::string tutorialSequenceId;                 // until this sequence is done

    void init(const RowData& row) override {
        row.read("level_exceptions", levelExeceptionsInfo);
        row.read("level_condition", levelCondition);
        row.read("tutorial_sequence_id", tutorialSequenceId);
    }
};

// A side goal of a land.
struct GrindableGoalVO : BaseVO {
    std::string goalType;
    std::vector<std::string> goalParam;  // "amount=10"
    std::string unlockRequirement;
    std::vector<std::string> completeReward;
    std::string title, desc;
    std::string image;  // of the guest whom it is about

    void init(const RowData& row) override {
        row.read("goal_type", goalType);
        row.read("goal_param", goalParam);
        row.read("unlock_requirement", unlockRequirement);
        row.read("complete_reward", completeReward);
        row.read("title", title);
        row.read("desc", desc);
        row.read("image", image);
    }
};

// One picture of a story: two people and what one of them says, or a page of a book. The first one's value is 1 once the story
// was seen.
struct StoryVO : BaseVO {
    std::string event, eventTarget;  // what starts it, and in which level: "level_start", "land001_lvl0001"
    std::string nextStory;           // "" ends the story
    bool showAgain = false;

    std::string speech;  // a Strings uid; lines of a book have bars between them
    std::string backgroundImage, imgLeft, imgRight;
    bool leftSlide = false, rightSlide = false;
    std::string bubblePos, bubbleSide;  // "right": the bubble as it is drawn
    bool isStoryBook = false;
    std::string storyBookTemplate;  // "": storybook_template1

    void init(const RowData& row) override {
        row.read("event", event);
        row.read("event_target", eventTarget);
        row.read("next_story", nextStory);
        row.read("show_again", showAgain);
        row.read("speech", speech);
        row.read("background_image", backgroundImage);
        row.read("img_left", imgLeft);
        row.read("img_right", imgRight);
        row.read("left_slide", leftSlide);
        row.read("right_slide", rightSlide);
        row.read("bubble_pos", bubblePos);
        row.read("bubble_side", bubbleSide);
        row.read("is_story_book", isStoryBook);
        row.read("story_book_template", storyBookTemplate);
    }
};

// Five finds that belong together.
struct CollectionsVO : BaseVO {
    std::string title;
    std::vector<std::string> items;  // Prizes uids
    std::string rewardItem, image;
    std::int32_t rewardQuantity = 0;
    std::vector<std::string> levels;  // where the finds lie
    double dropRate = 0;              // the chance that winning such a level brings one
    std::int32_t gameOrder = 0;

    void init(const RowData& row) override {
        row.read("title", title);
        row.read("items", items);
        for (std::string& item : items) item.resize(std::min(item.size(), item.find('|')));  // further fields are for others
        row.read("reward_item", rewardItem);
        row.read("image", image);
        row.read("reward_quantity", rewardQuantity);
        row.read("levels", levels);
        row.read("drop_rate", dropRate);
        row.read("Game order", gameOrder);
    }
};

}  // namespace content
