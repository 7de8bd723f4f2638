/*
 * Finds the orientation in the first directory of an EXIF block, and gives 1, which means upright,
 * if it is missing, damaged or out of range.
 */
#include "stage-media/still/bytes.h"
#include "stage-media/still/still.h"

namespace stage {

int exif_orientation(std::string_view exif) {
    constexpr uint16_t orientation_tag = 0x112;
    ByteReader reader(exif);
    if (!exif.starts_with("II") && !exif.starts_with("MM")) return 1;
    reader.set_big_endian(exif[0] == 'M');
    reader.skip(4);
    reader.seek(reader.u32());
    for (int entries = reader.u16(); entries > 0 && !reader.failed(); --entries) {
        uint16_t tag = reader.u16();
        reader.skip(6);  // type and count
        // A 16-bit value sits in the first two bytes of the four-byte value field, in either byte
        // order.
        uint16_t value = reader.u16();
        reader.skip(2);
        if (tag == orientation_tag) return !reader.failed() && value >= 1 && value <= 8 ? value : 1;
    }
    return 1;
}

}  // namespace stage
