#pragma once
#include <string>
#include <vector>

#include "base/object.h"

namespace content {
struct LandVO;
struct NewspaperLandVO;
struct NewspaperTipsVO;
}  // namespace content
namespace game {
class CorvaneContext;
}

namespace newspaper {

// What the newspaper writes about.
class NewspaperModel : public base::Object {
public:
    explicit NewspaperModel(game::CorvaneContext& context) : context_(context) {}

    void connect();

    bool canPopupBeShown() const;
    bool hasShownInSession = false;

    const content::NewspaperTipsVO* getTipAndTricksItem() const;  // any of them; null without

    // The land that the player has come to, the one after it, and the newest of all. Null when there is none.
    const content::LandVO* getCurrentLandName() const;
    const content::LandVO* getNextLandName() const;
    const content::NewspaperLandVO* getNextLandInfo() const;
    const content::LandVO* getNewLandName() const;
    const content::NewspaperLandVO* getNewLandInfo() const;

private:
    std::vector<std::string> boardImages() const;

    game::CorvaneContext& context_;
    mutable std::string logged_;
};

}  // namespace newspaper
