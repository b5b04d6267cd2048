#include "platform/workers.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "base/log.h"

namespace platform {

struct Workers::Threads {
    Threads() {
        for (unsigned i = std::clamp(std::thread::hardware_concurrency(), 2u, 5u); i > 1; --i)
            threads.emplace_back([this](const std::stop_token& ending) { work(ending); });
    }
    ~Threads() {
        const std::scoped_lock lock(mutex);
        waiting.clear();
        for (std::jthread& thread : threads) thread.request_stop();
    }
    void work(const std::stop_token& ending);

    std::mutex mutex;  // for what follows, and for `done`
    std::condition_variable_any wake, done;
    std::deque<std::shared_ptr<Job>> waiting;
    std::vector<std::jthread> threads;
};

void Workers::Threads::work(const std::stop_token& ending) {
    std::unique_lock lock(mutex);
    while (wake.wait(lock, ending, [this] { return !waiting.empty(); })) {
        // Let go of before the lock is: whatever ends with a job that something follows from, ends on the main thread.
        const std::shared_ptr<Job> job = std::move(waiting.front());
        waiting.pop_front();
        lock.unlock();
        try {
            job->work();
        } catch (...) {
            job->error = base::exceptionText();
        }
        lock.lock();
        job->done = true;
        done.notify_one();
    }
}

Workers::Workers(const base::TimeSource& time) : time_(time), exact_(dynamic_cast<const base::SteppedTime*>(&time) != nullptr) {}
Workers::~Workers() = default;

void Workers::add(std::function<void()> work, Then then) {
    if (!then && exact_) return;
    const auto job = std::make_shared<Job>(Job{std::move(work), std::move(then)});
    if (job->then) jobs_.push_back(job);
    if (!threads_) threads_ = std::make_unique<Threads>();
    const std::scoped_lock lock(threads_->mutex);
    threads_->waiting.push_back(job);
    threads_->wake.notify_one();
}

void Workers::run(std::int64_t milliseconds) {
    const std::int64_t end = time_.sinceStart() + milliseconds;
    while (!jobs_.empty() && time_.sinceStart() < end) {
        const std::shared_ptr<Job> job = jobs_.front();
        {
            std::unique_lock lock(threads_->mutex);
            if (exact_) threads_->done.wait(lock, [&] { return job->done; });
            if (!job->done) return;
        }
        jobs_.pop_front();
        base::guard("what follows from work on a thread", [&] { job->then(job->error); });
    }
}

}  // namespace platform
