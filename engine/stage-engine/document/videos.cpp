#include "stage-engine/document/videos.h"

#include <algorithm>
#include <functional>
#include <ranges>

#include "base/parallel.h"
#include "stage-engine/document/media_frames.h"

namespace stage {
namespace {

// Each one takes about a hundred megabytes. If a film shows more pictures of one recording at once, ffmpeg is
// started anew for the rest.
constexpr ptrdiff_t max_decoders = 12;

bool is_running(const VideoReader& reader) {
    return reader.entry.decoder != nullptr;
}
ptrdiff_t count_decoders(const EngineCaches& caches) {
    ptrdiff_t running = 0;
    for (const auto& [id, video] : caches.videos) running += std::ranges::count_if(video.readers, is_running);
    return running;
}

// Returns the ffmpeg given to the document, or else the one on this machine.
Result<Ffmpeg, EngineError> find_ffmpeg(PreparedDocument& document) {
    std::optional<Ffmpeg>& known = document.caches.ffmpeg;
    if (!known) known = Ffmpeg{TRY(locate_ffmpeg())};
    return *known;
}

// Starts to open the video in the background, or returns it if it is open.
Result<OpenVideo*, EngineError> begin_opening(PreparedDocument& document, const DocMedia& media,
                                              std::optional<FirstPicture> first) {
    const Ffmpeg ffmpeg = TRY(find_ffmpeg(document));
    auto known = document.caches.videos.find(media.id);
    if (known == document.caches.videos.end()) {
        FileIdentity file = TRY(find_media_file(document, media));
        auto opening = std::make_unique<VideoOpening>(ffmpeg, file.path, first);
        known =
            document.caches.videos.emplace(media.id, OpenVideo{std::move(file), std::move(opening)}).first;
    }
    return &known->second;
}

VideoReader& choose_reader(PreparedDocument& document, OpenVideo& video, double time, bool ahead) {
    const EngineCaches& caches = document.caches;
    VideoReader& reader =
        choose_reader(video, time, caches.moment, ahead, count_decoders(caches) < max_decoders);
    reader.entry.ffmpeg = *caches.ffmpeg;  // the old one may have been cancelled since
    return reader;
}

// If a recording was only cut, not shortened, the next piece continues where this one ends, and its decoder
// will get there anyway. Another decoder would have to start from the last keyframe for nothing.
bool comes_by_itself(const OpenVideo& video, const ShownMedia& coming, const EngineCaches& caches) {
    constexpr double longest_gap = 0.1;  // seconds that can quickly be skipped
    return std::ranges::any_of(video.readers, [&](const VideoReader& reader) {
        if (reader.shown != caches.moment || reader.recent.empty()) return false;
        const double left = coming.source_time - reader.recent.front().shown.start;
        const double gap = left - (coming.start - caches.time);
        return gap >= 0 && gap < longest_gap;
    });
}

// A decoder has to fill all its threads before it returns a picture. When many start at once, they are faster
// with a few threads each.
uint32_t share_of_cores(ptrdiff_t videos) {
    return videos < 3 ? 0 : uint32_t(std::max<ptrdiff_t>(2 * ptrdiff_t(parallel_threads()) / videos, 2));
}

// A film has more shots than there can be decoders.
constexpr size_t max_idle_decoders = 4;

}  // namespace

Result<OpenVideo*, EngineError> open_media_entry(PreparedDocument& document, const DocMedia& media,
                                                 std::optional<FirstPicture> first) {
    OpenVideo* video = TRY(begin_opening(document, media, first));
    if (finish_opening(*video, *document.caches.ffmpeg)) return video;
    const MediaError failure = *video->failure;
    document.caches.videos.erase(media.id);  // lets the next attempt try again
    return fail(failure);
}

void open_all_videos(PreparedDocument& document) {
    constexpr size_t at_once = 8;
    std::vector<const DocMedia*> videos;
    for (const ShownMedia& shown : find_shown_media(*document.checked, {0, document.checked->duration}))
        if (shown.media->kind == MediaKind::Video && !document.caches.videos.contains(shown.media->id) &&
            std::ranges::find(videos, shown.media) == videos.end())
            videos.push_back(shown.media);
    for (size_t i = 0; i < videos.size() + at_once; ++i) {
        if (i < videos.size()) (void)begin_opening(document, *videos[i], {});
        if (i < at_once) continue;
        const auto oldest = document.caches.videos.find(videos[i - at_once]->id);
        if (oldest != document.caches.videos.end()) finish_opening(oldest->second, *document.caches.ffmpeg);
    }
}

Result<VideoPicture, EngineError> load_video_picture(PreparedDocument& document, const DocMedia& media,
                                                     double source_time) {
    OpenVideo& video = *TRY(open_media_entry(document, media, FirstPicture{source_time}));
    VideoReader& reader = choose_reader(document, video, source_time, false);
    reader.shown = document.caches.moment;
    return read_video_picture(reader, source_time);
}

bool read_video_ahead(PreparedDocument& document, const ShownMedia& shown, uint32_t threads) {
    const auto video = begin_opening(document, *shown.media, FirstPicture{shown.source_time, threads});
    if (!video) return true;
    if ((*video)->opening && !(*video)->opening->done()) return false;
    if (!finish_opening(**video, *document.caches.ffmpeg)) return true;
    if (comes_by_itself(**video, shown, document.caches)) return true;
    VideoReader& reader = choose_reader(document, **video, shown.source_time, true);
    reader.entry.threads = threads;
    reader.wanted = document.caches.moment;
    return start_ahead(reader.entry, shown.source_time);
}

void read_videos_at_once(PreparedDocument& document, std::span<const ShownMedia> media) {
    const auto is_video = [](const ShownMedia& shown) { return shown.media->kind == MediaKind::Video; };
    const uint32_t threads = share_of_cores(std::ranges::count_if(media, is_video));
    for (const ShownMedia& shown : media | std::views::filter(is_video))
        read_video_ahead(document, shown, threads);
}

// Puts decoders to rest that the last moment didn't need, except for the few that were needed most recently
// or will be next.
bool close_idle_videos(EngineCaches& caches) {
    std::vector<VideoReader*> idle;
    for (auto& [id, video] : caches.videos)
        for (VideoReader& reader : video.readers)
            if (reader.shown < caches.moment && (is_running(reader) || !reader.recent.empty()))
                idle.push_back(&reader);
    std::ranges::sort(idle, std::greater(),
                      [](const VideoReader* reader) { return std::max(reader->shown, reader->wanted); });
    for (VideoReader* reader : idle | std::views::drop(max_idle_decoders)) {
        reader->recent.clear();
        rest_video(reader->entry);
    }
    return idle.size() > max_idle_decoders;
}

}  // namespace stage
