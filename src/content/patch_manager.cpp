/*
 * Chooses the patch files of a session, loads them one at a time and gives each finished list to
 * MetaData in one go. Lists wait in a queue whose front is the one in work. For each file, next
 * calls load, which reads the package or goes through fetch; take parses the bytes into the front
 * list, and leaveOut handles failures. Control comes back to next until no file is left, and
 * finish then publishes the content. The two commands at the end ask for more files by event or
 * store another set for the next start.
 */
#include "content/patch_manager.h"

#include <algorithm>
#include <utility>

#include "analytics/load_bi_tracking.h"
#include "assets/cacheable_url_stream.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/text_rows.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "start/startup_sequence.h"

namespace content {
namespace {

constexpr const char* ownSet = "patch_set";  // the player's choice

// A name that begins with "patches" counts as a whole path, so the complete names from
// getFullPatchList pass through next unchanged.
std::string inFolder(const std::string& name) { return base::startsWith(name, "patches") ? name : PatchManager::getPatchPath() + name; }

// Without these there is no game: whoever has no connection is told, and they are asked for until they come.
bool isEssential(const std::string& file) {
    // Parts with a slash match only once the folder stands before the name: "patches/base1.json"
    // is essential, "base1.json" alone isn't.
    constexpr std::string_view parts[] = {"patch_control", "strings_", "/base", "/lands", "/kitchen", "/pictures"};
    return std::any_of(std::begin(parts), std::end(parts), [&](std::string_view part) { return base::contains(file, part); });
}

// Names come from the server, the console and what the player has stored.
bool staysInFolder(const std::string& file) {
    return !base::contains(file, "..") && !base::contains(file, ":") && !base::contains(file, "\\");
}

}  // namespace

PatchManager::PatchManager(frame::SystemContext& context, MetaData& metaData, commands::IPlayerDataPersistence& values)
    : useGzip(context.useRealServer && context.loaderInfo["use_gzip"].truthy()), context_(context), metaData_(metaData), values_(values) {}

bool PatchManager::canLoad(const std::string& file) const { return staysInFolder(file) && has(inFolder(file)); }

bool PatchManager::has(const std::string& file) const {
    // Where addresses are looked up by getFileUri, an empty one means that there is no such file.
    return getFileUri ? !getFileUri(file).empty() : context_.platform->files->exists(platform::Folder::package, file);
}

PatchManager::Files PatchManager::getFullPatchList(const base::Value& fromServer) const {
    // A stored choice replaces the server's list as a whole; the two are never mixed.
    Files set = base::split(values_.getPlayerString(ownSet), ",");
    const bool chosen = !set.empty();
    if (!chosen)
        for (const base::Value& file : fromServer.items()) set.push_back(file.text());
    context_.log->info((chosen ? ".getPatchesListFromServer: SS 6 - using patch list: " : ".getPatchesListFromServer: SS 6 - patches = ") +
                           base::join(set, ","),
                       this);
    if (!context_.language.empty() && context_.language != "en_US") set = localizePatchStrings(set);

    // These come first whatever the set says. English texts lie beneath the translated ones that
    // follow, so a text without a translation still shows in English.
    Files files = {"patches/patch_control.json", "patches/strings_en_US.json"};
    for (const std::string& file : set) files.push_back(inFolder(file));
    // Renaming has to come last, since the search for translations looks for .json names. Where a
    // .gz is missing, load goes back to the .json.
    if (useGzip)
        for (std::string& file : files) file = base::replaceAll(file, ".json", ".gz");
    return files;
}

// English files give way to those in the player's language, and are left out where there are none.
PatchManager::Files PatchManager::localizePatchStrings(const Files& set) const {
    Files localized;
    // The main translation goes to the front, so that files of the set can still change its texts.
    if (std::string texts = "patches/strings_" + context_.language + ".json"; has(texts)) localized.push_back(std::move(texts));
    for (const std::string& file : set) {
        std::string own = base::replaceAll(file, "en_US", context_.language);
        // For "de_DE", "events_en_US.json" becomes "events_de_DE.json" and stays only if that
        // exists. A name without "en_US" comes out unchanged and is kept without a check.
        if (own == file || has(inFolder(own))) localized.push_back(std::move(own));
    }
    context_.log->info(".localizePatchStrings: SS 6.5 - patches = " + base::join(localized, ","), this);
    return localized;
}

void PatchManager::loadPatchList(Files files, base::Callback<void()> done) {
    if (context_.localDev) {  // where the base is in one piece
        std::replace(files.begin(), files.end(), std::string("patches/base1.json"), std::string("patches/base.json"));
        std::erase(files, "patches/base2.json");
    }
    clue("metadata_1");
    lists_.push_back({std::move(files), std::move(done)});
    // Only a list that finds the queue empty starts the work; finish starts the ones behind it.
    // The timer keeps `done` from being called inside this call, even for an empty list.
    if (lists_.size() == 1) turn_ = context_.platform->timers->after(0, base::on<&PatchManager::next>(this));
}

void PatchManager::clue(const char* clue) const {
    if (context_.animControl && context_.animControl->addClue) context_.animControl->addClue(clue);
}

void PatchManager::next() {
    List& list = lists_.front();
    // A name in loading_ means that a file has just ended, loaded or left out. It is cleared with
    // the report, so the start of the next list doesn't report it again.
    if (!loading_.empty()) {
        analytics::LoadBITracking(context_).trackDataLoadingEnd(std::exchange(loading_, ""));
        if (!list.files.empty()) clue("metadata_7");
    }
    if (list.files.empty()) return finish();
    const std::string file = inFolder(list.files.front());
    // The file leaves the list before it is loaded; a later retry knows it by the name it has
    // captured.
    list.files.erase(list.files.begin());
    context_.log->info("._loadNextPatch: loading patchfile: " + file, this);
    loading_ = getPatchPath() + file;
    analytics::LoadBITracking(context_).trackDataLoadingStart(loading_);
    load(file);
}

void PatchManager::load(std::string file) {
    clue(base::endsWith(file, ".gz") ? "metadata_2" : "metadata_3");
    if (!staysInFolder(file)) return leaveOut(file, "its name leads out of the folder");
    if (base::endsWith(file, ".gz") && !has(file)) file = base::replaceAll(file, ".gz", ".json");  // nobody has compressed it
    const std::string address = getFileUri ? getFileUri(file) : context_.urlPrefix + file;
    if (address.empty()) return leaveOut(file, "the server doesn't have it");
    // A full address is fetched and comes back through the stream's callbacks. Anything else is
    // read from the package and finished within this call.
    if (base::contains(address, "://")) return fetch(file, address);
    const auto bytes = context_.platform->files->read(platform::Folder::package, address);
    if (!bytes) return leaveOut(file, "the package doesn't have it");
    clue("metadata_4");
    try {
        take(file, *bytes);
    } catch (const std::exception& error) {
        return leaveOut(file, error.what());
    }
    next();
}

void PatchManager::fetch(const std::string& file, const std::string& address) {
    context_.log->info(".animate: loading " + address, this);
    const auto stream = stream_ = std::make_shared<assets::CacheableURLStream>(  // the next one may take its place in the call
        context_,
        assets::CacheableURLStream::Request{
            .address = address,
            .read = [this, file](const std::string& bytes) { take(file, bytes); },
            .complete = base::on<&PatchManager::next>(this),
            .failed = [this, file](const std::string& why) { leaveOut(file, why); },
            .triesAgain = [this, file] { context_.log->warning(".reloadJSON: error loading json, reloading patch: " + file, this); },
            .retries = isEssential(file) ? 0 : 3});
    clue("metadata_4");
    stream->loadStream();
}

void PatchManager::take(const std::string& file, const std::string& bytes) {
    const bool compressed = base::endsWith(file, ".gz");
    clue("metadata_5");
    try {
        lists_.front().read.push_back(Patch::read(file, bytes));
    } catch (const base::ParseError& error) {
        context_.log->error(
            (compressed ? ".parseJSON: error parsing JSON:" : ".handleFileLoaded: invalid patch file ") + std::string(error.what()), this);
        // Thrown on after logging, so that whoever passed the bytes in treats the file as failed;
        // load then calls leaveOut.
        throw;
    }
    if (compressed && context_.startupSeq) context_.startupSeq->incLoader(15);
    clue("metadata_6");
}

void PatchManager::leaveOut(const std::string& file, const std::string& why) {
    context_.log->error("!!!!!ERROR LOADING PATCH FILE!!!!!: " + file + " Error: " + why, this);
    // An essential file holds up the queue: next isn't called, so neither this list nor those
    // behind it finish until the dialog's callback has loaded it. Other files are skipped.
    if (isEssential(file))
        return context_.mobileContext->nativeDialogManager->showNativeDialog("missing_files", [this, file] { load(file); });
    context_.log->error(".reloadJSON: Failed too many times to load patch: " + file, this);
    next();
}

void PatchManager::finish() {
    clue("metadata_8");
    const List list = std::move(lists_.front());
    lists_.pop_front();
    // Columns are merged only among the files of one list. A row that a later list brings replaces
    // the earlier one whole, so it must name all its columns or a model in the same list.
    metaData_.read(list.read);
    if (context_.startupSeq) context_.startupSeq->incLoader(15);
    // This must stand before the event and `done`. A list that they add to an empty queue starts
    // itself, and one added behind others is already provided for; checking afterwards would
    // schedule next twice.
    if (!lists_.empty()) turn_ = context_.platform->timers->after(0, base::on<&PatchManager::next>(this));
    context_.dispatcher->dispatchKeyEvent("meta.data.ready");
    if (list.done) list.done();
}

void PatchManager::processPatchCommand(std::string_view names) {
    // A blank anywhere rejects the whole command. Otherwise "lands,events.json" gets ".json" added
    // to the first name only, and the names go out in an event; nothing is loaded here.
    if (names.empty() || base::contains(names, " ")) return;
    Files files;
    for (const std::string& name : base::split(names, ","))
        files.push_back(inFolder(name) + (base::contains(name, ".json") ? "" : ".json"));
    context_.dispatcher->dispatchKeyEvent("load.patches", base::join(files, ","));
}

void PatchManager::processPatchListCommand(std::string_view set) {
    Files files = metaData_.get<PatchesVO>(set).list;
    if (context_.mobileVersion && !files.empty()) {
        // Checked before anything is stored, so a refused set leaves the old choice in place.
        if (files.front() != "base") {
            context_.log->error(
                ".processPatchListCommand: can't set patch because the first file in the list is not 'base' - " + base::join(files, ","),
                this);
            return;
        }
        // The mobile changes go right behind the base, where they override it and the rest of the
        // set can override them: "base,lands" becomes "base,base_mobile,lands".
        files.insert(files.begin() + 1, "base_mobile");
    }
    context_.log->info(".processPatchListCommand: " + (files.empty() ? "null" : base::join(files, ",")), this);
    for (std::size_t i = 0; i < files.size(); ++i) context_.log->info(std::to_string(i + 1) + ". " + files[i], "");
    for (std::string& file : files) file += ".json";
    context_.log->info(".processPatchListCommand: setting patch set", this);
    // Stored without the folder, which getFullPatchList adds. An unknown set stores an empty text,
    // which brings the server's list back at the next start.
    values_.setPlayerString(ownSet, base::join(files, ","), true);
    context_.log->info(".processPatchListCommand: flushing queue", this);
    values_.executeQueuedCommandsNow();
    if (files.empty()) {
        context_.log->info("could not find set (" + std::string(set) + ") - patch list cleared - please restart the application", "");
        return values_.resetPatchlist();
    }
    context_.log->info("patch list set - please restart the application", "");
    for (std::string& file : files) file = inFolder(file);
    values_.setPatchlist(files);
}

}  // namespace content
