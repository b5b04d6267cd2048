#include "platform/workers.h"

#include "base/log.h"

namespace platform {

Workers::Workers(const base::TimeSource& time) : time_(time), exact_(dynamic_cast<const base::SteppedTime*>(&time) != nullptr) {}

void Workers::add(std::function<void()> work, Then then, Here here) {
    if (!then && exact_) return;
    jobs_.push_back(
        std::make_shared<Job>(Job{std::make_shared<Threads::Work>(Threads::Work{std::move(work)}), std::move(then), std::move(here)}));
    begins(*jobs_.back());
}

bool Workers::begins(Job& job) {
    if (job.here && !job.here()) return false;  // on a page, somebody else may have taken it meanwhile
    if (!job.begun) threads_.begin(job.work);
    return job.begun = true;
}

void Workers::run(std::int64_t milliseconds) {
    const std::int64_t end = time_.sinceStart() + milliseconds;
    for (std::size_t at = 0; at < jobs_.size() && time_.sinceStart() < end;) {
        const std::shared_ptr<Job> job = jobs_[at];
        const bool begun = begins(*job);
        if (begun && threads_.ended(*job->work, exact_)) {
            jobs_.erase(jobs_.begin() + static_cast<std::ptrdiff_t>(at));
            if (job->then) base::guard("what follows from work beside the game", [&] { job->then(job->work->error); });
        } else if (begun && job->then) {
            return;  // those behind it wait for their turn
        } else {
            ++at;
        }
    }
}

}  // namespace platform
