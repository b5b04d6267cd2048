/*
 * Tests requests on two roads: to handlers bound inside the program, and through a real socket to
 * a server that runs in a second thread. Both share a fixture whose clock moves only when a test
 * steps it, so a limit of 20 seconds is tried without waiting for it. Answers are expected from
 * http.run() and not from send itself; pass() steps the clock and runs once, finish() runs until
 * nothing is open. Whoever sends has to hold the returned request, since letting go of it cancels
 * it.
 */
#include "platform/http.h"

#include <gtest/gtest.h>
#include <httplib.h>

#include <future>
#include <thread>

#include "base/log.h"

namespace platform {
namespace {

using Failure = HttpAnswer::Failure;

struct HttpTest : testing::Test {
    void pass(std::int64_t milliseconds) {
        time.step(milliseconds);
        http.run();
    }
    // Makes a callback that appends "name status body; " to heard, so one string shows which
    // answers came and in what order. It holds this and must not outlive the fixture.
    Http::Done hear(std::string name) {
        return [this, name](const HttpAnswer& answer) {
            heard += name + " " + std::to_string(answer.status) + " " + answer.body + "; ";
            last = answer;
        };
    }
    // Http is built from this clock, so the clock has to be declared first.
    base::SteppedTime time;
    Http http{time};
    std::string heard;
    HttpAnswer last;
};

TEST_F(HttpTest, AnswersInsideTheProgramUnderTheRulesOfTheNet) {
    http.bind("https://game/", [](const HttpRequest& request) -> Http::LocalAnswer {
        const std::string& a = request.address;
        if (a.ends_with("/late")) return {.answer = {.body = "late"}, .delay = 500};
        if (a.ends_with("/never")) return {.silent = true};
        if (a.ends_with("/tooLate")) return {.answer = {.body = "x"}, .delay = 30000};
        if (a.ends_with("/throws")) throw std::runtime_error("expected in this test");
        if (a.ends_with("/cut?secret=1")) return {.answer = {.failure = Failure::cutShort}};
        // Takes the field from the address or the form. The path "plain" has none and gets 404,
        // while the post below sends a=1 and gets 200.
        return {.answer = {.status = request.field("a") == "1" ? 200 : 404, .body = "now"}};
    });
    struct Case {
        const char* path;
        std::int64_t wait;
        const char* heard;
        Failure failure;
    };
    // Each case names a path, the stepped milliseconds until its answer, the status and body to be
    // heard, and the failure. "tooLate" would answer after 30000, but the limit ends it at 20000
    // with status 0 and no body.
    for (const Case& c : {Case{"plain", 0, "404 now", Failure::status},
                          {"late", 500, "200 late", Failure::none},
                          {"never", 20000, "0 ", Failure::timedOut},
                          {"tooLate", 20000, "0 ", Failure::timedOut},
                          {"throws", 0, "500 ", Failure::status},
                          {"cut?secret=1", 0, "0 ", Failure::cutShort}}) {
        heard.clear();
        const auto request = http.send({.address = std::string("https://game/") + c.path}, hear("it"));
        // Goes to one millisecond before the answer is due: "late" is silent at 499 and heard at
        // 500. With no wait, the check below shows that send itself calls nobody.
        if (c.wait > 0) pass(c.wait - 1);
        EXPECT_EQ(heard, "") << c.path;
        pass(1);
        EXPECT_EQ(heard, std::string("it ") + c.heard + "; ");
        EXPECT_EQ(last.failure, c.failure) << c.path;
        // Error texts may be logged, so what stands behind the question mark in an address must
        // not get into them.
        EXPECT_EQ(last.error.find("secret"), std::string::npos);
        EXPECT_TRUE(http.idle());
    }
    const auto post = http.send({.address = "https://game/", .method = HttpRequest::Method::post, .form = {{"a", "1"}}}, hear("post"));
    pass(0);
    EXPECT_TRUE(last);
}

TEST_F(HttpTest, IsCancelledByLettingGo) {
    http.bind("https://game/", [](const HttpRequest&) { return Http::LocalAnswer{}; });
    std::shared_ptr<Http::Request> second, third;
    // Both requests are due in the same run. The first answer drops the second before its turn,
    // and sends a third from inside the callback, which has to wait for the next run.
    const auto first = http.send({.address = "https://game/"}, [&] {
        heard += "first; ";
        second.reset();
        third = http.send({.address = "https://game/"}, hear("third"));
    });
    second = http.send({.address = "https://game/"}, hear("second"));
    pass(0);
    EXPECT_EQ(heard, "first; ");
    pass(0);
    EXPECT_EQ(heard, "first; third 200 ; ");
}

TEST_F(HttpTest, RefusesWhatIsNoWebAddress) {
    for (const char* const address : {"file:///etc/passwd", "images/a.png", "", "ftp://a/b"}) {
        const auto request = http.send({.address = address}, hear("refused"));
        EXPECT_EQ(heard, "");
        // A refusal takes the same way as an answer: it comes with the next run, so callers
        // needn't expect their callback inside send.
        pass(0);
        EXPECT_EQ(last.failure, Failure::badAddress) << address;
        heard.clear();
    }
}

// The real road, to a server on this machine.
struct HttpRoadTest : HttpTest {
    HttpRoadTest() {
        server.set_tcp_nodelay(true);
        // The port is taken before the thread starts, so address() knows it as soon as the
        // constructor is done.
        port = server.bind_to_any_port("127.0.0.1");
        thread = std::thread([this] { server.listen_after_bind(); });
    }
    ~HttpRoadTest() override {
        // Ends listen_after_bind, without which join would wait forever. A thread that is
        // destroyed without being joined ends the program.
        server.stop();
        thread.join();
    }
    std::string address(std::string_view path) const { return "http://127.0.0.1:" + std::to_string(port) + std::string(path); }
    void finish() {
        // The deadline uses the real clock and keeps a lost answer from hanging the test. The
        // clock of http stands still meanwhile, so none of its own limits can run out.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!http.idle() && std::chrono::steady_clock::now() < end) http.run();
    }
    httplib::Server server;
    int port = 0;
    std::thread thread;
};

TEST_F(HttpRoadTest, CarriesFormsStreamsRedirectsAndFailures) {
    const std::string large(3000000, 'x');
    server.Get("/large", [&](const httplib::Request&, httplib::Response& response) { response.set_content(large, "text/plain"); });
    server.Get("/moved", [&](const httplib::Request&, httplib::Response& response) { response.set_redirect("/large"); });
    // A server may not lead to an address that send would refuse. It has to fail with badAddress,
    // as if it had been asked for directly.
    server.Get("/lured", [&](const httplib::Request&, httplib::Response& response) { response.set_redirect("file:///etc/passwd"); });
    server.Post("/form", [&](const httplib::Request& request, httplib::Response& response) {
        response.set_content(request.get_header_value("Content-Type") + ": " + request.get_param_value("batch"), "text/plain");
    });

    std::size_t streamed = 0;
    std::uint64_t total = 0;
    const auto moved = http.send(
        {.address = address("/moved")}, [&](const HttpAnswer& answer) { EXPECT_EQ(answer.body, large); },
        [&](const HttpProgress& progress) {
            // Adds up the pieces as they arrive. The sum must be the whole text, and the final
            // answer must still carry the full body too.
            streamed += progress.received.size();
            total = progress.total;
        });
    finish();
    EXPECT_EQ(streamed, large.size());
    EXPECT_EQ(total, large.size());

    // These characters have a meaning in forms or lie outside ASCII. Sent as they are, the & would
    // end the field after "a b" and the + would arrive as a space.
    const std::string text = "a b&c=ü+%\n";
    const auto form =
        http.send({.address = address("/form"), .method = HttpRequest::Method::post, .form = {{"batch", text}}}, hear("form"));
    finish();
    EXPECT_EQ(last.body, "application/x-www-form-urlencoded: " + text);

    for (const auto& [path, failure] : {std::pair{"/lured", Failure::badAddress}, {"/missing", Failure::status}}) {
        const auto request = http.send({.address = address(path)}, hear(path));
        finish();
        EXPECT_EQ(last.failure, failure) << path;
    }
}

TEST_F(HttpRoadTest, GivesUpOnASilentServer) {
    // Set in the server's thread and read in this one, hence atomic.
    std::atomic<bool> asked = false;
    std::promise<void> ended;
    // The server keeps its handlers in a std::function, which must be copyable. A plain future
    // isn't, a shared one is.
    server.Get("/silent", [&asked, end = ended.get_future().share()](const httplib::Request&, httplib::Response&) {
        asked = true;
        end.wait();
    });
    const auto request = http.send({.address = address("/silent")}, hear("silent"));
    while (!asked) http.run();
    // The request must still be open one millisecond before the limit. The next step goes far
    // beyond it.
    pass(19999);
    EXPECT_EQ(heard, "");
    pass(20000);
    EXPECT_EQ(last.failure, Failure::timedOut);
    // Lets the handler return. Otherwise the fixture would wait forever for the server's thread
    // when it stops.
    ended.set_value();
}

}  // namespace
}  // namespace platform
