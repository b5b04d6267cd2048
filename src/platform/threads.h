#pragma once
#include <functional>
#include <memory>
#include <string>

namespace platform {

// Do work beside the main thread, the first one first. Pages have none: there it is done when somebody looks for its end.
class Threads {
public:
    struct Work {
        std::function<void()> act;
        std::string error{};  // what it has thrown
        bool done = false;
    };

    Threads();
    ~Threads();  // waits only for what has begun
    void begin(std::shared_ptr<Work> work);
    bool ended(Work& work, bool waits);

private:
    struct Crew;
    std::unique_ptr<Crew> crew_;  // once there is work
};

}  // namespace platform
