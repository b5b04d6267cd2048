#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "base/object.h"
#include "stage/container.h"
#include "stage/text_field.h"

namespace game {
class CorvaneContext;
}

namespace debug {

// Shows which places of a kitchen are taken, and moves machines, their buttons and the chef with the mouse or the arrow keys, while the
// kitchen stands still. What it shows as their place can be written into the content: "location" of a machine, "button_offset" of a button,
// "c_avatar_kitchen_pos" of the chef.
class PlacementToolUtil : public base::Object {
public:
    explicit PlacementToolUtil(game::CorvaneContext& context) : context_(context) {}
    ~PlacementToolUtil() override { setPlacementOn(false); }

    void setPlacementOn(bool on);
    bool placementOn() const { return catcher_ != nullptr; }
    void choose(const stage::Point& point);  // what lies there, on the stage; nothing keeps the present one
    void clear();
    void nudge(double x, double y);
    stage::Point place() const;  // of the present one, as the content has it

private:
    struct Item {
        std::weak_ptr<stage::DisplayObject> object;  // its level may end
        std::string said;                            // "Machine UID = m_grill"
        stage::Point offset{};                       // how far it stands from the place that its row names
    };
    Item itemAt(const stage::Point& point) const;
    void pressed(stage::Event& event);
    void moved(stage::Event& event);
    void showPlaces() const;
    void showTexts() const;

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> catcher_, panel_;  // takes all taps; the labels
    base::Hold kitchen_;
    Item current_;
    stage::Point grip_;
};

}  // namespace debug
