/*
 * Runs one accepted export from start to finish. The steps share a Workshop and write into a
 * temporary folder next to the destination; make_output picks the GIF, sound or film path, and
 * place_film moves the result to its final name only after that succeeded. A failing step returns
 * a text, which TRY passes up to run_render_job, while trouble with embedding the cover or saving
 * it separately becomes a note on the job.
 */
#include "editor_render/job.h"

#include <fcntl.h>
#include <unistd.h>

#include <set>

#include "base/files.h"
#include "base/json/member.h"
#include "base/message.h"
#include "editor_render/arguments.h"
#include "editor_render/pipeline.h"
#include "editor_render/sound.h"
#include "editor_render/stills.h"
#include "files/open_file.h"
#include "files/tool_error.h"
#include "stage-media/still/encode.h"
#include "stage-media/temp_dir.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Compares the files themselves, not the spelling of the paths, so a link to a source is
// recognised. An output that doesn't exist yet counts as different.
bool same_file(const fs::path& a, const fs::path& b) {
    std::error_code error;
    return fs::equivalent(a, b, error) && !error;
}

// Everything that the steps of an export share.
struct Workshop {
    RenderEntry& entry;
    const RenderSpec& spec;
    const fs::path ffmpeg;
    // `output` and `cover` are built from this, so it must stay declared before them.
    const fs::path folder;  // temporary, next to the film's destination
    // The film's extension determines the container.
    const fs::path output = folder / fs::path("film").replace_extension(spec.output_path.ends_with('.') ||
                                                                                !entry.path.has_extension()
                                                                            ? fs::path("mp4")
                                                                            : entry.path.extension());
    const fs::path cover = folder / "cover.jpg";
};

// Draws the film once into a lossless file, which the next two steps each read from the start.
RenderResult make_gif(const Workshop& shop) {
    const fs::path frames = shop.folder / "frames.mkv", palette = shop.folder / "palette.png";
    TRY(run_encoder_pipeline(shop.entry, gif_frames_args(shop.ffmpeg, shop.spec, frames), "gif"));
    TRY(run_ffmpeg_to_end(shop.entry, gif_palette_args(shop.ffmpeg, frames, palette),
                          "GIF 의 색을 고르지 못했어요"));
    return run_ffmpeg_to_end(shop.entry, gif_paletteuse_args(shop.ffmpeg, frames, palette, shop.output),
                             "GIF 를 만들지 못했어요");
}

RenderResult draw_cover(const Workshop& shop) {
    const RenderSpec& spec = shop.spec;
    StillQuestion question = still_question(spec.scene, {spec.width, spec.height});
    const FrameSize size = scaled_size(spec).value_or(question.size);
    // The scene keeps its own layout size, and max_side brings the cover to the film's: for
    // 1920x1080 exported at 1280x720 it is 1280.
    question.max_side = std::max(size.width, size.height);
    question.frames = {*spec.cover_frame};
    question.optics = spec.optics;
    const auto pictures = render_stills(shop.entry.app, std::move(question), shop.entry.cancel.get());
    if (!pictures) return fail(pictures.error().text);
    if (pictures->empty()) return fail(std::string("표지를 그리지 못했어요"));
    std::string jpeg;
    TRY(append_jpeg(jpeg, pictures->back().size, pictures->back().pixels, 92));
    const auto written = write_file(shop.cover.native(), jpeg);
    return written ? RenderResult() : fail(fill("표지를 저장하지 못했어요: {}", written.error()));
}

// If it fails, the film is exported without a cover.
RenderResult put_cover_in(const Workshop& shop) {
    const fs::path with_cover = shop.folder / "with-cover.mp4";
    const auto put =
        run_ffmpeg_to_end(shop.entry, cover_args(shop.ffmpeg, shop.spec, shop.output, shop.cover, with_cover),
                          "표지를 넣지 못했어요");
    // A cancel must end the job. Any other failure leaves the finished film untouched in `output`,
    // so the export can go on without a cover.
    if (!put && put.error() == render_canceled) return put;
    std::error_code error;
    if (put) fs::rename(with_cover, shop.output, error);
    if (!put || error) shop.entry.change([](RenderJob& job) { job.note = "표지는 넣지 못했어요"; });
    return {};
}

