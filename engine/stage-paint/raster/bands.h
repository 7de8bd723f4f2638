// Draws prepared steps in bands of rows, on all cores.
#pragma once

#include "stage-paint/raster/blur.h"
#include "stage-paint/raster/steps.h"

namespace stage::raster {

// A sequence of steps, and which of them may be visible in each band.
struct Batch {
    static constexpr uint32_t max_steps = 64;
    uint32_t first = 0, count = 0;
    uint64_t* masks = nullptr;  // one for each band; bit i stands for step first + i
};

// The memory that a thread needs to draw a band.
struct Worker {
    explicit Worker(int32_t width) : cells(width) {}
    Cells cells;
    std::vector<std::vector<uint32_t>> layers;  // one for each level of open groups
};

template <class T>
class Pool {
  public:
    std::unique_ptr<T> take() {
        std::lock_guard lock(mutex_);
        if (free_.empty()) return nullptr;
        std::unique_ptr<T> one = std::move(free_.back());
        free_.pop_back();
        return one;
    }
    void give(std::unique_ptr<T> one) {
        std::lock_guard lock(mutex_);
        free_.push_back(std::move(one));
    }
    void clear() { free_.clear(); }

  private:
    std::mutex mutex_;
    std::vector<std::unique_ptr<T>> free_;
};

struct Plan {
    Steps& steps;
    Drawing* drawings;  // one for each step
    std::span<const Batch> batches;
    int32_t width;  // of the region
    Box target;     // where the target is in the region
    Pool<Worker>& workers;
    BlurMemory& blur;
    Supply supply;
    bool clear = false;  // clear the target first
};

// Finds out where each group draws.
void measure_groups(Plan& plan);
// Everything that is drawn. Groups must be measured first.
Box drawn_box(const Plan& plan);
void draw_plan(Plan& plan, const Canvas& target);

}  // namespace stage::raster
