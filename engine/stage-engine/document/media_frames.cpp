#include "stage-engine/document/media_frames.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "base/message.h"
#include "stage-media/still/decode.h"
#include "stage-media/video/decoder.h"

namespace stage {
namespace {

constexpr double time_tolerance = 1e-6;

// Two, since a film whose pictures flow into each other needs the next one as well.
constexpr size_t recent_pictures = 2;

bool is_opaque(std::span<const uint8_t> rgba) {
    uint8_t least = 255;
    for (size_t i = 3; i < rgba.size(); i += 4) least &= rgba[i];
    return least == 255;
}

ContentPtr make_content(std::shared_ptr<const Pixels> pixels, FrameSize size, bool may_be_clear) {
    const bool opaque = !may_be_clear || is_opaque(*pixels);
    PixelBytes bytes(pixels, pixels->data());
    Picture picture(std::move(bytes), size.width, size.height, PixelRepresentation::SrgbStraight8);
    return std::make_shared<const LayerContent>(LayerContent{PictureContent{std::move(picture), opaque}});
}

// The one that the document was given, else the one that this machine has.
Result<Ffmpeg, EngineError> find_ffmpeg(PreparedDocument& document) {
    std::optional<Ffmpeg>& known = document.caches.ffmpeg;
    if (!known) known = Ffmpeg{TRY(locate_ffmpeg())};
    return *known;
}

Result<FileIdentity, EngineError> find_media_file(const PreparedDocument& document, const DocMedia& media) {
    return find_project_file(document.checked->folder, "미디어 " + media.id, media.path);
}

// ---- Videos

MediaFrame give_recent(OpenVideo& video, std::deque<VideoPicture>::iterator picture) {
    std::rotate(video.recent.begin(), picture, picture + 1);
    return {video.recent.front().content, video.recent.front().shown};
}

Result<DecodedFrame, EngineError> decode_video_frame_at(MediaEntry& entry, double time) {
    if (!(time >= 0 && std::isfinite(time))) {
        return invalid(fill("원본 시각은 0초 이상의 유한한 값이어야 한다. 입력은 {}초다", time));
    }
    return TRY(start_video_decoder(entry, std::min(time, entry.probe.duration)));
}

Result<MediaFrame, EngineError> load_video_frame(OpenVideo& video, double time) {
    const VideoProbe& probe = video.entry.probe;
    const double within = std::fmin(time, probe.duration);  // a time that is no number is refused below
    if (within < -time_tolerance) {
        return fail(MediaError(MediaError::Invalid{fill("영상 범위 밖의 시각 {}초", within)}));
    }
    if (time >= 0 && std::isfinite(time)) {
        auto known = std::ranges::find(video.recent, frame_at(probe, within), &VideoPicture::number);
        if (known != video.recent.end()) return give_recent(video, known);
    }
    DecodedFrame frame = TRY(decode_video_frame_at(video.entry, time));
    auto known = std::ranges::find(video.recent, frame.number, &VideoPicture::number);
    if (known != video.recent.end()) return give_recent(video, known);

    if (video.recent.size() == recent_pictures) video.recent.pop_back();
    video.recent.push_front({frame.number,
                             {frame.start, frame.end},
                             make_content(frame.pixels, {frame.width, frame.height}, probe.has_alpha)});
    return give_recent(video, video.recent.begin());
}

// ---- Stills

Result<MediaFrame, EngineError> load_still(PreparedDocument& document, const DocMedia& media) {
    auto known = document.caches.stills.find(media.id);
    if (known != document.caches.stills.end()) {
        known->second.used = document.caches.moment;
        return MediaFrame{known->second.content, {}};
    }
    FileIdentity file = TRY(find_media_file(document, media));
    DecodedImage image = TRY(decode_image_file(document.caches.ffmpeg.value_or(Ffmpeg()), file.path));
    auto pixels = std::make_shared<const Pixels>(std::move(image.pixels));
    ContentPtr content = make_content(std::move(pixels), {image.width, image.height}, true);
    document.caches.stills.emplace(media.id, StillPicture{std::move(file), content, document.caches.moment});
    return MediaFrame{std::move(content), {}};
}

// ---- What isn't shown any more

// An album has more pictures than memory has room for, and a film more shots than there can be decoders.
constexpr uint64_t max_idle_still_bytes = 512 << 20;
constexpr size_t max_idle_videos = 4;

// What the last moment didn't show, the latest first.
template <class Media>
std::vector<typename Media::iterator> find_idle(Media& media, uint64_t moment) {
    std::vector<typename Media::iterator> idle;
    for (auto at = media.begin(); at != media.end(); ++at)
        if (at->second.used < moment) idle.push_back(at);
    std::ranges::sort(idle, std::greater(), [](const auto& at) { return at->second.used; });
    return idle;
}

bool drop_idle_stills(EngineCaches& caches) {
    uint64_t bytes = 0;
    bool dropped = false;
    for (const auto& still : find_idle(caches.stills, caches.moment)) {
        bytes += std::get<PictureContent>(still->second.content->kind).picture.bytes();
        if (bytes <= max_idle_still_bytes) continue;
        caches.stills.erase(still);
        dropped = true;
    }
    return dropped;
}

bool close_idle_videos(EngineCaches& caches) {
    bool closed = false;
    for (const auto& video : find_idle(caches.videos, caches.moment) | std::views::drop(max_idle_videos)) {
        if (video->second.recent.empty()) continue;
        video->second.recent.clear();
        rest_video(video->second.entry);
        closed = true;
    }
    return closed;
}

}  // namespace

void begin_media_moment(EngineCaches& caches) {
    const bool dropped = drop_idle_stills(caches), closed = close_idle_videos(caches);
    if (dropped || closed) {
        for (auto& [id, memory] : caches.layers) {  // which hold what they showed
            memory.parts.reset(), memory.still.reset();
            memory.pictures.clear();
            memory.group = memory.staged = {};
        }
    }
    ++caches.moment;
}

Result<OpenVideo*, EngineError> open_media_entry(PreparedDocument& document, const DocMedia& media) {
    const Ffmpeg ffmpeg = TRY(find_ffmpeg(document));
    auto known = document.caches.videos.find(media.id);
    if (known != document.caches.videos.end()) {
        known->second.entry.ffmpeg = ffmpeg;  // whoever opened it may have been cancelled since
        return &known->second;
    }
    FileIdentity file = TRY(find_media_file(document, media));
    MediaEntry entry = TRY(open_video(ffmpeg, file.path));
    return &document.caches.videos.emplace(media.id, OpenVideo{std::move(entry), {}}).first->second;
}

Result<MediaFrame, EngineError> load_layer_media_frame(PreparedDocument& document, std::string_view id,
                                                       double source_time) {
    const DocMedia* media = find_media(*document.checked->version, id);
    if (!media) return invalid(fill("미디어 {}가 없다", id));
    switch (media->kind) {
        case MediaKind::Audio:
            return invalid("소리 파일을 이미지로 사용할 수 없습니다");
        case MediaKind::Image:
            return load_still(document, *media);
        case MediaKind::Video:
            break;
    }
    OpenVideo& video = *TRY(open_media_entry(document, *media));
    video.used = document.caches.moment;
    return load_video_frame(video, source_time);
}

}  // namespace stage
