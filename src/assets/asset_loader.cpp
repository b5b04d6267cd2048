#include "assets/asset_loader.h"

#include <fmt/format.h>

#include <pugixml.hpp>

#include "assets/cacheable_url_stream.h"
#include "assets/display_object_factory.h"
#include "base/log.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace assets {
namespace {

constexpr std::int64_t timeEachTurn = 10;  // milliseconds, so that the spinner goes on turning
constexpr double densityOfImages = 2;      // those of the game have two pixels for each unit

std::string forLog(const LoadItem& item) { return item.url.substr(0, item.url.find('?')); }

}  // namespace

AssetLoader::AssetLoader(frame::SystemContext& context) : context_(context) {}
AssetLoader::~AssetLoader() = default;

void AssetLoader::load(LoadItem item, Listener listener) {
    helper.add(std::make_shared<Load>(Load{std::move(item), std::move(listener)}));
    wake();
}

void AssetLoader::loadText(std::string_view key, std::string_view url, Listener listener, bool downgradeError, bool skipCache) {
    load({.key = std::string(key), .url = std::string(url), .downgradeError = downgradeError, .skipCache = skipCache}, std::move(listener));
}

std::string AssetLoader::inPackage(std::string_view url) const {
    for (const std::string& name : {std::string(url), context_.mobileDeployPath + std::string(url)})
        if (context_.platform->files->exists(platform::Folder::package, name)) return name;
    return {};
}

void AssetLoader::wake() {
    if (!turn_.running()) turn_ = context_.platform->timers->after(0, base::on<&AssetLoader::work>(this));
}

void AssetLoader::work() {
    const std::int64_t end = context_.platform->time->sinceStart() + timeEachTurn;
    while (context_.platform->time->sinceStart() < end) {
        const std::shared_ptr<Load> load = helper.next();
        if (!load) return;
        if (load->wanted()) start(load);
    }
    wake();
}

void AssetLoader::start(const std::shared_ptr<Load>& load) {
    if (load->isOnTheWeb()) return fetch(load);
    const std::string name = inPackage(load->item.url);
    const auto bytes = context_.platform->files->read(platform::Folder::package, name);
    if (!bytes) return finish(*load, "The package has no such file.");
    std::string error;
    try {
        read(load->item, *bytes);
    } catch (...) {
        error = base::exceptionText();
    }
    finish(*load, error);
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
                      .read = [this, plain](const std::string& bytes) { read(plain->item, bytes); },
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

void AssetLoader::read(LoadItem& item, const std::string& bytes) const {
    item.bytes = bytes.size();
    switch (item.type) {
        case TYPE_TEXT:
        case TYPE_BINARY:
            item.data = bytes;
            break;
        case TYPE_ART:
            item.library = stage::Library::read(bytes, item.url);
            break;
        case TYPE_IMAGE:
            item.picture = stage::Picture::whole(stage::readImage(bytes, item.url), densityOfImages);
            break;
        case TYPE_EXT_DOB:
            item.picture = stage::Picture::whole(stage::readImage(bytes, item.url));
            break;
        case TYPE_SOUND:
            item.sound = context_.platform->sound->load(bytes, item.url);
            if (!item.sound) throw std::runtime_error("It is no sound.");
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
    if (item.library) context_.dobFactory->addLibrary(item.library);
    base::guard("the listener of " + item.key, [&] { load.listener(item); });
}

}  // namespace assets
