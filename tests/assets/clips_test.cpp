/*
 * Checks what becomes of loaded art: clips made or shared by name, fonts put into text fields,
 * sprite sheets cut into frames, frames stretched around fixed corners, and pictures kept in the
 * store. Two small libraries are shipped and loaded before each test, and their symbols differ in
 * width, so a width tells which library a clip came from. Shared clips and stored pictures live in
 * the context, which is new for each test.
 */
#include "assets/font_manager.h"
#include "assets/scale9_bitmap_data.h"
#include "assets/sprite_sheets.h"
#include "assets_fixture.h"
#include "base/text.h"
#include "clips/control_harness.h"
#include "stage/bitmap.h"

namespace assets {
namespace {

// Both libraries hold popup_store, 10 wide in the first and 20 in the second, to show which one
// answers. The step lets the loads finish, as load() is only a request.
struct ClipsTest : AssetsTest {
    ClipsTest() {
        ship("deploy_ipad1/art/popup/one.art", library({{"popup_store", 10}, {"popup_old_sd", 11}}));
        ship("deploy_ipad1/art/popup/two.art", library({{"popup_store", 20}, {"popup_bank", 21}}));
        for (const char* name : {"one", "two"})
            loader.load({.type = TYPE_ART, .key = name, .url = "art/popup/" + std::string(name) + ".art"});
        platform->step(20);
    }
};

// A name without its _sd ending still finds popup_old_sd. A library that is passed in is asked in
// place of the loaded ones, hence 20 and not 10. A missing clip gives null, and its warning comes
// once for three requests, or not at all when the second argument is true.
TEST_F(ClipsTest, MakesWhatTheLibrariesHold) {
    EXPECT_EQ(clips.getNewMovieClip("popup_store")->width(), 10) << "the first library wins";
    EXPECT_EQ(clips.getNewMovieClip("popup_bank")->width(), 21);
    EXPECT_EQ(clips.getNewMovieClip("popup_old")->width(), 11);
    const auto second = stage::Library::read(library({{"popup_store", 20}}), "second");
    EXPECT_EQ(context.dobFactory->makeDisplayObject("popup_store", second.get())->width(), 20);
    EXPECT_EQ(clips.getMovieClip("popup_lost", true), nullptr);
    EXPECT_EQ(lines, "");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(clips.getMovieClip("popup_none"), nullptr);
    EXPECT_EQ(count(lines, "popup_none"), 1u) << lines;
}

// getMovieClip hands out one clip per name until it is replaced, while getNewMovieClip makes a
// clip that leaves the shared one alone. Whether a clip is cached depends on the object and not on
// its name.
TEST_F(ClipsTest, SharesOneClipForAllWhoAsk) {
    const auto shared = clips.getMovieClip("popup_store");
    EXPECT_EQ(clips.getMovieClip("popup_store"), shared);
    EXPECT_NE(clips.getNewMovieClip("popup_store"), shared);
    EXPECT_EQ(clips.getMovieClip("popup_store"), shared);
    const auto other = clips.getNewMovieClip("popup_bank");
    EXPECT_TRUE(clips.isMovieclipCached(shared.get()));
    EXPECT_FALSE(clips.isMovieclipCached(clips.getNewMovieClip("popup_store").get()));
    clips.setMovieClip("popup_store", other);
    EXPECT_EQ(clips.getMovieClip("popup_store"), other);
    // Null empties the place, so the next request makes a clip again instead of returning null.
    clips.setMovieClip("popup_store", nullptr);
    EXPECT_NE(clips.getMovieClip("popup_store"), other);
}

// A shared clip goes through several harnesses in turn, so whatever one showing left behind, such
// as a second child, another size or a parent, would turn up in the next. One plain name and one
// with the _sd ending are tried.
TEST_F(ClipsTest, ASharedClipLooksTheSameEachTimeThatItShows) {
    for (const char* id : {"popup_store", "popup_old"}) {
        const double size = clips.getMovieClip(id)->width();
        for (int show = 0; show < 3; ++show) {
            // Before a double colon the name clips means the namespace, although the fixture has a
            // member called clips.
            clips::ControlHarness harness(context);
            harness.topLayer = stage::Container::make();
            context.popupLayer->addChild(harness.topLayer);
            const auto clip = clips.getMovieClip(id);
            harness.addChild(clip, harness.topLayer.get());
            EXPECT_EQ(clip->width(), size);
            EXPECT_EQ(clip->childCount(), 1u);
            EXPECT_TRUE(clip->stage());
            harness.destroy();
            harness.topLayer.reset();
            EXPECT_EQ(clip->parent(), nullptr);
        }
    }
}

// Authored font names are exchanged for those of the game, and names that the map doesn't know,
// such as arial, stay. The leading of 720 becomes 24 where the resulting font is one of the game,
// even for Game Hudson, whose name doesn't change.
TEST_F(ClipsTest, GivesTextsTheFontsOfTheGame) {
    FontManager::addFonts(FontContainerEn().fontsMap());
    for (const auto& [authored, expected] :
         std::initializer_list<std::pair<const char*, const char*>>{{"Myriad Pro", "Game MyriadPro Bold"},
                                                                    {"Myriad Pro Light", "Game MyriadPro Semibold"},
                                                                    {"Game Hudson", "Game Hudson"},
                                                                    {"arial", "arial"},
                                                                    {"Comic", "Comic"}}) {
        const auto field = stage::TextField::make("text", {.font = authored, .leading = 720});
        field->setFormat({.font = authored, .size = 30}, 0, 2);
        FontManager::setFontTextField(field.get());
        EXPECT_EQ(field->format().font, expected);
        // The first letters have size 30 and the rest keep another, so there is no common size to
        // report. A number here would mean that the exchange had made the sizes equal.
        EXPECT_EQ(field->format().size, std::nullopt) << "all else about the letters stays";
        EXPECT_EQ(field->defaultFormat().leading, base::startsWith(expected, "Game") ? 24 : 720);
    }
}

// Seven frames in 100 pixels are 14.29 pixels wide each. With a width cut to 14, the last frame
// would start at 84 instead of 85.7 and miss its mark, the one column of its own colour that is
// drawn at the start of each frame.
TEST_F(ClipsTest, FramesAreCutWhereTheyAreDrawn) {
    const auto sheet = std::make_shared<stage::Pixels>(100, 10);
    for (int frame = 0; frame < 7; ++frame) sheet->fill({frame * 100 / 7.0, 0, 1, 10}, 0xff0000ff + frame);
    EXPECT_TRUE(context.spriteSheets->prepareSpriteSheet(stage::Picture::whole(sheet), "an_", 7));
    for (int frame = 0; frame < 7; ++frame) {
        stage::Pixels copy(14, 10);
        EXPECT_TRUE(store.getSpriteSheetMetaData("an_" + std::to_string(frame)).copyPixels(copy));
        EXPECT_EQ(copy.get(0, 0), 0xff0000ffu + frame) << frame;
    }
}

// The outer 20 pixels keep their size and the middle 20 stretch to 160 by 60. The green square
// covers 19 to 40, so its edges lie just inside the corners: column 19 stays, column 40 moves to
// 180 and row 40 to 80. One pixel further out has to be white still.
TEST_F(ClipsTest, AFrameOfAnySizeKeepsItsCorners) {
    const auto small = std::make_shared<stage::Pixels>(60, 60, 0xffffffff);
    small->fill({19, 19, 22, 22}, 0xff00ff00);  // one more than what stretches
    const Scale9BitmapData large(stage::Picture::whole(small), 200, 100, {20, 20, 20, 20});
    EXPECT_EQ(large.width(), 200);
    EXPECT_EQ(large.height(), 100);
    const auto isGreen = [&](int x, int y) { return large.pixels->get(x, y) == 0xff00ff00; };
    EXPECT_TRUE(isGreen(19, 50) && isGreen(180, 50) && isGreen(100, 19) && isGreen(100, 80));
    EXPECT_FALSE(isGreen(18, 50) || isGreen(181, 50) || isGreen(100, 18) || isGreen(100, 81));
    // An empty picture gives an empty result instead of a blank one of the wanted size.
    EXPECT_FALSE(Scale9BitmapData({}, 200, 100, {20, 20, 20, 20}));
}

// A flush drops ordinary pictures but spares the spinner, the button sparkle and the addresses of
// sounds. An ignored key stays empty even when a picture is put there afterwards.
TEST_F(ClipsTest, KeepsPicturesAndSounds) {
    std::string missed;
    store.lookedUp = [&](std::string_view key, bool found) { missed += found ? "" : std::string(key) + " "; };
    const auto picture = [](int size) { return stage::Picture::whole(std::make_shared<stage::Pixels>(size, size)); };
    for (const char* key : {"img_a", "loadSpinner1", "anim_btn_sparkle0"}) store.putBitmapData(key, picture(3));
    store.putSoundUrl("music", "sounds/music.mp3");
    const stage::Picture shown = store.getBitmapData("img_a");
    EXPECT_EQ(shown.pixels, store.getBitmapData("img_a").pixels);
    // Three pictures of 3 by 3 pixels with 4 bytes each make 108.
    EXPECT_EQ(store.printData(), "===> total: 108Byte");
    store.flushAll();
    EXPECT_FALSE(store.getBitmapData("img_a"));
    EXPECT_TRUE(shown) << "who shows it keeps it";
    EXPECT_TRUE(store.getBitmapData("loadSpinner1") && store.getBitmapData("anim_btn_sparkle0"));
    EXPECT_EQ(store.getSoundUrl("music"), "sounds/music.mp3");
    store.ignoreAsset("img_ignored");
    store.putBitmapData("img_ignored", picture(3));
    EXPECT_FALSE(store.getBitmapData("img_ignored"));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(store.getBitmapData("img_none"));
    // Two failed requests for img_none are told once, and neither the flushed nor the ignored
    // picture is told as missed.
    EXPECT_EQ(missed, "img_none ");
}

}  // namespace
}  // namespace assets
