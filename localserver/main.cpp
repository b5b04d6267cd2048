// The game server as a program of its own, for games that are started with --server, and for the page, which it hands out.
#include <httplib.h>
#include <malloc.h>
#include <netinet/tcp.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>
#include <thread>
#include <vector>

#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "localserver/packaged_content.h"
#include "localserver/page_files.h"
#include "localserver/server.h"
#include "localserver/turns.h"

namespace {

struct Options {
    std::string host = "127.0.0.1", database = "localserver.db";
    std::filesystem::path page = platform::packageFolder().parent_path() / "browser/site";
    std::string siteKey;
    std::optional<int> port;  // else the usual one, or one that is free
    bool world = false, alone = false, open = false;
};

struct Option {
    const char *name, *value;  // no value: a switch
    const char* help;
    void (*take)(Options& options, const char* value);
};

// Whoever has it can do everything with all players.
std::string readKey(const char* file) {
    constexpr std::size_t least = 16;
    std::ifstream bytes(file);
    std::string key{std::istreambuf_iterator<char>(bytes), {}};
    key.erase(key.find_last_not_of(" \r\n") + 1);
    if (key.size() < least)
        throw std::runtime_error(std::string(file) + " holds no key of at least 16 characters. Make one: openssl rand -hex 32 >" + file);
    std::error_code ignored;
    constexpr auto others = std::filesystem::perms::group_read | std::filesystem::perms::others_read;
    if ((std::filesystem::status(file, ignored).permissions() & others) != std::filesystem::perms::none)
        std::fprintf(stderr, "Others on this machine can read %s.\n", file);
    return key;
}

// As others reach it. No packet leaves: this only asks which way one would go.
std::string nameOf(const std::string& host) {
    if (host == "127.0.0.1") return "localhost";
    if (host != "0.0.0.0") return host;
    sockaddr_in anywhere{.sin_family = AF_INET, .sin_port = htons(9), .sin_addr = {htonl(0xC0000201)}}, here{};
    socklen_t size = sizeof here;
    const int way = socket(AF_INET, SOCK_DGRAM, 0);
    const bool known =
        connect(way, reinterpret_cast<sockaddr*>(&anywhere), size) == 0 && getsockname(way, reinterpret_cast<sockaddr*>(&here), &size) == 0;
    close(way);
    char text[INET_ADDRSTRLEN] = "";
    return known ? inet_ntop(AF_INET, &here.sin_addr, text, sizeof text) : host;
}

constexpr Option optionTable[] = {
    {"--port", "8080", "listen here; 0 takes any that is free",
     [](Options& options, const char* value) { options.port = base::parseInt(value); }},
    {"--host", "127.0.0.1", "who may ask: 0.0.0.0 lets all devices of your network in",
     [](Options& options, const char* value) { options.host = value; }},
    {"--database", "localserver.db", "keep the players in this file",
     [](Options& options, const char* value) { options.database = value; }},
    {"--world", "", "also play their networks, stores and friends: whoever asks is let in as anybody, and nothing costs money",
     [](Options& options, const char*) { options.world = true; }},
    {"--site-key", "FILE", "the players have accounts on a site: with the key in this file it says who plays, and what was paid or given",
     [](Options& options, const char* value) { options.siteKey = readKey(value); }},
    {"--page", "FOLDER", "hand out this page instead of build/browser/site; who opens it plays here",
     [](Options& options, const char* value) { options.page = value; }},
    {"--alone", "", "only hand out the page: everybody plays alone, in the browser, as on any other web host",
     [](Options& options, const char*) { options.alone = true; }},
    {"--open", "", "open the page in the browser", [](Options& options, const char*) { options.open = true; }},
};

void printHelp(std::FILE* to) {
    std::fputs("localserver keeps the players of games that are started with --server http://HOST:PORT/, and hands out the page.\n\n", to);
    for (const Option& option : optionTable) std::fprintf(to, "  %-11s%-16s%s\n", option.name, option.value, option.help);
}

Options readOptions(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view name = words[i];
        const auto option =
            std::find_if(std::begin(optionTable), std::end(optionTable), [name](const Option& one) { return one.name == name; });
        const bool known = option != std::end(optionTable) && (!*option->value || i + 1 < count);
        if (!known) {
            printHelp(name == "--help" ? stdout : stderr);
            std::exit(name == "--help" ? 0 : 2);
        }
        option->take(options, *option->value ? words[++i] : nullptr);
    }
    if (options.world && !options.siteKey.empty())
        throw std::runtime_error("--world lets everybody in as anybody, and --site-key nobody: choose one of them.");
    return options;
}

