/*
 * Turns a mix request into a checked AudioMixPlan whose clip times are whole samples.
 * plan_audio_mix first checks the gains and converts the clips, then measures with ffmpeg how far
 * each clip's sound is offset from the picture. That delay decides whether the clip can be read by
 * seeking and whether any of its sound falls inside it at all. Measured delays stay in a cache
 * that later calls share, because measuring starts one or more ffmpeg processes. TRY passes errors
 * upwards, so a single bad clip fails the whole plan.
 */
#include "stage-media/audio/plan.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <fstream>
#include <map>
#include <mutex>

#include "base/message.h"
#include "stage-media/audio/plan_clip.h"
#include "stage-media/source.h"
#include "stage-media/still/bytes.h"
#include "stage-media/video/description.h"
#include "stage-media/video/packets.h"

namespace stage {
namespace {

constexpr double loudest = 16;

MediaResult<void> check_gain(double gain) {
    // The negated form also rejects NaN, for which both comparisons are false.
    if (!(gain >= 0 && gain <= loudest)) return sound_error("음량은 0~16");
    return {};
}

// The result is sorted by output time and free of overlaps, though gaps may remain. The renderer's
// binary searches by out_end depend on this.
MediaResult<std::vector<PlanSegment>> plan_segments(const std::vector<TimeSegment>& time_map) {
    std::vector<PlanSegment> segments;
    for (const TimeSegment& piece : time_map) {
        PlanSegment segment;
        // Pieces that share an edge time round it to the same sample, so they still meet exactly.
        // A piece shorter than one sample fails here, which keeps source_position from dividing by
        // zero.
        SampleRange out = TRY(time_range_to_samples(piece.doc_start, piece.doc_end));
        segment.out_start = out.start;
        segment.out_end = out.end;
        segment.src_start = TRY(to_samples(piece.src_start));
        segment.src_end = TRY(to_samples(piece.src_end));
        segment.looped = piece.looped;
        if (piece.looped) {
            SampleRange loop = TRY(time_range_to_samples(piece.loop_start, piece.loop_end));
            segment.loop_start = loop.start;
            segment.loop_end = loop.end;
        }
        bool overlaps = !segments.empty() && out.start < segments.back().out_end;
        // A looped piece may begin at a negative source time, because SegmentReader wraps it into
        // the loop. The smaller end is tested since src_end comes first in a piece played
        // backwards.
        bool negative = !piece.looped && std::min(segment.src_start, segment.src_end) < 0;
        if (overlaps || negative) return sound_error("겹친 시간 대응 또는 반복 없는 음수 원본 시각");
        segments.push_back(segment);
    }
    return segments;
}

// If the pitch may change with the speed, the clip is just a linear mapping of time.
TimeSegment as_segment(const TimelineClip& clip) {
    TimeSegment segment;
    // Source 2 s to 6 s at speed 2 lasts 2 s, and reads from 6 s down to 2 s if reversed.
    segment.doc_end = (clip.source_out - clip.source_in) / clip.speed;
    segment.src_start = clip.reverse ? clip.source_out : clip.source_in;
    segment.src_end = clip.reverse ? clip.source_in : clip.source_out;
    return segment;
}

MediaResult<std::vector<GainPoint>> plan_volume(const std::vector<VolumePoint>& curve) {
    std::vector<GainPoint> points;
    for (const VolumePoint& point : curve) {
        int64_t sample = TRY(to_samples(point.time));
        // The time is tested as well as the sample, since -0.000005 s would round to sample 0.
        // Points that fall on the same sample are refused.
        if (!(point.time >= 0) || (!points.empty() && sample <= points.back().sample)) {
            return sound_error("음량 표본 시각은 0 이상이며 증가해야 한다");
        }
        TRY(check_gain(point.gain));
        points.push_back({sample, point.gain});
    }
    return points;
}

MediaResult<PlanClip> plan_clip(const TimelineClip& clip, size_t track) {
    // Infinity would pass as source_out without isfinite. For speed and pan the comparisons alone
    // keep out NaN and infinity.
    bool in_range = std::isfinite(clip.source_in) && clip.source_in >= 0 && std::isfinite(clip.source_out) &&
                    clip.source_out > clip.source_in && clip.speed >= 0.01 && clip.speed <= 100 &&
                    std::abs(clip.pan) <= 1;
    if (!in_range) return sound_error("원본 구간, 빠르기 또는 좌우 위치");
    TRY(check_gain(clip.volume));
    PlanClip plan;
    plan.clip = clip;
    plan.track = track;
    plan.start = TRY(to_samples(clip.start));
    // 10 s of source at speed 2 gives 5 s, or 240000 samples. Segments replace this value below.
    plan.length = TRY(to_samples((clip.source_out - clip.source_in) / clip.speed));
    if (!clip.time_map.empty() && (clip.speed != 1 || clip.reverse)) {
        return sound_error("시간 대응과 speed/reverse 중 하나만 지정한다");
    }
    plan.segments = TRY(plan_segments(clip.time_map));
    // Without pitch preservation a new speed becomes one mapped segment, which is rendered by
    // interpolation. The stored clip is reset because the segment now carries both speed and
    // direction.
    if (clip.time_map.empty() && !clip.preserve_pitch && clip.speed != 1) {
        plan.segments = TRY(plan_segments({as_segment(clip)}));
        plan.clip.speed = 1;
        plan.clip.reverse = false;
    }
    if (!plan.segments.empty()) plan.length = plan.segments.back().out_end;
    if (!(clip.fade_in >= 0 && clip.fade_out >= 0)) return sound_error("페이드 길이");
    plan.fade_in = TRY(to_samples(clip.fade_in));
    plan.fade_out = TRY(to_samples(clip.fade_out));
    plan.volume = TRY(plan_volume(clip.volume_curve));
    // Built only to report invalid effects now. render_clip builds them again for the decoder.
    TRY(build_clip_effects(clip.effects));
    return plan;
}

struct FirstPacket {
    std::optional<double> time;  // in seconds
    InputDescription input;
};

// Has ffmpeg list packets in the framecrc format and takes the earliest time among them. If the
// packets lack times it calls itself once more with generated ones, and makes_times prevents a
// third run.
MediaResult<FirstPacket> read_first_packet(const Ffmpeg& ffmpeg, const std::string& path,
                                           std::initializer_list<std::string_view> what,
                                           bool makes_times = false) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    pass_over_damage(command);
    if (makes_times) command.add({"-fflags", "+genpts"});
    // Sound and picture are read by separate runs and their times are then subtracted, so neither
    // run may shift its timestamps to zero.
    command.add({"-copyts"});
    add_media_input(command, path);
    command.add(what).add({"-f", "framecrc", "pipe:1"});
    PacketList list;
    command.error_head = 1 << 20;
    ChildExit exit = TRY(run_child_lines(command, [&](std::string_view line) { list.add_line(line); }));
    TRY(check_media_format(exit, path));
    if (!exit.succeeded()) return process_failure(last_error_lines(exit.error_text));
    if (list.lacks_times && !makes_times) return read_first_packet(ffmpeg, path, what, true);
    FirstPacket first;
    if (MediaResult<InputDescription> input = read_input_description(exit.error_head)) first.input = *input;
    for (const PacketEntry& packet : list.packets) {
        // A packet at 1024 ticks of 1/48000 s starts at about 0.021 s. The lower bound of 1 avoids
        // a division by zero.
        double time = double(packet.time) * list.tick_num / std::max(list.tick_den, 1u);
        first.time = std::min(time, first.time.value_or(time));
    }
    return first;
}

// Returns how much later the sound starts than the picture, or than the file if there is no picture.
MediaResult<double> read_delay(const Ffmpeg& ffmpeg, const std::string& path, uint32_t stream) {
    // Decodes a frame instead of copying a packet, so a stream that cannot be decoded fails here.
    MediaResult<FirstPacket> sound = read_first_packet(
        ffmpeg, path, {"-map", fill("0:a:{}", stream), "-frames:a", "1", "-c:a", "pcm_s16le"});
    const auto unusable = [&](std::string_view reason) {
        return sound_error(fill("소리 트랙이 없거나 손상됐다 ({} 트랙 {}): {}", path, stream, reason));
    };
    if (!sound) {
        const auto* process = std::get_if<MediaError::Process>(&sound.error().kind);
        return process ? unusable(process->text) : fail(sound.error());
    }
    if (!sound->input.has_sound(stream)) return unusable("표본율이 너무 낮다");
    if (!sound->time) return damaged_media();
    // If the file's start is unknown, the sound's own time stands in for it and the delay becomes
    // 0.
    double begin = sound->input.start.value_or(*sound->time);
    // The capital V passes over cover art. If the picture cannot be read, the file's start remains
    // the reference.
    if (sound->input.has_video) {
        // Reads several packets, since the first one in the file may not be the first one shown.
        MediaResult<FirstPacket> first =
            read_first_packet(ffmpeg, path, {"-map", "0:V:0", "-c", "copy", "-frames:v", "16"});
        if (first && first->time) begin = *first->time;
    }
    double delay = *sound->time - begin;
    // Tiny differences become exactly 0, because may_seek compares the delay with 0.
    return std::abs(delay) <= 1e-6 ? 0 : delay;
}

// Plans are rebuilt after each edit, while the files stay the same.
class DelayCache {
  public:
    MediaResult<double> find(const Ffmpeg& ffmpeg, const std::filesystem::path& path, uint32_t stream) {
        std::pair key(TRY(identify_file(path)), stream);
        {
            // The lock is not held while ffmpeg runs, so other lookups need not wait. Two threads
            // may therefore measure the same file at once. Failures are not stored and will be
            // tried again.
            std::lock_guard guard(lock_);
            if (auto known = delays_.find(key); known != delays_.end()) return known->second;
        }
        double delay = TRY(read_delay(ffmpeg, key.first.path, stream));
        std::lock_guard guard(lock_);
        if (delays_.size() >= 1000) delays_.clear();
        delays_[key] = delay;
        return delay;
    }

