#pragma once
#include "platform/files.h"

namespace platform {

// What ships with the game comes over the network, some at the start and the rest while somebody plays: the page's script fetches it
// (browser/package.js). All else lies in memory, and the page keeps it.
class PageFiles : public Files {
public:
    using Files::Files;
    // Throws `base::Coming` to work beside the game, which then goes on when the file has arrived. Everybody else waits.
    std::optional<std::string> read(Folder folder, std::string_view name) const override;
    bool exists(Folder folder, std::string_view name) const override;

    static bool isHere(int file);  // or can't be had
};

}  // namespace platform
