// The game server as a program of its own, for games that are started with --server.
#include <httplib.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <mutex>

#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"

namespace {

struct Options {
    std::string host = "127.0.0.1", database = "localserver.db";
    int port = 8080;
    bool world = false;
};

constexpr const char* help =
    "localserver [--port 8080] [--host 127.0.0.1] [--database localserver.db] [--world]\n"
    "Keeps the players of games that are started with --server http://HOST:PORT/. Use --host 0.0.0.0 for devices in your network.\n"
    "--world also plays the networks and the store around their phones. Whoever asks is let in as anybody, and nothing costs money.\n";

Options read(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view name = words[i];
        if (name == "--world") {
            options.world = true;
            continue;
        }
        const char* const value = i + 1 < count ? words[++i] : nullptr;
        if (value && name == "--port")
            options.port = base::parseInt(value);
        else if (value && name == "--host")
            options.host = value;
        else if (value && name == "--database")
            options.database = value;
        else {
            std::fputs(help, name == "--help" ? stdout : stderr);
            std::exit(name == "--help" ? 0 : 2);
        }
    }
    return options;
}

// By hand, since the library takes no forms above 8 KB, and the commands of a long level are more.
std::vector<std::pair<std::string, std::string>> form(std::string_view body) {
    std::vector<std::pair<std::string, std::string>> fields;
    for (const std::string& field : base::split(base::replaceAll(body, "+", " "), "&")) {
        const std::size_t equals = std::min(field.find('='), field.size() - 1);
        fields.emplace_back(field.substr(0, equals), base::uriDecode(field.substr(equals + 1)).value_or(""));
    }
    return fields;
}

}  // namespace

int main(int count, char** words) try {
    const Options options = read(count, words);
    const platform::Files files(platform::packageFolder(), ".");
    localserver::Server server(options.database, localserver::packagedContent(files));
    server.playsWorld = options.world;
    const base::RealTime time;
    std::mutex oneAtATime;
    const auto answer = [&](const platform::HttpRequest& request, httplib::Response& response) {
        const std::lock_guard lock(oneAtATime);
        const platform::HttpAnswer given = server.answer(request, time.sinceEpoch()).answer;
        response.status = given.status;
        const bool isPicture = base::startsWith(given.body, "\x89PNG");
        response.set_content(given.body, isPicture ? "image/png" : "application/json;charset=UTF-8");
    };

    httplib::Server front;
    // A phone keeps its connection, and a thread with it, for some seconds after each request.
    constexpr std::size_t mostConnections = 256;
    front.new_task_queue = [] { return new httplib::ThreadPool(mostConnections); };
    front.set_tcp_nodelay(true);
    front.set_read_timeout(3);  // seconds without a byte
    front.Get(".*", [&](const httplib::Request& request, httplib::Response& response) { answer({.address = request.target}, response); });
    front.Post(".*", [&](const httplib::Request& request, httplib::Response& response, const httplib::ContentReader& read) {
        constexpr std::size_t most = 16u << 20;
        constexpr std::chrono::seconds patience(10);
        const auto end = std::chrono::steady_clock::now() + patience;
        std::string body;
        const bool whole = request.has_header("Content-Length") &&  // else it waits for one
                           read([&](const char* bytes, std::size_t size) {
                               body.append(bytes, size);
                               return body.size() <= most && std::chrono::steady_clock::now() < end;
                           });
        if (!whole && request.has_header("Content-Length")) {
            response.status = 400;
            return;
        }
        answer({.address = request.target, .method = platform::HttpRequest::Method::post, .form = form(body)}, response);
    });
    if (!front.bind_to_port(options.host, options.port)) {
        std::fprintf(stderr, "Port %d is taken. Choose another one with --port.\n", options.port);
        return 1;
    }
    std::printf("The game server listens at http://%s:%d/.\n", options.host.c_str(), options.port);
    std::fflush(stdout);
    return front.listen_after_bind() ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
