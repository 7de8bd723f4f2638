// Renders a clip's sound sample by sample: linearly, backwards, with a time mapping, or stretched at the same
// pitch.
#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-media/audio/plan_clip.h"

namespace stage {
namespace {

constexpr int64_t grain = 480;  // 10 ms
constexpr int64_t grains_a_second = sample_rate / grain;
constexpr int64_t max_shift = 240;  // how far a piece may move to match the one before it

// Unlike %, gives a result from 0 to by - 1 for negative values too: -1 by 10 gives 9. Positions
// before a loop thus wrap to its end.
int64_t floor_mod(int64_t value, int64_t by) {
    int64_t rest = value % by;
    return rest < 0 ? rest + by : rest;
}

// A position between two samples of the source.
struct Position {
    int64_t frame;
    double fraction;
};

// Maps a clip sample linearly to the source, also beyond the segment's edges. With output 0 to 100
// and source 50 to 0, sample 25 gives -1250 / 100, which is -12 with rest -50. The correction
// makes this -13 and 50, so the position is frame 37 plus 0.5. The fraction is thus never
// negative. The product is taken in 128 bits because long times would overflow 64.
Position source_position(const PlanSegment& segment, int64_t out) {
    __int128 length = segment.out_end - segment.out_start;
    __int128 way = __int128(out - segment.out_start) * (segment.src_end - segment.src_start);
    __int128 whole = way / length, rest = way % length;
    if (rest < 0) --whole, rest += length;
    return {segment.src_start + int64_t(whole), double(rest) / double(length)};
}

// Reads single frames of a segment's source, and repeats them within its loop.
class SegmentReader {
  public:
    // Keeps references, so the source and the segment must outlive the reader.
    SegmentReader(const SourcePcm& source, const PlanSegment& segment, int64_t source_start)
        : source_(source), segment_(segment), source_start_(source_start) {}

    // Takes a frame counted from the start of the file, while the decoded sound begins at
    // source_start. In a loop from 100 to 200, frame 250 reads frame 150.
    PcmFrame operator()(int64_t frame) const {
        if (segment_.looped) {
            frame = segment_.loop_start +
                    floor_mod(frame - segment_.loop_start, segment_.loop_end - segment_.loop_start);
        }
        return source_.at(frame - source_start_);
    }

  private:
    const SourcePcm& source_;
    const PlanSegment& segment_;
    int64_t source_start_;
};

PcmFrame blend(PcmFrame a, PcmFrame b, double part) {
    return {float((1 - part) * a.left + part * b.left), float((1 - part) * a.right + part * b.right)};
}

// Builds the sound from pieces of 10 ms. Each starts where it best continues the one before.
class Stretcher {
  public:
    // The fitted starts are stored in the clip, not here, so they last from one render call to the
    // next.
    Stretcher(PlanClip& clip, int64_t source_start) : clip_(clip), source_start_(source_start) {}

    // Mixes the current piece, fading in, with the previous one, which runs on for another 10 ms
    // and fades out. Sample 600 lies 120 into piece 1, so it takes a quarter of that piece and
    // three quarters of piece 0, read 600 frames from its start. Piece 0 has nothing before it and
    // is used alone.
    MediaResult<PcmFrame> frame(const PlanSegment& segment, int64_t out) {
        int64_t index = out / grain, offset = out % grain, way = direction(segment);
        SegmentReader read(*clip_.source, segment, source_start_);
        PcmFrame current = read(TRY(grain_start(index)) + offset * way);
        if (index == 0) return current;
        PcmFrame continued = read(TRY(grain_start(index - 1)) + (offset + grain) * way);
        return blend(continued, current, double(offset) / grain);
    }

  private:
    static int64_t direction(const PlanSegment& segment) {
        return segment.src_end < segment.src_start ? -1 : 1;
    }

    // Returns the segment that contains a sample, or the next one if the sample is in a gap. A piece must
    // start at the same place whatever was rendered before.
    const PlanSegment& segment_at(int64_t out) const {
        auto found = std::ranges::upper_bound(clip_.segments, out, {}, &PlanSegment::out_end);
        return found == clip_.segments.end() ? clip_.segments.back() : *found;
    }

    // Each piece is fitted to the one before, so the earlier pieces of the same second are worked
    // out first. The first piece of a second takes its nominal place, which limits that chain to
    // 100 pieces and makes the result independent of where rendering began. Piece 250 is number 50
    // of second 2 and uses slot 0, while second 1 stays in slot 1 for the blend.
    MediaResult<int64_t> grain_start(int64_t index) {
        int64_t second = index / grains_a_second;
        GrainCache& cache = clip_.grains[size_t(second % 2)];
        if (cache.second != second) cache = {second, {}};
        size_t wanted = size_t(index % grains_a_second);
        while (cache.starts.size() <= wanted) {
            int64_t out = (second * grains_a_second + int64_t(cache.starts.size())) * grain;
            const PlanSegment& segment = segment_at(out);
            int64_t nominal = source_position(segment, out).frame;
            cache.starts.push_back(cache.starts.empty() ? nominal
                                                        : fit(segment, nominal, cache.starts.back()));
        }
        if (wanted >= cache.starts.size()) return sound_error("파형 시작점");
        return cache.starts[wanted];
    }

