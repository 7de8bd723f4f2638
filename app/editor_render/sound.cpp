/*
 * Prepares the sound of a film and writes exports that consist of sound alone.
 * resolve_sound_sources turns timeline clips into files that ffmpeg can read, dropping silent
 * ones. premix_sound_groups reduces a long list of clips to a few intermediate files, which are
 * returned as clips themselves and so can be mixed like any others. export_sound_only mixes its
 * clips straight into the output file.
 */
#include "editor_render/sound.h"

#include <algorithm>
#include <set>

#include "base/message.h"
#include "base/text/ascii.h"
#include "editor_render/arguments.h"
#include "editor_render/pipeline.h"
#include "media/probe.h"
#include "system/database.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view mix_failed = "소리를 섞지 못했어요";

bool is_heard(const AudioClip& clip) {
    // Clips of a hundredth of a second or less count as silent, so their media may even be missing
    // without stopping the export.
    return clip.source_len > 0.01 && clip.volume > 0;
}

// Returns the time in the film at which a clip ends, in seconds.
double end_of(const AudioClip& clip) {
    // Speed is limited before dividing, with a wider range for clips that have `seam` set. A clip
    // at 10 s with 6 s of source ends at 13 s at speed 2. At speed 8 it ends at 10.75 s with
    // `seam`, but at 11.5 s without, where 4 is the limit.
    const double speed = clip.seam ? std::clamp(clip.speed, 0.1, 10.0) : std::clamp(clip.speed, 0.25, 4.0);
    return clip.at + clip.source_len / speed;
}

}  // namespace

MediaAnswer<std::optional<MediaRow>> lookup_media_audio_row(const std::string& id) {
    Database database = TRY(open_main_db());
    TRY(database.run(std::string(editor_media_tables)));
    const auto rows =
        TRY(database.query("SELECT name, path, has_audio FROM editor_media WHERE id = ?1", {id}));
    if (rows.empty()) return std::nullopt;
    const auto* name = std::get_if<std::string>(&rows[0][0]);
    const auto* path = std::get_if<std::string>(&rows[0][1]);
    const auto* audio = std::get_if<int64_t>(&rows[0][2]);
    // A row with an unexpected column type is treated like a missing one.
    if (!name || !path || !audio) return std::nullopt;
    return MediaRow{*name, *path, *audio != 0};
}

MediaAnswer<std::vector<ResolvedClip>> resolve_sound_sources(std::span<const AudioClip> clips) {
    // A set, so that media used by many clips is looked up and probed just once.
    std::set<std::string> ids;
    for (const AudioClip& clip : clips) {
        if (is_heard(clip)) ids.insert(clip.media_id);
    }
    struct Source {
        fs::path path;
        bool mono;
    };
    std::map<std::string, Source> sources;
    std::string gone;
    // Collects the names of all missing files, so that one error can list them together.
    const auto note = [&](std::string_view name) { gone += (gone.empty() ? "" : ", ") + std::string(name); };
    for (const std::string& id : ids) {
        const auto row = TRY(lookup_media_audio_row(id));
        if (!row) {
            note("목록에서 지운 미디어");
        } else if (std::error_code error; !fs::is_regular_file(row->path, error)) {
            note(row->name);
        } else if (row->has_audio) {
            // Media without sound gets no source, and the last loop then drops its clips without
            // an error.
            const fs::path path = TRY(require_media_with_audio(id));
            const auto probe = probe_media_file(path);
            // Only a probe that worked and found no sound is an error. If probing itself fails,
            // the file is still used and taken as not mono.
            if (probe && !probe->has_audio)
                return fail(fill("소리를 읽을 수 없는 파일이에요: {}", row->name));
            sources[id] = {path, probe && probe->mono};
        }
    }
    if (!gone.empty()) return fail(fill("소리 파일을 찾을 수 없어요: {}", gone));
    std::vector<ResolvedClip> resolved;
    for (const AudioClip& clip : clips) {
        const auto source = sources.find(clip.media_id);
        if (is_heard(clip) && source != sources.end())
            resolved.push_back({clip, source->second.path, source->second.mono});
    }
    return resolved;
}

MediaAnswer<std::vector<ResolvedClip>> premix_sound_groups(const RenderEntry& entry, const fs::path& ffmpeg,
                                                           const fs::path& folder,
                                                           std::vector<ResolvedClip> clips) {
    // Sorting by start puts neighbours in the same group, which keeps the mixes short, and makes
    // the first clip of each group the earliest. Clips with equal starts keep their order.
    std::ranges::stable_sort(clips, {}, [](const ResolvedClip& each) { return each.clip.at; });
    std::vector<ResolvedClip> mixes;
    for (std::span<const ResolvedClip> rest = clips; !rest.empty();) {
        const auto group = rest.first(std::min(rest.size(), max_mixed_clips));
        rest = rest.subspan(group.size());
        // A clip may begin before the film does, but a mix never starts before zero.
        const double start = std::max(group.front().clip.at, 0.0);
        double end = start;
        for (const ResolvedClip& each : group) end = std::max(end, end_of(each.clip));

        const fs::path file = folder / fill("mix{}.wav", mixes.size());
        ChildCommand command = quiet_ffmpeg(ffmpeg);
        std::ranges::move(clip_input_args(group), std::back_inserter(command.arguments));
        // Each group overwrites the same graph file. That works because ffmpeg has ended before
        // the next group is prepared.
        TRY(add_filter_graph(command, build_audio_mix_filter(group, 0, start), folder / "mix.txt"));
        // Float samples keep sums above full scale without clipping, so the final mix can still
        // lower them. RF64 is used only when a file outgrows the size limit of plain WAV.
        command.add({"-map", "[mix]", "-c:a", "pcm_f32le", "-rf64", "auto", file.native()});
        TRY(run_ffmpeg_to_end(entry, std::move(command), mix_failed));
        // The file begins at `start`, so a group from 12 s to 20 s becomes a clip at 12 s with 8 s
        // of source.
        mixes.push_back({AudioClip{.at = start, .source_len = end - start}, file, false, true});
    }
    return mixes;
}

RenderResult export_sound_only(RenderEntry& entry, const fs::path& ffmpeg, const fs::path& folder,
                               std::span<const ResolvedClip> clips, const fs::path& output) {
    if (clips.empty()) return fail(std::string(no_sound_text));
    const RenderSpec& spec = *entry.spec;
    ChildCommand command = quiet_ffmpeg(ffmpeg);
    std::ranges::move(clip_input_args(clips), std::back_inserter(command.arguments));
    const std::string graph = build_audio_mix_filter(clips, 0, 0) + std::string(mix_ending);
    TRY(add_filter_graph(command, graph, folder / "mix.txt"));
    // Cuts the sound to the exported range: frames 30 to 330 at 30 fps give 10 seconds.
    command.add({"-map", "[aout]", "-t", fixed_number((spec.to - spec.from) / spec.fps, 6)});
    // Compared in lower case, so ".WAV" counts too. Any other extension gets AAC.
    const bool wav = ascii_lower(output.extension().string()) == ".wav";
    if (wav)
        command.add({"-c:a", "pcm_s16le", "-ar", "48000"});
    else
        command.add({"-c:a", "aac", "-b:a", "256k", "-movflags", "+faststart"});
    command.add({output.native()});
    entry.change([&](RenderJob& job) { job.encoder = wav ? "pcm_s16le" : "aac"; });
    return run_ffmpeg_to_end(entry, std::move(command), mix_failed);
}

}  // namespace app