  private:
    std::mutex lock_;
    std::map<std::pair<FileIdentity, uint32_t>, double> delays_;
};

// ffmpeg can seek to the exact sample only in uncompressed sound at certain rates.
bool is_plain_wave(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    std::string head(36, '\0');
    in.read(head.data(), std::streamsize(head.size()));
    // Files with another chunk before "fmt " are refused too, which only costs them seeking.
    if (in.gcount() < 36 || !head.starts_with("RIFF") || head.substr(8, 8) != "WAVEfmt ") return false;
    ByteReader reader(head);
    reader.seek(20);
    uint16_t format = reader.u16();
    reader.skip(2);
    uint32_t rate = reader.u32();
    return (format == 1 || format == 3) && (rate == 44100 || rate == 48000);
}

// Seeking needs output and source to advance sample by sample from the same origin. Effects rule
// it out because they would miss the sound before the seek point. The delay must be set before
// this is called.
bool may_seek(const PlanClip& plan) {
    const TimelineClip& clip = plan.clip;
    return plan.segments.empty() && clip.speed == 1 && !clip.reverse && clip.effects.empty() &&
           plan.delay == 0 && is_plain_wave(clip.path);
}

}  // namespace

MediaResult<int64_t> to_samples(double seconds) {
    double samples = std::round(seconds * sample_rate);
    // Up to 2^52 a double holds every whole number exactly. NaN and infinity fail this test too.
    if (!(std::abs(samples) <= double(max_samples))) return sound_error("유효한 표본 시각이 필요하다");
    return int64_t(samples);
}

