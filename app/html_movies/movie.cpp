/*
 * Draws a component frame by frame into a transparent MOV and stores that film with its record.
 * Both drafts and final films go through write_html_movie, which starts the encoder, feeds it the
 * captured frames in order, finishes it, and reads the result back to check it. When a component
 * is saved, film and record are first completed in a temporary folder and only then moved into
 * place. A component with motion blur is saved as a draft with one sample per frame, and its
 * digest is noted so that an export can recognise the approved record.
 */
#include "html_movies/movie.h"

#include "base/files.h"
#include "base/message.h"
#include "base/sha256.h"
#include "files/project_files.h"
#include "stage-media/output/writer.h"
#include "stage-media/temp_dir.h"
#include "stage-media/video/probe.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Turns an error of the media library into its text, so that TRY can pass it on from functions
// that return HtmlResult.
template <class T>
HtmlResult<T> told(MediaResult<T> result) {
    if (!result) return fail(fmt_media_error(result.error()));
    if constexpr (std::is_void_v<T>) {
        return {};
    } else {
        return *std::move(result);
    }
}

// Refuses a picture whose number of bytes doesn't fit the component's size before it reaches the
// encoder. The buffer is shared with the frame, not copied.
HtmlResult<void> write_frame(VideoOutput& output, const Component& component, const MattedFrame& frame,
                             bool again) {
    const FrameSize size = {component.width, component.height};
    if (const auto whole = check_frame_bytes(size, frame.size); !whole)
        return fail(fmt_frame_size_error(whole.error()));
    return told(write_video_frame(output, {.width = size.width,
                                           .height = size.height,
                                           .alpha = true,
                                           .pixels = {{frame.pixels, frame.pixels.get()}, frame.size},
                                           .again = again}));
}

// An encoder can end without an error and still leave a film that is too short or has no alpha, so
// the finished file itself is examined.
HtmlResult<void> check_movie(const Ffmpeg& ffmpeg, const fs::path& path, const Component& component) {
    const VideoProbe probe = TRY(told(probe_video(ffmpeg, path)));
    const bool is_right = probe.frame_count == component.frames && probe.has_alpha &&
                          probe.width == component.width && probe.height == component.height;
    return is_right ? HtmlResult<void>() : fail(std::string("투명 MOV 검증에 실패했습니다"));
}

// A static component is drawn once and its picture repeated: with 90 frames, one is captured and
// 89 are marked as the same again. The film still gets its full number of frames, which
// check_movie requires.
HtmlResult<void> write_frames(const HtmlRender& render, VideoOutput& output, const FrameProgress& progress) {
    HtmlRenderJob& job = render.job();
    const Component& component = job.component;
    const bool is_still = component.mode == ComponentMode::Static;
    ShutterAccumulator shutter(job.samples.size(), size_t(component.width) * component.height);
    // Outside the loop, because a static component needs its first picture for all later frames.
    MattedFrame picture;
    for (uint32_t frame = 0; frame < component.frames; ++frame) {
        const bool again = is_still && frame > 0;
        const auto wait = [&](uint32_t seq) { return job.wait_html_capture(seq); };
        if (!again) picture = TRY(render_shutter_frame(shutter, wait, frame));
        TRY(write_frame(output, component, picture, again));
        if (job.cancel->cancelled()) return fail(std::string(html_cancelled));
        // Counts finished frames, so the first call reports 1 and the last one the component's
        // total. An error returned by the callback stops the film.
        TRY(progress(frame + 1));
    }
    return {};
}

HtmlResult<void> write_movie(const HtmlRender& render, const fs::path& path, const FrameProgress& progress) {
    const Component& component = render.job().component;
    // The encoder gets the job's cancellation, so it can be stopped while it is still working.
    const Ffmpeg ffmpeg = {TRY(told(locate_ffmpeg(find_ffmpeg()))), render.job().cancel};
    const OutputSettings settings = {.codec = VideoCodec::PngMov,
                                     .alpha = true,
                                     .quality = {},
                                     .size = {component.width, component.height},
                                     .fps = component.fps};
    VideoOutput output = TRY(told(start_video_output(ffmpeg, path, settings)));
    TRY(write_frames(render, output, progress));
    // Must come before the check, because the file is complete only when the encoder has finished.
    TRY(told(finish_video_output(std::move(output))));
    return check_movie(ffmpeg, path, component);
}

