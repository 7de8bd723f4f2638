// Reads the start of an AV1 stream, up to the picture's size.
#include "stage-media/still/boxes.h"

namespace stage {
namespace {

// Reads bits, the highest first. Past the end it returns zeros and sets `failed`.
class BitReader {
  public:
    explicit BitReader(std::string_view bytes) : bytes_(bytes) {}
    uint32_t bits(int count) {
        uint32_t value = 0;
        for (; count > 0; --count, ++at_) {
            size_t byte = at_ / 8;
            uint32_t bit = byte < bytes_.size() ? uint8_t(bytes_[byte]) >> (7 - at_ % 8) & 1 : 0;
            value = value << 1 | bit;
        }
        return value;
    }
    bool flag() { return bits(1); }
    void skip(size_t count) { at_ += count; }
    // Skipped bits count too, so callers can read on and check once at the end. Reading exactly up
    // to the end is no failure.
    bool failed() const { return at_ > bytes_.size() * 8; }

  private:
    std::string_view bytes_;
    size_t at_ = 0;
};

// Skips the timing, decoder model and operating points, which come before the size.
void skip_operating_points(BitReader& reader) {
    int delay_bits = 0;
    bool has_model = false;
    if (reader.flag()) {  // timing information
        reader.skip(64);
        if (reader.flag()) {  // equal intervals; their length has as many leading zeros as further bits
            int zeros = 0;
            while (zeros < 32 && !reader.failed() && !reader.flag()) ++zeros;
            // In 00101, the loop counts two zeros and consumes the 1, so two bits remain. After 32
            // zeros nothing more follows.
            if (zeros < 32) reader.skip(size_t(zeros));
        }
        has_model = reader.flag();
        if (has_model) {
            delay_bits = int(reader.bits(5)) + 1;
            reader.skip(42);
        }
    }
    bool has_display_delay = reader.flag();
    for (uint32_t points = reader.bits(5) + 1; points > 0; --points) {
        reader.skip(12);
        // Levels above 7 are followed by one more bit, the tier.
        if (reader.bits(5) > 7) reader.skip(1);
        // Two delays of `delay_bits` each, and a flag.
        if (has_model && reader.flag()) reader.skip(size_t(2 * delay_bits + 1));
        if (has_display_delay && reader.flag()) reader.skip(4);
    }
}

FrameSize read_sequence_header(BitReader& reader) {
    // Passes over the profile and the still picture flag.
    reader.skip(4);
    bool reduced = reader.flag();
    if (reduced) {
        // The reduced header has only a level here.
        reader.skip(5);
    } else {
        skip_operating_points(reader);
    }
    // All four fields are stored less one. A width of 1920 needs 11 bits, so the first field holds
    // 10 and the width itself is read as 1919.
    int width_bits = int(reader.bits(4)) + 1, height_bits = int(reader.bits(4)) + 1;
    uint32_t width = reader.bits(width_bits) + 1, height = reader.bits(height_bits) + 1;
    return {width, height};
}

}  // namespace

// Walks from unit to unit until the first sequence header. Damaged or cut off input leaves the
// loop and ends in the error below.
Result<FrameSize, std::string> read_av1_size(std::string_view stream) {
    constexpr uint32_t sequence_header = 1;
    while (!stream.empty()) {
        BitReader head(stream);
        head.skip(1);
        uint32_t type = head.bits(4);
        bool extended = head.flag(), has_size = head.flag();
        size_t at = extended ? 2 : 1;
        uint64_t size = 0;
        // Each byte of the size holds 7 bits, lowest first, and its top bit says whether another
        // follows: e5 0e is 101 + (14 << 7) = 1893.
        for (int i = 0; has_size && i < 8 && at < stream.size(); ++i) {
            uint8_t byte = uint8_t(stream[at++]);
            size |= uint64_t(byte & 0x7f) << 7 * i;
            if (!(byte & 0x80)) break;
        }
        // Happens if the stream ends before the extension byte; remove_prefix must not go past the
        // end.
        if (at > stream.size()) break;
        stream.remove_prefix(at);
        // A unit without a size reaches to the end of the stream.
        if (!has_size) size = stream.size();
        if (size > stream.size()) break;
        if (type == sequence_header) {
            // Sees only this unit, so a header that is too short fails instead of reading on into
            // the next unit.
            BitReader reader(stream.substr(0, size));
            FrameSize picture = read_sequence_header(reader);
            if (reader.failed()) break;
            return picture;
        }
        stream.remove_prefix(size);
    }
    return fail(std::string("missing AV1 sequence header"));
}

}  // namespace stage
