/*
 * Finds the picture for a time in the cheapest way available: from the cache, from frames decoded
 * in advance, by reading on, or by restarting ffmpeg. start_video_decoder turns the time into a
 * frame number, looks in the cache, and otherwise goes through decode_readable and decode_frame.
 * It then records the step from the previous frame, by which goes_back_to and reads_on_to
 * recognise films that run backwards or in even steps. The field readable remembers where a file
 * breaks off and limits later requests. Pixel memory passes from the cache through the conversion
 * to the decoder, to be used again.
 */
#include "stage-media/video/entry.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <system_error>
#include <utility>

#include "base/message.h"
#include "stage-media/video/convert.h"
#include "stage-media/video/decoder.h"
#include "stage-media/video/frame_reader.h"
#include "stage-media/video/hevc_alpha.h"

namespace stage {
namespace {

// The cost of a restart, expressed as the number of frames that could be read in the same time.
constexpr uint64_t frames_to_start = 12;
// Steps back of up to this many frames mean that the film is running backwards.
constexpr int64_t longest_step_back = 4;
// Memory for frames while running backwards. With it, a group of frames is decoded once rather than once per
// frame.
constexpr size_t max_behind_bytes = 256 << 20;

MediaResult<void> start_decoder(MediaEntry& entry, uint64_t frame) {
    // The old decoder goes first, so two never run for one entry, and none is left if planning or
    // starting fails.
    entry.decoder.reset();
    DecoderPlan plan = TRY(plan_decoder(entry, frame));
    ChildProcess process = TRY(start_child(plan.command));
    // The reader's constructor starts a thread, which throws if the system can't provide one.
    try {
        entry.decoder =
            std::make_unique<FrameReader>(std::move(process), plan.format, plan.frame_bytes, frame);
    } catch (const std::system_error& error) {
        return io_error(error.code().value());
    }
    return {};
}

// Restarting ffmpeg takes as long as reading some frames. It must then also decode everything since the
// keyframe, though without returning it. A film that falls behind must never restart it for every frame, or
// it would never catch up.
bool reads_on_to(const MediaEntry& entry, uint64_t frame) {
    // A decoder only moves forward, so a frame it has already passed needs a restart.
    if (!entry.decoder || entry.decoder->next() > frame) return false;
    const uint64_t ahead = frame - entry.decoder->next(), anew = frame - last_keyframe(entry.probe, frame);
    // Frames since the keyframe count half, as they are decoded but not returned. If the decoder
    // is at 100 and frame 130 is wanted, a keyframe at 90 gives a limit of 12 + 40 / 2 = 32, so it
    // reads on. A keyframe at 120 gives 17, so it restarts.
    if (ahead < frames_to_start + anew / 2) return true;
    // A film that runs many times faster decodes the same frames either way.
    bool same_step = int64_t(frame) - entry.last_frame == entry.last_step;
    // If fewer frames lie ahead than since the keyframe, the decoder is already past that
    // keyframe, and a restart would only repeat work.
    return same_step && ahead < anew;
}

// The names are those returned by choose_color_matrix, and the numbers are the weights of red and
// blue in the brightness. The last line serves "bt709".
YuvMatrix matrix_weights(std::string_view name) {
    if (name == "bt601") return {0.299, 0.114};
    if (name == "bt2020") return {0.2627, 0.0593};
    if (name == "smpte240m") return {0.212, 0.087};
    return {0.2126, 0.0722};
}

MediaResult<Pixels> convert_frame(MediaEntry& entry, Pixels raw) {
    const VideoProbe& probe = entry.probe;
    // The format comes from the decoder and not from the entry, whose field_mode may have changed
    // since the decoder was started.
    RawFormat format = entry.decoder->format();
    Pixels rgba = std::exchange(entry.spare, {});
    if (format == RawFormat::Rgba8) {
        // These bytes are already the result, so no conversion is needed. The swap leaves the
        // spare memory in raw, which goes to the decoder below.
        std::swap(rgba, raw);
    } else {
        rgba.resize(size_t(probe.width) * probe.height * 4);
        if (format == RawFormat::Rgba16) {
            hdr_to_rgba(raw, *probe.transfer, rgba);
        } else {
            YuvMatrix matrix = matrix_weights(TRY(choose_color_matrix(probe)));
            bool full = format == RawFormat::Yuv420Full;
            yuv420_to_rgba({{probe.width, probe.height}, matrix, full, raw}, rgba);
        }
    }
    entry.decoder->reuse(std::move(raw));
    bool premultiplied =
        entry.alpha_override == AlphaOverride::Premultiplied ||
        (entry.alpha_override == AlphaOverride::Automatic && probe.alpha_kind == AlphaKind::Premultiplied);
    if (probe.has_alpha && premultiplied) unpremultiply_rgba8(rgba);
    return rgba;
}

// Reads from the running decoder up to the given frame.
MediaResult<DecodedFrame> read_frame(MediaEntry& entry, uint64_t number) {
    // The number must not lie before the decoder's next frame. skip_to can't go back, so a later
    // picture would be returned under this number.
    entry.decoder->skip_to(number);
    MediaResult<Pixels> read = entry.decoder->read();
    if (!read) {
        // This must be asked before the decoder is destroyed. The limit can only fall.
        if (const auto end = entry.decoder->broke_off_at()) entry.readable = std::min(entry.readable, *end);
        entry.decoder.reset();
    }
    Pixels raw = TRY(std::move(read));
    DecodedFrame frame;
    frame.pixels = std::make_shared<Pixels>(TRY(convert_frame(entry, std::move(raw))));
    frame.number = number;
    frame.start = entry.probe.time_of(number);
    frame.end = entry.probe.time_of(number + 1);
    frame.width = entry.probe.width;
    frame.height = entry.probe.height;
    return frame;
}

// Decodes as many frames before and including this one as there is room for, since they will be requested
// next.
MediaResult<void> read_behind(MediaEntry& entry, uint64_t last) {
    entry.behind.clear();
    // At 1920x1080 a frame takes 8294400 bytes, so there is room for 32. A frame larger than the
    // whole budget still gets room for one.
    uint64_t room =
        std::max<uint64_t>(max_behind_bytes / (uint64_t(entry.probe.width) * entry.probe.height * 4), 1);
    // For frame 100 with room for 32, this is 69, or the keyframe if that comes later. The inner
    // minimum keeps the subtraction from wrapping near the start of the film.
    uint64_t first = std::max(last_keyframe(entry.probe, last), last + 1 - std::min(room, last + 1));
    TRY(start_decoder(entry, first));
    for (uint64_t number = first; number <= last; ++number) {
        entry.behind.push_back(TRY(read_frame(entry, number)));
    }
    entry.decoder.reset();
    return {};
}

bool goes_back_to(const MediaEntry& entry, uint64_t number) {
    int64_t step = int64_t(number) - entry.last_frame;
    // The same step must occur twice: after 50 and 49, only the request for 48 counts as running
    // backwards. A single step back is treated as a jump.
    return step < 0 && step >= -longest_step_back && step == entry.last_step;
}

MediaResult<DecodedFrame> decode_frame(MediaEntry& entry, uint64_t number) {
    bool backwards = goes_back_to(entry, number);
    if (backwards || !entry.behind.empty()) {
        while (!entry.behind.empty() && entry.behind.back().number > number) entry.behind.pop_back();
        bool held = !entry.behind.empty() && entry.behind.back().number == number;
        if (!held && backwards) TRY(read_behind(entry, number));
        if (held || backwards) return entry.behind.back();
        entry.behind.clear();
    }
    if (!reads_on_to(entry, number)) TRY(start_decoder(entry, number));
    return read_frame(entry, number);
}

// If the file breaks off before this frame, sets it to the last one that can be read.
MediaResult<DecodedFrame> decode_readable(MediaEntry& entry, uint64_t& number) {
    MediaResult<DecodedFrame> frame = decode_frame(entry, number);
    // Each further pass needs a limit that has fallen again, so the loop ends. Other errors leave
    // the limit alone and are returned at once.
    while (!frame && entry.readable <= number && entry.readable > 0) {
        number = entry.readable - 1;
        // Only counting from a keyframe tells exactly where it ends.
        TRY(start_decoder(entry, last_keyframe(entry.probe, number)));
        frame = read_frame(entry, number);
    }
    return frame;
}

uint64_t shown_frame(const MediaEntry& entry, double time) {
    // The maximum keeps a limit of 0 from wrapping, so that frame 0 is requested and reports the
    // error.
    return std::min(frame_at(entry.probe, time), std::max<uint64_t>(entry.readable, 1) - 1);
}

void remember(MediaEntry& entry, const DecodedFrame& frame) {
    if (entry.cache_capacity == 0) return;
    entry.cache.push_front(frame);
    if (entry.cache.size() <= entry.cache_capacity) return;
    std::shared_ptr<const Pixels> oldest = std::move(entry.cache.back().pixels);
    entry.cache.pop_back();
    // The caller or the frames held for running backwards may still use these pixels, so their
    // memory is taken only if this is the last reference.
    if (oldest.use_count() > 1) return;
    std::atomic_thread_fence(std::memory_order_acquire);  // all readers must have finished
    // Casting const away is allowed because read_frame created the object as non-const.
    entry.spare = std::move(const_cast<Pixels&>(*oldest));
}

}  // namespace

// These are defined here because destroying the decoder needs the complete FrameReader, which the
// header only declares.
MediaEntry::MediaEntry() = default;
MediaEntry::MediaEntry(MediaEntry&&) noexcept = default;
MediaEntry& MediaEntry::operator=(MediaEntry&&) noexcept = default;
MediaEntry::~MediaEntry() = default;

MediaResult<MediaEntry> open_video(const Ffmpeg& ffmpeg, const std::filesystem::path& source,
                                   size_t cache_bytes) {
    MediaEntry entry;
    entry.ffmpeg = ffmpeg;
    entry.probe = TRY(probe_video(ffmpeg, source));
    VideoProbe& probe = entry.probe;
    if (probe.transfer && (probe.color_matrix != "bt2020nc" || probe.has_alpha)) {
        return invalid_media("HDR은 불투명 BT.2020 non-constant luminance 원본만 지원한다");
    }
    FrameSize size{probe.width, probe.height};
    // Later divisions by the size of a frame rely on this.
    if (size.width == 0 || size.height == 0)
        return invalid_media(fill("프레임 크기 {}", debug_frame_size(size)));
    TRY(check_image_size(size.width, size.height));
    if (probe.alpha_kind != AlphaKind::Unknown) {
        entry.alpha_dir = std::make_shared<const TempMediaDir>(
            TRY(extract_hevc_alpha_layer(ffmpeg, probe.source.path, probe.alpha_layer)));
    }
    // The default of 16 MiB holds two frames at 1920x1080.
    entry.cache_capacity = cache_bytes / (size_t(size.width) * size.height * 4);
    return entry;
}

MediaEntry open_again(const MediaEntry& entry) {
    MediaEntry other;
    other.ffmpeg = entry.ffmpeg;
    other.probe = entry.probe;
    other.alpha_dir = entry.alpha_dir;
    other.alpha_override = entry.alpha_override;
    other.field_mode = entry.field_mode;
    other.readable = entry.readable;
    other.cache_capacity = entry.cache_capacity;
    return other;
}

std::optional<uint64_t> frames_until(const MediaEntry& entry, double time) {
    const uint64_t number = shown_frame(entry, time);
    for (const std::deque<DecodedFrame>* held : {&entry.cache, &entry.behind}) {
        if (std::ranges::find(*held, number, &DecodedFrame::number) != held->end()) return 0;
    }
    if (!reads_on_to(entry, number)) return {};
    // The wanted frame is included, so the result is 1 if it is the very next one.
    return number - entry.decoder->next() + 1;
}

bool start_ahead(MediaEntry& entry, double time) {
    const uint64_t number = shown_frame(entry, time);
    if (const auto frames = frames_until(entry, time)) {
        if (*frames == 0) return true;
        entry.decoder->skip_to(number);
        return entry.decoder->ready();
    }
    if (goes_back_to(entry, number)) return true;  // frames are read in groups when running backwards
    entry.behind.clear();
    // A decoder that has just started isn't ready. A failed start returns true, so that the caller
    // requests the picture and receives the error.
    return !start_decoder(entry, number);
}

void rest_video(MediaEntry& entry) {
    entry.decoder.reset();
    entry.cache.clear();
    entry.behind.clear();
    entry.spare = {};
}

MediaResult<DecodedFrame> start_video_decoder(MediaEntry& entry, double time) {
    // Written as a negation so that NaN is refused too. The margin allows for rounding, and
    // frame_at treats times below zero as zero.
    if (!(time >= -1e-6 && time <= entry.probe.duration + 1e-6)) {
        return invalid_media(fill("영상 범위 밖의 시각 {}초", time));
    }
    uint64_t number = shown_frame(entry, time);
    auto cached = std::ranges::find(entry.cache, number, &DecodedFrame::number);
    DecodedFrame frame;
    if (cached != entry.cache.end()) {
        // Taking the frame out lets remember put it back at the front, which keeps the cache in
        // order of use.
        frame = std::move(*cached);
        entry.cache.erase(cached);
    } else {
        frame = TRY(decode_readable(entry, number));
    }
    // Showing the same frame again isn't a step. Otherwise 49, 48, 48, 47 would no longer look
    // like running backwards. This must follow decoding, which compares the number with the
    // previous request.
    if (int64_t(number) != entry.last_frame) {
        entry.last_step = int64_t(number) - entry.last_frame;
        entry.last_frame = int64_t(number);
    }
    remember(entry, frame);
    return frame;
}

}  // namespace stage
