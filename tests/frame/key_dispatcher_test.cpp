#include "frame/key_dispatcher.h"

#include <gtest/gtest.h>

#include <functional>

#include "base/log.h"

namespace frame {
namespace {

struct Ear : base::Object {
    Ear(char name, std::string& heard) : name(name), heard(heard) {}
    void hear() {
        heard += name;
        if (then) then();
    }
    char name;
    std::string& heard;
    std::function<void()> then;
};

struct KeyDispatcherTest : testing::Test {
    std::shared_ptr<Ear> ear(char name) { return std::make_shared<Ear>(name, heard); }
    void add(const std::shared_ptr<Ear>& ear, const char* key = "key") { bus.addKeyListener(key, base::on<&Ear::hear>(ear)); }
    void remove(const std::shared_ptr<Ear>& ear, const char* key = "key") { bus.removeKeyListener(key, base::on<&Ear::hear>(ear)); }
    std::string raise(const char* key = "key") {
        heard.clear();
        bus.dispatchKeyEvent(key);
        return heard;
    }
    KeyDispatcher bus;
    std::string heard;
    std::shared_ptr<Ear> a = ear('A'), b = ear('B'), c = ear('C'), d = ear('D');
};

TEST_F(KeyDispatcherTest, ListenersChangeTheListWhileTheyAreCalled) {
    for (const auto& listener : {a, b, c, a}) add(listener);
    a->then = [&] { remove(b), add(d); };
    EXPECT_EQ(raise(), "ACD");
    EXPECT_EQ(raise(), "ACD");
}

TEST_F(KeyDispatcherTest, ARemovalInANestedDeliveryHoldsForTheOuterOne) {
    for (const auto& listener : {a, b, c}) add(listener);
    add(d, "inner");
    a->then = [&] { bus.dispatchKeyEvent("inner"); };
    d->then = [&] { remove(b), add(b); };  // removed and added again in one delivery: gone
    EXPECT_EQ(raise(), "ADC");
    d->then = nullptr;
    EXPECT_EQ(raise(), "ADC");
}

TEST_F(KeyDispatcherTest, AListenerThatThrowsSilencesNobodyElse) {
    std::string log;
    base::Trace::to([&](base::LogLevel, std::string_view line) { log += line; });
    for (const auto& listener : {a, b}) add(listener);
    a->then = [&] { throw std::runtime_error("broken"); };
    EXPECT_EQ(raise(), "AB");
    EXPECT_EQ(log, "key: broken");
    base::Trace::to({});
}

TEST_F(KeyDispatcherTest, WhoHasHeardOnceMayWaitForTheNextTime) {
    const auto listen = [&] { bus.once("key", base::on<&Ear::hear>(a)); };
    listen();
    a->then = listen;
    EXPECT_EQ(raise(), "A");
    EXPECT_EQ(raise(), "A");
    a->then = [&] {
        a->then = nullptr;
        listen();
        bus.dispatchKeyEvent("key");
    };
    EXPECT_EQ(raise(), "AA");
    EXPECT_EQ(raise(), "");
}

TEST_F(KeyDispatcherTest, ForgetsWhoeverIsGone) {
    for (const auto& listener : {a, b}) add(listener);
    a.reset();
    EXPECT_EQ(raise(), "B");
    EXPECT_EQ(bus.listenerCount(), 1u);
}

}  // namespace
}  // namespace frame
