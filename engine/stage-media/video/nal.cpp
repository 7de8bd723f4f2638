/*
 * Cuts an H.265 byte stream into units and gathers from them where the alpha is. NalSplitter keeps
 * an unfinished unit in pending_ between calls of feed, so a caller must end with finish to
 * receive the last one. AlphaLayerScan takes the layer from sequence parameters outside layer 0
 * and the kind from a message in layer 0.
 */
#include "stage-media/video/nal.h"

#include <cstring>

namespace stage {

bool NalSplitter::emit(size_t begin, size_t end, const OnUnit& on_unit) const {
    while (end > begin && pending_[end - 1] == 0) --end;
    // The zeros before a first start code leave nothing after trimming, which is no error.
    if (end == begin) return true;
    return end - begin >= 2 && on_unit({{pending_.data() + begin, end - begin}});
}

bool NalSplitter::feed(std::span<const uint8_t> bytes, const OnUnit& on_unit) {
    pending_.insert(pending_.end(), bytes.begin(), bytes.end());
    constexpr uint8_t start_code[] = {0, 0, 1};
    size_t begin = 0;
    while (const void* found =
               ::memmem(pending_.data() + searched_, pending_.size() - searched_, start_code, 3)) {
        size_t at = size_t(static_cast<const uint8_t*>(found) - pending_.data());
        if (!emit(begin, at, on_unit)) return false;
        begin = searched_ = at + 3;
    }
    pending_.erase(pending_.begin(), pending_.begin() + ptrdiff_t(begin));
    // A start code may be split between two calls, so the last two bytes are searched again. After
    // 40 01 07 00 00 the search resumes at index 3 and finds the code once 01 arrives.
    searched_ = pending_.size() < 2 ? 0 : pending_.size() - 2;
    return true;
}

bool NalSplitter::finish(const OnUnit& on_unit) {
    return emit(0, pending_.size(), on_unit);
}

bool AlphaLayerScan::add(NalUnit unit) {
    constexpr int sequence_parameters = 33, prefix_message = 39;
    constexpr uint8_t alpha_information = 165;
    if (unit.type() == sequence_parameters && unit.layer() != 0) {
        // The same layer may be announced repeatedly, but a second one is refused.
        if (layer && *layer != unit.layer()) return false;
        layer = uint8_t(unit.layer());
    }
    if (unit.type() != prefix_message || unit.layer() != 0) return true;
    std::span<const uint8_t> b = unit.bytes;
    if (b.size() < 3) return false;
    if (b[2] != alpha_information) return true;
    // The four bytes contain the use of the alpha, its bit depth of 8, and the values for transparent (0) and
    // opaque (255).
    constexpr uint8_t premultiplied = 16;
    if (b.size() < 8 || b[3] != 4 || (b[4] & ~premultiplied) || b[5] != 0 || b[6] != 127 || b[7] != 144) {
        return false;
    }
    kind = b[4] == premultiplied ? AlphaKind::Premultiplied : AlphaKind::Straight;
    return true;
}

}  // namespace stage
