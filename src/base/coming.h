#pragma once

namespace base {

// A file of the package that is still on its way, as pages bring them one by one. Thrown only to work that can be done again when it has
// arrived (`platform/workers.h`).
struct Coming {
    int file;
    static inline bool mayThrow = false;
};

}  // namespace base
