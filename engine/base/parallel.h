// Runs loops on all cores, with one pool of threads for the whole process.
#pragma once

#include <cstddef>
#include <functional>
#include <vector>

namespace stage {

// Calls body(0) … body(count - 1), each once, in any order and on several threads, and returns when all are
// done. May be called within a body. Bodies should return errors; if one throws anyway because memory has run
// out, the rest are skipped and the caller gets the exception.
void parallel_for(size_t count, const std::function<void(size_t)>& body);

// Splits 0 … count into ranges of at least `grain` and calls body(begin, end) for each.
void parallel_ranges(size_t count, size_t grain, const std::function<void(size_t, size_t)>& body);

// How many threads a loop may use, including the caller's. Tests compare 1 with 8; 0 means one for each core.
size_t parallel_threads();
void set_parallel_threads(size_t threads);

// Sets results[i] to body(i).
template <class T, class Body>
std::vector<T> parallel_map(size_t count, Body&& body) {
    std::vector<T> results(count);
    parallel_for(count, [&](size_t i) { results[i] = body(i); });
    return results;
}

}  // namespace stage
