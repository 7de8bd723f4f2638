// The sound clips of a timeline. Times are in seconds, and sound has 48,000 samples per second.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace stage {

constexpr int64_t sample_rate = 48000;

// A linear part of the mapping from the clip's time to the source's.
struct TimeSegment {
    bool looped = false;  // source times repeat within the loop range
    double loop_start = 0, loop_end = 0;
    double doc_start = 0, doc_end = 0;  // from the clip's start
    double src_start = 0, src_end = 0;  // runs backwards if src_end < src_start
    bool operator==(const TimeSegment&) const = default;
};

struct VolumePoint {
    double time = 0;  // from the clip's start
    double gain = 1;
    bool operator==(const VolumePoint&) const = default;
};

// Unknown larger values also mean `ChannelMatrix`.
enum class AudioEffectKind : uint32_t {
    LowShelf,       // frequency, gain
    HighShelf,      // frequency, gain
    Echo,           // time, mix
    Flanger,        // rate, depth
    Chorus,         // rate, depth
    HighPass,       // frequency
    LowPass,        // frequency
    Tremolo,        // rate, depth
    Vibrato,        // rate, depth
    Peaking,        // frequency, Q, gain
    Reverb,         // decay time, mix
    ChannelMatrix,  // left from left, left from right, right from left, right from right
};

struct AudioEffectSpec {
    AudioEffectKind kind = AudioEffectKind::LowShelf;
    double p1 = 0, p2 = 0, p3 = 0, p4 = 0;
    bool operator==(const AudioEffectSpec&) const = default;
};

struct TimelineClip {
    std::filesystem::path path;  // absolute
    std::vector<AudioEffectSpec> effects;
    std::vector<TimeSegment> time_map;      // if empty, the source plays linearly
    std::vector<VolumePoint> volume_curve;  // if empty, the volume is constant
    double source_in = 0, source_out = 0;
    double start = 0;  // in the timeline; if negative, the clip's beginning is cut off
    double speed = 1;
    double volume = 1;
    double pan = 0;  // -1 left … 1 right
    double fade_in = 0, fade_out = 0;
    uint32_t stream = 0;  // which audio stream of the file
    bool preserve_pitch = false;
    bool reverse = false;
    bool muted = false;
    bool operator==(const TimelineClip&) const = default;
};

using AudioTimeline = std::vector<TimelineClip>;

}  // namespace stage
