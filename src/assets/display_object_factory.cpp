#include "assets/display_object_factory.h"

#include "base/log.h"
#include "frame/ilog.h"

namespace assets {

void DisplayObjectFactory::addLibrary(std::shared_ptr<const stage::Library> library) { libraries_.push_back(std::move(library)); }

std::shared_ptr<stage::Clip> DisplayObjectFactory::find(const std::string& name) const {
    for (const auto& library : libraries_)
        if (auto clip = library->instance(name)) return clip;
    return nullptr;
}

stage::Picture DisplayObjectFactory::makeBitmapData(const stage::Library& library, std::string_view name) {
    const auto symbol = library.find(name);
    const auto* const part =
        symbol && !symbol->placements.empty() ? std::get_if<stage::PicturePart>(&symbol->placements.front().content) : nullptr;
    return part ? part->picture : stage::Picture();
}

stage::Picture DisplayObjectFactory::makeBitmapData(std::string_view name) const {
    for (const std::string& form : {std::string(name), std::string(name) + "_sd"})
        for (const auto& library : libraries_)
            if (const stage::Picture picture = makeBitmapData(*library, form)) return picture;
    log_.warning(".makeBitmapData: could not create class" + std::string(name), this);
    return {};
}

std::shared_ptr<stage::Clip> DisplayObjectFactory::makeMovieClip(std::string_view name) {
    std::shared_ptr<stage::Clip> clip;
    base::guard("the art of " + std::string(name), [&] {
        clip = find(std::string(name));
        if (!clip) clip = find(std::string(name) + "_sd");
    });
    if (!clip && missing_.emplace(name).second) log_.warning(".makeMovieClip: could not create class -> " + std::string(name), this);
    return clip;
}

}  // namespace assets
