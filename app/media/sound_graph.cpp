/*
 * Turns sound clips into ffmpeg arguments: an input for each clip that reads little more than its
 * part of the file, and a graph that trims, changes, delays and mixes them. `source_range` feeds
 * both the input's arguments and the trim in `clip_chain`, so the two must keep agreeing on the
 * lead. The graph finds its inputs by number, so `clip_input_args` and `build_audio_mix_filter`
 * need the same clips in the same order.
 */
#include "media/sound_graph.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/message.h"
#include "base/saturate.h"
#include "media/cut_fade.h"
#include "stage-media/process.h"

namespace app {

using namespace stage;

namespace {

constexpr int64_t sample_rate = 48'000;

int64_t to_samples(double seconds) {
    return saturate<int64_t>(std::round(seconds * sample_rate));
}

// A speed of 8 is kept for a seam but becomes 4 for other clips. The lower limits also keep
// `heard_length` from dividing by zero.
double tempo(const AudioClip& clip) {
    return clip.seam ? std::clamp(clip.speed, 0.1, 10.0) : std::clamp(clip.speed, 0.25, 4.0);
}

double heard_length(const AudioClip& clip) {
    return clip.source_len / tempo(clip);
}

// The part of the file to read. It is slightly longer than what is heard, because changing the tempo drops
// some of the end, and a hard cut needs the sound after it.
struct SourceRange {
    double start, length;
    double lead;  // read before the start, since seeking isn't exact
};
SourceRange source_range(const AudioClip& clip) {
    // 0.06 s as heard, but at least 0.03 s of the file: at speed 2 this is 0.12 s, at speed 0.25
    // it is 0.03 s.
    const double more = std::max(0.06 * tempo(clip), 0.03);
    // Played in reverse, the start of the part is heard last, so the extra sound goes before it.
    // Near the start of the file there may be less of it.
    const double start = clip.reverse ? std::max(clip.source_in - more, 0.0) : clip.source_in;
    const double end = clip.source_in + clip.source_len + (clip.reverse ? 0 : more);
    return {start, end - start, std::clamp(start, 0.0, 0.5)};
}

// One filter can at most double or halve the tempo.
std::string tempo_filters(double tempo) {
    std::string filters;
    // A tempo of exactly 2 is left to the last filter: 4 gives "atempo=2" and then
    // "atempo=2.0000".
    for (; tempo > 2; tempo /= 2) filters += ",atempo=2";
    for (; tempo < 0.5; tempo *= 2) filters += ",atempo=0.5";
    if (std::abs(tempo - 1) > 0.001) filters += ",atempo=" + fixed_number(tempo, 4);
    return filters;
}

using GainPoint = std::array<double, 2>;

// Builds a binary search for the right points: ffmpeg refuses sums of several hundred terms, and would
// compute every term for each block.
std::string gain_expression(std::span<const GainPoint> points) {
    // Needs at least one point, and the points in order of time.
    const auto [time, value] = points.front();
    if (points.size() > 2) {
        // Both halves contain the middle point, or the line that leads to it would be lost. Three
        // points give two pairs.
        const size_t middle = points.size() / 2;
        return fill("if(lt(t,{}),{},{})", fixed_number(points[middle][0], 4),
                    gain_expression(points.first(middle + 1)), gain_expression(points.subspan(middle)));
    }
    const auto [next_time, next_value] = points.back();
    // Two points at the same time are a jump, and a single point is its own successor. Neither has
    // a slope to divide for.
    if (next_time <= time) return fixed_number(next_value, 4);
    // From 1 at 0 s to 0.5 at 1.5 s the slope is -0.333333.
    return fill("({}+(t-{})*{})", fixed_number(value, 4), fixed_number(time, 4),
                fixed_number((next_value - value) / (next_time - time), 6));
}

// Changes the volume in steps of 5 ms. It stays constant before the first point and after the last.
std::string gain_filter(std::span<const GainPoint> points) {
    if (points.empty()) return {};
    const auto [start, first] = points.front();
    const auto [end, last] = points.back();
    // 240 samples at 48 kHz are the 5 ms, as `eval=frame` computes the volume once for each block.
    // The quotes keep the commas of the expression from ending the filter.
    return fill(",asetnsamples=n=240:p=0,volume=volume='if(lt(t,{}),{},if(gte(t,{}),{},{}))':eval=frame",
                fixed_number(start, 4), fixed_number(first, 4), fixed_number(end, 4), fixed_number(last, 4),
                gain_expression(points));
}

std::string fade_filters(const AudioClip& clip, int64_t length) {
    const std::string in = clip.fade_in > 0 ? fill(",afade=t=in:d={}", fixed_number(clip.fade_in, 3))
                                            : fill(",afade=t=in:ns={}", cut_fade);
    // At a hard cut the fade starts only where the heard part ends, in the extra samples that
    // `clip_chain` keeps.
    if (clip.fade_out <= 0) return in + fill(",afade=t=out:ss={}:ns={}", length, cut_fade);
    return in + fill(",afade=t=out:st={}:d={}",
                     fixed_number(std::max(heard_length(clip) - clip.fade_out, 0.0), 3),
                     fixed_number(clip.fade_out, 3));
}

// With `start` at 3, a clip at 5 waits 96,000 samples. One that begins before `start` isn't
// delayed.
int64_t delay(const AudioClip& clip, double start) {
    return to_samples(std::max(clip.at - start, 0.0));
}

std::string clip_chain(const ResolvedClip& resolved, double start) {
    const AudioClip& clip = resolved.clip;
    const SourceRange range = source_range(clip);
    const int64_t length = to_samples(heard_length(clip));
    std::string chain =
        fill("aresample=48000:async=1:first_pts=0,atrim=start={}:duration={},asetpts=PTS-STARTPTS",
             fixed_number(range.lead, 6), fixed_number(range.length, 6));
    if (clip.reverse) chain += ",areverse,asetpts=N/SR/TB";
    chain += tempo_filters(tempo(clip));
    // Cuts after the tempo change, when samples count as heard. A hard cut keeps `cut_fade`
    // samples more; a longer fade ends within the length.
    chain += fill(",atrim=end_sample={}", clip.fade_out > 0 ? length : length + cut_fade);
    if (resolved.mono) chain += ",pan=stereo|c0=c0|c1=c0";
    chain += fill(",volume={}", fixed_number(std::clamp(clip.volume, 0.0, 4.0), 3));
    // Must follow the tempo filters, as the points count heard time since the clip's start.
    chain += gain_filter(clip.gain);
    if (!resolved.is_mix) chain += fade_filters(clip, length);
    return chain +
           fill(",aformat=sample_rates=48000:channel_layouts=stereo,adelay={}S:all=1", delay(clip, start));
}

}  // namespace

MediaAnswer<std::filesystem::path> require_media_with_audio(const std::string& id) {
    const EditorMediaEntry entry = TRY(load_editor_media(id));
    if (!entry.has_audio || entry.missing) return fail(std::string("소리가 없는 미디어예요"));
    return entry.path;
}

std::vector<std::string> clip_range_args(const AudioClip& clip) {
    const SourceRange range = source_range(clip);
    std::vector<std::string> args;
    // Up to 0.5 s into the file the lead is the whole start, so it is read from the beginning
    // without seeking.
    if (range.start > range.lead) args = {"-ss", fixed_number(range.start - range.lead, 6)};
    // The 0.1 s make up for a seek that lands a little early.
    args.insert(args.end(), {"-t", fixed_number(range.length + range.lead + 0.1, 6)});
    return args;
}

std::vector<std::string> clip_input_args(std::span<const ResolvedClip> clips) {
    ChildCommand command;
    for (const ResolvedClip& resolved : clips) {
        std::ranges::move(clip_range_args(resolved.clip), std::back_inserter(command.arguments));
        add_media_input(command, resolved.path);
    }
    return std::move(command.arguments);
}

// Needs at least one clip, since `amix` doesn't take zero inputs.
std::string build_audio_mix_filter(std::span<const ResolvedClip> clips, size_t first_input, double start) {
    std::string graph, labels;
    int64_t length = 0;
    // The end of the clip that ends last, in samples after `start`.
    for (const auto& [clip, path, mono, is_mix] : clips)
        length = std::max(length, delay(clip, start) + to_samples(heard_length(clip)));
    for (size_t i = 0; i < clips.size(); ++i) {
        // ffmpeg loses the first sound if it has ended before the next one comes.
        const std::string rest = i == 0 ? fill(",apad=whole_len={}", length) : "";
        graph += fill("[{}:a]{}{}[a{}];", first_input + i, clip_chain(clips[i], start), rest, i);
        labels += fill("[a{}]", i);
    }
    // Without `normalize=0` each clip would get quieter the more clips there are.
    return graph + labels + fill("amix=inputs={}:normalize=0:duration=longest[mix]", clips.size());
}

MediaAnswer<void> add_filter_graph(ChildCommand& command, const std::string& graph,
                                   const std::filesystem::path& file) {
    constexpr size_t max_argument = 100'000;  // Linux's limit is 131,072 bytes
    if (graph.size() <= max_argument) {
        command.add({"-filter_complex", graph});
        return {};
    }
    // The file must stay until ffmpeg has read it. If it can't be written, the command is left
    // unchanged.
    TRY(write_file(file, graph));
    command.add({"-filter_complex_script", file.native()});
    return {};
}

}  // namespace app
