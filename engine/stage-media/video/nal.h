// Splits an H.265 byte stream into units, and finds the alpha layer in them.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "stage-media/video/probe.h"

namespace stage {

// A unit with its two-byte header, but without start code and trailing zeros.
struct NalUnit {
    std::span<const uint8_t> bytes;
    int type() const { return bytes[0] >> 1 & 0x3f; }
    int layer() const { return (bytes[0] & 1) << 5 | bytes[1] >> 3; }
};

// Splits a byte stream at its start codes (00 00 01). Returns false if a unit is too short for its header or
// if `on_unit` returns false.
class NalSplitter {
  public:
    using OnUnit = std::function<bool(NalUnit)>;
    bool feed(std::span<const uint8_t> bytes, const OnUnit& on_unit);
    bool finish(const OnUnit& on_unit);

  private:
    bool emit(size_t begin, size_t end, const OnUnit& on_unit) const;
    std::vector<uint8_t> pending_;
    size_t searched_ = 0;  // no start code begins before this
};

// Collects what the units of the first frame say about the alpha layer.
struct AlphaLayerScan {
    std::optional<uint8_t> layer;
    std::optional<AlphaKind> kind;
    bool add(NalUnit unit);  // returns false if the unit isn't supported
    // If there is no alpha, neither is known.
    bool consistent() const { return layer.has_value() == kind.has_value(); }
};

}  // namespace stage
