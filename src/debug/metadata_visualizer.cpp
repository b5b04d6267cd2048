#include "debug/metadata_visualizer.h"

#include "debug/debug_console.h"
#include "frame/system_context.h"

namespace debug {
namespace {

struct Field {
    const char* name;
    stage::Rect area;
    bool visible = true;
};
constexpr Field fields[] = {{"locations", {20, 20, 180, 150}},
                            {"levels", {20, 180, 180, 390}},
                            {"details", {210, 20, 530, 550}},
                            {"customers", {170, 20, 250, 150}, false},
                            {"recipes", {170, 180, 250, 390}, false}};

constexpr stage::Argb panelColour = 12303291, fieldColour = 0x444444, letterColour = 0xffffff;
constexpr double panelMargin = 10;

}  // namespace

MetadataVisualizer::MetadataVisualizer(frame::SystemContext& context) : context_(context), panel_(stage::Container::make("metadata")) {
    panel_->drawing.rectangle({panelMargin, panelMargin, context.viewW - 2 * panelMargin, context.viewH - 2 * panelMargin}, panelColour);
    panel_->visible = false;
    for (const Field& each : fields) {
        const auto field = stage::TextField::make({}, {.font = "Arial", .size = 20, .colour = letterColour});
        field->name = each.name;
        field->x = each.area.x;
        field->y = each.area.y;
        field->setField({0, 0, each.area.width, each.area.height});
        field->background = fieldColour;
        field->visible = each.visible;
        panel_->addChild(field);
    }
    context.debugLayer->addChild(panel_);
    context.stage->addEventListener(stage::events::keyUp, base::on<&MetadataVisualizer::keyReleased>(this));
}

MetadataVisualizer::~MetadataVisualizer() {
    context_.stage->removeEventListener(stage::events::keyUp, base::on<&MetadataVisualizer::keyReleased>(this));
    panel_->removeFromParent();
}

void MetadataVisualizer::initList(const std::vector<std::string>& locations) const {
    auto& list = *panel_->child<stage::TextField>("locations");
    for (const std::string& location : locations) list.appendText((list.text().empty() ? "" : "\n") + location);
}

void MetadataVisualizer::keyReleased(stage::Event& event) {
    const bool knowsTheWord = context_.dcon && context_.dcon->hasBeenOpened();
    if (event.character == U'`' && knowsTheWord && !context_.dcon->isShowing()) panel_->visible = !panel_->visible;
}

}  // namespace debug