// By hand, since the library takes no forms above 8 KB, and the commands of a long level are more. The game sends one field, and
// millions of others would take all memory.
std::vector<std::pair<std::string, std::string>> form(std::string_view body) {
    constexpr std::string_view name = "batch";
    for (std::size_t from = 0, end; from < body.size(); from = end + 1) {
        end = std::min(body.find('&', from), body.size());
        const std::string_view field = body.substr(from, end - from);
        if (field.starts_with(name) && field.substr(name.size()).starts_with('='))
            return {{std::string(name), base::uriDecode(base::replaceAll(field.substr(name.size() + 1), "+", " ")).value_or("")}};
    }
    return {};
}

void handOut(const localserver::PageFiles::File& file, const httplib::Request& request, httplib::Response& response) {
    response.set_header("Cache-Control", file.forever ? "public, max-age=31536000, immutable" : "no-cache");
    response.set_header("ETag", file.version);
    response.set_header("Vary", "Accept-Encoding");
    if (request.get_header_value("If-None-Match") == file.version) {
        response.status = 304;
        return;
    }
    if (!file.encoding.empty()) response.set_header("Content-Encoding", file.encoding);
    response.set_content_provider(file.bytes->size(), file.type, [bytes = file.bytes](auto from, auto count, httplib::DataSink& sink) {
        return sink.write(bytes->data() + from, count);
    });
}

// Progress in a browser belongs to an address with its port. So it is always the same one, if nobody else has it.
std::pair<std::unique_ptr<httplib::Server>, int> bind(const Options& options) {
    const int first = options.port.value_or(options.alone ? 8090 : 8080), tries = options.alone && !options.port ? 20 : 1;
    for (int port = first; port < first + tries; ++port) {
        auto server = std::make_unique<httplib::Server>();  // for each port: newer ones bind no more once they have failed
        socket_t door = -1;
        server->set_tcp_nodelay(true);
        server->set_socket_options([&door](socket_t socket) {
            const int yes = 1;
            setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);  // the library's own choice lets two servers share a port
            door = socket;
        });
        const int bound = port == 0 ? server->bind_to_any_port(options.host) : server->bind_to_port(options.host, port) ? port : -1;
        if (bound <= 0) continue;
        listen(door, SOMAXCONN);  // the library lets only five wait there
        return {std::move(server), bound};
    }
    throw std::runtime_error("This port is taken. Choose another one with --port.");
}

void openInBrowser(const std::string& address) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return;
    if (fork() != 0) return;
    setsid();  // it lives on when the server ends
    execlp("xdg-open", "xdg-open", address.c_str(), nullptr);
    _exit(1);
}

// Each connection has a thread of its own as long as it is open. Browsers keep some for seconds after each request, and strangers may be
// slow on purpose. So whoever comes when all are taken gets the place of the one that has been sent nothing for the longest time.
class Threads : public httplib::TaskQueue {
public:
    using Answer = decltype(std::declval<httplib::TaskQueue&>().enqueue({}));  // none in some versions of the library
    Answer enqueue(std::function<void()> visit) override {
        if (++taken_ > most) dismissOne();
        return threads_.enqueue([this, visit = std::move(visit)] {
            visit();
            --taken_;
        });
    }
    void shutdown() override {
        threads_.shutdown();
        ended_ = true;
        guard_.join();
    }

private:
    static constexpr int most = 600;

    // Sockets, too. None of them when there are so many that not even this folder opens: the next look comes soon.
    static std::vector<int> openFiles() {
        std::vector<int> files;
        std::error_code error;
        for (std::filesystem::directory_iterator at("/proc/self/fd", error), end; !error && at != end; at.increment(error))
            files.push_back(base::parseInt(at->path().filename().string()));
        return files;
    }

    // Nobody else opens sockets meanwhile: the library takes connections in one after the other, and asks here each time.
    static void dismissOne() {
        int idlest = -1;
        std::uint32_t longest = 0;
        for (const int one : openFiles()) {
            tcp_info info{};
            socklen_t size = sizeof info;
            if (getsockopt(one, IPPROTO_TCP, TCP_INFO, &info, &size) != 0 || info.tcpi_state != TCP_ESTABLISHED) continue;
            if (info.tcpi_last_data_sent >= longest) idlest = one, longest = info.tcpi_last_data_sent;
        }
        ::shutdown(idlest, SHUT_RDWR);  // its thread notices that at once
    }

