#include "platform/threads.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

#include "base/log.h"

namespace platform {

struct Threads::Crew {
    Crew() {
        for (unsigned i = std::clamp(std::thread::hardware_concurrency(), 2u, 5u); i > 1; --i)
            threads.emplace_back([this](const std::stop_token& ending) { run(ending); });
    }
    ~Crew() {
        const std::scoped_lock lock(mutex);
        waiting.clear();
        for (std::jthread& thread : threads) thread.request_stop();
    }

    void run(const std::stop_token& ending) {
        std::unique_lock lock(mutex);
        while (wake.wait(lock, ending, [this] { return !waiting.empty(); })) {
            // Let go of before the lock is: whatever ends with work that somebody waits for, ends on the main thread.
            const std::shared_ptr<Work> work = std::move(waiting.front());
            waiting.pop_front();
            lock.unlock();
            try {
                work->act();
            } catch (...) {
                work->error = base::exceptionText();
            }
            lock.lock();
            work->done = true;
            done.notify_one();
        }
    }

    std::mutex mutex;  // for what follows, and for `done` of the work
    std::condition_variable_any wake, done;
    std::deque<std::shared_ptr<Work>> waiting;
    std::vector<std::jthread> threads;
};

Threads::Threads() = default;
Threads::~Threads() = default;

void Threads::begin(std::shared_ptr<Work> work) {
    if (!crew_) crew_ = std::make_unique<Crew>();
    const std::scoped_lock lock(crew_->mutex);
    crew_->waiting.push_back(std::move(work));
    crew_->wake.notify_one();
}

bool Threads::ended(Work& work, bool waits) {
    std::unique_lock lock(crew_->mutex);
    if (waits) crew_->done.wait(lock, [&] { return work.done; });
    return work.done;
}

}  // namespace platform
