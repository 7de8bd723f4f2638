/*
 * Looks up and stores shaped texts in two maps under one mutex, so that old entries can be dropped
 * a whole map at a time without tracking when each was used.
 */
#include "stage-text/layout/shape_cache.h"

namespace stage {

// Counts only the keys. What is kept for a character takes about ten times as much.
constexpr size_t max_bytes = 4 << 20;

std::shared_ptr<const ShapedText> ShapeCache::find(const std::string& key) {
    std::lock_guard lock(mutex_);
    if (const auto found = newer_.find(key); found != newer_.end()) return found->second;
    // Moves the node without copying its key. This can lift newer_bytes_ above the limit until the
    // next call of keep.
    auto node = older_.extract(key);
    if (node.empty()) return nullptr;
    newer_bytes_ += key.size();
    return newer_.insert(std::move(node)).position->second;
}

void ShapeCache::keep(std::string key, std::shared_ptr<const ShapedText> text) {
    std::lock_guard lock(mutex_);
    if (newer_bytes_ + key.size() > max_bytes) {
        older_ = std::move(newer_);
        newer_.clear();
        newer_bytes_ = 0;
    }
    newer_bytes_ += key.size();
    newer_.insert_or_assign(std::move(key), std::move(text));
}

void ShapeCache::clear() {
    std::lock_guard lock(mutex_);
    newer_.clear();
    older_.clear();
    newer_bytes_ = 0;
}

}  // namespace stage
