#include "stage-media/output/gif_check.h"

#include <cmath>
#include <optional>

#include "stage-media/output/settings.h"
#include "stage-media/still/bytes.h"

namespace stage {
namespace {

constexpr uint8_t extension = 0x21, picture = 0x2c, trailer = 0x3b, control_label = 0xf9;

void skip_colors(ByteReader& reader, uint8_t flags) {
    if (flags & 0x80) reader.skip(size_t(3) << ((flags & 7) + 1));
}

// Skips pieces of up to 255 bytes. Each follows its size, and a size of 0 ends the list.
void skip_pieces(ByteReader& reader) {
    while (uint8_t size = reader.u8()) reader.skip(size);
}

// Returns how long the next picture is shown, in hundredths of a second.
std::optional<uint16_t> read_control(ByteReader& reader) {
    bool whole = reader.u8() == 4;
    reader.skip(1);
    uint16_t delay = reader.u16();
    reader.skip(1);
    whole &= reader.u8() == 0;
    return whole && !reader.failed() ? std::optional(delay) : std::nullopt;
}

}  // namespace

MediaResult<void> check_gif(std::string_view file, uint64_t frames, FpsParts fps) {
    double interval = 100. * fps.den() / fps.num();
    ByteReader reader(file);
    if (!reader.take(6).starts_with("GIF8")) return output_error("GIF 블록");
    reader.skip(4);
    uint8_t flags = reader.u8();
    reader.skip(2);
    skip_colors(reader, flags);

    uint64_t found = 0;
    std::optional<uint16_t> delay;
    for (uint8_t block = reader.u8(); block != trailer; block = reader.u8()) {
        if (reader.failed() || (block != extension && block != picture)) return output_error("GIF 블록");
        if (block == extension) {
            if (reader.u8() != control_label) {
                skip_pieces(reader);
            } else if (!(delay = read_control(reader))) {
                return output_error("GIF 제어 블록");
            }
            continue;
        }
        if (!delay) return output_error("GIF 제어 블록");
        // GIF only stores whole hundredths, so any remainder is added to a later frame.
        if (*delay == 0 || std::abs(*delay - interval) > 1) return output_error("GIF 지연 시간");
        delay.reset();
        reader.skip(8);
        skip_colors(reader, reader.u8());
        reader.skip(1);
        skip_pieces(reader);
        ++found;
    }
    if (reader.failed()) return output_error("GIF 블록");
    if (found != frames) return output_error("GIF 장 수 불일치");
    return {};
}

}  // namespace stage
