#include "platform/fingers.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "stage/tap.h"

namespace platform {
namespace {

// "a+1": a finger comes down at 100. "a>3": it goes to 300. "a-": it goes up. ".": some time passes. Gives what the game takes from that:
// "1" is a tap, "1>3" a stroke, and "(1)" a press that leads to nothing. At 0 there is a list, and at 4 its tab. "a+1,": no time passes.
std::string taken(const std::string& fingers) {
    base::SteppedTime time;
    std::string taps;
    stage::Point pressed;
    bool dragsList = false;
    const auto number = [](stage::Point place) { return fmt::format("{:g}", place.x / 100); };
    const auto point = [&](Fingers::Act act, stage::Point place) {
        if (act == &stage::Stage::pointerPressed) pressed = place, dragsList = place.x == 0;
        if (act != &stage::Stage::pointerReleased) return;
        dragsList = false;
        if (!taps.empty()) taps += ' ';
        if (place.x == nowhere.x)
            taps += "(" + number(pressed) + ")";
        else
            taps += number(pressed) + (stage::Tap::areNear(pressed, place) ? "" : ">" + number(place));
    };
    Fingers game(time, point, [&](stage::Point place) { return dragsList && place.x != 400; });
    std::istringstream words(fingers);
    std::map<char, stage::Point> places;
    for (std::string word; words >> word;) {
        const bool isSameMoment = word.back() == ',';
        if (isSameMoment) word.pop_back();
        const std::int64_t finger = word[0] == 'm' ? Fingers::mouse : word[0];
        stage::Point& place = places[word[0]];
        if (word.size() > 2) place.x = 100 * std::stod(word.substr(2));
        if (word[1] == '+') game.down(finger, place);
        if (word[1] == '>') game.moved(finger, place);
        if (word[1] == '-') game.up(finger, place);
        if (isSameMoment) continue;
        time.step(word == "." ? Fingers::restsAfter : 50);
        game.timePasses();
    }
    return taps;
}

TEST(ManyFingersTest, TakeTurns) {
    static constexpr struct {
        const char *what, *fingers, *taken;
    } cases[] = {
        {"two quick thumbs", "a+1 b+5 a- a+2 b- a-", "1 5 2"},
        {"the second one is quicker", "a+1 b+5 b- a-", "1 5"},
        {"both at once", "a+1, b+5 a- b-", "1 5"},
        {"one after the other in one long frame", "a+1, a-, b+5, b-", "1 5"},
        {"they slip", "a+1 a>1.6 b+5 b>5.6 a- b-", "1>1.6 5>5.6"},
        {"one slips beside a stroke", "a+1 a>1.6 b+5 b>7 a- b-", "1>1.6 5>7"},
        {"slow ones", "a+1 b+5 . a- b-", "1 5"},
        {"one holds the tablet", "a+1 . b+5 b- b+6 b- a-", "(1) 5 6"},
        {"it has come just before", "a+1 b+5 b- . a-", "(1) 5"},
        {"it has come in between", "a+1 b+5 a- . c+7 c- b-", "1 (5) 7"},
        {"a swipe beside it", "a+1 . b+5 b>7 b- a-", "(1) 5>7"},
        {"it comes during a swipe", "a+1 a>2 b+5 . a>3 a-", "1>3"},
        {"it comes during a long one, and goes", "a+1 a>2 b+5 a>3 a>4 a>5 a>6 a>7 a>8 a>9 b- a-", "1>9"},
        {"a tap during a stroke", "a+1 a>3 b+5 b- a>6 a-", "(1) 5 (3)"},
        {"the stroke goes on after a pause", "a+1 a>3 . b+5 b- a>6 a-", "(1) 5 (3)"},
        {"it goes on beside a thumb that rests", "a+1 a>3 . b+5 . a>6 a- b-", "(1) (5) (3)"},
        {"it ends in the pause", "a+1 a>3 . b+5 b- a- a+6 a-", "(1) 5 6"},
        {"the thumb that holds the tablet slips", "a+1 . b+5 b- a>4 a-", "(1) 5"},
        {"it slips during a swipe", "a+2 a>3 . b+12 b>13 a>4 b- a-", "(2) 12>13"},
        {"a tap while a list is dragged", "a+0 a>3 b+5 b- a>6 a-", "0>6"},
        {"a tap on its tab", "a+0 a>3 b+4 b- a>6 a-", "(0) 4 (3)"},
        {"it is longer than the drag", "a+0 a>3 b+5 a- b-", "0>3"},
        {"the list stands still", "a+0 a>3 . b+5 b- a>6 a-", "(0) 5 (3)"},
        {"two thumbs tap in a list", "a+0 b+5 b- a-", "0 5"},
        {"two fingers that pinch", "a+1 b+9 a>3 b>7 a>4 b- a-", "(1)"},
        {"a long press", "a+1 . . a-", "1"},
        {"the mouse moves, and presses beside a finger", "m>3 a+1 m>4 . m+5 m- a-", "(1) 5"},
        {"nobody has told of an end", "a+1 a+5 a-", "(1) 5"},
    };
    for (const auto& [what, fingers, wanted] : cases) EXPECT_EQ(taken(fingers), wanted) << what;
}

}  // namespace
}  // namespace platform
