/*
 * Turns the text that ffmpeg prints about packets into a numbered list of frames.
 * PacketList::add_line is fed one line at a time and only records what it finds, including signs
 * of damage, without reporting an error. build_frame_index judges the complete list afterwards,
 * sorts it by display time and derives the frame rate, keyframes and, for uneven films, the time
 * of each frame.
 */
#include "stage-media/video/packets.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

constexpr uint64_t keyframe_flag = 1, discard_flag = 4;
constexpr int64_t no_time = INT64_MIN;  // as printed by ffmpeg

// Cuts the field off the front of `line`, which is empty after the last one. That ends the loop
// over the optional fields in add_line.
std::string_view next_field(std::string_view& line) {
    size_t end = line.find(',');
    std::string_view field = trim_white_space(line.substr(0, end));
    line.remove_prefix(end == line.npos ? line.size() : end + 1);
    return field;
}

std::optional<uint32_t> parse_u32(std::string_view text) {
    std::optional<int64_t> value = parse_integer(text);
    return value && *value >= 0 && *value <= UINT32_MAX ? std::optional(uint32_t(*value)) : std::nullopt;
}

bool read_pair(std::string_view line, std::string_view start, char between, uint32_t& first,
               uint32_t& second) {
    if (!line.starts_with(start)) return false;
    line.remove_prefix(start.size());
    // Without a separator, `at` is the last character, so that substr(at + 1) stays in range.
    // Numbers that can't be read become 0, which build_frame_index refuses for the tick and the
    // size.
    size_t at = std::min(line.find(between), line.size() - 1);
    first = parse_u32(line.substr(0, at)).value_or(0);
    second = parse_u32(line.substr(at + 1)).value_or(0);
    return true;
}

uint64_t parse_hex(std::string_view digits) {
    uint64_t value = 0;
    for (char c : digits) value = value * 16 + uint64_t(c <= '9' ? c - '0' : (c | 32) - 'a' + 10);
    return value;
}

// Returns the nearest fraction whose numerator and denominator fit into 32 bits. If frame times are uneven,
// the exact fraction can't be reduced and grows with the film's length.
std::pair<uint32_t, uint32_t> fit_fraction(unsigned __int128 num, unsigned __int128 den) {
    unsigned __int128 a = num, b = den;
    uint64_t n0 = 0, n1 = 1, d0 = 1, d1 = 0;  // the last two convergents of the continued fraction
    while (b != 0) {
        // For 360000 / 15000, the first step gives 24 / 1 and leaves no remainder. `whole` has its
        // own check because its product with n1 could wrap around even in 128 bits. If the first
        // step is already too large, the result is 1 / 0, which the caller refuses.
        unsigned __int128 whole = a / b, n2 = whole * n1 + n0, d2 = whole * d1 + d0;
        if (whole > UINT32_MAX || n2 > UINT32_MAX || d2 > UINT32_MAX) break;
        n0 = n1, n1 = uint64_t(n2), d0 = d1, d1 = uint64_t(d2);
        a -= whole * b;
        std::swap(a, b);
    }
    return {uint32_t(n1), uint32_t(d1)};
}

}  // namespace

void PacketList::add_line(std::string_view line) {
    if (read_pair(line, "#tb 0: ", '/', tick_num, tick_den)) return;
    if (read_pair(line, "#dimensions 0: ", 'x', width, height)) return;
    if (read_pair(line, "#sar 0: ", '/', shape_num, shape_den)) return;
    if (!line.starts_with("0,")) return;

    next_field(line);  // skips the stream
    std::optional<int64_t> decode_time = parse_integer(next_field(line));
    std::optional<int64_t> time = parse_integer(next_field(line));
    std::optional<int64_t> duration = parse_integer(next_field(line));
    // ffmpeg prints the flags only if they differ from those of a plain keyframe.
    uint64_t flags = keyframe_flag;
    while (!line.empty()) {
        std::string_view field = next_field(line);
        if (field.starts_with("F=0x")) flags = parse_hex(field.substr(4));
    }
    // Discarded packets are never shown, so they count neither as frames nor in the comparison of
    // decode times.
    if (flags & discard_flag) return;
    if (decode_time && last_decode_time && *decode_time < *last_decode_time && !backward_decode_time) {
        backward_decode_time = decode_time;
    }
    last_decode_time = decode_time;
    if (!time || !duration) {
        broken = true;
        return;
    }
    // Such a packet isn't stored, but the flag makes build_frame_index refuse the whole list.
    if (*time == no_time)
        lacks_times = true;
    else
        packets.push_back({*time, *duration, (flags & keyframe_flag) != 0});
}

MediaResult<FrameIndex> build_frame_index(PacketList list) {
    std::vector<PacketEntry>& packets = list.packets;
    if (list.broken || list.lacks_times || !list.tick_num || !list.tick_den || !list.width || !list.height ||
        packets.empty()) {
        return damaged_media();
    }
    // Compares the time first. From here on, the position of a packet is its frame number.
    std::ranges::sort(packets);
    int64_t step = packets.back().duration;
    // Recordings from browsers and screens don't say how long the last picture lasts, so use the duration of
    // the one before.
    if (step <= 0 && packets.size() > 1) step = packets.back().time - packets[packets.size() - 2].time;
    // A single packet without a duration ends here, since there is no gap to measure.
    if (step <= 0) return damaged_media();

    FrameIndex index;
    index.frame_count = packets.size();
    int64_t first = packets.front().time;
    // Divides last, so that a millisecond is the same number here as in a document.
    auto seconds = [&](double ticks) { return ticks * list.tick_num / list.tick_den; };
    index.tick = seconds(1);
    index.first_time = seconds(double(first));
    bool even = true;
    for (size_t i = 1; i < packets.size(); ++i) {
        if (packets[i].time == packets[i - 1].time) return damaged_media();
        // The difference of two 64-bit times may not fit into 64 bits.
        even &= __int128(packets[i].time) - packets[i - 1].time == step;
    }
    for (size_t i = 0; i < packets.size(); ++i) {
        // Times count from the first frame, so the first entry is 0.
        if (!even) index.times.push_back(seconds(double(packets[i].time) - double(first)));
        if (packets[i].keyframe) index.keyframes.push_back(i);
    }
    // From the start of the first frame to the end of the last. Three frames at 6000, 9000 and
    // 12000 with a step of 3000 last 9000 ticks; at 1/90000 s per tick, the rate is 3 * 90000 /
    // 9000 = 30.
    auto length =
        static_cast<unsigned __int128>(__int128(packets.back().time) - first + step) * list.tick_num;
    std::tie(index.rate_num, index.rate_den) =
        fit_fraction(static_cast<unsigned __int128>(packets.size()) * list.tick_den, length);
    // Rates too high or too low for 32 bits end up as 1 / 0 or 0 / 1.
    if (index.rate_num == 0 || index.rate_den == 0) return damaged_media();
    return index;
}

}  // namespace stage