RenderResult make_film(const Workshop& shop, std::span<const ResolvedClip> clips) {
    // The cover is drawn first, so an error in it shows before the long encode. Unlike a failure
    // to embed it, that ends the export.
    if (shop.spec.has_cover()) TRY(draw_cover(shop));
    auto command = TRY(encoder_video_args(shop.ffmpeg, shop.spec, clips, shop.folder, shop.output));
    TRY(run_encoder_pipeline(shop.entry, std::move(command), encoder_name(shop.spec)));
    return shop.spec.has_cover() ? put_cover_in(shop) : RenderResult();
}

RenderResult place_film(const Workshop& shop) {
    // The film must be on the disk before it gets its name. After a power cut, either the old or the new film
    // is there.
    if (const OpenFile film(::open(shop.output.c_str(), O_RDONLY | O_CLOEXEC)); film) ::fsync(film.number());
    std::error_code error;
    // The temporary folder lies next to the destination, so this is a rename within one file
    // system, which replaces an older film in a single step.
    fs::rename(shop.output, shop.entry.path, error);
    if (error) return fail(fill("완성한 파일을 저장할 자리로 옮기지 못했어요: {}", io_error_text(error)));
    // The new name is an entry in the folder, which needs its own sync to survive a power cut.
    sync_folder(shop.entry.path.parent_path());
    return {};
}

// Another file may have appeared there since the export was requested.
void place_cover(const Workshop& shop) {
    const fs::path place = shop.spec.cover_path();
    std::error_code error;
    // Without permission to overwrite, the move fails if a file is there. The film is already in
    // place by now, so an error only leaves a note.
    if (shop.spec.cover_overwrite) {
        fs::rename(shop.cover, place, error);
    } else if (const auto moved = move_file_no_replace(shop.cover.native(), place.native()); !moved) {
        error = moved.error();
    }
    if (error) shop.entry.change([](RenderJob& job) { job.note = "표지 그림은 따로 저장하지 못했어요"; });
}

RenderResult make_output(const Workshop& shop) {
    const RenderSpec& spec = shop.spec;
    if (spec.format == "gif") return make_gif(shop);
    auto clips = TRY(resolve_sound_sources(spec.audio));
    // Too many clips for one mix are mixed in groups first, and the results take the clips' place.
    if (clips.size() > max_mixed_clips)
        clips = TRY(premix_sound_groups(shop.entry, shop.ffmpeg, shop.folder, std::move(clips)));
    if (spec.format == "audio")
        return export_sound_only(shop.entry, shop.ffmpeg, shop.folder, clips, shop.output);
    return make_film(shop, clips);
}

}  // namespace

// Collects the ids in a set, so a file used by both the scene and the sound is looked up once. Ids
// without a row are skipped, as there is no path to compare.
RenderResult check_not_source(const JsonValue& scene, std::span<const AudioClip> audio,
                              std::span<const fs::path> outputs) {
    std::set<std::string> ids;
    for (const AudioClip& clip : audio) ids.insert(clip.media_id);
    if (const auto* media = json_at<JsonValue::Object>(scene, {"media"})) {
        for (const auto& [id, item] : *media) ids.insert(id);
    }
    for (const std::string& id : ids) {
        const auto row = TRY(lookup_media_audio_row(id));
        if (!row) continue;
        for (const fs::path& output : outputs) {
            if (same_file(row->path, output)) {
                return fail(
                    fill("이 영상에 쓰인 원본 파일({}) 위에는 저장할 수 없어요. 다른 이름으로 저장해 주세요",
                         row->name));
            }
        }
    }
    return {};
}

RenderResult check_output_not_source(const RenderSpec& spec) {
    std::vector<fs::path> outputs = {spec.output_path};
    if (spec.has_cover() && spec.cover_file) outputs.push_back(spec.cover_path());
    return check_not_source(spec.scene, spec.audio, outputs);
}

RenderResult run_render_job(RenderEntry& entry) {
    // The entry's spec is released at the end of an export, and this reference doesn't keep it
    // alive, so that must not happen before the return.
    const RenderSpec& spec = *entry.spec;
    const auto ffmpeg = find_ffmpeg();
    if (!ffmpeg) return fail(std::string("내장 FFmpeg 을 찾지 못했어요"));
    TRY(check_output_not_source(spec));
    const auto folder = make_temp_media_name(entry.path);
    if (!folder) return fail(fmt_media_error(folder.error()));
    const Workshop shop{entry, spec, *ffmpeg, folder->path()};
    TRY(make_output(shop));
    // Last point at which a cancel counts here: after it, the destination is changed.
    if (entry.cancel->cancelled()) return fail(std::string(render_canceled));
    TRY(place_film(shop));
    if (spec.has_cover() && spec.cover_file) place_cover(shop);
    return {};
}

}  // namespace app