MediaResult<SampleRange> time_range_to_samples(double start, double end) {
    SampleRange range{TRY(to_samples(start)), TRY(to_samples(end))};
    if (start < 0 || range.start >= range.end) return sound_error("한 표본 이상의 양의 시간 구간");
    return range;
}

// Defaulted here rather than in the header, where PlanClip is still incomplete and the vector of
// clips could not be destroyed.
AudioMixPlan::AudioMixPlan() = default;
AudioMixPlan::AudioMixPlan(AudioMixPlan&&) noexcept = default;
AudioMixPlan& AudioMixPlan::operator=(AudioMixPlan&&) noexcept = default;
AudioMixPlan::~AudioMixPlan() = default;

MediaResult<void> check_sound(const Ffmpeg& ffmpeg, const std::filesystem::path& file) {
    TRY(read_delay(ffmpeg, file.native(), 0));
    return {};
}

MediaResult<AudioMixPlan> plan_audio_mix(const Ffmpeg& ffmpeg, const AudioMixRequest& request) {
    static std::atomic<uint64_t> serials = 0;
    static DelayCache delays;
    AudioMixPlan plan;
    plan.ffmpeg = ffmpeg;
    plan.serial = ++serials;
    plan.master_gain = request.volume;
    TRY(check_gain(request.volume));
    for (const AudioTrack& track : request.tracks) {
        TRY(check_gain(track.volume));
        plan.track_gains.push_back(track.volume);
    }
    // All clips are checked before the first delay is measured, so a wrong value is reported
    // without waiting for that.
    for (size_t track = 0; track < request.tracks.size(); ++track) {
        for (const TimelineClip& clip : request.tracks[track].clips)
            plan.clips.push_back(TRY(plan_clip(clip, track)));
    }
    for (PlanClip& clip : plan.clips) {
        clip.delay = TRY(delays.find(ffmpeg, clip.clip.path, clip.clip.stream));
        clip.seekable = may_seek(clip);
    }
    // Removed last, so muted clips are still checked. With a delay of 5 s and a source_out of 4 s,
    // the clip ends before its sound begins.
    std::erase_if(plan.clips, [](const PlanClip& clip) {
        return clip.clip.muted || clip.clip.source_out - clip.delay <= 0;
    });
    return plan;
}

}  // namespace stage
