#include "platform/workers.h"

#include <algorithm>

#include "base/log.h"

namespace platform {

Workers::Workers(const base::TimeSource& time) : time_(time), exact_(dynamic_cast<const base::SteppedTime*>(&time) != nullptr) {}

Workers::~Workers() {
    const std::scoped_lock lock(mutex_);
    waiting_.clear();
    for (std::jthread& thread : threads_) thread.request_stop();
}

void Workers::add(std::function<void()> work, Then then) {
    if (!then && exact_) return;
    const auto job = std::make_shared<Job>(Job{std::move(work), std::move(then)});
    if (job->then) jobs_.push_back(job);
    if (threads_.empty())
        for (unsigned i = std::clamp(std::thread::hardware_concurrency(), 2u, 5u); i > 1; --i)
            threads_.emplace_back([this](const std::stop_token& ending) { this->work(ending); });
    const std::scoped_lock lock(mutex_);
    waiting_.push_back(job);
    wake_.notify_one();
}

void Workers::work(const std::stop_token& ending) {
    std::unique_lock lock(mutex_);
    while (wake_.wait(lock, ending, [this] { return !waiting_.empty(); })) {
        // Let go of before the lock is: whatever ends with a job that something follows from, ends on the main thread.
        const std::shared_ptr<Job> job = std::move(waiting_.front());
        waiting_.pop_front();
        lock.unlock();
        try {
            job->work();
        } catch (...) {
            job->error = base::exceptionText();
        }
        lock.lock();
        job->done = true;
        done_.notify_one();
    }
}

void Workers::run(std::int64_t milliseconds) {
    const std::int64_t end = time_.sinceStart() + milliseconds;
    while (!jobs_.empty() && time_.sinceStart() < end) {
        const std::shared_ptr<Job> job = jobs_.front();
        {
            std::unique_lock lock(mutex_);
            if (exact_) done_.wait(lock, [&] { return job->done; });
            if (!job->done) return;
        }
        jobs_.pop_front();
        base::guard("what follows from work on a thread", [&] { job->then(job->error); });
    }
}

}  // namespace platform