    // The library keeps all lines of a request's head, and some send them without end. Others begin large posts by many connections, and
    // leave them so: then those go from which nothing has come for the longest time.
    static void dismissEndless() {
        struct Info : tcp_info {
            std::uint64_t pace, mostPace, acknowledged, received;  // the system tells more than its header knows
        };
        constexpr std::uint64_t longest = 32u << 20, plenty = 512u << 20;  // bytes of one connection, and of all together
        std::multimap<std::uint32_t, std::pair<int, std::uint64_t>, std::greater<>> silent;
        std::uint64_t together = 0;
        for (const int one : openFiles()) {
            Info info{};
            socklen_t size = sizeof info;
            if (getsockopt(one, IPPROTO_TCP, TCP_INFO, &info, &size) != 0 || info.tcpi_state == TCP_LISTEN) continue;
            if (info.received > longest) ::shutdown(one, SHUT_RDWR);
            silent.emplace(info.tcpi_last_data_recv, std::pair(one, info.received));
            together += info.received;
        }
        for (auto at = silent.begin(); together > plenty; ++at) {
            ::shutdown(at->second.first, SHUT_RDWR);
            together -= at->second.second;
        }
    }

    httplib::ThreadPool threads_{most};
    std::atomic<int> taken_ = 0;
    std::atomic<bool> ended_ = false;
    std::thread guard_{[this] {
        for (int rounds = 0; !ended_; std::this_thread::sleep_for(std::chrono::milliseconds(100))) {
            dismissEndless();
            if (++rounds % 100 == 0) malloc_trim(0);  // gives back what they had filled
        }
    }};
};

// The game server, which answers one request at a time: more cores make it no faster, and nobody takes all of them.
class GameServer {
public:
    explicit GameServer(const Options& options)
        : folder_(std::filesystem::absolute(options.database).parent_path()),
          server_(options.database, localserver::packagedContent(files_), options.siteKey) {
        server_.playsWorld = options.world;
        server_.hasTime = [this] { return turn_->took() < step || answering_.waiting() == 0; };
        server_.letOthersGo = [this] {
            localserver::Turn& mine = *turn_;
            if (mine.tookInAll() > patience) return false;
            mine.letOthersGo();
            turn_ = &mine;
            return true;
        };
    }

    // A post has a body.
    void answer(const std::string& address, const std::optional<std::string>& body, httplib::Response& response) {
        const double expected = std::min(mostExpected, forAByte * static_cast<double>(address.size() + (body ? body->size() : 0)));
        response.status = 503;  // whoever gets no turn asks again
        std::optional<base::Value> batch;
        if (body) {
            const localserver::Turn turn(reading_, "", expected);
            if (!turn) return;
            batch = localserver::readBatch({.address = address, .form = form(*body)});
            if (!batch) {
                response.status = 400;
                return;
            }
        }
        localserver::Turn turn(answering_, batch ? server_.whoAsks(*batch) : "", expected);
        if (!turn) return;
        turn_ = &turn;
        const std::int64_t now = time_.sinceEpoch();
        lookAfterGuests(now);
        const platform::HttpAnswer given = batch ? server_.answer(*batch, now) : server_.answer({.address = address}, now).answer;
        response.status = given.status > 500 ? 503 : given.status;  // what is full isn't the player's own disk
        const bool isPicture = base::startsWith(given.body, "\x89PNG");
        response.set_content(given.body, isPicture ? "image/png" : "application/json;charset=UTF-8");
    }

    // All lies in the one file then: whoever copies it, or puts another one in its place, needs to know of no others.
    [[noreturn]] void end() {
        const localserver::Turn last(answering_, "", 0);
        base::guard("The log beside the players", [this] { server_.records.database.run("PRAGMA journal_mode=DELETE"); });
        std::_Exit(0);
    }

private:
    // They are free, and must not fill the disk for all others. Once a second is enough.
    void lookAfterGuests(std::int64_t now) try {
        if (std::exchange(lookedAfter_, now / 1000) == now / 1000) return;
        constexpr std::uintmax_t plenty = 1 << 30;
        auto& latest = server_.records.latestGuest;
        std::error_code unknown;
        const std::filesystem::space_info disk = std::filesystem::space(folder_, unknown);
        const std::uintmax_t least = std::min(plenty, disk.capacity / 10), enough = latest ? least + least / 10 : least;
        const bool isFull = !unknown && disk.available < enough;
        if (isFull != latest.has_value()) {
            latest = isFull ? std::optional(now / 1000 - 24 * 3600) : std::nullopt;
            base::Trace::write(
                base::LogLevel::warning,
                isFull ? "The disk is nearly full: make room. Guests who have come since yesterday have to wait. All others play on, but "
                         "once nothing fits any more, what they win is only on their own devices."
                       : "The disk has room for new guests again.");
        }
        server_.records.forgetIdleGuests(now);
    } catch (const platform::DatabaseError&) {  // it is full: the next one may have more luck
    }

