#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "map/map_layout.h"
#include "stage/container.h"

namespace game {
class CorvaneContext;
}

namespace map {

// Shows one panel of the map, and slides to others. Its picture lies at the bottom. All else that belongs to a panel stands on its page
// and moves with it: dots, gates, the truck. There are two pages while it slides, else one.
class MapPanels : public base::Object {
public:
    using Arrived = base::Callback<void()>;
    static constexpr const char* MAP_PANEL_CHANGE_EVT = "map_panel_change";  // another one comes, and it is there

    explicit MapPanels(game::CorvaneContext& context) : context_(context) {}

    void open(stage::Container& map);  // a new map, without a page yet
    void close();                      // it is gone, and with it whatever was under way

    // The first panel shows at once, all others slide in. Calls back when the panel stands still; at once when it shows already, when
    // there is none, or when the map is on its way to another one.
    void panToLevel(std::string_view level, Arrived arrived = {});
    void panDirection(int panels, Arrived arrived = {});  // to the right, or to the left below 0
    void panToLocation(std::string_view land, Arrived arrived = {});
    bool isPanning() const { return target_ != current_; }
    // The next panel is still loading: whoever goes the other way now stays where he is.
    bool turnsBack(int panels) const { return isPanning() && shown_.page && !next_.page && (target_ > current_) == (panels < 0); }

    int getCurrPanelIndex() const { return current_; }  // from 0; -1 before the first one
    bool hasNeighbour(int panels) const { return has(current_ + panels) || turnsBack(panels); }
    int getPanelIndexForLevel(std::string_view level) const;
    stage::Container* sky() const { return sky_.lock().get(); }  // between pictures and pages; null without a map
    const MapPanel* panel() const;                               // that shows; null before the first one
    const std::shared_ptr<stage::Container>& page() const { return (next_.page ? next_ : shown_).page; }  // that shows, or comes
    std::vector<std::string> getMapImagesShown() const;

private:
    bool has(int index) const { return index >= 0 && index < static_cast<int>(panels_.size()); }
    void panTo(int index, Arrived arrived);
    void forgetOthers() const;
    void prepare();
    void slide(const std::shared_ptr<stage::Container>& ground);
    void stop();
    std::shared_ptr<stage::Container> makeGround(const MapPanel& panel) const;
    void addLife(stage::Container& ground, const std::string& clip) const;

    game::CorvaneContext& context_;
    std::vector<MapPanel> panels_;
    std::weak_ptr<stage::Container> grounds_, sky_, pages_;  // from the bottom up
    struct Sheet {
        std::shared_ptr<stage::Container> ground, page;
        void remove();
    };
    Sheet shown_, next_;
    int current_ = -1, target_ = -1;
    int journey_ = 0;  // whatever belongs to an older one comes too late
    std::vector<Arrived> arrived_;
};

}  // namespace map