// A rename replaces an existing target in one step, but works only within one file system.
HtmlResult<void> move(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return error ? fail(io_error_text(error)) : HtmlResult<void>();
}

// Replaces the record and the film together. If one fails, both stay as they were.
HtmlResult<void> place_movie(const fs::path& folder, const fs::path& record, const fs::path& movie) {
    std::error_code error;
    // A missing record is no error: it means that the component is being saved for the first time,
    // and there is nothing to restore later.
    const bool had_record = fs::copy_file(record, folder / "before.json", error);
    if (error && error != std::errc::no_such_file_or_directory) return fail(io_error_text(error));
    // If this fails, neither target has changed yet, so nothing has to be undone.
    TRY(move(folder / "source.json", record));
    // The new record is already in place here. If the film can't follow, the old record is put
    // back, or the new one removed if there was none before.
    const auto moved = move(folder / "cache.mov", movie);
    if (!moved)
        had_record ? fs::rename(folder / "before.json", record, error) : (void)fs::remove(record, error);
    return moved;
}

// The note holds nothing but the digest, since an export compares the whole text of the file with
// it.
HtmlResult<void> note_approval(const std::string& id, const Component& component) {
    const fs::path folder = TRY(html_approvals_folder());
    const auto written = write_file(folder / id, component_digest(component));
    return written ? HtmlResult<void>() : fail(fill("failed to persist temporary file: {}", written.error()));
}

}  // namespace

// Writes straight to the given path and may leave an unfinished file there after an error, so both
// callers pass a path in a temporary folder.
HtmlResult<void> write_html_movie(const HtmlRender& render, const fs::path& path,
                                  const FrameProgress& progress) {
    auto written = write_movie(render, path, progress);
    // Stopping an encoder causes an error too, which doesn't matter.
    if (!written && render.job().cancel->cancelled()) return fail(std::string(html_cancelled));
    return written;
}

// Lies in the app's data folder and not beside the records, so copying a record doesn't copy its
// approval.
HtmlResult<fs::path> html_approvals_folder() {
    const auto folder = stage_project_write_path(TRY(app_data_dir()), "stage-html-approvals");
    if (!folder) return fail(folder.error().text());
    return *folder;
}

// Covers the whole record including the name, so renaming a component also changes its digest,
// unlike the key in the export's cache.
std::string component_digest(const Component& component) {
    return digest_hex(sha256(write_html_component_json(component)));
}

HtmlResult<std::string> render_html_movie(App& app, const fs::path& projects, const std::string& id,
                                          const Component& component, const FrameProgress& progress) {
    const fs::path record = TRY(html_component_path(projects, id));
    // More than one moment per frame means motion blur, whose final film is left to the export.
    const bool is_draft = component.sample_times().size() > 1;
    const std::string name = (is_draft ? "html-draft-" : "html-") + id + ".mov";
    const auto job = std::make_shared<HtmlRenderJob>();
    job->label = "html-" + id;
    // Even a draft is drawn at a single moment, the start of each frame.
    job->samples = {0};
    job->component = component;
    const HtmlRender render = TRY(HtmlRender::open(app, job));
    const TempMediaDir folder = TRY(told(make_temp_media_name(record)));
    TRY(write_html_movie(render, folder.path() / "cache.mov", progress));
    const auto written = write_file(folder.path() / "source.json", write_html_component_json(component));
    if (!written) return fail(written.error());
    // Repeats the last count to give the caller a final chance to stop before existing files are
    // replaced.
    TRY(progress(component.frames));
    // Noted before the files are moved, so if it fails, the old record and film remain.
    if (is_draft) TRY(note_approval(id, component));
    TRY(place_movie(folder.path(), record, record.parent_path() / name));
    return "assets/" + name;
}

}  // namespace app