    // Compares the new piece with the continuation of the previous one and returns the start with
    // the smallest sum of squared differences. The 60 points, 8 samples apart, span one whole
    // piece.
    int64_t fit(const PlanSegment& segment, int64_t nominal, int64_t previous) const {
        constexpr int points = 60, spacing = 8;
        int64_t way = direction(segment);
        SegmentReader read(*clip_.source, segment, source_start_);
        PcmFrame reference[points];
        // Starts one grain into the previous piece, which is the part that frame() fades out under
        // the new one.
        for (int j = 0; j < points; ++j) reference[j] = read(previous + (grain + spacing * j) * way);

        double best_cost = INFINITY;
        int64_t best = 0;
        auto try_shift = [&](int64_t shift) {
            double cost = double(std::abs(shift)) * 1e-12;  // prefers the smallest shift if equal
            // Stops adding as soon as the shift can no longer win.
            for (int j = 0; j < points && cost < best_cost; ++j) {
                PcmFrame frame = read(nominal + shift + spacing * j * way);
                double left = double(frame.left) - reference[j].left,
                       right = double(frame.right) - reference[j].right;
                cost += left * left + right * right;
            }
            if (cost < best_cost) best_cost = cost, best = shift;
        };
        // Tries every fourth shift, then the neighbours of the best one. That takes at most 127
        // comparisons instead of 481.
        for (int64_t shift = -max_shift; shift <= max_shift; shift += 4) try_shift(shift);
        int64_t coarse = best;
        for (int64_t shift = coarse - 3; shift <= coarse + 3; ++shift) {
            // The best coarse shift may be at the limit itself, so its neighbours can lie outside.
            if (shift != coarse && std::abs(shift) <= max_shift) try_shift(shift);
        }
        return nominal + best;
    }

