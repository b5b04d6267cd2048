#include "assets/asset_loader.h"

#include "assets/cacheable_url_stream.h"
#include "assets/file_system_util.h"
#include "assets_fixture.h"
#include "base/text.h"

namespace assets {
namespace {

using platform::Folder;
using platform::HttpAnswer;
using platform::HttpRequest;

constexpr const char* web = "https://files.test/";

struct LoaderTest : AssetsTest {
    LoaderTest() {
        platform->http->bind(web, [this](const HttpRequest& request) {
            asked += request.address.substr(std::string(web).size()) + " ";
            ++inFlight;
            mostInFlight = std::max(mostInFlight, inFlight);
            return answer;
        });
    }
    // What the listener of a load gets to see.
    AssetLoader::Listener tell() {
        return [this](const LoadItem& item) {
            --inFlight;
            told += item.key + "=" + (item.error.empty() ? item.data : "-") + " ";
        };
    }
    void load(LoadType type, const std::string& name) { loader.load({.type = type, .key = name, .url = web + name}, tell()); }
    std::string kept(const std::string& name) const {
        return platform->files->read(Folder::cache, "cached-assets/files.test/" + name).value_or("-");
    }

    platform::Http::LocalAnswer answer{.answer = {.body = "body"}};
    std::string asked, told;
    int inFlight = 0, mostInFlight = 0;
};

TEST_F(LoaderTest, ReadsThePackageBetweenFramesAndNamesAMissingFileOnce) {
    ship("texts/a.txt", "A");
    ship("deploy_ipad1/images/star.png", png());
    ship("deploy_ipad1/images/broken.png", "no picture");
    ship("deploy_ipad1/sounds/broken.mp3", "no sound");
    stage::Picture star;
    loader.load({.key = "a", .url = "texts/a.txt"}, tell());
    loader.load({.type = TYPE_IMAGE, .key = "star", .url = "images/star.png"}, [&](const LoadItem& item) { star = item.picture; });
    EXPECT_EQ(told, "");
    for (const char* url : {"images/none.png", "images/broken.png", "../../etc/passwd"})
        loader.load({.type = TYPE_IMAGE, .key = url, .url = url}, tell());
    loader.load({.type = TYPE_SOUND, .key = "s", .url = "sounds/none.mp3"}, tell());
    loader.load({.type = TYPE_ART, .key = "l", .url = "art/none.art"}, tell());
    platform->step(20);
    EXPECT_EQ(told, "a=A images/none.png=- images/broken.png=- ../../etc/passwd=- s=- l=- ");
    EXPECT_EQ(star.width(), 1) << "two pixels for each unit";
    for (int again = 0; again < 2; ++again) loader.load({.type = TYPE_IMAGE, .key = "n", .url = "images/none.png"});
    platform->step(20);
    EXPECT_TRUE(loader.idle());
    for (const char* url : {"images/none.png", "images/broken.png", "passwd", "sounds/none.mp3", "art/none.art"})
        EXPECT_EQ(count(lines, std::string(url) + "  "), 1u) << lines;
}

TEST_F(LoaderTest, KeepsWhatItFetchedFromTheWeb) {
    load(TYPE_TEXT, "a.json");
    platform->step(50);
    load(TYPE_TEXT, "a.json");
    loader.load({.key = "fresh", .url = std::string(web) + "a.json", .skipCache = true}, tell());
    load(TYPE_BINARY, "b.bin");
    platform->step(50);
    loader.assetCaching = false;
    load(TYPE_TEXT, "c.txt");
    platform->step(50);
    EXPECT_EQ(asked, "a.json a.json b.bin c.txt ");
    EXPECT_EQ(told, "a.json=body a.json=body fresh=body b.bin=body c.txt=body ");
    EXPECT_EQ(kept("a.json"), "body");
    EXPECT_EQ(kept("b.bin") + kept("c.txt"), "--");
}

TEST_F(LoaderTest, FetchesADamagedFileAnewAndNeverKeepsAnErrorPage) {
    platform->files->write(Folder::cache, "cached-assets/files.test/star.png", "cut sho");
    answer.answer.body = png();
    load(TYPE_IMAGE, "star.png");
    platform->step(50);
    EXPECT_EQ(kept("star.png"), png());
    answer.answer = {.status = 404, .body = "<h1>Not found</h1>"};
    load(TYPE_TEXT, "gone.txt");
    answer.answer = {.status = 404, .body = "<h1>Not found</h1>"};
    platform->step(50);
    answer.answer = {.status = 200, .body = "<h1>Please log in to this network</h1>"};
    load(TYPE_IMAGE, "moon.png");
    platform->step(50);
    EXPECT_EQ(asked, "star.png gone.txt moon.png ");
    EXPECT_EQ(told, "star.png= gone.txt=- ");
    EXPECT_EQ(kept("gone.txt") + kept("moon.png"), "--");
}

TEST_F(LoaderTest, KeepsSmallValuesInFilesOfTheirOwn) {
    const FileSystemUtil disk(context);
    const auto bytes = [this](const char* file) { return base::hexEncode(platform->files->read(Folder::cache, file).value_or("")); };
    EXPECT_EQ(disk.readIntFromFile("a/number"), 2147483647);
    EXPECT_EQ(disk.readStringFromFile("a/text"), "");
    EXPECT_EQ(lines, "") << "a file may be missing";

    EXPECT_TRUE(disk.writeDataToFile("a/number", -7) && disk.writeDataToFile("a/text", "abc"));
    EXPECT_EQ(bytes("a/number") + " " + bytes("a/text"), "fffffff9 0003616263");
    EXPECT_EQ(disk.readIntFromFile("a/number"), -7);
    EXPECT_EQ(disk.readStringFromFile("a/text"), "abc");
    disk.writeDataToFile("real", 2.5), disk.writeDataToFile("flag", true), disk.writeDataToFile("large", 4000000000u);
    EXPECT_EQ(disk.readNumberFromFile("real"), 2.5);
    EXPECT_TRUE(disk.readBooleanFromFile("flag"));
    EXPECT_EQ(disk.readUIntFromFile("large"), 4000000000u);

    EXPECT_EQ(disk.readIntFromFile("flag", 5), 5);
    platform->files->write(Folder::cache, "a/text", std::string("\0\7abc", 5));
    EXPECT_EQ(disk.readStringFromFile("a/text", "none"), "none") << "it is cut short";
    EXPECT_FALSE(disk.writeDataToFile("a/text", std::string(70000, 'x')));
    EXPECT_EQ(count(lines, "FileSystemUtil: Error"), 3u) << lines;
}

TEST_F(LoaderTest, WritesNothingOutsideItsFolder) {
    for (const char* name : {"../../../storage/x", "a/../../../../x", "a//b", "%2e%2e/x"}) load(TYPE_TEXT, name);
    load(TYPE_TEXT, std::string(3000, 'n'));
    platform->step(50);
    std::set<std::string> outside;
    const auto folder = *platform->files->path(Folder::cache, "cached-assets");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.parent_path().parent_path()))
        if (entry.is_regular_file() && !base::startsWith(entry.path().string(), folder.string() + "/"))
            outside.insert(entry.path().filename());
    EXPECT_EQ(outside, std::set<std::string>{"QZ.log"});
    asked.clear();
    load(TYPE_TEXT, "a/../../../../x");
    platform->step(50);
    EXPECT_EQ(asked, "") << "it is kept all the same";
}

