/*
 * Checks which pictures a memory with a budget gives up. Five pictures are drawn or left alone
 * while tidy() runs once per simulated second, and the test reads which of them still hold
 * unpacked pixels. Drawing a packed picture brings its pixels back through its maker function.
 */
#include "assets/picture_memory.h"

#include <gtest/gtest.h>

#include "stage/bitmap.h"
#include "stage/painter.h"

namespace assets {
namespace {

// The function lets the pixels be made again after they were given up. 256 is the 16 by 16 area.
std::shared_ptr<stage::Pixels> fromFile(std::uint32_t colour) {
    return std::make_shared<stage::Pixels>(16, 16, [colour] { return stage::Pixels::Premultiplied(256, colour); });
}

TEST(PictureMemory, TakesBackWhatHasNotBeenDrawnForLongest) {
    // Room for two pictures at 4 bytes per pixel.
    PictureMemory memory(2 * 16 * 16 * 4);
    std::vector<std::shared_ptr<stage::Pixels>> pictures;
    for (std::uint32_t colour = 1; colour <= 5; ++colour) memory.add(pictures.emplace_back(fromFile(colour)), false);
    const auto there = [&] {
        std::string numbers;
        for (std::size_t i = 0; i < pictures.size(); ++i)
            if (!pictures[i]->packed()) numbers += std::to_string(i);
        return numbers;
    };
    const auto draw = [&](std::size_t picture) {
        stage::Pixels screen(16, 16);
        stage::drawInto(screen, *stage::Bitmap::make(stage::Picture::whole(pictures[picture])));
        // Picture 0 has colour 1 and so on, so the pixel proves that the right content came back.
        EXPECT_EQ(screen.data()[17], picture + 1);
    };
    const auto pass = [&](int seconds, std::initializer_list<std::size_t> shown) {
        while (seconds-- > 0) {
            for (const std::size_t picture : shown) draw(picture);
            memory.tidy();
        }
    };
    EXPECT_EQ(there(), "") << "nobody has seen them yet";
    // Picture 2 is drawn first and is therefore the first to go, followed by 3. That leaves 0 and
    // 1, which fill the budget exactly.
    for (const std::size_t picture : {2, 3, 0, 1}) {
        draw(picture);
        pass(1, {});
    }
    pass(5, {1});
    EXPECT_EQ(there(), "0123") << "they may come back at once";
    pass(30, {1});
    EXPECT_EQ(there(), "01") << "as much as the budget allows";
    // Four pictures are twice the budget, yet none that is drawn in each round may go.
    pass(30, {1, 2, 3, 4});
    EXPECT_EQ(there(), "1234") << "what is on the screen stays";

    // stay() holds picture 4 until beginScreen(). Picture 3 was changed by hand, so its maker
    // could not restore it, and it stays beyond that.
    memory.stay(*pictures[4]);
    pictures[3]->set(0, 0, 0xff123456);
    pass(30, {1, 2});
    EXPECT_EQ(there(), "1234") << "the screen has asked for one, and nobody could make the other again";
    memory.beginScreen();
    pass(30, {1, 2});
    EXPECT_EQ(there(), "123");
    EXPECT_EQ(pictures[3]->get(0, 0), 0xff123456);
}

}  // namespace
}  // namespace assets
