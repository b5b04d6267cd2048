#pragma once
#include "platform/files.h"

namespace platform {

// What ships with the game comes over the network, some at the start and the rest while somebody plays: the page's script fetches it
// (browser/package.js). All else lies in memory, and the page keeps it.
class PageFiles : public Files {
public:
    using Files::Files;
    // Whoever reads what isn't here holds up the page until it is: only the start may, for a few small texts.
    std::optional<std::string> read(Folder folder, std::string_view name) const override;
    bool exists(Folder folder, std::string_view name) const override;
    bool here(std::string_view name, bool wants) const override;

    static int find(std::string_view name);  // the number by which the page's scripts know it; -1: there is none
};

// Gives the page the program that unpacks pictures (browser/unpack.cpp). They wait for it.
void startUnpacking(const Files& files);

}  // namespace platform
