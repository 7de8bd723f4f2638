// The voices that the callback plays: clips with their samples, and a fast way to find those that are heard
// at a given time. All positions are in frames of 1/48,000 s.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "media/cut_fade.h"
#include "stage-media/audio/source_pcm.h"

namespace app {

using stage::PcmFrame;

inline constexpr int64_t mix_rate = 48'000;

struct PcmBuffer {
    std::span<const PcmFrame> frames;
    // Whether the frames are a mapped file. The callback may only read those that the engine has already
    // loaded.
    bool is_mapped = false;
    std::shared_ptr<const void> memory = nullptr;  // keeps the frames alive
};
using PcmBufferPtr = std::shared_ptr<const PcmBuffer>;

struct GainPoint {
    int64_t frame = 0;  // from the start of the voice
    float gain = 1;
    bool operator==(const GainPoint&) const = default;
};

struct PlayVoice {
    std::vector<GainPoint> gain_points = {};  // in strictly ascending order
    PcmBufferPtr pcm = nullptr;               // null until its sound has been made
    int64_t start = 0, length = 0;            // in the film
    int64_t source_offset = 0;                // the frame of its sound at which it starts
    int64_t fade_in = 0, fade_out = 0;
    float volume = 1;
    bool reverse = false;

    int64_t tail() const { return fade_out == 0 ? cut_fade : 0; }
    int64_t end() const { return start + length + tail(); }
};

// Ranges of a voice's frames that are in memory. Each has its first frame in the upper 32 bits and its end in
// the lower ones.
using ResidencyWindows = std::array<std::atomic<uint64_t>, 3>;

class VoiceList {
  public:
    VoiceList() = default;
    explicit VoiceList(std::vector<PlayVoice> list) : voices(std::move(list)), windows(voices.size()) {
        std::ranges::stable_sort(voices, {}, &PlayVoice::start);
        for (size_t i = 0; i < voices.size(); ++i) {
            if (i % group_size == 0) group_ends_.push_back(voices[i].end());
            group_ends_.back() = std::max(group_ends_.back(), voices[i].end());
        }
    }

    // Calls `each` with the index of every voice that is heard between two frames.
    template <class Each>
    void each_between(int64_t from, int64_t to, Each&& each) const {
        const auto behind = std::ranges::lower_bound(voices, to, {}, &PlayVoice::start);
        const size_t count = size_t(behind - voices.begin());
        for (size_t group = 0; group * group_size < count; ++group) {
            if (group_ends_[group] <= from) continue;
            const size_t end = std::min((group + 1) * group_size, count);
            for (size_t i = group * group_size; i < end; ++i) {
                if (voices[i].end() > from) each(i);
            }
        }
    }

    std::vector<PlayVoice> voices;  // sorted by start
    // The only member that still changes once the callback has the list.
    mutable std::vector<ResidencyWindows> windows;

  private:
    static constexpr size_t group_size = 32;
    std::vector<int64_t> group_ends_;  // the latest end in each group
};
using VoiceListPtr = std::shared_ptr<const VoiceList>;

// Carries a list to the callback and back to the engine, since the callback must not free it.
struct VoiceSet {
    static constexpr uint16_t faded_in = 480;

    explicit VoiceSet(VoiceListPtr voices)
        : list(std::move(voices)), fade_in(list->voices.size(), faded_in) {}

    const VoiceListPtr list;
    std::vector<uint16_t> fade_in;  // per voice, frames heard since its missing samples arrived
};

}  // namespace app
