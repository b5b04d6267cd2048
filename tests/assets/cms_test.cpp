/*
 * Checks how the content system finds the list of files for a version and turns a file name into
 * an address on the web or a path in the package. A map stands in for the web: requests are noted
 * in a string and answered from the map, or with 404. Tests fill the map, start the system and
 * compare both the addresses that were asked for and those it hands out. Lists stay on the disk
 * between starts of one test, so the order of the starts matters.
 */
#include "assets/cms.h"

#include "assets_fixture.h"
#include "base/text.h"
#include "frame/mobile_context.h"

namespace assets {
namespace {

// The host comes from the cdnRoots parameter below, but the scheme becomes https and the path
// cloud-cms.
constexpr const char* root = "https://cdn.test/cloud-cms/";

struct CmsTest : AssetsTest {
    CmsTest() {
        context.parameters.set("cmsUseAPI", "true").set("cmsEnvironment", "prod").set("cmsVersion", 57);
        context.parameters.set("getContentVersionResponse",
                               base::Value::record({{"cdnRoots", base::Value::record({{"0", "http://cdn.test/files"}})}}));
        context.mobileContext->config.set("SystemConfiguration", base::Value::record({{"API_TARGET", "https://api.test"}}));
        platform->http->bind("https://", [this](const platform::HttpRequest& request) {
            asked += request.address + "\n";
            const auto found = web.find(request.address);
            return platform::Http::LocalAnswer{
                .answer = {.status = found == web.end() ? 404 : 200, .body = found == web.end() ? "no such page" : found->second}};
        });
    }
    // Starts the content system anew and returns what that start asked of the web. The text in
    // asked stays filled afterwards, and ready counts the calls of this start alone.
    std::string start() {
        asked.clear();
        ready = 0;
        // The environment passed here gives way to the cmsEnvironment parameter, which is why the
        // addresses contain prod and not dev.
        context.cms->init("zestoria", "dev", [this] { ++ready; });
        platform->step(100);
        return asked;
    }

    std::map<std::string, std::string> web;
    std::string asked;
    int ready = 0;
    const std::string list = std::string(root) + "manifest/zestoria/prod/57_deploy_ipad1.json";
};

// A file is taken from the package if it lies there and both bundle manifests give it the same
// version. Same.png passes, newer.png has version 1 here and 2 on the web, and lost.png was never
// shipped. Web addresses consist of the path, then the hash and the file name, and names are found
// whatever their case.
TEST_F(CmsTest, FindsEachFileUnderItsPresentAddress) {
    ship("bundle/bundleManifest", R"({"Art/Same.png": "1", "art/newer.png": "1", "art/lost.png": "1"})");
    // The package counts as one with art because this entry exists. Its removal further down sends
    // even Same.png to the web.
    ship("deploy_ipad0/art", "");
    ship("Art/Same.png", "");
    ship("art/newer.png", "");
    web[list] =
        R"({"hashes": {"Art/Same.png": "h1", "art/newer.png": "h2", "art/lost.png": "h3", "bundle/bundleManifest": "h4", "reel/": "",
                        "deploy_ipad1/images/de_title.png": "h5"}})";
    const std::string files = std::string(root) + "zestoria/prod/";
    web[files + "bundle/bundleManifest/h4.bundleManifest"] = R"({"Art/Same.png": "1", "art/newer.png": "2", "art/lost.png": "1"})";
    start();
    EXPECT_EQ(ready, 1);
    EXPECT_EQ(context.cms->getFileUri("art/SAME.png"), "Art/Same.png");
    EXPECT_EQ(context.cms->getFileUri("Art/Newer.png"), files + "art/newer.png/h2.newer.png");
    EXPECT_EQ(context.cms->getFileUri("art/lost.png"), files + "art/lost.png/h3.lost.png") << "the package doesn't have it";
    EXPECT_TRUE(context.cms->has("images/de_title.png")) << "for screens of this size";
    EXPECT_FALSE(context.cms->has("images/fr_title.png"));
    EXPECT_EQ(lines, "");
    EXPECT_EQ(context.cms->getFileUri("none.png"), "");
    EXPECT_EQ(count(lines, "none.png"), 1u);

    EXPECT_EQ(start(), "") << "both lists lie on the disk";
    EXPECT_EQ(ready, 1);

    std::filesystem::remove_all(package / "deploy_ipad0");
    start();
    EXPECT_EQ(context.cms->getFileUri("Art/Same.png"), files + "Art/Same.png/h1.Same.png") << "a package without art";
}

