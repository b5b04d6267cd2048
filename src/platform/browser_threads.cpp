#include "base/log.h"
#include "platform/threads.h"

namespace platform {

struct Threads::Crew {};

Threads::Threads() = default;
Threads::~Threads() = default;

void Threads::begin(std::shared_ptr<Work>) {}

bool Threads::ended(Work& work, bool) {
    try {
        work.act();
    } catch (...) {
        work.error = base::exceptionText();
    }
    return work.done = true;
}

}  // namespace platform
