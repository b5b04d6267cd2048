#pragma once
#include <filesystem>
#include <memory>

#include "platform/application.h"
#include "platform/files.h"

namespace platform {

// What `open` needs to know of the system that the game runs on.
void useMemoryWell();
std::filesystem::path ownFolder();  // where the game keeps what is its own
std::unique_ptr<Files> openFiles(std::filesystem::path package, std::filesystem::path own);
std::unique_ptr<Application> joinSystem(const base::TimeSource& time);
extern const char* const journalMode;  // by which databases make sure that a change counts whole

}  // namespace platform
