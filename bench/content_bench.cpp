// Reading all content of the game: 3.5 MB, as much as a hundred lands have.
#include <benchmark/benchmark.h>

#include "base/encoding.h"
#include "content/meta_data.h"
#include "frame/ilog.h"
#include "platform/files.h"

namespace {

// Takes the messages that reading content gives and drops them, so that no output is part of the
// measured time.
struct Quiet : frame::ILog {
    void info(std::string_view, const frame::Caller&, std::string_view) override {}
    void warning(std::string_view, const frame::Caller&, std::string_view) override {}
    void error(std::string_view, const frame::Caller&, std::string_view) override {}
};

// The shipped patches again and again, each time with other uids, until there is enough of them.
std::vector<std::string> muchContent() {
    const platform::Files files(platform::packageFolder(), {});
    std::vector<std::string> texts;
    std::size_t size = 0;
    // The size is looked at before a round, not within it, so the last copy is complete too, with
    // all five files, and the total ends somewhat above the limit.
    for (int copy = 0; size < 3500000; ++copy) {
        for (const char* name : {"strings_en_US", "base", "kitchen", "lands", "pictures"}) {
            base::Value json =
                base::parseJson(files.read(platform::Folder::package, "patches/" + std::string(name) + ".json").value_or("{}"));
            for (const auto& [sheet, rows] : json["content"]["objects"].entries())
                for (base::Value row : rows.items()) row.set("uid", row["uid"].text() + "_" + std::to_string(copy));
            texts.push_back(base::writeJson(json));
            size += texts.back().size();
        }
        if (size == 0) break;
    }
    return texts;
}

void readAllContent(benchmark::State& state) {
    // Static, because the library may call this function several times while it looks for a
    // fitting number of iterations. The texts are made just once.
    static const std::vector<std::string> texts = muchContent();
    std::size_t bytes = 0;
    for (const std::string& text : texts) bytes += text.size();
    Quiet log;
    for (auto _ : state) {
        // Each iteration starts with empty content. Parsing the patches is measured as well as
        // reading them, and so is freeing both.
        content::MetaData metaData(log);
        std::vector<content::Patch> patches;
        for (const std::string& text : texts) patches.push_back(content::Patch::read("patch", text));
        metaData.read(patches);
        // This uid comes from the first copy, see muchContent.
        benchmark::DoNotOptimize(metaData.find("land001_0"));
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(bytes) * state.iterations());
}
BENCHMARK(readAllContent)->Unit(benchmark::kMillisecond);

}  // namespace
