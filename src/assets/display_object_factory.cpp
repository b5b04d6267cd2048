#include "assets/display_object_factory.h"

#include "base/log.h"
#include "frame/ilog.h"

namespace assets {

void DisplayObjectFactory::addLibrary(std::shared_ptr<const stage::Library> library) { libraries_.push_back(std::move(library)); }

DisplayObjectFactory::Symbol DisplayObjectFactory::getClass(std::string_view name, const stage::Library* library, bool skipLog) {
    Symbol symbol;
    base::guard("the art of " + std::string(name), [&] {
        for (const std::string& form : {std::string(name), std::string(name) + "_sd"}) {
            if (library) symbol = library->find(form);
            for (std::size_t i = 0; !library && !symbol && i < libraries_.size(); ++i) symbol = libraries_[i]->find(form);
            if (symbol) return;
        }
    });
    if (!symbol && !skipLog && missing_.emplace(name).second) log_.warning(".getClass: could not create " + std::string(name), this);
    return symbol;
}

std::shared_ptr<stage::Clip> DisplayObjectFactory::makeMovieClip(std::string_view name, const stage::Library* library, bool skipLog) {
    const Symbol symbol = getClass(name, library, skipLog);
    return symbol ? stage::Clip::make(symbol) : nullptr;
}

stage::Picture DisplayObjectFactory::makeBitmapData(std::string_view name, const stage::Library* library, bool skipLog) {
    const Symbol symbol = getClass(name, library, skipLog);
    const auto* const part =
        symbol && !symbol->placements.empty() ? std::get_if<stage::PicturePart>(&symbol->placements.front().content) : nullptr;
    return part ? part->picture : stage::Picture();
}

}  // namespace assets
