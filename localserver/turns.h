#pragma once
#include <condition_variable>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace localserver {

// Whose turn it is where only one can be served. Of those who wait, whoever has taken the least time goes first, with what he wants now. So
// somebody who asks for much, or by many connections at once, holds up mostly himself. Who has come earlier has an advantage that grows:
// else others could go first for ever.
class Turns {
public:
    // `expected`: so many milliseconds will it take, as far as anybody can tell; 0 for whoever goes on with what he has begun. False: too
    // many wait, and this one stands last. He has to come again.
    bool take(const std::string& who, double expected);
    void leave(double took);
    std::size_t waiting();  // so many

private:
    enum class Answer { none, yes, no };
    struct Visitor {
        const std::string& who;
        const double expected, came;  // when `least_` was so much
        Answer answer = Answer::none;
        std::condition_variable called{};
    };
    using Place = std::vector<Visitor*>::iterator;

    double timeOf(const std::string& who) const;
    double rankOf(const Visitor& one) const { return timeOf(one.who) + one.expected + one.came; }
    void callNext();
    void call(Place which, Answer answer);

    std::mutex mutex_;
    std::vector<Visitor*> waiting_;  // in the order in which they came
    bool isTaken_ = false;
    std::string served_;
    double least_ = 0;                     // whoever comes now is taken to have had so much
    std::map<std::string, double> taken_;  // by those who have had more
};

// One of this thread, until it ends. What counts is how long the thread works: an honest player isn't to blame for a busy machine.
class Turn {
public:
    Turn(Turns& turns, std::string who, double expected);
    ~Turn();
    explicit operator bool() const { return isMine_; }  // else there was none to be had
    double took() const;                                // since others were let go
    double tookInAll() const { return before_ + took(); }
    void letOthersGo();

private:
    Turns& turns_;
    const std::string who_;
    const bool isMine_;
    double began_, before_ = 0;
};

}  // namespace localserver
