// Times of two things in one run, as ratios: other work on the machine slows down both.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

// Runs it once and keeps the shorter time, in milliseconds.
template <class Work>
void keep_best(double& best, Work&& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    auto end = std::chrono::steady_clock::now();
    best = std::min(best, std::chrono::duration<double, std::milli>(end - start).count());
}

// The best of several runs. `work` gives true when it failed.
template <class Work>
double best_time(Work&& work) {
    double best = 1e9;
    for (int i = 0; i < 15; ++i) {
        keep_best(best, [&] {
            if (work()) std::abort();
        });
    }
    return best;
}

// Prints how long something took, and tells whether that is at most so many times the other.
inline bool compare(const char* name, double time, double most, double other) {
    std::printf("%s: %.1f ms, %.2f times (at most %.0f)\n", name, time, time / other, most);
    return time <= most * other;
}
