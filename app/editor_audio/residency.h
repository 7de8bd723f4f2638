// Keeps the samples in memory that the callback will read next, because it must not wait for the disk.
#pragma once

#include <optional>

#include "editor_audio/mix/transport.h"
#include "editor_audio/mix/voices.h"

namespace app {

struct FilmRange {
    int64_t from = 0, to = 0;  // frames
    bool operator==(const FilmRange&) const = default;
};
// The ranges around the playhead, after the point where a loop restarts, and around a previous playhead that
// is still fading out.
using HeldRanges = std::array<FilmRange, 3>;

// `latency` is how many seconds pass between reading a sample and hearing it.
HeldRanges ranges_to_hold(const Transport& transport, double position, std::optional<double> fading_position,
                          double latency);

class Residency {
  public:
    // Loads the voices' samples within the ranges, then lets the callback read them.
    void hold(const VoiceListPtr& list, const HeldRanges& ranges);

  private:
    VoiceListPtr list_;
    std::array<std::vector<size_t>, 3> held_;  // indices of voices
};

}  // namespace app
