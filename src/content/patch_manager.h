#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"
#include "content/patch.h"
#include "platform/timers.h"

namespace assets {
class CacheableURLStream;
}
namespace commands {
class IPlayerDataPersistence;
}
namespace frame {
class SystemContext;
}

namespace content {

class MetaData;

// Which patch files make up the content of this player, and their way into the index. Files of the package are read at once; all
// others come from the web, and lie on the disk from then on.
class PatchManager : public base::Object {
public:
    using Files = std::vector<std::string>;  // "patches/lands.json", in the order in which they count

    PatchManager(frame::SystemContext& context, MetaData& metaData, commands::IPlayerDataPersistence& values);

    // The control file, the texts in English and in the player's language, and then what the server names, or what the player has
    // chosen in the console.
    Files getFullPatchList(const base::Value& fromServer) const;
    // Raises "meta.data.ready" when all of them are read: never inside this call. A second list waits for the first.
    void loadPatchList(Files files, base::Callback<void()> done = {});
    bool canLoad(const std::string& file) const;  // it is there, and its name stays in the folder

    // For the console: has "icecream,land2" loaded on top of what is there; makes a set of the Patches sheet the player's own, from the
    // next start on.
    void processPatchCommand(std::string_view names);
    void processPatchListCommand(std::string_view set);

    bool useGzip;  // asks for compressed files
    static std::string getPatchPath(std::string_view prefix = "") { return std::string(prefix) + "patches/"; }
    // The address of a file: on the web, or its name when the package has the same version; "" when the server doesn't list it. Unset:
    // below the base URL, and without one in the package.
    std::function<std::string(const std::string& file)> getFileUri;

private:
    struct List {
        Files files;
        base::Callback<void()> done;
        std::vector<Patch> read{};
    };
    bool has(const std::string& file) const;
    void clue(const char* clue) const;  // for error reports
    Files localizePatchStrings(const Files& set) const;
    void next();
    void load(std::string file);
    void fetch(const std::string& file, const std::string& address);
    void take(const std::string& file, const std::string& bytes);  // throws when it is no patch
    void leaveOut(const std::string& file, const std::string& why);
    void finish();

    frame::SystemContext& context_;
    MetaData& metaData_;
    commands::IPlayerDataPersistence& values_;
    std::deque<List> lists_;  // the first one is being loaded
    std::string loading_;     // for the records of how long it takes
    std::shared_ptr<assets::CacheableURLStream> stream_;
    platform::Timers::Timer turn_;
};

}  // namespace content
