#include "base/coming.h"
#include "base/log.h"
#include "platform/browser_package.h"
#include "platform/workers.h"

namespace platform {

// There are no threads. The work is done some milliseconds each turn, and that whose file is still coming lets the others pass.
struct Workers::Threads {};

Workers::Workers(const base::TimeSource& time) : time_(time), exact_(dynamic_cast<const base::SteppedTime*>(&time) != nullptr) {}
Workers::~Workers() = default;

void Workers::add(std::function<void()> work, Then then) {
    if (!then && exact_) return;
    if (!then) then = [](const std::string&) {};  // it fetches what will show
    jobs_.push_back(std::make_shared<Job>(Job{std::move(work), std::move(then)}));
}

void Workers::run(std::int64_t milliseconds) {
    const std::int64_t end = time_.sinceStart() + milliseconds;
    for (std::size_t at = 0; at < jobs_.size() && (exact_ || time_.sinceStart() < end);) {
        const std::shared_ptr<Job> job = jobs_[at];
        if (job->waitsFor && !PageFiles::isHere(*job->waitsFor)) {
            ++at;
            continue;
        }
        job->waitsFor = {};
        base::Coming::mayThrow = true;
        try {
            job->work();
        } catch (const base::Coming& coming) {
            job->waitsFor = coming.file;
        } catch (...) {
            job->error = base::exceptionText();
        }
        base::Coming::mayThrow = false;
        if (job->waitsFor) continue;
        jobs_.erase(jobs_.begin() + static_cast<std::ptrdiff_t>(at));
        base::guard("what follows from work beside the game", [&] { job->then(job->error); });
    }
}

}  // namespace platform
