#include "localserver/turns.h"

#include <algorithm>
#include <ctime>
#include <functional>
#include <utility>

namespace localserver {
namespace {

double processorTime() {
    timespec worked{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &worked);
    return static_cast<double>(worked.tv_sec) * 1e3 + static_cast<double>(worked.tv_nsec) / 1e6;
}

}  // namespace

bool Turns::take(const std::string& who, double expected) {
    constexpr std::size_t most = 200;
    std::unique_lock lock(mutex_);
    Visitor self{who, expected, least_};
    waiting_.push_back(&self);
    if (!isTaken_) callNext();
    const auto latest = [this](const Visitor* one) { return one->expected > 0 ? rankOf(*one) : -1; };
    if (waiting_.size() > most) call(std::ranges::max_element(waiting_, {}, latest), Answer::no);
    self.called.wait(lock, [&] { return self.answer != Answer::none; });
    return self.answer == Answer::yes;
}

void Turns::leave(double took) {
    const std::lock_guard lock(mutex_);
    taken_[served_] = timeOf(served_) + took;
    least_ += took / static_cast<double>(waiting_.size() + 1);  // what each of them might have had
    std::erase_if(taken_, [this](const auto& one) { return one.second <= least_; });
    callNext();
}

std::size_t Turns::waiting() {
    const std::lock_guard lock(mutex_);
    return waiting_.size();
}

double Turns::timeOf(const std::string& who) const {
    const auto known = taken_.find(who);
    return known == taken_.end() ? least_ : known->second;
}

void Turns::callNext() {
    const auto rank = [this](const Visitor* one) { return rankOf(*one); };
    const auto next = std::ranges::max_element(waiting_, std::greater(), rank);  // pages are compiled without min_element
    isTaken_ = next != waiting_.end();
    if (!isTaken_) return;
    served_ = (*next)->who;
    call(next, Answer::yes);
}

void Turns::call(Place which, Answer answer) {
    Visitor& one = **which;
    waiting_.erase(which);
    one.answer = answer;
    one.called.notify_one();
}

Turn::Turn(Turns& turns, std::string who, double expected)
    : turns_(turns), who_(std::move(who)), isMine_(turns.take(who_, expected)), began_(processorTime()) {}

Turn::~Turn() {
    if (isMine_) turns_.leave(took());
}

double Turn::took() const { return processorTime() - began_; }

void Turn::letOthersGo() {
    const double until = took();
    before_ += until;
    turns_.leave(until);
    turns_.take(who_, 0);
    began_ = processorTime();
}

}  // namespace localserver
