#include "reel/simple_demo_manager.h"

#include "base/text.h"
#include "platform/platform.h"
#include "reel/anim_parser.h"

namespace reel {

SimpleDemoManager::~SimpleDemoManager() {
    context_.dispatcher->removeKeyListener("next.demo", base::on<&SimpleDemoManager::watchNextDemo>(this));
}

void SimpleDemoManager::start() {
    context_.dispatcher->addKeyListener("next.demo", base::on<&SimpleDemoManager::watchNextDemo>(this));
    std::string first = context_.parameters["xml"].text();
    if (first.empty()) return;
    if (!base::endsWith(first, ".xml")) first += ".xml";
    run("xml/" + first);
}

void SimpleDemoManager::watchNextDemo(const std::string&, const base::Value& name) {
    context_.log->info(".watchNextDemo: loading " + name.text(), this);
    run("reel/" + name.text() + ".xml");
}

bool SimpleDemoManager::run(const std::string& file) {
    const auto script = context_.platform->files->read(platform::Folder::package, file);
    if (!script) {
        context_.log->error(".run: there is no script " + file, this);
        return false;
    }
    context_.log->info(".putItem: processing " + file, this);
    context_.animParser->processString(*script);
    return true;
}

}  // namespace reel