TEST_F(LoaderTest, AsksAgainWithGrowingPausesAndThenGivesUp) {
    answer.answer = {.failure = HttpAnswer::Failure::unreachable, .error = "Nobody is there."};
    load(TYPE_IMAGE, "x");
    std::string times;
    for (int second = 0; second < 60; ++second) {
        platform->step(1000);
        if (!std::exchange(asked, {}).empty()) times += std::to_string(second) + " ";
    }
    EXPECT_EQ(times, "0 1 4 9 19 39 ");
    EXPECT_EQ(told, "x=- ");
    EXPECT_EQ(count(lines, "could not be loaded"), 1u) << lines;
}

TEST_F(LoaderTest, HoldsTheCap) {
    loader.helper.MAX_CONCURRENT_LOADER = 2;
    answer.delay = 100;
    for (const char* name : {"a", "b", "c", "d", "e"}) load(TYPE_TEXT, name);
    ship("p.txt", "P");
    loader.load({.key = "p", .url = "p.txt"}, [this](const LoadItem& item) { told += item.data + " "; });
    platform->step(50);
    EXPECT_EQ(told, "P ") << "the package doesn't wait for the web";
    EXPECT_EQ(asked, "a b ");
    platform->step(1000);
    EXPECT_EQ(told, "P a=body b=body c=body d=body e=body ");
    EXPECT_EQ(mostInFlight, 2);
    loader.helper.MAX_CONCURRENT_LOADER = -1;
    for (int i = 0; i < 40; ++i) load(TYPE_TEXT, "more" + std::to_string(i));
    platform->step(50);
    EXPECT_EQ(mostInFlight, 40);
}

TEST_F(LoaderTest, EndsQuietlyWhenNobodyWaitsAnyMore) {
    struct Popup : base::Object {
        void loaded() { FAIL(); }
    };
    auto popup = std::make_shared<Popup>();
    answer.delay = 100;
    answer.answer.status = 404;
    loader.load({.key = "web", .url = std::string(web) + "x"}, base::on<&Popup::loaded>(popup));
    platform->step(50);
    loader.load({.key = "package", .url = "none"}, base::on<&Popup::loaded>(popup));
    popup.reset();
    platform->step(500);
    EXPECT_EQ(lines, "");
    EXPECT_TRUE(loader.idle());
}

TEST_F(LoaderTest, GoesOnAfterAListenerThatFails) {
    ship("a.txt", "A");
    loader.load({.key = "bad", .url = "a.txt"}, [] { throw std::runtime_error("no popup"); });
    loader.load({.key = "good", .url = "a.txt"}, tell());
    platform->step(50);
    EXPECT_EQ(told, "good=A ");
    EXPECT_EQ(count(lines, "no popup"), 1u);
}

}  // namespace
}  // namespace assets
