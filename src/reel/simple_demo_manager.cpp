/*
 * Fetches scene scripts and hands their text to the animation parser. A script is named either at
 * the start or by the key event, and both ways lead through load() to putItem(), which gets the
 * text or the error. Problems go to the startup sequence while that is showing.
 */
#include "reel/simple_demo_manager.h"

#include "assets/asset_loader.h"
#include "assets/cms.h"
#include "base/text.h"
#include "reel/anim_parser.h"
#include "start/startup_sequence.h"

namespace reel {

// The counterpart of start(), which adds this same listener.
SimpleDemoManager::~SimpleDemoManager() {
    context_.dispatcher->removeKeyListener("next.demo", base::on<&SimpleDemoManager::watchNextDemo>(this));
}

void SimpleDemoManager::start(std::string first) {
    context_.dispatcher->addKeyListener("next.demo", base::on<&SimpleDemoManager::watchNextDemo>(this));
    // The start parameter wins over the argument. Both "intro" and "intro.xml" lead to
    // "xml/intro.xml".
    if (const std::string name = context_.parameters["xml"].text(); !name.empty())
        first = "xml/" + name + (base::endsWith(name, ".xml") ? "" : ".xml");
    if (!first.empty()) load(first);
}

void SimpleDemoManager::watchNextDemo(const std::string&, const base::Value& name) {
    context_.log->info(".watchNextDemo: loading " + name.text(), this);
    if (const std::string address = addressOf(name.text()); !address.empty()) load(address);
}

// A phone plays the script that its program was made with, also without a network.
std::string SimpleDemoManager::addressOf(const std::string& name) const {
    const std::string path = context_.getReelPath(name), packaged = "reel/" + name + ".xml";
    // Comes before the choice of a source, so a name without a path is turned down on a phone too.
    if (path.empty()) return {};
    if (context_.mobileVersion) return packaged;
    return context_.parameters["cmsUseAPI"].text() == "true" ? context_.cms->getFileUri(packaged) : path;
}

void SimpleDemoManager::load(const std::string& url) {
    // The cache is skipped, so a script that is named again is fetched anew.
    context_.assetLoader->load({.type = assets::TYPE_TEXT, .key = url, .url = url, .skipCache = true},
                               base::on<&SimpleDemoManager::putItem>(this));
}

void SimpleDemoManager::putItem(const assets::LoadItem& item) {
    std::string problem = item.error;
    if (problem.empty()) {
        context_.log->info(".putItem: processing " + item.url, this);
        if (!context_.animParser->processString(item.data)) problem = item.url + " is damaged";
    }
    // Or nobody would see why the game doesn't start.
    if (!problem.empty() && context_.startupSeq && context_.startupSeq->isStartupSequenceShowing())
        context_.startupSeq->fail(problem, "missing_files");
}

}  // namespace reel
