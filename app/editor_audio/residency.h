// Keeps the samples in memory that the callback reads next: it must not wait for the disk.
#pragma once

#include <optional>

#include "editor_audio/mix/transport.h"
#include "editor_audio/mix/voices.h"

namespace app {

struct FilmRange {
    int64_t from = 0, to = 0;  // frames
    bool operator==(const FilmRange&) const = default;
};
// Around the playhead, behind the point where a loop begins anew, and around a playhead that fades out.
using HeldRanges = std::array<FilmRange, 3>;

// `latency` in seconds: what is heard now was read before.
HeldRanges ranges_to_hold(const Transport& transport, double position, std::optional<double> fading_position,
                          double latency);

class Residency {
  public:
    // Reads what the ranges have of the voices, then lets the callback use it.
    void hold(const VoiceListPtr& list, const HeldRanges& ranges);

  private:
    VoiceListPtr list_;
    std::array<std::vector<size_t>, 3> held_;  // voices
};

}  // namespace app