    // Milliseconds. The end of a level takes a few. Weeks without a line take far more, and mustn't wait so much longer.
    static constexpr double forAByte = 1e-4, mostExpected = 50, step = 10, patience = 1000;

    const platform::Files files_{platform::packageFolder(), "."};
    const std::filesystem::path folder_;  // of the players
    localserver::Server server_;
    const base::RealTime time_;
    localserver::Turns reading_, answering_;
    localserver::Turn* turn_ = nullptr;  // whose answer is being made
    std::int64_t lookedAfter_ = 0;
};

// By Ctrl+C, a terminal that closes (unless "nohup" started this), or a machine that shuts down. No other thread may hear of it: call this
// before they begin.
void whenAskedToEnd(std::function<void()> end) {
    sigset_t requests;
    sigemptyset(&requests);
    for (const int one : {SIGINT, SIGHUP, SIGTERM}) {
        struct sigaction present {};
        sigaction(one, nullptr, &present);
        if (present.sa_handler != SIG_IGN) sigaddset(&requests, one);
    }
    pthread_sigmask(SIG_BLOCK, &requests, nullptr);
    std::thread([requests, end = std::move(end)] {
        int which = 0;
        sigwait(&requests, &which);
        end();
    }).detach();
}

}  // namespace

int main(int count, char** words) try {
    mallopt(M_ARENA_MAX, 1);  // else each thread keeps what it once needed
    const Options options = readOptions(count, words);
    localserver::PageFiles page(options.page, !options.alone, options.world);
    if (options.alone && !page.exists()) throw std::runtime_error("There is no page in " + options.page.string() + ".");
    std::optional<GameServer> game;
    if (!options.alone) game.emplace(options);

    const auto [server, port] = bind(options);
    httplib::Server& front = *server;
    front.new_task_queue = [] { return new Threads; };
    front.set_keep_alive_max_count(100);  // requests of one connection
    front.set_keep_alive_timeout(1);      // seconds: the library looks a hundred times a second at each that is silent
    front.set_tcp_nodelay(true);
    front.set_read_timeout(10);   // seconds without a byte: phones drive through tunnels
    front.set_write_timeout(30);  // likewise: a slow line has much on its way
    front.Get(".*", [&](const httplib::Request& request, httplib::Response& response) {
        if (const auto file = page.find(request.path, request.get_header_value("Accept-Encoding")))
            return handOut(*file, request, response);
        const bool isFile = std::filesystem::path(request.path).has_extension() && !base::contains(request.path, "/portraits/");
        if (game && !isFile) return game->answer(request.target, {}, response);
        response.status = 404;
    });
    front.Post(".*", [&](const httplib::Request& request, httplib::Response& response, const httplib::ContentReader& read) {
        constexpr std::size_t most = 16u << 20;
        constexpr std::chrono::minutes patience(5);  // a phone far out may have several levels to tell
        const auto end = std::chrono::steady_clock::now() + patience;
        std::string body;
        const bool isSensible = request.has_header("Content-Length") &&   // else it waits for one
                                !request.has_header("Content-Encoding");  // a few KB may unpack to all that fits
        const bool isWhole = isSensible && read([&](const char* bytes, std::size_t size) {
                                 body.append(bytes, size);
                                 return body.size() <= most && std::chrono::steady_clock::now() < end;
                             });
        if (game && isWhole) return game->answer(request.target, std::move(body), response);
        response.status = !game ? 404 : !isSensible || body.size() > most ? 400 : 503;  // the last one asks for it again
    });
    const std::string address = "http://" + nameOf(options.host) + ":" + std::to_string(port) + "/";
    if (options.open) openInBrowser(address);
    if (game) {
        whenAskedToEnd([&game] { game->end(); });
        std::printf("The game server listens at %s.\n", address.c_str());
    }
    if (page.exists()) std::printf("Play in a browser: %s\n", address.c_str());
    std::fflush(stdout);
    return front.listen_after_bind() ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
