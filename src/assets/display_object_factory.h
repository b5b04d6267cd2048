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

// Makes what is drawn in the art libraries, by linkage name. A library can be asked once it has been loaded. What none of them has
// is null, and stands in the log once.
class DisplayObjectFactory : public base::Object {
public:
    explicit DisplayObjectFactory(frame::ILog& log) : log_(log) {}

    void addLibrary(std::shared_ptr<const stage::Library> library);  // of two symbols with one name the first one counts

    // "popup_store", or "popup_store_sd" where there is no such symbol. Always a new object.
    std::shared_ptr<stage::Clip> makeMovieClip(std::string_view name);
    // Of a symbol that is a picture and nothing else. Empty when it is none.
    stage::Picture makeBitmapData(std::string_view name) const;
    static stage::Picture makeBitmapData(const stage::Library& library, std::string_view name);

private:
    std::shared_ptr<stage::Clip> find(const std::string& name) const;

    frame::ILog& log_;
    std::vector<std::shared_ptr<const stage::Library>> libraries_;
    std::set<std::string, std::less<>> missing_;
};

}  // namespace assets
