#include "stage-engine/document/media_frames.h"

#include <cmath>

#include "base/message.h"
#include "stage-core/frame_time.h"
#include "stage-engine/document/stills.h"
#include "stage-engine/document/videos.h"

namespace stage {
namespace {

void let_go_of_idle_media(EngineCaches& caches) {
    const bool dropped = let_go_of_stills(caches), closed = close_idle_videos(caches);
    if (!dropped && !closed) return;
    for (auto& [id, memory] : caches.layers) {  // they hold on to what they showed
        if (memory.used == caches.moment) continue;
        memory.parts.reset(), memory.still.reset();
        memory.pictures.clear();
        memory.group = memory.staged = {};
    }
}

// How far, in seconds, a playing film advances at a time, even if a busy machine skips frames. After steps up
// to usual_step, everything that shows has been opened already.
constexpr double longest_step = 2, usual_step = 0.2;
// How long before a file shows it is opened. If cuts follow quickly, only the next few files are.
constexpr double seconds_ahead = 3;
constexpr size_t max_media_ahead = 3;

}  // namespace

Result<FileIdentity, EngineError> find_media_file(const PreparedDocument& document, const DocMedia& media) {
    return find_project_file(document.checked->folder, "미디어 " + media.id, media.path);
}

void begin_media_moment(PreparedDocument& document, double time) {
    EngineCaches& caches = document.caches;
    const FpsParts fps = document.project().fps;
    // Motion blur evaluates several moments for the same frame.
    if (frame_at(fps, time) != frame_at(fps, caches.time))
        for (const auto& [id, still] : caches.stills)
            std::get<PictureContent>(still.content->kind).picture.begin_frame();
    let_go_of_idle_media(caches);
    ++caches.moment;
    caches.last_time = std::exchange(caches.time, time);
    collect_coming_stills(caches);
    // In a playing film, everything that shows now was opened before.
    if (std::abs(time - caches.last_time) <= usual_step) return;
    const auto shown = find_shown_media(*document.checked, {time, time + time_of_frame(fps, 1)});
    read_videos_at_once(document, shown);
    open_stills_at_once(document, shown);
}

void end_media_moment(PreparedDocument& document) {
    const EngineCaches& caches = document.caches;
    const double time = caches.time, step = time - caches.last_time;
    if (step <= 0 || step > longest_step) return;
    std::vector<ShownMedia> coming = find_shown_media(*document.checked, {time, time + seconds_ahead});
    std::erase_if(coming, [&](const ShownMedia& media) { return media.start <= time; });
    if (coming.size() > max_media_ahead) coming.resize(max_media_ahead);
    // One after another, since the first is needed first.
    for (const ShownMedia& shown : coming)
        if (!(shown.media->kind == MediaKind::Video ? read_video_ahead(document, shown)
                                                    : read_still_ahead(document, shown)))
            return;
}

Result<MediaFrame, EngineError> load_layer_media_frame(PreparedDocument& document, std::string_view id,
                                                       double source_time, double times_smaller) {
    const DocMedia* media = find_media(*document.checked->version, id);
    if (!media) return invalid(fill("미디어 {}가 없다", id));
    switch (media->kind) {
        case MediaKind::Audio:
            return invalid("소리 파일을 이미지로 사용할 수 없습니다");
        case MediaKind::Image:
            return MediaFrame{TRY(load_still(document, *media, times_smaller)), {}};
        case MediaKind::Video:
            break;
    }
    VideoPicture picture = TRY(load_video_picture(document, *media, source_time));
    return MediaFrame{std::move(picture.content), picture.shown};
}

}  // namespace stage
