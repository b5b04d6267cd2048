#include "assets/ui_factory.h"

#include "assets/display_object_factory.h"

namespace assets {

std::shared_ptr<stage::Clip> UiFactory::getMovieClip(std::string_view id, bool skipLog) {
    const auto known = shared_.find(id);
    if (known != shared_.end()) return known->second;
    auto clip = getNewMovieClip(id, skipLog);
    if (clip) shared_.emplace(id, clip);
    return clip;
}

std::shared_ptr<stage::Clip> UiFactory::getNewMovieClip(std::string_view id, bool skipLog) {
    return factory_.makeMovieClip(id, nullptr, skipLog);
}

void UiFactory::setMovieClip(std::string_view id, std::shared_ptr<stage::Clip> clip) {
    if (clip)
        shared_.insert_or_assign(std::string(id), std::move(clip));
    else
        shared_.erase(std::string(id));
}

bool UiFactory::isMovieclipCached(const stage::DisplayObject* object) const {
    const auto* const clip = dynamic_cast<const stage::Clip*>(object);
    const auto shared = clip ? shared_.find(clip->linkageName()) : shared_.end();
    return shared != shared_.end() && shared->second.get() == clip;
}

}  // namespace assets
