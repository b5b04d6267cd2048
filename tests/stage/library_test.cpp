#include "stage/library.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "base/encoding.h"
#include "stage/bitmap.h"
#include "stage/painter.h"
#include "stage/text_field.h"

namespace stage {
namespace {

// A button with a plate, a label and a symbol inside.
std::shared_ptr<Symbol> button(const std::shared_ptr<Pixels>& atlas) {
    const auto star = std::make_shared<Symbol>();
    star->frames = 4;
    star->plays = true;
    star->stretch = Rect{1, 1, 2, 2};
    star->placements.push_back(
        {"shape", 2, 4, {{2, {1, 2}}, {4, {5, 6, .5}}}, BlendMode::add, -1, PicturePart{{atlas, 1, 2, 3, 2, 2}, {-1, -1}}});

    const auto symbol = std::make_shared<Symbol>();
    symbol->linkageName = "b";
    symbol->frames = 2;
    symbol->labels = {{"up", 1}, {"down", 2}};
    TextPart label{"Grün", {0, 0, 80, 20}, {.font = "Game Title", .size = 30, .align = Align::centre}};
    symbol->placements.push_back({"txt_label", 1, 2, {{1, {}}}, BlendMode::normal, -1, label});
    symbol->placements.push_back({"star", 1, 1, {{1, {}}}, BlendMode::normal, 0, SymbolPart(star)});
    return symbol;
}

std::string library() {
    const auto atlas = std::make_shared<Pixels>(5, 4);
    atlas->set(1, 2, 0xff102030);
    atlas->set(3, 3, 0x80ff0000);
    return packLibrary({packScreen({button(atlas)})});
}

TEST(Library, GivesBackWhatWasPacked) {
    const auto read = Library::read(library(), "test.art");
    EXPECT_EQ(read->names(), std::vector<std::string>{"b"});
    EXPECT_EQ(read->find("other"), nullptr);

    const std::shared_ptr<Clip> clip = read->instance("b");
    EXPECT_EQ(clip->linkageName(), "b");
    EXPECT_TRUE(clip->gotoAndStop("down"));
    EXPECT_EQ(clip->childByName("star"), nullptr);
    EXPECT_TRUE(clip->gotoAndStop("up"));
    const auto* label = clip->child<TextField>("txt_label");
    ASSERT_NE(label, nullptr);
    EXPECT_EQ(label->text(), "Grün");
    EXPECT_EQ(label->defaultFormat().font, "Game Title");
    auto* star = clip->child<Clip>("star");
    ASSERT_NE(star, nullptr);
    EXPECT_TRUE(star->playing());
    EXPECT_EQ(star->symbol().stretch, (Rect{1, 1, 2, 2}));
    star->gotoAndStop(3);
    const auto* shape = star->child<Bitmap>("shape");
    ASSERT_NE(shape, nullptr);
    EXPECT_EQ(shape->x, 3);
    EXPECT_EQ(shape->scaleX, .75);
    EXPECT_EQ(shape->picture.pixels->get(1, 2), 0xff102030);
    EXPECT_EQ(shape->picture.pixels->get(3, 3), 0x80ff0000);
}

// Whoever holds a clip may still draw it when the library is gone.
TEST(Library, UnpacksPicturesOnlyWhileSomebodyLooksAtThem) {
    const std::shared_ptr<Clip> clip = Library::read(library(), "test.art")->instance("b");
    clip->child<Clip>("star")->gotoAndStop(2);
    EXPECT_EQ(clip->childByName("star")->width(), 1.5);
    Pixels& atlas = *clip->child<Clip>("star")->child<Bitmap>("shape")->picture.pixels;
    EXPECT_TRUE(atlas.packed());
    const auto drawn = [&] {
        Pixels screen(20, 20);
        drawInto(screen, *clip);
        return std::vector(screen.data(), screen.data() + 400);
    };
    const auto before = drawn();
    EXPECT_FALSE(atlas.packed());
    EXPECT_TRUE(atlas.giveBack());
    EXPECT_EQ(atlas.bytes(), 0u);
    EXPECT_EQ(drawn(), before);
    EXPECT_EQ(atlas.get(1, 2), 0xff102030);
}

TEST(Library, RefusesDamagedFilesAndNamesThem) {
    const std::string good = library();
    const auto complaint = [](std::string bytes) -> std::string {
        try {
            Library::read(std::move(bytes), "broken.art");
            return "none";
        } catch (const ArtError& error) {
            return error.what();
        }
    };
    for (std::size_t size = 0; size < good.size(); ++size) EXPECT_THAT(complaint(good.substr(0, size)), testing::HasSubstr("broken.art"));
    for (std::size_t i = 0; i < good.size(); ++i) {
        std::string altered = good;
        altered[i] ^= 4;
        EXPECT_THAT(complaint(altered), testing::HasSubstr("broken.art")) << i;
    }
    EXPECT_THAT(complaint(good + "x"), testing::HasSubstr("damaged"));
    std::string newer = good;
    newer[8] = 99;
    EXPECT_THAT(complaint(newer), testing::HasSubstr("another version"));
}

// Files whose checksums are right, while what stands in them makes no sense.
TEST(Library, SurvivesNonsense) {
    const auto atlas = std::make_shared<Pixels>(5, 4);
    const std::string screen = packScreen({button(atlas)});
    constexpr std::size_t headSize = 4 + 4 + 1;  // one name
    std::uint32_t blockSize = 0;
    std::memcpy(&blockSize, &screen[headSize], 4);
    const std::string head = screen.substr(0, headSize), behind = screen.substr(headSize + 4 + blockSize);
    const std::string block = base::gunzip(std::string_view(screen).substr(headSize + 4, blockSize)).value();
    std::mt19937 random(7);
    int refused = 0;
    for (int round = 0; round < 3000; ++round) {
        std::string altered = block;
        for (int changes = 0; changes <= round % 3; ++changes) {
            const std::size_t at = random() % altered.size();
            if (random() % 4 == 0)
                altered.resize(at + 1);
            else
                altered[at] = static_cast<char>(random() % 3 ? random() : 0xff * (random() % 2));
        }
        const std::string packed = base::gzip(altered);
        const auto size = static_cast<std::uint32_t>(packed.size());
        const auto read =
            Library::read(packLibrary({head + std::string(reinterpret_cast<const char*>(&size), 4) + packed + behind}), "nonsense.art");
        try {
            const std::shared_ptr<Clip> clip = read->instance("b");
            if (clip) clip->gotoAndStop(2);
        } catch (const ArtError&) {
            ++refused;
        }
    }
    EXPECT_GT(refused, 1000);
}

// On a page it takes a while until a picture is here again, though the graphics card still has it.
TEST(Image, CanBeTappedAfterItHasGivenItsMemoryBack) {
    bool isHere = true;
    const auto leftHalf = [&] {
        Pixels::Premultiplied pixels(isHere ? 30 * 10 : 0);
        for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = i % 30 < 15 ? 0xff000000 : 0;
        return pixels;
    };
    Pixels pixels(30, 10, leftHalf, [&] { return isHere; });
    pixels.unpack();
    isHere = false;
    ASSERT_TRUE(pixels.giveBack());
    EXPECT_EQ(pixels.alphaAt(9, 9), 255);
    EXPECT_EQ(pixels.alphaAt(29, 9), 0);
    EXPECT_EQ(pixels.bytes(), 0u);
}

TEST(Image, IsReadWithItsOpacityAndRefusedWhenDamaged) {
    // 2 x 1 pixels: red at half opacity, opaque green.
    const std::string png =
        *base::base64Decode("iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAEUlEQVR4nGP4z8DQwPCf4T8ADn0Dfur2k8AAAAAASUVORK5CYII=");
    const auto pixels = readImage(png, "dot.png");
    ASSERT_EQ(pixels->width(), 2);
    for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(std::as_const(*pixels).data()[0], 0x80000080u);
        EXPECT_EQ(pixels->get(1, 0), 0xff00ff00);
        EXPECT_TRUE(pixels->giveBack());
    }
    for (const std::string& broken : {std::string(), std::string("no picture"), png.substr(0, 40)})
        EXPECT_THROW(readImage(broken, "broken.png"), ArtError);
    for (std::size_t bit = 0; bit < png.size() * 8; ++bit) {
        std::string flipped = png;
        flipped[bit / 8] = static_cast<char>(flipped[bit / 8] ^ 1 << bit % 8);
        EXPECT_THROW(readImage(flipped, "flipped.png"), ArtError) << bit;
    }
}

TEST(Image, ForPagesIsReadLikewise) {
    // The same picture.
    const std::string webp = *base::base64Decode("UklGRh4AAABXRUJQVlA4TBIAAAAvAQAAEA+w//MfD/yPChnR/wA=");
    const auto pixels = readImage(webp, "dot.webp");
    EXPECT_EQ(std::as_const(*pixels).data()[0], 0x80000080u);
    EXPECT_EQ(pixels->get(1, 0), 0xff00ff00);
    EXPECT_EQ(unpackImage(webp, 2, 1)[0], 0x80000080u);
    EXPECT_THROW(unpackImage(webp, 1, 2), ArtError);
    for (std::size_t length = 0; length < webp.size(); ++length) EXPECT_THROW(readImage(webp.substr(0, length), "cut.webp"), ArtError);
}

// A picture from the web could ask for all memory.
TEST(Image, IsRefusedUnreadWhenItIsTooLarge) {
    const std::string jpeg("\xff\xd8\xff\xe0\0\2\xff\xc0\0\x11\x08\0\1\x64\0", 15);
    const auto read = [&] { readImage(jpeg, "wide.jpg"); };
    EXPECT_THAT(read, testing::ThrowsMessage<ArtError>(testing::HasSubstr("25600 x 1 pixels are too many")));
}

}  // namespace
}  // namespace stage
