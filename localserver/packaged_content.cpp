#include "localserver/packaged_content.h"

#include <memory>

#include "base/encoding.h"
#include "base/log.h"
#include "content/patch.h"

namespace localserver {
namespace {

constexpr const char *controlFile = "patches/patch_control.json", *patchSet = "full";

// A damaged file is left out: the game finds out by itself, and says so where it can't do without.
base::OrderedMap<content::SheetData> merge(const platform::Files& files, const std::vector<std::string>& names) {
    std::vector<content::Patch> patches;
    for (const std::string& name : names)
        if (const auto bytes = files.read(platform::Folder::package, name))
            base::guard("the game server", [&] { patches.push_back(content::Patch::read(name, *bytes)); });
    return content::mergePatches(patches, [](const std::string& warning) { base::Trace::write(base::LogLevel::warning, warning); });
}

}  // namespace

Content packagedContent(const platform::Files& files) {
    Content content;
    content.patches.clear();
    const content::RowData set = merge(files, {controlFile})["Patches"].getRowData(patchSet);
    const auto add = [&](const std::string& name) { content.patches.push_back("patches/" + name + ".json"); };
    for (const std::string& name : set.getArray("list")) {
        add(name);
        if (name == "base") add("base_mobile");  // the game plays as on phones, everywhere
    }

    const auto sheets = std::make_shared<base::OrderedMap<content::SheetData>>();
    content.sheet = [&files, sheets, names = content.patches](std::string_view sheet) {
        if (sheets->empty()) *sheets = merge(files, names);
        base::Value rows = base::Value::record();
        if (const content::SheetData* data = sheets->find(sheet))
            for (const auto& [uid, row] : data->rows) rows.set(uid, row.values);
        return rows;
    };
    content.world = [&files, world = std::make_shared<base::Value>()] {
        if (const auto text = world->isNone() ? files.read(platform::Folder::package, "world.json") : std::nullopt)
            base::guard("world.json", [&] { *world = base::parseJson(*text); });
        return *world;
    };
    if (const auto text = files.read(platform::Folder::package, "config-app.json"))
        base::guard("config-app.json", [&] { content.testStoreReceipt = base::parseJson(*text)["testStoreReceipt"].text(); });
    content.picture = [&files](const std::string& name) {
        const std::string file = "deploy_ipad1/images/" + name + ".png";
        return files.here(file) ? std::optional(files.read(platform::Folder::package, file).value_or("")) : std::nullopt;
    };
    return content;
}

}  // namespace localserver
