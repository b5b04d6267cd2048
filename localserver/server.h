#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "localserver/commands.h"
#include "platform/http.h"

// The small game server. It keeps what players have earned and answers where the game needs an answer; the game itself is played
// on the device.
namespace localserver {

// What tests and developers let the server suffer.
struct Trouble {
    enum class Kind {
        none,
        refuse,          // the connection
        silent,          // takes the request and never answers; nothing was done
        cutShort,        // everything is done, but the answer breaks off
        dieAfterCommit,  // everything is done, and no answer comes
    } kind = Kind::none;
    std::int64_t delay = 0;   // of the answer, in milliseconds
    int httpStatus = 0;       // answers this, and does nothing
    int status = 0;           // commands get this one and are not carried out:
    std::string action = {};  // those of this name, or all
    int requests = 1;         // so many requests from now on
};

// 503 while it is still on its way to a page: who wants it asks again.
platform::HttpAnswer answerPicture(const std::optional<std::string>& picture);

// What a post brings. None where it can't be read, or is more than any game has to say. It needs no server: nobody has to wait for it.
std::optional<base::Value> readBatch(const platform::HttpRequest& request);

// A function of a request and the present time: no thread, no clock. Posts carry a field "batch", in the form or in the query:
//
//   {"commands": [{"action", "args", "token", …}], "authKey", "pickupMessages", "lastLoginTime", "deviceInfo", "values"}
//
// "values" is there for players whose login answer says "keepsValues": {"ps_coin": [120, 1893456000123], …} tells the present
// amount of each value that has changed since the last answered post, and when the device changed it: milliseconds of server
// time, but later with each change, and later than "lastChange" in the login's "liveness". They count before the commands; a post
// with values and no commands is fine, and one that has been here changes nothing.
//
// The player may have several devices open at once, and the values of all of them count (devices.h). Commands of one are refused when
// another one has logged in since, until it has logged in again; the game brings them once more before it does.
class Server {
public:
    // An empty path: in memory. With a key the server belongs to a site, which sends it as the "authKey" of what it does for its players.
    // They know each other from there, and what they buy is paid there.
    explicit Server(const std::filesystem::path& database, Content content = {}, std::string siteKey = {});

    platform::Http::LocalAnswer answer(const platform::HttpRequest& request, std::int64_t now);
    platform::HttpAnswer answer(const base::Value& batch, std::int64_t now, const Trouble& trouble = {});  // to a post that is read already

    std::string whoAsks(const base::Value& batch) const;  // as far as the batch itself tells

    // Between two commands of a batch: whether it may go on at once. Else all until then is kept, and others may have their turn. False
    // after that: what is left gets a status with which games bring it once more.
    std::function<bool()> hasTime = [] { return true; }, letOthersGo = [] { return false; };
    Trouble trouble{.requests = 0};
    bool playsWorld;  // answers whatever plays the networks and stores around a phone, see network.h; not for a site
    Records records;

private:
    platform::HttpAnswer answerGet(const std::string& address) const;
    std::string answerBatch(const base::Value& batch, std::int64_t now, const Trouble& trouble);
    bool isSite(const base::Value& batch) const;
    bool mayAsk(const Command& command, const std::string& inNameOf, const std::string& player, bool bySite) const;
    void findLostAnswers(Device& device, const base::Value& commands, std::int64_t now);
    void keepValues(Device& device, const base::Value& values);
    base::Value answerOnce(const base::Value& batch, const base::Value& command, Device& device, const base::Value& refusal,
                           std::int64_t now);
    base::Value carryOut(const base::Value& command, Device& device, bool bySite, std::int64_t now);
    void report(const std::string& line);

    const std::string siteKey_;
    const Content content_;
    int complaints_ = 0;  // in this request
};

}  // namespace localserver
