#pragma once
#include "localserver/commands.h"
#include "platform/files.h"

namespace localserver {

// The content that ships with the game, read when the server first needs it.
Content packagedContent(const platform::Files& files);

}  // namespace localserver
