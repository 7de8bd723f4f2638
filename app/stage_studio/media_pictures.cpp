// Information about a film's media, and small pictures of them.
#include <cmath>

#include "base/message.h"
#include "base/sha256.h"
#include "files/asset_probe.h"
#include "media/derived.h"
#include "media/probe.h"
#include "stage-media/still/decode.h"
#include "stage-media/video/probe.h"
#include "stage_studio/commands.h"
#include "stage_studio/media_source.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr uint32_t media_tiles = 60;         // per video, all with the same length
constexpr double max_image_thumbnail = 180;  // pixels on the longer side

CachedBytes no_facts() {
    return fail(std::string("미디어 정보를 읽지 못했습니다"));
}

Result<Ffmpeg, std::string> find_studio_ffmpeg() {
    if (auto path = find_ffmpeg()) return Ffmpeg{*std::move(path)};
    return fail(std::string("FFmpeg를 찾지 못했습니다"));
}

// The cache has subfolders named after two digits, so that none contains too many files.
CachedBytes read_cached(const MediaSource& source, std::string_view label, const std::string& kind,
                        const std::function<CachedBytes(const std::string& stamp)>& make) {
    const std::string digest = digest_hex(sha256(source.path.native()));
    const fs::path folder = TRY(editor_cache_dir()) / "stage" / digest.substr(0, 2);
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(io_error_text(error));
    const CacheJob job = new_cache_job(fill("s_{}_{}", digest, label), source.path);
    return read_or_make(job, folder, kind, [&] { return make(job.stamp); });
}

// ---- Information

JsonValue number_or_null(double number) {
    return std::isfinite(number) ? JsonValue(number) : JsonValue();
}

// Sound can last longer than the picture. Encoders pad its last block, so small differences don't count.
double whole_length(const fs::path& file, const VideoProbe& video) {
    constexpr double padding = 0.05;
    if (!video.has_audio) return video.duration;
    const auto all = probe_media_file(file);
    return all && all->duration > video.duration + padding ? all->duration : video.duration;
}

CachedBytes probe_facts(const MediaSource& source, const std::string& stamp) {
    const Ffmpeg ffmpeg = TRY(find_studio_ffmpeg());
    JsonValue::Object facts = {{"duration", 0.0}, {"fps", 0.0},     {"has_audio", false},
                               {"height", 0},     {"stamp", stamp}, {"width", 0}};
    if (source.kind == MediaKind::Audio) {
        const auto duration = verify_asset_content(source.path, AssetKind::Audio);
        if (!duration) return no_facts();
        facts["duration"] = number_or_null(duration->value_or(0));
        facts["has_audio"] = true;
        return json_text(facts);
    }
    const RunLimiter::Place place = ffmpeg_probe_limiter().take();
    if (source.kind == MediaKind::Image) {
        const auto image = decode_image_file(ffmpeg, source.path);
        if (!image) return no_facts();
        facts["width"] = image->width, facts["height"] = image->height;
        return json_text(facts);
    }
    const auto probe = probe_video(ffmpeg, source.path);
    if (!probe) return no_facts();
    facts["duration"] = number_or_null(whole_length(source.path, *probe));
    facts["fps"] = number_or_null(double(probe->rate_num) / probe->rate_den);
    facts["has_audio"] = probe->has_audio;
    facts["width"] = probe->width, facts["height"] = probe->height;
    return json_text(facts);
}

CachedBytes read_media_info(const MediaSource& source) {
    return read_cached(source, "v1", "json",
                       [&](const std::string& stamp) { return probe_facts(source, stamp); });
}

// ---- Pictures

CachedBytes image_thumbnail(const MediaSource& source) {
    if (auto png = make_image_thumbnail_png(source.path, max_image_thumbnail)) return *std::move(png);
    return fail(std::string("미리보기 프레임이 없습니다"));
}

// Returns the middle of a tile, but at most the time of the last picture.
double tile_time(const JsonValue& info, uint32_t tile) {
    const double duration = info.find("duration")->number().value_or(0),
                 fps = info.find("fps")->number().value_or(0);
    const double frame = fps > 0 ? 1 / fps : 1.0 / 30;
    return std::min(duration * (tile + 0.5) / media_tiles, std::max(duration - frame, 0.0));
}

CachedBytes video_picture(const MediaSource& source, double time) {
    ChildCommand command = new_tool_command(TRY(find_studio_ffmpeg()).program);
    command.add({"-hide_banner", "-nostdin", "-threads", "1", "-protocol_whitelist", "file",
                 "-format_whitelist", "mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi"});
    if (time > 0) command.add({"-ss", fixed_number(time, 6)});
    command.add({"-i", source.path.native(), "-map", "0:V:0", "-frames:v", "1", "-an", "-vf",
                 "scale=iw*sar:ih,scale=160:90:force_original_aspect_ratio=decrease", "-threads", "1", "-f",
                 "image2pipe", "-c:v", "png", "pipe:1"});
    command.time_limit = std::chrono::seconds(60);
    const auto run = run_child(std::move(command), 1 << 20);
    if (!run) return fail(io_error_text(run.error()));
    if (!run->exit.succeeded() || run->output.empty()) return fail(std::string("미리보기 프레임이 없습니다"));
    return run->output;
}

CachedBytes video_thumbnail(const MediaSource& source, uint32_t tile) {
    const auto info = parse_json(TRY(read_media_info(source)));
    if (!info) return no_facts();
    const double time = tile_time(*info, tile);
    auto picture = video_picture(source, time);
    if (picture || time == 0) return picture;
    // If only the sound continues there, uses the last picture.
    const auto video = probe_video(TRY(find_studio_ffmpeg()), source.path);
    const double last = video ? video->duration - double(video->rate_den) / video->rate_num : 0;
    if (last > 0 && last < time) picture = video_picture(source, last);
    // In incomplete recordings, ffmpeg may fail to seek near the beginning.
    return picture ? picture : video_picture(source, 0);
}

// ---- Commands

Answer<JsonText> stage_media_info(Caller& caller, const std::string& media) {
    return JsonText{TRY(read_media_info(TRY(resolve_media_source(caller, media))))};
}

Answer<PageBytes> stage_media_thumbnail(Caller& caller, const std::string& media, uint32_t tile) {
    const MediaSource source = TRY(resolve_media_source(caller, media));
    const bool is_video = source.kind == MediaKind::Video;
    if (tile >= media_tiles || (tile > 0 && !is_video) || source.kind == MediaKind::Audio) {
        return fail(Refusal("잘못된 미리보기 위치입니다"));
    }
    const auto make = [&](const std::string&) {
        const RunLimiter::Place place = ffmpeg_extract_limiter().take();
        return is_video ? video_thumbnail(source, tile) : image_thumbnail(source);
    };
    auto picture = TRY(read_cached(source, fill("poster{}", tile), "png", make));
    return PageBytes{.type = "image/png", .head = std::move(picture)};
}

constexpr CommandRow rows[] = {
    row<stage_media_info, "media">("stage_media_info"),
    row<stage_media_thumbnail, "media", "tile">("stage_media_thumbnail"),
};

}  // namespace

const std::span<const CommandRow> stage_media_commands = rows;

}  // namespace app
