/*
 * Checks the basic tools that other code builds on: turning numbers and JSON into text and back,
 * digests and packing, dates and repeating time windows, and lists of listeners. The tests of
 * values compare inputs with fixed answers, broken input included. Those of listeners change or
 * destroy the list, its listeners or their owners in the middle of a call, and read from a shared
 * text or counter who was still called.
 */
#include <gtest/gtest.h>

#include <clocale>
#include <cmath>
#include <limits>

#include "base/callback.h"
#include "base/encoding.h"
#include "base/hold.h"
#include "base/listener_list.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "base/time_window.h"

namespace base {
namespace {

// Numbers are written as ECMAScript writes them: in full up to 1e20 and down to 0.000001, with an
// exponent beyond, and without the sign of a negative zero. The text is the shortest one that
// reads back as the same double, which can take 17 digits.
TEST(Numbers, BecomeTheirShortestText) {
    const std::pair<double, const char*> cases[] = {
        {1000000, "1000000"}, {100000, "100000"}, {-0.0, "0"},      {2.5, "2.5"},       {0.1 + 0.2, "0.30000000000000004"},
        {1e20, "100000000000000000000"}, {1e21, "1e+21"}, {1e-7, "1e-7"}, {0.000001, "0.000001"}, {std::nan(""), "NaN"}};
    for (const auto& [number, text] : cases) EXPECT_EQ(numberToText(number), text);
    EXPECT_EQ(wholeNumber(numberToText(0.1 + 0.2)), 0.1 + 0.2);
}

// toInt32 drops the fraction and wraps at 2 to the power of 32: 4294967297 is one more than that
// and gives 1, and -1e10 plus twice that gives -1410065408. What isn't finite becomes 0. toInt64
// stops at its largest value instead of wrapping.
TEST(Numbers, AreCutAndWrappedWithoutSurprises) {
    const std::pair<double, std::int32_t> cases[] = {
        {2.9, 2}, {-2.9, -2}, {4294967297.0, 1}, {2147483648.0, std::numeric_limits<std::int32_t>::min()}, {-1e10, -1410065408},
        {std::nan(""), 0}, {std::numeric_limits<double>::infinity(), 0}, {1e300, 0}};
    for (const auto& [number, integer] : cases) EXPECT_EQ(toInt32(number), integer) << number;
    EXPECT_EQ(toInt64(1e300), std::numeric_limits<std::int64_t>::max());
}

// The leading readings take as much as fits and ignore the rest, while the whole one refuses a
// text with a remainder. For 0x1f the integer reading knows the prefix and gives 31, but the real
// one stops at the x with 0. An empty text is 0 as a whole and no number for the leading ones. The
// hexadecimal reading gives 0 where it can't read.
TEST(Numbers, HaveFourReadings) {
    struct Case {
        const char* text;
        double leadingInteger, leadingReal, whole;
        std::uint32_t colour;
    };
    const double none = std::nan("");
    for (const Case& c : {Case{"12abc", 12, 12, none, 0x12abc}, {"", none, none, 0, 0}, {"abc", none, none, none, 0xabc}, {" -7.5 ", -7, -7.5, -7.5, 0},
                          {"0x1f", 31, 0, 31, 31}, {"1e3", 1, 1000, 1000, 0x1e3}, {"inf", none, none, none, 0}, {"010", 10, 10, 10, 16}, {".5", none, .5, .5, 0}}) {
        // NaN differs from itself, so two of them have to be treated as equal here.
        const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
        EXPECT_PRED2(same, leadingInteger(c.text), c.leadingInteger) << c.text;
        EXPECT_PRED2(same, leadingReal(c.text), c.leadingReal) << c.text;
        EXPECT_PRED2(same, wholeNumber(c.text), c.whole) << c.text;
        EXPECT_EQ(hexadecimal(c.text), c.colour) << c.text;
    }
}

TEST(Numbers, IgnoreTheLanguageOfTheMachine) {
    // Copied into a string, because later calls of setlocale may overwrite the text behind the
    // pointer. The locale belongs to the whole process and is put back at the end for the tests
    // that follow.
    const std::string before = std::setlocale(LC_ALL, nullptr);
    for (const char* locale : {"de_DE.UTF-8", "tr_TR.UTF-8"}) {
        if (!std::setlocale(LC_ALL, locale)) continue;  // not every machine has them
        EXPECT_EQ(numberToText(1234.5), "1234.5");
        EXPECT_EQ(wholeNumber("1234.5"), 1234.5);
        EXPECT_EQ(lowerCase("TITLE"), "title");
    }
    std::setlocale(LC_ALL, before.c_str());
}

// The integer is 2 to the power of 53 plus 1, which a double can't hold, so it survives only if
// integers are kept as such. Key b stays before a, and 0, "0", false, null, an empty list and an
// empty text remain distinct.
TEST(Json, KeepsOrderIntegersAndTheKindsOfNothing) {
    const char* const text = R"({"b":9007199254740993,"a":[0,"0",false,null,[],""],"c":{"deep":-1.5},"t":"ü\"\n"})";
    const Value value = parseJson(text);
    EXPECT_EQ(writeJson(value), text);
    // Bytes that are no valid UTF-8 must still be written as JSON that can be parsed. Looking up a
    // key in the text that results gives nothing and doesn't throw, like the chain of missing keys
    // below.
    EXPECT_EQ(parseJson(writeJson("cut \xC3\xC0\xA2"))[""].text(), "");
    EXPECT_TRUE(value["a"][3].isNone());
    EXPECT_EQ(value["nowhere"]["at"][7].text(), "");
    for (const char* broken : {"", "{", "{\"a\":}", "[1,]", "nul"}) EXPECT_THROW(parseJson(broken), ParseError) << broken;
}