// One list is kept on the disk: asking for 58 displaces 57, so going back to 57 has to fetch it
// again. Version 0 means the latest list, which comes from the API and is asked for at each start.
TEST_F(CmsTest, KeepsOnlyTheListOfThisVersion) {
    web[list] = R"({"hashes": {}, "cdn_roots": [], "secure_cdn_roots": [["https://other.test/"]]})";
    const std::string later = base::replaceAll(list, "57", "58"), latest = "https://api.test/manifest/zestoria/prod";
    web[later] = web[latest] = R"({"hashes": {"a/b": "h"}})";
    start();
    context.parameters.set("cmsVersion", 58);
    EXPECT_EQ(start(), later + "\n");
    context.parameters.set("cmsVersion", 57);
    EXPECT_EQ(start(), list + "\n");
    context.parameters.set("cmsVersion", 0);
    EXPECT_EQ(start() + start(), latest + "\n" + latest + "\n") << "the latest list changes under its address";
    EXPECT_EQ(context.cms->getFileUri("a/b"), std::string(root) + "zestoria/prod/a/b/h.b");
}

// The login page arrives with status 200, so success has to be judged by whether the body is a
// list. The dialog appears while the attempts go on and leaves by itself once one succeeds.
TEST_F(CmsTest, AsksUntilItGetsAList) {
    web[list] = "<h1>Please log in to this network</h1>";
    start();
    EXPECT_EQ(ready, 0);
    platform->step(12000);
    EXPECT_NE(platform->dialogs->current(), nullptr);
    // The list can set the form of its addresses. This one leaves out the codename, environment
    // and path.
    web[list] = R"({"hashes": {"a": "h"}, "uri_format": "{root}{hash}"})";
    platform->step(16000);
    EXPECT_EQ(ready, 1);
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    EXPECT_EQ(context.cms->getFileUri("a"), std::string(root) + "h");
}

// The waits double, as the gaps of 200, 400 and 800 show. The entry for 100 stands for all that
// start() itself asked, since asked is still filled when the loop begins.
TEST_F(CmsTest, APageInABrowserAsksAgainAtOnceAndThenLessAndLessOften) {
    context.mobileVersion = false;
    start();
    std::string times;
    for (int time = 100; time < 2000; time += 10, platform->step(10))
        if (!std::exchange(asked, {}).empty()) times += std::to_string(time) + " ";
    EXPECT_EQ(times, "100 170 370 770 1570 ");
    EXPECT_EQ(count(lines, "attempt number 2. Retrying in 100ms."), 1u) << lines;
}

// A second init during the first adds its callback but doesn't replace the options. Requests made
// meanwhile wait behind both callbacks, while the direct getFileUri answers with an empty text at
// once. The address carries cms_version 3 and not version 4, and root index 1 picks the second
// secure root.
TEST_F(CmsTest, StartsOnceForAllWhoWait) {
    CMS& cms = *context.cms;
    const auto options = CmsOptions::load(base::parseJson(
        R"({"cms_codeName": "quill", "cms_environment": "dev", "cms_mode": "useapi", "cms_version": 3, "cms_cdnRootIndex": 1,
            "cms_apiTarget": "https://api.test", "cms_staticManifestEnabled": false, "version": 4})"));
    const std::string manifest = "https://api.test/manifest/quill/dev?version=3_deploy_ipad1";
    web[manifest] =
        R"({"hashes": {"art/map": "h", "b.png": "i"}, "version": 3, "cdn_roots": [], "secure_cdn_roots": ["https://a/", "https://b/"]})";
    std::string told;
    cms.init(options, [&] { told += "first "; });
    cms.init(CmsOptions(), [&] { told += "second "; });
    EXPECT_EQ(count(lines, "currently initializing"), 1u);
    cms.getGroupBaseUriAsync("Art/Map", [&](const std::string& address) { told += address; });
    EXPECT_EQ(told, "");
    EXPECT_FALSE(cms.isReady());
    EXPECT_EQ(cms.getFileUri("b.png"), "") << "nobody knows yet";
    platform->step(100);
    EXPECT_EQ(asked, manifest + "\n");
    EXPECT_EQ(std::exchange(told, {}), "first second https://b/quill/dev/art/map/h");
    EXPECT_EQ(cms.getFileManifest()->version(), 3);
    cms.getFileUriAsync("b.png", [&](const std::string& address) { told += address; });
    EXPECT_EQ(told, "https://b/quill/dev/b.png/i.b.png") << "at once";
    EXPECT_EQ(cms.getFileServiceFileUri("img/a.png"), "https://api.test/file/quill/dev/3/img/a.png");
    EXPECT_EQ(cms.getFileServiceFileUri("img/a.png", 12), "https://api.test/file/quill/dev/12/img/a.png");
    // Once the first init has ended, another one does replace the options. Empty ones leave the
    // names blank, and the version reads latest.
    cms.init(CmsOptions());
    EXPECT_EQ(cms.getFileServiceFileUri("a"), "/file///latest/a");
}

// Without the API nothing is asked of the web, and names come back as they are.
TEST_F(CmsTest, PlaysFromThePackage) {
    context.parameters.set("cmsUseAPI", "false");
    EXPECT_EQ(start(), "");
    EXPECT_EQ(ready, 1);
    EXPECT_EQ(context.cms->getFileUri("reel/start.xml"), "reel/start.xml");
}

}  // namespace
}  // namespace assets