    PlanClip& clip_;
    int64_t source_start_;
};

// Returns how far the source must be decoded for the given samples of the clip.
int64_t needed_source(const std::vector<PlanSegment>& segments, int64_t first, int64_t last) {
    // A stretched piece may be moved by 240 samples and is read for up to 960, so it reaches 1200
    // past its nominal start. This margin covers that.
    constexpr int64_t stretch_reach = 4 * grain;
    int64_t end = 0;
    auto segment = std::ranges::upper_bound(segments, first, {}, &PlanSegment::out_end);
    for (; segment != segments.end() && segment->out_start < last; ++segment) {
        int64_t from = source_position(*segment, first).frame,  // samples in a gap belong to the next segment
            to = source_position(*segment, std::min(last, segment->out_end)).frame;
        // A loop is needed up to its end wherever reading begins. Elsewhere the larger position
        // counts, since a segment played backwards has its highest frame at the start.
        end = std::max(end, segment->looped ? segment->loop_end : std::max(from, to) + stretch_reach);
        first = segment->out_end;
    }
    return end;
}

MediaResult<void> render_mapped(PlanClip& clip, int64_t first, std::span<PcmFrame> out) {
    int64_t source_start = TRY(to_samples(clip.clip.source_in));
    Stretcher stretcher(clip, source_start);
    int64_t end = first + int64_t(out.size());
    // The pieces in a second are fitted from its start, and the first blends with the second before.
    int64_t fitted_from = std::max(first - first % sample_rate - sample_rate, int64_t(0));
    // If first is 120000, fitting starts at sample 48000. The needed end is counted from the start
    // of the file, but the decoded sound from source_in, hence the subtraction.
    TRY(clip.source->fill_to(needed_source(clip.segments, fitted_from, end) - source_start));
    auto segment = std::ranges::upper_bound(clip.segments, first, {}, &PlanSegment::out_end);
    // Samples in gaps between segments are not written and keep what the caller put there.
    for (; segment != clip.segments.end() && segment->out_start < end; ++segment) {
        int64_t from = std::max(first, segment->out_start), to = std::min(end, segment->out_end);
        // Interpolation changes the pitch along with the speed. At normal pace the fraction is 0,
        // so it copies the frames unchanged.
        bool stretched = clip.clip.preserve_pitch && !segment->at_pace();
        SegmentReader read(*clip.source, *segment, source_start);
        for (int64_t k = from; k < to; ++k) {
            PcmFrame& frame = out[size_t(k - first)];
            if (stretched) {
                frame = TRY(stretcher.frame(*segment, k));
            } else {
                Position at = source_position(*segment, k);
                frame = blend(read(at.frame), read(at.frame + 1), at.fraction);
            }
        }
    }
    return {};
}

MediaResult<void> render_linear(PlanClip& clip, int64_t first, std::span<PcmFrame> out) {
    int64_t end = first + int64_t(out.size());
    if (clip.clip.reverse) {
        // The first sample of a reversed clip is the last of its source, so starting at 0 decodes
        // everything. Nothing is forgotten, because later samples need earlier frames.
        TRY(clip.source->fill_to(clip.length - first));
        for (int64_t k = first; k < end; ++k) out[size_t(k - first)] = clip.source->at(clip.length - 1 - k);
        return {};
    }
    TRY(clip.source->fill_to(end));
    for (int64_t k = first; k < end; ++k) out[size_t(k - first)] = clip.source->at(k);
    // Keeps one second behind the current position for small steps back.
    clip.source->forget_before(first - sample_rate);
    return {};
}

// Reading on is faster than restarting, unless ffmpeg can seek in the file.
bool can_read_on(const PlanClip& clip, int64_t first) {
    constexpr int64_t worth_a_start = 5 * sample_rate;
    // Sound before the first kept frame can only be had by a new start. A seekable file is also
    // restarted when the target is more than 5 s past what has been decoded.
    if (!clip.source || first < clip.source->first()) return false;
    return !clip.seekable || first <= clip.source->end() + worth_a_start;
}

std::string filter_chain(int64_t start, int64_t end, double speed, int64_t silence, int64_t length,
                         bool padded) {
    std::string chain =
        fill("aresample=48000,atrim=start_sample={}:end_sample={},asetpts=N/SR/TB", start, end);
    // Speed 5 becomes 2, 2 and 1.25, and speed 0.3 becomes 0.5 and 0.6. The last factor equals the
    // remaining speed, so the division gives exactly 1 and the loop ends.
    while (speed != 1) {  // the filter accepts factors from 0.5 to 2
        double factor = std::clamp(speed, 0.5, 2.);
        chain += fill(",atempo={}", factor);
        speed /= factor;
    }
    if (silence >= 1) chain += fill(",adelay={}S:all=1", silence);
    // Padding lets effects run on to the clip's full length after the source has ended. The last
    // trim cuts whatever exceeds that length.
    if (padded) chain += fill(",apad=whole_len={}", length);
    return chain + fill(",atrim=end_sample={}", length);
}

}  // namespace

MediaResult<PcmRequest> plan_pcm_request(const Ffmpeg& ffmpeg, const PlanClip& plan, int64_t first) {
    const TimelineClip& clip = plan.clip;
    PcmRequest request;
    // Starts a second early, matching what render_linear keeps behind it.
    request.first = plan.seekable ? std::max(first - sample_rate, int64_t(0)) : 0;
    // Moves the clip's start onto the sound track's own time. With source_in 1 s and a delay of 3
    // s this is -2 s: decoding starts at sample 0 and, at speed 2, 1 s of silence goes in front.
    double source_start = clip.source_in - plan.delay;
    int64_t start = request.first + std::max(TRY(to_samples(source_start)), int64_t(0));
    // Seeks to a whole second at least one second early, and the trim then finds the exact sample.
    // A start of 250000 seeks to 4 s and trims 58000 samples.
    int64_t seek = plan.seekable && start / sample_rate >= 2 ? start / sample_rate - 1 : 0;
    int64_t end = std::max(TRY(to_samples(clip.source_out - plan.delay)), int64_t(0));
    double speed = plan.segments.empty() ? clip.speed : 1;
    int64_t silence = TRY(to_samples(std::max(-source_start / speed, 0.)));
    // With segments the source is decoded at its own speed over its whole range, since
    // render_mapped does the time mapping.
    int64_t length = plan.segments.empty() ? plan.length : TRY(to_samples(clip.source_out - clip.source_in));

    ChildCommand& command = request.command = make_ffmpeg_command(ffmpeg);
    pass_over_damage(command);
    command.add({"-v", "error", "-threads:a", "1", "-bitexact"});
    if (seek >= 1) command.add({"-ss", std::to_string(seek)});
    add_media_input(command, clip.path);
    command.add({"-map", fill("0:a:{}", clip.stream), "-af",
                 filter_chain(start - seek * sample_rate, end - seek * sample_rate, speed, silence,
                              length - request.first, !clip.effects.empty()),
                 "-ac", "2", "-ar", "48000", "-f", "f32le", "pipe:1"});
    command.output = true;
    return request;
}

MediaResult<void> render_clip(const Ffmpeg& ffmpeg, PlanClip& clip, int64_t first, std::span<PcmFrame> out) {
    // Mapped and reversed clips jump about in the source, so they decode it from the start, once,
    // and keep it. Linear clips may drop their decoder and start again near first.
    bool random = !clip.segments.empty() || clip.clip.reverse;
    if (random ? !clip.source : !can_read_on(clip, first)) {
        clip.source.reset();
        PcmRequest request = TRY(plan_pcm_request(ffmpeg, clip, random ? 0 : first));
        clip.source = TRY(SourcePcm::start(request, TRY(build_clip_effects(clip.clip.effects))));
    }
    return clip.segments.empty() ? render_linear(clip, first, out) : render_mapped(clip, first, out);
}

}  // namespace stage