// Assigning a value shares its record, so a change through one name shows through the other, while
// copy() gives a record of its own.
TEST(Values, AreSharedUntilCopied) {
    Value settings = Value::record({{"server", "a"}});
    const Value seen = settings, own = settings.copy();
    settings.set("server", "b");
    EXPECT_EQ(seen["server"].text(), "b");
    EXPECT_EQ(own["server"].text(), "a");
    const auto answer = [] { return parseJson(R"({"list": [[1, 2], [3]]})"); };
    int sum = 0;
    // Before C++23 the temporary values in a range expression die before the first round, so
    // items() has to keep the list alive itself.
    for (const Value& item : answer()["list"][0].items()) sum += item.toInt();
    EXPECT_EQ(sum, 3);
    EXPECT_TRUE(Value::looselyEqual("5", 5));
    EXPECT_TRUE(Value::looselyEqual(Value::list({""}), ""));
    EXPECT_FALSE(Value("5") == Value(5));
}

// The digests are compared with published answers. Decoders return an empty optional for damaged
// input: a character outside the base64 alphabet, or a percent sign without its two digits.
TEST(Encodings, MatchKnownAnswersAndRefuseDamage) {
    EXPECT_EQ(hexEncode(md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(hexEncode(sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(hexEncode(hmacSha256("key", "The quick brown fox jumps over the lazy dog")),
              "f7bc83f430538424b13298e6aa6fb143ef4d59a14946175997479dbc2d1a3cd8");
    EXPECT_EQ(base64Encode("any carnal pleas"), "YW55IGNhcm5hbCBwbGVhcw==");
    EXPECT_EQ(base64Decode("YW55IGNhcm5hbCBwbGVhcw=="), "any carnal pleas");
    EXPECT_FALSE(base64Decode("YW5*"));
    EXPECT_EQ(uriDecode(uriEncode("a b/ü&=")), "a b/ü&=");
    EXPECT_FALSE(uriDecode("100%"));
    const std::string packed = gzip(std::string(100000, 'x'));
    EXPECT_EQ(gunzip(packed)->size(), 100000u);
    // A gzip stream ends with 8 bytes of checksum and length, so cutting 9 damages the packed data
    // as well.
    EXPECT_FALSE(gunzip(packed.substr(0, packed.size() - 9)));
    // The second argument limits the unpacked size, so a small input can't grow without bound.
    EXPECT_FALSE(gunzip(packed, 1000));
}

// Either order of the date is read, a missing time means midnight, and bare digits are taken as
// milliseconds. The calendar is checked: 2096 is a leap year, 2100 is not, and hour 24 is refused
// rather than carried over to the next day.
TEST(Moments, AreReadAsUniversalTime) {
    EXPECT_EQ(getUTCTime("2030/01/31 12:00:00"), 1896091200000);
    EXPECT_EQ(getUTCTime("01/31/2030 12:00"), 1896091200000);
    EXPECT_EQ(getUTCTime("2030/01/31"), 1896048000000);
    EXPECT_EQ(getUTCTime("1896048000000"), 1896048000000);
    EXPECT_EQ(getUTCTime("2096/02/29 23:59:59"), 3981398399000);
    for (const char* broken : {"", "2030-01-31", "2030/02/30", "2100/02/29", "2030/13/01", "2030/01/31 24:00", "2030/01/31 12:70", "soon"})
        EXPECT_FALSE(getUTCTime(broken)) << broken;
}

// The window returned is the latest that has begun, or the first one if none has. January 4 plus
// 28 days is February 1, so one second before noon on that day the January window still stands,
// although it ended long ago. Both ends belong to the window.
TEST(TimeWindow, ComesBackInItsRhythm) {
    const char* const sale = "2030/01/04 12:00-2030/01/07 12:00 every 28 days";
    const std::string first = "2030/01/04 12:00:00-2030/01/07 12:00:00", second = "2030/02/01 12:00:00-2030/02/04 12:00:00";
    const struct {
        const char* now;
        std::string window;
        bool runs;
    } cases[] = {{"2029/06/01", first, false},          {"2030/01/04 12:00", first, true},  {"2030/01/07 12:00", first, true},
                 {"2030/02/01 11:59:59", first, false}, {"2030/02/01 12:00", second, true}, {"2030/02/20", second, false}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.now);
        const std::int64_t now = *getUTCTime(each.now);
        EXPECT_EQ(presentWindow(sale, now), each.window);
        EXPECT_EQ(TimeWindow::parse(presentWindow(sale, now))->contains(now), each.runs);
    }
    // Without a rhythm the text comes back as it was written, with no times added. A rhythm that
    // can't be read gives an empty text.
    EXPECT_EQ(presentWindow("2030/01/04-2030/01/07", 0), "2030/01/04-2030/01/07");
    EXPECT_EQ(presentWindow("soon every 7 days", 0), "");
    EXPECT_EQ(presentWindow("2030/01/04-2030/01/07 every day", 0), "");
    for (const char* broken : {"", "2030/01/04", "2030/01/04-2030/01/05-2030/01/06", "2030/01/04-soon"})
        EXPECT_FALSE(TimeWindow::parse(broken)) << broken;
}

// Adds its name to a text shared by all listeners of a test, so the order of the calls can be read
// from it. The function in then runs inside the call and lets a test interfere with the pass that
// is under way.
struct Listener : Object {
    explicit Listener(std::string name, std::string& heard) : name(std::move(name)), heard(heard) {}
    void hear() {
        heard += name;
        if (then) then();
    }
    std::string name;
    std::string& heard;
    std::function<void()> then;
};

using Bus = ListenerList<void(), FirstCall::now, AddedAgain::staysRemoved>;
using Plain = ListenerList<void()>;

// A removes B and adds D while the list is being called. B is skipped by both kinds of list. D is
// called in the same pass with FirstCall::now, which gives ACD, and from the next pass on by the
// plain list, which gives AC first.
template <class List>
std::string passesWithChanges() {
    std::string heard;
    List list;
    auto a = std::make_shared<Listener>("A", heard), b = std::make_shared<Listener>("B", heard), c = std::make_shared<Listener>("C", heard),
         d = std::make_shared<Listener>("D", heard);
    for (const auto& listener : {a, b, c}) list.add(on<&Listener::hear>(listener));
    // Two callbacks made from the same object and method are equal, so the second add is refused.
    EXPECT_FALSE(list.add(on<&Listener::hear>(a)));
    a->then = [&] {
        list.remove(on<&Listener::hear>(b));
        list.add(on<&Listener::hear>(d));
    };
    list.call();
    heard += " ";
    list.call();
    return heard;
}

TEST(Listeners, ChangeTheListWhileItIsCalled) {
    EXPECT_EQ(passesWithChanges<Bus>(), "ACD ACD");
    EXPECT_EQ(passesWithChanges<Plain>(), "AC ACD");
}

// With staysRemoved, a listener that leaves and returns during one pass is gone afterwards, so the
// bus keeps B alone. The plain list takes A back, but behind B.
TEST(Listeners, RemovedAndAddedInOnePass) {
    std::string heard;
    Bus bus;
    Plain plain;
    auto a = std::make_shared<Listener>("A", heard), b = std::make_shared<Listener>("B", heard);
    for (const auto& listener : {a, b}) {
        bus.add(on<&Listener::hear>(listener));
        plain.add(on<&Listener::hear>(listener));
    }
    // This touches both lists in either pass. While the bus is called the plain list is idle, so
    // there it is an ordinary removal and addition.
    a->then = [&] {
        bus.remove(on<&Listener::hear>(a));
        bus.add(on<&Listener::hear>(a));
        plain.remove(on<&Listener::hear>(a));
        plain.add(on<&Listener::hear>(a));
    };
    bus.call();
    EXPECT_EQ(bus.size(), 1u);
    plain.call();
    a->then = nullptr;
    heard.clear();
    plain.call();
    EXPECT_EQ(heard, "BA");
}

// A lets go of itself, of B and of the list during its own call. The call has to keep A alive
// until it returns, since the running lambda is stored in A, and must not touch the list
// afterwards. B is gone before its turn and stays unheard.
TEST(Listeners, SurviveTheDeathOfEverybodyInvolved) {
    std::string heard;
    auto list = std::make_unique<Plain>();
    auto a = std::make_shared<Listener>("A", heard), b = std::make_shared<Listener>("B", heard);
    list->add(on<&Listener::hear>(a));
    list->add(on<&Listener::hear>(b));
    a->then = [&] {
        a.reset();  // itself, while its own method runs
        b.reset();
        heard += "!";
        list.reset();
    };
    list->call();
    EXPECT_EQ(heard, "A!");
}

// A part tells its owner to its base class, so calls to it can stop when the owner dies, even if
// the part itself lives on.
struct Machine : Part {
    Machine(const Object& owner, int& dishes) : Part(owner), dishes(dishes) {}
    void cook() {
        ++dishes;
        if (then) then();
    }
    int& dishes;
    std::function<void()> then;
};
// One machine is shared and the other is owned by the kitchen alone, so the test covers a part
// that outlives its owner and one that dies with it.
struct Kitchen : Object {
    explicit Kitchen(int& dishes) : machine(std::make_shared<Machine>(*this, dishes)), oven(std::make_unique<Machine>(*this, dishes)) {}
    const std::shared_ptr<Machine> machine;
    const std::unique_ptr<Machine> oven;
};

// The first pass calls both machines. In the second the shared one cooks and ends the kitchen, so
// the oven is left out, and the third pass calls nobody: 2 plus 1 makes 3. The shared machine
// still exists then, so its silence comes from the dead owner.
TEST(Listeners, FallSilentWithTheirOwner) {
    int dishes = 0;
    auto kitchen = std::make_shared<Kitchen>(dishes);
    const auto stillHeld = kitchen->machine;
    Plain list;
    list.add(on<&Machine::cook>(stillHeld));
    list.add(on<&Machine::cook>(kitchen->oven.get()));
    list.call();
    EXPECT_EQ(dishes, 2);
    stillHeld->then = [&] { kitchen.reset(); };  // the level ends while one of its parts is called
    list.call();
    list.call();
    EXPECT_EQ(dishes, 3);
}

// The first pass counts 1, throws, and still reaches the second listener, which makes 11. After
// the removal the second pass adds 1 and gives 12. The exception ends in the log and doesn't reach
// the caller.
TEST(Listeners, ThatThrowSilenceNobodyElse) {
    int calls = 0;
    std::string log;
    Trace::to([&](LogLevel, std::string_view line) { log += line; });
    Bus bus;
    bus.add([&] {
        if (++calls == 1) throw std::runtime_error("once");
    });
    // Kept in a variable because remove() needs a callback equal to the one that was added.
    const Bus::Listener second = [&] { calls += 10; };
    bus.add(second);
    bus.call();
    bus.remove(second);
    bus.call();
    EXPECT_EQ(calls, 12);
    EXPECT_TRUE(bus.add(second));  // the removal was carried out
    EXPECT_EQ(log, "listener: once");
    // The sink refers to a local string, so it has to be taken out before the test ends.
    Trace::to({});
}

// A hold is often let go in a destructor, where an exception that escapes would end the program.
// Both kinds of hold therefore catch it and write it to the log.
TEST(Holds, EndQuietlyWhenTheirListenerThrows) {
    std::string log;
    Trace::to([&](LogLevel, std::string_view line) { log += std::string(line) + "|"; });
    const auto fail = [] { throw std::runtime_error("broken"); };
    // Assigning null to the temporary hold lets go of it at once, and as it is the last one, the
    // function runs in this statement.
    whenAllLetGo(fail) = nullptr;
    Holds holds([&](bool held) {
        if (!held) fail();
    });
    holds.hold() = nullptr;
    EXPECT_EQ(log, "end of a hold: broken|end of a hold: broken|");
    Trace::to({});
}

}  // namespace
}  // namespace base
