/*
 * Gives asset tests a temporary package directory and a headless platform whose system context
 * works on it. Tests write files or packed libraries into the directory, let the loader read them
 * while the platform steps, and then ask the store or the clip factory for the results. Log output
 * gathers in one string, so a test can check whether a warning came and how often.
 */
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "assets/asset_loader.h"
#include "assets/display_object_factory.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/encoding.h"
#include "frame/log.h"
#include "frame/system_context.h"
#include "stage/library.h"

namespace assets {

// A program with a package of its own that tests write files into.
struct AssetsTest : testing::Test {
    // A derived fixture can ship files from its own constructor, because this one has made the
    // directory by then.
    AssetsTest() {
        std::filesystem::create_directories(package);
        static_cast<frame::Log*>(context.log)->developer = [this](std::string_view line) { lines += std::string(line) + "\n"; };
    }
    ~AssetsTest() override { std::filesystem::remove_all(package); }

    void ship(const std::string& name, const std::string& bytes) const {
        // The name may contain folders, which are made first because an ofstream doesn't create
        // them. A file of the same name is overwritten.
        std::filesystem::create_directories((package / name).parent_path());
        std::ofstream(package / name, std::ios::binary) << bytes;
    }
    // A library of one screen; each symbol is one square of this size.
    static std::string library(std::initializer_list<std::pair<const char*, int>> symbols) {
        // The symbols share one opaque red atlas and show its top left corner, so the given size
        // comes back as the width of the clip and tells symbols apart.
        const auto atlas = std::make_shared<stage::Pixels>(64, 64, 0xffff0000);
        std::vector<std::shared_ptr<const stage::Symbol>> all;
        for (const auto& [name, size] : symbols) {
            const auto symbol = std::make_shared<stage::Symbol>(stage::Symbol{.linkageName = name});
            symbol->placements.push_back(
                {.name = "img", .poses = {{1, {}}}, .content = stage::PicturePart{{atlas, 0, 0, size, size, 1}, {}}});
            all.push_back(symbol);
        }
        return stage::packLibrary({stage::packScreen(all)});
    }
    // A picture of two red pixels.
    static std::string png() {
        return *base::base64Decode("iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4z8AARAAI/gH/xp559wAAAABJRU5ErkJggg==");
    }
    // The search goes on one character after each match, so overlapping matches count too: "aa" is
    // found twice in "aaa".
    static std::size_t count(std::string_view text, std::string_view part) {
        std::size_t found = 0;
        for (std::size_t at = text.find(part); at != std::string_view::npos; at = text.find(part, at + 1)) ++found;
        return found;
    }

    // The process id keeps test programs that run side by side apart. This has to be declared
    // before platform, which is initialised from it.
    const std::filesystem::path package = std::filesystem::temp_directory_path() / ("assets-" + std::to_string(getpid()));
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless(1, package);
    frame::SystemContext context{*platform};
    AssetLoader& loader = *context.assetLoader;
    SimpleAssets& store = *context.assetHash;
    UiFactory& clips = *context.uiFactory;
    std::string lines;  // warnings and errors in the log
};

}  // namespace assets
