// Mixes the tracks of a plan to stereo.
#include <algorithm>
#include <cerrno>
#include <cmath>

#include "stage-media/audio/plan.h"
#include "stage-media/audio/plan_clip.h"

namespace stage {
namespace {

// In frames, about 85 ms. Cancelling and releasing ended clips happen once per block.
constexpr int64_t block = 4096;

// Interpolates linearly between gain points. Samples must be requested in ascending order.
class GainCurve {
  public:
    // The binary search lets a block start deep in the curve without walking from its first point.
    // The points must be sorted by sample and outlive the curve, which only refers to them.
    GainCurve(const std::vector<GainPoint>& points, int64_t first) : points_(points) {
        next_ = size_t(std::ranges::upper_bound(points, first, {}, &GainPoint::sample) - points.begin());
    }
    double at(int64_t sample) {
        if (points_.empty()) return 1;
        while (next_ < points_.size() && points_[next_].sample <= sample) ++next_;
        // Outside the points, the nearest gain holds.
        if (next_ == 0) return points_.front().gain;
        if (next_ == points_.size()) return points_.back().gain;
        // `a` is at or before the sample and `b` strictly after it, so the divisor is never zero,
        // even when two points share a sample; the later one then wins. From gain 1 at 0 to gain 0
        // at 100, sample 25 gets 0.75.
        const GainPoint &a = points_[next_ - 1], &b = points_[next_];
        return a.gain + (b.gain - a.gain) * double(sample - a.sample) / double(b.sample - a.sample);
    }

  private:
    const std::vector<GainPoint>& points_;
    size_t next_;
};

void mix_clip(const PlanClip& plan, int64_t first, std::span<const PcmFrame> frames, StereoFrame* out) {
    const TimelineClip& clip = plan.clip;
    GainCurve curve(plan.volume, first);
    // Panning only lowers the opposite side: 0.5 halves the left and keeps the right, and 0 leaves
    // both full.
    double left = 1 - std::max(clip.pan, 0.), right = 1 + std::min(clip.pan, 0.);
    for (size_t j = 0; j < frames.size(); ++j) {
        // `rest` counts the frames after this one, so a fade-out ends at exactly 0 on the last
        // frame. A fade-in of 4 frames gives 0, 0.25, 0.5, 0.75, then full volume.
        int64_t i = first + int64_t(j), rest = plan.length - i - 1;
        double gain = clip.volume * curve.at(i);
        if (i < plan.fade_in) gain *= double(i) / double(plan.fade_in);
        if (rest < plan.fade_out) gain *= double(rest) / double(plan.fade_out);
        out[j].left += left * gain * frames[j].left;
        out[j].right += right * gain * frames[j].right;
    }
}

// Renders one block of the mix, before the master gain.
MediaResult<void> mix_block(AudioMixPlan& plan, int64_t first, std::vector<StereoFrame>& mix) {
    int64_t end = first + int64_t(mix.size());
    std::vector<StereoFrame> track(mix.size());
    std::vector<PcmFrame> frames;
    // Adds the collected track to the mix at its gain, then clears the buffer for the next track.
    auto close_track = [&](size_t index) {
        for (size_t i = 0; i < mix.size(); ++i) {
            mix[i].left += track[i].left * plan.track_gains[index];
            mix[i].right += track[i].right * plan.track_gains[index];
            track[i] = {};
        }
    };
    size_t current = 0;
    for (PlanClip& clip : plan.clips) {
        // Frees the process and disk space of a clip that has ended. Jumping back starts it again.
        if (clip.end() <= first) clip.source.reset();
        // For a block from 4096 to 8192 and a clip from 5000 to 6000, this renders 1000 frames
        // from the clip's own position 0 and adds them at index 904 of the track.
        int64_t from = std::max(first, clip.start), to = std::min(end, clip.end());
        if (from >= to) continue;
        if (clip.track != current) {
            close_track(current);
            current = clip.track;
        }
        frames.assign(size_t(to - from), {});
        TRY(render_clip(plan.ffmpeg, clip, from - clip.start, frames));
        mix_clip(clip, from - clip.start, frames, &track[size_t(from - first)]);
    }
    // No later clip triggers the closing of the last track. Without any tracks there is no gain to
    // look up.
    if (!plan.track_gains.empty()) close_track(current);
    return {};
}

}  // namespace

MediaResult<double> decode_audio_pcm(AudioMixPlan& plan, int64_t first, std::span<float> out) {
    int64_t count = int64_t(out.size() / 2), last;
    // The sum is tested for overflow before it is compared with the limit.
    if (__builtin_add_overflow(first, count, &last) || last > max_samples)
        return sound_error("출력 표본 범위");
    double peak = 0;
    for (int64_t done = 0; done < count; done += block) {
        if (plan.ffmpeg.cancel && plan.ffmpeg.cancel->cancelled()) return io_error(ECANCELED);
        std::vector<StereoFrame> mix(size_t(std::min(block, count - done)));
        TRY(mix_block(plan, first + done, mix));
        float* to = &out[size_t(done) * 2];
        for (StereoFrame frame : mix) {
            for (double value : {frame.left * plan.master_gain, frame.right * plan.master_gain}) {
                // Measured before clamping, so the result can exceed 1 and shows how far the mix
                // was over full scale.
                peak = std::max(peak, std::abs(value));
                *to++ = float(std::clamp(value, -1., 1.));
            }
        }
    }
    return peak;
}

MediaResult<void> stream_mix_to_encoder(AudioMixPlan& plan, ChildProcess encoder, double duration) {
    if (!encoder.has_input()) return sound_error("PCM 출력");
    if (!(std::isfinite(duration) && duration >= 0)) return sound_error("출력 구간");
    int64_t count = TRY(to_samples(duration));
    std::vector<float> frames;
    for (int64_t done = 0; done < count; done += block) {
        // The last block may be shorter: 1 s is 11 full blocks and one of 2944 frames.
        frames.resize(size_t(std::min(block, count - done)) * 2);
        TRY(decode_audio_pcm(plan, done, frames));
        std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(frames.data()), frames.size() * 4);
        if (!TRY(encoder.write(bytes))) break;  // ffmpeg's own error follows below
    }
    // ffmpeg reads until its input ends, so this must come before waiting for it to finish.
    encoder.close_input();
    return finish_ffmpeg(std::move(encoder));
}

}  // namespace stage
