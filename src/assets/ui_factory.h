#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"
#include "stage/clip.h"

namespace assets {

class DisplayObjectFactory;

// The clips of screens and popups. A shared one is made when it is first asked for and is the same object ever after, with the
// frame, texts and children that its last user left. The factory holds it, so it outlives every container that it is put into.
class UiFactory : public base::Object {
public:
    explicit UiFactory(DisplayObjectFactory& factory) : factory_(factory) {}

    // By linkage name, "popup_store"; null when no library has it.
    std::shared_ptr<stage::Clip> getMovieClip(std::string_view id, bool skipLog = false);     // the shared one
    std::shared_ptr<stage::Clip> getNewMovieClip(std::string_view id, bool skipLog = false);  // for what shows several times at once
    void setMovieClip(std::string_view id, std::shared_ptr<stage::Clip> clip);                // the shared one from now on; null forgets it
    bool isMovieclipCached(const stage::DisplayObject* object) const;  // it is a shared one: nobody may take it apart

private:
    DisplayObjectFactory& factory_;
    std::map<std::string, std::shared_ptr<stage::Clip>, std::less<>> shared_;
};

}  // namespace assets
