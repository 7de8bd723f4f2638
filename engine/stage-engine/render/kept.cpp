#include "stage-engine/render/kept.h"

#include <algorithm>

#include "stage-gpu/pool.h"

namespace stage {

KeptPtr KeptDrawings::keep(StageGpu& gpu, DrawnLayer drawn) {
    auto kept = std::make_shared<KeptDrawing>(KeptDrawing{std::move(drawn), false, ++uses_});
    if (!kept->drawn.picture) return kept;
    kept->counted = kept->drawn.picture.count_as_kept(gpu);
    all_.push_back(kept);
    if (*gpu.pool->kept > max_kept_bytes || all_.size() > purge_at_) make_room(*gpu.pool->kept);
    return kept;
}

const DrawnLayer* KeptDrawings::use(const KeptPtr& kept) {
    if (!kept || kept->gone) return nullptr;
    kept->used = ++uses_;
    return &kept->drawn;
}

// A little more than is needed, so that the next drawings needn't do it again.
void KeptDrawings::make_room(const std::atomic<uint64_t>& kept_bytes) {
    std::vector<KeptPtr> here;
    for (const std::weak_ptr<KeptDrawing>& one : all_)
        if (KeptPtr kept = one.lock(); kept && !kept->gone) here.push_back(std::move(kept));
    std::ranges::sort(here, {}, [](const KeptPtr& kept) { return kept->used; });
    auto oldest = here.begin();
    // The newest one stays: it may be shown again in this very frame.
    if (kept_bytes > max_kept_bytes)
        for (; kept_bytes > max_kept_bytes / 8 * 7 && oldest + 1 < here.end(); ++oldest)
            **oldest = {.drawn = {}, .gone = true};
    all_.assign(oldest, here.end());
    purge_at_ = 2 * all_.size() + 1024;
}

}  // namespace stage
