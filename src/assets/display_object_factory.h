#pragma once
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "stage/library.h"

namespace frame {
class ILog;
}

namespace assets {

// Makes what is drawn in the art libraries, by linkage name. A library can be asked once it has been loaded: a single one, or by
// default all of them. "popup_store" may also be called "popup_store_sd" there. What nobody has is null, and stands in the log once
// unless `skipLog` is set.
class DisplayObjectFactory : public base::Object {
public:
    explicit DisplayObjectFactory(frame::ILog& log) : log_(log) {}

    void addLibrary(std::shared_ptr<const stage::Library> library);  // of two symbols with one name the first one counts

    const std::vector<std::shared_ptr<const stage::Library>>& libraries() const { return libraries_; }

    using Symbol = std::shared_ptr<const stage::Symbol>;
    Symbol getClass(std::string_view name, const stage::Library* library = nullptr, bool skipLog = false);  // what they are made from
    // Always a new one. Every symbol is a clip, also where only a container or any display object is asked for.
    std::shared_ptr<stage::Clip> makeMovieClip(std::string_view name, const stage::Library* library = nullptr, bool skipLog = false);
    std::shared_ptr<stage::Container> makeSprite(std::string_view name, const stage::Library* library = nullptr) {
        return makeMovieClip(name, library);
    }
    std::shared_ptr<stage::DisplayObject> makeDisplayObject(std::string_view name, const stage::Library* library = nullptr) {
        return makeMovieClip(name, library);
    }
    // Of a symbol that is a picture and nothing else. Empty when it is none.
    stage::Picture makeBitmapData(std::string_view name, const stage::Library* library = nullptr, bool skipLog = false);

private:
    frame::ILog& log_;
    std::vector<std::shared_ptr<const stage::Library>> libraries_;
    std::set<std::string, std::less<>> missing_;
};

}  // namespace assets
