#include <gmock/gmock.h>

#include "base/encoding.h"
#include "base/text.h"
#include "frame/system_context.h"
#include "social/soma/soma_controller.h"

namespace social {
namespace {

using base::Value;

// A native half that only remembers what it was asked.
struct Half : platform::Extension {
    Value call(std::string_view function, const Value::List& arguments) override {
        std::vector<std::string> words{std::string(function)};
        for (const Value& argument : arguments) {
            const auto take = argument.object<platform::GameFunction>();
            words.push_back(take ? "function" : argument.isNone() ? "none" : argument.isRecord() ? "{}" : argument.text());
            if (take && function == "retrieveResult") take->call({7, Value()});
        }
        heard.push_back(base::join(words, " "));
        return 0;
    }
    std::vector<std::string> heard;
};

struct SomaTest : testing::Test {
    // Gives what the native half hears of it.
    std::vector<std::string> startOn(const char* device) {
        platform->device = *platform::DeviceProfile::named(device);
        platform->extensions.add(SOMAController::EXTENSION_ID, [this](auto) { return half; });
        sdk = std::make_shared<SOMAController>(*context);
        EXPECT_TRUE(sdk->initializeLibrary(Value::record()).succeeded());
        return std::exchange(half->heard, {});
    }
    void call(const SOMAOperation& operation, Value::List arguments = {}) {
        sdk->call(operation, SOMASocialNetwork::FACEBOOK, std::move(arguments),
                  [this](const SOMAResult& result) { answers.push_back(result.status.value); });
    }

    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<frame::SystemContext> context = std::make_unique<frame::SystemContext>(*platform);
    std::shared_ptr<Half> half = std::make_shared<Half>();
    std::shared_ptr<SOMAController> sdk;
    std::vector<int> answers;
};

TEST_F(SomaTest, CallsAreNumberedAndTheirResultsFetched) {
    EXPECT_THAT(startOn("android"), testing::ElementsAre("initializeLibrary 0 {}"));
    EXPECT_FALSE(sdk->isSNLoggedIn(SOMASocialNetwork::FACEBOOK));
    call(openFacebookSession, {Value::record()});
    call(openGameCenterSession, {Value::record()});
    EXPECT_THAT(answers, testing::IsEmpty()) << "nobody is called inside his own call";
    half->status.call("executeAsyncCallback", "2");
    half->status.call("executeAsyncCallback", "2");
    EXPECT_THAT(half->heard, testing::ElementsAre("isSNLoggedIn 1 1", "openFacebookSession 2 {} function", "retrieveResult 2 function",
                                                  "retrieveResult 2 none"));
    platform->step(100);
    EXPECT_THAT(answers, testing::ElementsAre(7, SOMAStatus::OPERATION_NOT_SUPPORTED)) << "there is no Game Center on Android";
}

TEST_F(SomaTest, AComputerHasNoNetworks) {
    EXPECT_THAT(startOn("desktop"), testing::IsEmpty());
    EXPECT_EQ(sdk->getSessionState(SOMASocialNetwork::FACEBOOK).toNativeString(), "NOT_LOGGED_IN | APP_NOT_AUTHORIZED");
    EXPECT_EQ(sdk->getPlayerHandle(), "DUMMY_PLAYER_HANDLE");
    call(getFriends);
    platform->step(100);
    EXPECT_THAT(answers, testing::ElementsAre(SOMAStatus::NO_DATA_AVAILABLE));
    EXPECT_THAT(half->heard, testing::IsEmpty());
}

TEST_F(SomaTest, AnIPhonesNetworksHearWhichAddressHasOpenedTheGame) {
    startOn("ios");
    const auto open = [&](const char* reason, const Value::List& arguments) { platform->application->invoked.call(reason, arguments); };
    open("openUrl", {"zestoria://a", "browser", 5, "more"});
    open("openUrl", {"zestoria://b"});
    open("openUrl", {6});
    open("openUrl", {});
    open("login", {"zestoria://c"});
    EXPECT_THAT(half->heard, testing::ElementsAre("handleOpenURL zestoria://a browser 5", "handleOpenURL zestoria://b none none",
                                                  "handleOpenURL none none none"));
    half->heard.clear();
    for (int times = 0; times < 2; ++times) platform->application->activated.call();
    EXPECT_THAT(half->heard, testing::IsEmpty()) << "not before the next frame";
    platform->step(100);
    EXPECT_THAT(half->heard, testing::ElementsAre("didBecomeActive"));
}

TEST_F(SomaTest, TheSDKTellsWhatIsDone) {
    startOn("ios");
    const std::string user = R"({"type": "SOMAUser", "SN_FACEBOOK": {"user_id": "42"}})";
    const auto result = [&](int status) {
        return R"({"type": "SOMAResult", "snMask": 1, "status": {"type": "SOMAAggregateStatus", "SN_FACEBOOK": )" + std::to_string(status) +
               R"(}, "dictionary": {"type": "SOMADictionary", "SN_FACEBOOK": {"type": "SOMAArray", "data": [)" + user + "]}}}";
    };
    const std::string gifts = R"({"type": "SOMADictionary", "requestTypes": {"type": "SOMAArray", "data": [1, 3]}, "REQUEST_TYPE_GIFT": )"
                              R"({"type": "SOMAArray", "data": [{"type": "SOMARequest", "requestID": "r1"}]}})";
    const auto told = [](int status, const std::string& what) {
        return "{\"status\": " + std::to_string(status) + ", \"result\": " + what + "}";
    };
    const struct {
        const char* code;
        std::string text, heard;
    } cases[] = {
        {"getFriendsComplete", told(0, result(0)), "getFriendsComplete 0, 1 person"},
        {"getFacebookFriendsComplete", told(0, result(0)), "getFriendsComplete 0, 1 person"},
        {"getGameCenterFriendsComplete", result(0), "getFriendsComplete none, 1 person"},
        {"getCurrentUserComplete", told(0, result(0)), "getCurrentUserComplete 0, 1 person, it is 42"},
        {"getCurrentUserComplete", told(18, result(18)), "getCurrentUserComplete 18, 1 person"},
        {"sendRequestComplete", told(0, result(25)), "sendRequestComplete 25, 1 person"},
        {"getRequestsComplete", told(0, gifts), "getRequestsComplete 0, request r1"},
        {"getRequestsComplete", told(5, gifts), "getRequestsComplete 5"},
        {"getRequestsComplete", told(0, result(0)), "getRequestsComplete 0"},
        {"unlockAchievementComplete", R"({"status": "9"})", "unlockAchievementComplete 9"},
        {"viewAchievementsComplete", "", "viewAchievementsComplete none"},
        {"getUserPhotoThumbnailComplete", base::base64Encode("photo"), "getUserPhotoThumbnailComplete none, photo"},
        {"closeSessionComplete", "{broken", ""},
        {"somethingElseComplete", told(0, result(0)), ""},
    };
    for (const auto& [code, text, expected] : cases) {
        std::string heard;
        const base::Callback<void(const SOMACompleteEvent&)> listener = [&](const SOMACompleteEvent& event) {
            heard += event.type + " " + (event.status ? std::to_string(event.status->value) : "none");
            if (readResult({event.result}, SOMASocialNetwork::FACEBOOK).payload.size() == 1) heard += ", 1 person";
            if (event.currentUser) heard += ", it is " + event.currentUser->getID(SOMASocialNetwork::FACEBOOK);
            for (const auto& request : event.requests) heard += ", request " + request->requestID;
            if (!event.imageByteArray.empty()) heard += ", " + event.imageByteArray;
        };
        sdk->completed.add(listener);
        half->status.call(code, base::uriEncodeWhole(text));
        sdk->completed.remove(listener);
        EXPECT_EQ(heard, expected) << code;
    }
}

TEST(SOMAUserAccountInfoTest, CountsGiftsForADay) {
    constexpr int day = 86400;
    SOMAUserAccountInfo info(base::uriEncodeWhole(  // as the network may write it
        R"({"type": "SOMAUserAccountInfo", "sendGiftLimit": 1, "acceptedGiftCount": 5, "acceptedGiftCountExpiration": 1000, )"
        R"("sentGiftCountPerUser_7": 1, "sentGiftExpirationPerUser_7": 1000})"));
    info.now = 999;
    info.giftAccepted();
    info.incrementSentGiftCountForUser("8");
    EXPECT_EQ(info.acceptedGiftCount(), 6);
    EXPECT_EQ(info.getSentGiftCount("7"), 1);
    EXPECT_EQ(info.getSentGiftCount("8"), 1);
    info.now = 1000;
    EXPECT_EQ(info.acceptedGiftCount(), 0);
    EXPECT_EQ(info.getSentGiftCount("7"), 0);
    EXPECT_EQ(info.getSentGiftCount("8"), 1);
    info.giftAccepted();
    info.now += day - 1;
    EXPECT_EQ(info.acceptedGiftCount(), 1);
    EXPECT_EQ(info.getSentGiftCount("8"), 0);
}

TEST(SOMARequestTest, ReadsWhatItHasWritten) {
    SOMARequest request;
    request.message = "Grüße 🍳";
    request.sender = SOMAUser::fromJSON(base::parseJson(R"({"SN_FACEBOOK": {"user_id": "10004471930025518"}})"));
    const auto again = SOMARequest::readExternal(request.writeExternal());
    EXPECT_EQ(again->message, request.message);
    EXPECT_EQ(again->sender->getID(SOMASocialNetwork::FACEBOOK), "10004471930025518");
    request.message = std::string(70000, 'x');
    EXPECT_THROW(request.writeExternal(), std::length_error);
}

}  // namespace
}  // namespace social
