#pragma once
#include <cstdint>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"

namespace game {

class CorvaneContext;

// The road from the login to the first screen, as far as the start script "zestoriaCorvane" leaves it to the game. The script logs in
// and loads what the game needs; when all of it is there it raises "map.init".
class StartFlow : public base::Object {
public:
    explicit StartFlow(CorvaneContext& context);

    void logIn(const base::Hold& running);  // the script's step "corvaneLogin": held until player and content are there

private:
    template <auto part>
    base::Callback<void()> needed();  // calls this part of the start, which fails with it

    void preloadAssets();
    void beginLoading();
    bool tellComic();
    bool comicShows() const;
    void preloadSheets();
    void allLoaded();
    void initMap();
    void claimAge(const std::string& key, const base::Value& age);
    void loadGameLogic();
    void startBot();
    void finishFirstTime();
    void finishLoading();
    void play();
    void mapShown();
    void finishOnceWhole();
    void finish();

    CorvaneContext& context_;
    std::int64_t mapShownAt_ = 0;
    base::Hold titleShows_;  // and nothing opens below it
};

}  // namespace game
