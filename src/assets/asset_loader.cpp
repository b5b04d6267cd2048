#include "assets/asset_loader.h"

#include <fmt/format.h>

#include <pugixml.hpp>

#include "assets/asset_groups.h"
#include "assets/cacheable_url_stream.h"
#include "assets/display_object_factory.h"
#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "platform/memory.h"
#include "platform/pictures.h"
#include "platform/window.h"

namespace assets {
namespace {

constexpr double densityOfImages = 2;  // those of the game have two pixels for each unit

std::string forLog(const LoadItem& item) { return item.url.substr(0, item.url.find('?')); }

// Runs on other threads, too. `name` is that in the package; what comes from elsewhere has none.
void read(const platform::Platform& platform, LoadItem& item, const std::string& bytes, const std::string& name = {}) {
    const platform::Files& files = *platform.files;
    item.bytes = bytes.size();
    switch (item.type) {
        case TYPE_TEXT:
        case TYPE_BINARY:
            item.data = bytes;
            break;
        case TYPE_ART:
            item.library = stage::Library::read(bytes, item.url, [&](int number, int width, int height) {
                return platform::comingAtlas(files, name + "." + std::to_string(number), width, height);
            });
            break;
        case TYPE_IMAGE:
            item.picture = name.empty() ? stage::Picture::whole(stage::readImage(bytes, item.url), densityOfImages)
                                        : platform::readPicture(files, name, bytes, densityOfImages);
            break;
        case TYPE_EXT_DOB:
            item.picture = stage::Picture::whole(stage::readImage(bytes, item.url));
            break;
        case TYPE_SOUND:
        case TYPE_MUSIC:
            item.sound = platform.sound->load(bytes, {}, item.type == TYPE_MUSIC);
            if (!item.sound) throw std::runtime_error("It is damaged, or no sound at all.");
            break;
        case TYPE_XML: {
            const auto document = std::make_shared<pugi::xml_document>();
            const pugi::xml_parse_result result = document->load_buffer(bytes.data(), bytes.size());
            if (!result) throw std::runtime_error(result.description());
            item.xml = document;
            break;
        }
    }
}

}  // namespace

AssetLoader::AssetLoader(frame::SystemContext& context) : context_(context), workers_(*context.platform->time) {
    constexpr std::int64_t second = 1000;
    if (!workers_.exact()) tidying_ = context.platform->timers->every(second, [this] { tidy(); });
}
AssetLoader::~AssetLoader() = default;

void AssetLoader::tidy() {
    keepSpinner();
    memory_.tidy();
    if (platform::memoryRanOut()) context_.mobileContext->nativeDialogManager->showNativeDialog("no_memory");
}

// Who waits must see it at once.
void AssetLoader::keepSpinner() {
    for (const auto& library : context_.dobFactory->libraries())
        for (const auto& atlas : library->atlasesOf(AssetGroups::SPINNER)) {
            if (atlas->packed() && atlas->here()) unpack({AssetGroups::SPINNER});
            atlas->drawn();
        }
}

void AssetLoader::load(LoadItem item, Listener listener) {
    helper.add(std::make_shared<Load>(Load{std::move(item), std::move(listener)}));
    wake();
}

void AssetLoader::loadText(std::string_view key, std::string_view url, Listener listener, bool downgradeError, bool skipCache) {
    load({.key = std::string(key), .url = std::string(url), .downgradeError = downgradeError, .skipCache = skipCache}, std::move(listener));
}

void AssetLoader::unpack(const std::vector<std::string>& symbols) {
    for (const std::string& symbol : symbols)
        for (const auto& library : context_.dobFactory->libraries())
            for (const auto& atlas : library->atlasesOf(symbol))
                if (atlas->packed()) workers_.add([atlas] { atlas->unpack(); }, {}, [atlas] { return atlas->here(); });
    wake();
}

void AssetLoader::prepare(const stage::Container& clip, const base::Hold& ready, bool isAwaited) {
    if (!context_.platform->window) return;
    struct Waiting {
        base::Hold spinner;
        platform::Timers::Timer late;
    };
    constexpr std::int64_t notWorthIt = 100;  // milliseconds
    const auto waiting = std::make_shared<Waiting>();
    const auto late = [this, waiting = waiting.get()] {
        if (!context_.assetGroups->game.titleCoversMap()) waiting->spinner = context_.assetGroups->showSpinner(Spinner::plain);
    };
    if (isAwaited) waiting->late = context_.platform->timers->after(notWorthIt, late);
    context_.platform->window->prepare(clip, base::whenAllLetGo([ready, waiting] {}));
}

void AssetLoader::beside(std::function<void()> work, platform::Workers::Then then) {
    workers_.add(std::move(work), std::move(then));
    wake();
}

void AssetLoader::showAgain(const std::shared_ptr<stage::Pixels>& picture, const base::Hold& ready) {
    memory_.stay(*picture);
    if (!picture->packed()) return;
    workers_.add([picture] { picture->unpack(); }, [ready](const std::string&) {}, [picture] { return picture->here(); });
    wake();
}

std::string AssetLoader::inPackage(std::string_view url) const {
    for (const std::string& name : {std::string(url), context_.mobileDeployPath + std::string(url)})
        if (context_.platform->files->exists(platform::Folder::package, name)) return name;
    return {};
}

void AssetLoader::wake() {
    if (turn_.running()) return;
    woken_ = context_.platform->time->sinceStart();
    turn_ = context_.platform->timers->after(0, base::on<&AssetLoader::work>(this));
}

void AssetLoader::work() {
    startAll();
    constexpr std::int64_t usual = 5;  // milliseconds; where a turn takes long, loading shall not take for ever
    workers_.run(std::max(usual, (context_.platform->time->sinceStart() - woken_) / 4));
    if (!workers_.idle()) wake();
}

void AssetLoader::startAll() {
    while (const std::shared_ptr<Load> load = helper.next())
        if (load->wanted()) load->isOnTheWeb() ? fetch(load) : readFromPackage(load);
}

// Only a package for pages tells how large its pictures are. Others are here.
stage::Picture AssetLoader::pictureToCome(const std::string& name) {
    const platform::Files& files = *context_.platform->files;
    if (!pictureSizes_) pictureSizes_ = base::parseJson(files.read(platform::Folder::package, "picture_sizes.json").value_or("{}"));
    const base::Value& size = (*pictureSizes_)[name];
    return size.size() == 0 ? stage::Picture() : platform::comingPicture(files, name, size[0].toInt(), size[1].toInt(), densityOfImages);
}

void AssetLoader::readFromPackage(const std::shared_ptr<Load>& load) {
    const platform::Files& files = *context_.platform->files;
    const std::string name = inPackage(load->item.url);
    if (load->item.mayCome) load->item.picture = pictureToCome(name);
    if (load->item.picture) return finish(*load);
    workers_.add(
        [load, name, &platform = *context_.platform] {
            const auto bytes = platform.files->read(platform::Folder::package, name);
            if (!bytes) throw std::runtime_error("The package has no such file.");
            read(platform, load->item, *bytes, name);
        },
        base::guarded(this,
                      [this, load](const std::string& error) {
                          finish(*load, error);
                          startAll();  // what the listener has asked for
                      }),
        [&files, name, isPicture = load->item.type == TYPE_IMAGE] {
            return isPicture ? platform::pictureIsHere(files, name) : files.here(name);
        });
}

void AssetLoader::fetch(const std::shared_ptr<Load>& load) {
    Load* const plain = load.get();  // the stream ends with it
    const auto end = [this, plain](const std::string& error) {
        const std::shared_ptr<Load> ended = helper.ended(plain);
        wake();
        finish(*ended, error);
    };
    load->stream = std::make_shared<CacheableURLStream>(
        context_, CacheableURLStream::Request{
                      .address = load->item.url,
                      .read = [this, plain](const std::string& bytes) { read(*context_.platform, plain->item, bytes); },
                      .complete = [end] { end({}); },
                      .failed =
                          [this, plain, end](const std::string& why) {
                              context_.log->info(".handleItem: retries failed -> " + forLog(plain->item), this);
                              end(why);
                          },
                      .triesAgain =
                          [this, plain](const std::string&, std::int64_t pause) {
                              context_.log->info(
                                  fmt::format(".handleItem: ({}) retrying {} in {} ms", ++plain->retries, forLog(plain->item), pause),
                                  this);
                          },
                      .progress =
                          [plain](const platform::HttpProgress& progress) {
                              plain->item.bytes = progress.loaded;
                              // 100 is for what has been read.
                              if (progress.total > 0) plain->item.percent = static_cast<int>(progress.loaded * 99 / progress.total);
                              plain->item.progressListener(plain->item);
                          },
                      .keep = assetCaching && !load->item.skipCache && (load->item.type == TYPE_TEXT || load->item.type == TYPE_IMAGE),
                      .retries = retries,
                  });
    load->stream->loadStream();
}

void AssetLoader::keep(const LoadItem& item) {
    if (item.picture) memory_.add(item.picture.pixels, !item.mayCome);
    if (!item.library) return;
    for (const auto& atlas : item.library->atlases()) memory_.add(atlas, false);
    context_.dobFactory->addLibrary(item.library);
}

void AssetLoader::finish(Load& load, const std::string& error) {
    if (!load.wanted()) return;
    LoadItem& item = load.item;
    item.error = error;
    item.percent = 100;
    if (!error.empty()) {
        const std::string line = ".handleError: asset could not be loaded -> " + forLog(item) + "  " + error;
        // Who has found no address for a file has said so.
        if (item.downgradeError || item.url.empty() || !reported_.insert(item.url).second)
            context_.log->info(line, this);
        else
            context_.log->error(line, this);
    } else if (context_.showResourceLoading) {
        context_.log->info(".handleComplete: " + item.url, this);
    }
    if (error.empty()) item.progressListener(item);
    keep(item);
    base::guard("the listener of " + item.key, [&] { load.listener(item); });
}

}  // namespace assets
