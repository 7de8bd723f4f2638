#include "stage-engine/render/kept.h"

#include <algorithm>

#include "stage-gpu/pool.h"

namespace stage {

void KeptDrawings::begin_pass() {
    last_pass_ = std::exchange(this_pass_, uses_);
}

KeptPtr KeptDrawings::keep(StageGpu& gpu, DrawnLayer drawn) {
    auto kept = std::make_shared<KeptDrawing>(KeptDrawing{std::move(drawn), false, ++uses_});
    if (!kept->drawn.picture) return kept;
    kept->counted = kept->drawn.picture.count_as_kept(gpu);
    all_.push_back(kept);
    if (*gpu.pool->kept > gpu.pool->max_kept || all_.size() > purge_at_) make_room(*gpu.pool);
    return kept;
}

const DrawnLayer* KeptDrawings::use(const KeptPtr& kept) {
    if (!kept || kept->gone) return nullptr;
    kept->used = ++uses_;
    return &kept->drawn;
}

// Drawings that the last pass didn't use go first, then those that this pass has used already, both from the
// oldest on. Those that this pass still needs go last, beginning with the one needed latest.
std::pair<int, int64_t> KeptDrawings::turn_to_go(const KeptPtr& kept) const {
    const int64_t used = int64_t(kept->used);
    if (kept->used <= last_pass_) return {0, used};
    return kept->used > this_pass_ ? std::pair(1, used) : std::pair(2, -used);
}

// Frees slightly more than necessary, so that the next drawings don't have to do it again.
void KeptDrawings::make_room(const GpuPool& pool) {
    std::vector<KeptPtr> here;
    for (const std::weak_ptr<KeptDrawing>& one : all_)
        if (KeptPtr kept = one.lock(); kept && !kept->gone) here.push_back(std::move(kept));
    if (*pool.kept > pool.max_kept) {
        std::ranges::sort(here, {}, [this](const KeptPtr& kept) { return turn_to_go(kept); });
        for (const KeptPtr& kept : here) {
            if (*pool.kept <= pool.max_kept / 8 * 7) break;
            // The latest one stays, as it may be shown again in this very pass.
            if (kept->used != uses_) *kept = {.drawn = {}, .gone = true};
        }
        std::erase_if(here, [](const KeptPtr& kept) { return kept->gone; });
    }
    all_.assign(here.begin(), here.end());
    purge_at_ = 2 * all_.size() + 1024;
}

}  // namespace stage
