#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/object.h"
#include "stage/container.h"
#include "stage/text_field.h"

namespace frame {
class SystemContext;
}

namespace debug {

// A panel to look through lands and levels, which the key ` shows and hides for whoever has opened the console in this run, and closed it.
// Its lists are empty until somebody fills them.
class MetadataVisualizer : public base::Object {
public:
    explicit MetadataVisualizer(frame::SystemContext& context);
    ~MetadataVisualizer() override;

    void initList(const std::vector<std::string>& locations) const;

private:
    void keyReleased(stage::Event& event);

    frame::SystemContext& context_;
    const std::shared_ptr<stage::Container> panel_;
};

}  // namespace debug
