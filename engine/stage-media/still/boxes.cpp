/*
 * Finds the primary picture of a HEIC or AVIF file, its alpha picture and, on request, their
 * encoded bytes. read_picture_file walks the top-level boxes, then read_meta collects the tables
 * of the meta box in a Meta. Those tables refer to each other by item id and property index and
 * may come in any order, so read_item, find_alpha and read_data join them only once all are read.
 * Box bodies stay views into the file, which must outlive them. find_crop and transformed_size
 * work without the file and calculate what the collected transforms do to a picture's size.
 */
#include "stage-media/still/boxes.h"

#include <algorithm>
#include <map>

#include "stage-media/still/bytes.h"

namespace stage {
namespace {

using Failure = std::string;

// Pictures are normally cropped, rotated and mirrored at most once. Each step processes the whole picture, so
// a tiny file could otherwise take very long.
constexpr size_t max_transforms = 16;

struct Box {
    std::string_view type, body;
    size_t body_at = 0;  // position in the file
};

// A length of 0 stands for everything up to the end of the source, see read_data.
struct Extent {
    uint64_t offset = 0, length = 0;
};
struct Location {
    bool in_item_data = false;  // in the "idat" box rather than directly in the file
    std::vector<Extent> extents;
};
// A link from one item to others. An alpha picture is the `from` of its link, and the picture it
// belongs to is in `to`.
struct Reference {
    std::string_view type;
    uint32_t from = 0;
    std::vector<uint32_t> to;
};
// The tables of the meta box, keyed by item id. The numbers in property_indices are positions in
// `properties`, where 1 is the first.
struct Meta {
    uint32_t primary = 0;
    std::map<uint32_t, Location> locations;
    std::vector<Reference> references;
    std::vector<Box> properties;
    std::map<uint32_t, std::vector<size_t>> property_indices;  // counted from 1
    std::string_view item_data;
};

// Calls on_box for each box. Returns an error if a box doesn't fit.
template <class OnBox>
Result<void, Failure> for_boxes(std::string_view bytes, size_t at, OnBox on_box) {
    for (size_t begin = 0; begin < bytes.size();) {
        // A new reader for each box makes reader.at() the length of the box's head: 8 bytes, or 16
        // with a long size.
        ByteReader reader(bytes.substr(begin), true);
        uint64_t size = reader.u32();
        std::string_view type = reader.take(4);
        // A size of 1 announces that the real size follows the type as a 64-bit number.
        if (size == 1) size = reader.number(8);
        if (size == 0) size = bytes.size() - begin;  // extends to the end
        // The size includes the head, so a smaller one is damaged. This also guarantees that
        // `begin` advances and the loop ends.
        if (reader.failed() || size < reader.at() || size > bytes.size() - begin) {
            return fail(Failure("box is cut off"));
        }
        size_t head = reader.at();
        // With `at` = 0, a box at 100 with a head of 8 bytes gets body_at 108. An error from
        // on_box ends the walk.
        TRY(on_box(Box{type, bytes.substr(begin + head, size - head), at + begin + head}));
        begin += size;
    }
    return {};
}

// Reads the version and the three bytes of flags at the start of a box.
ByteReader open_full_box(std::string_view body, uint8_t& version, uint32_t& flags) {
    // The returned reader stands after these four bytes. If the body is shorter, the outputs are
    // filled with zeros for the missing bytes, and the caller notices through the reader's
    // `failed`.
    ByteReader reader(body, true);
    version = reader.u8();
    flags = uint32_t(reader.number(3));
    return reader;
}

// One call at the end of a parser is enough, because a reader that has failed stays failed.
Result<void, Failure> check(const ByteReader& reader, std::string_view box) {
    if (reader.failed()) return fail(std::string(box) + " is cut off");
    return {};
}

Result<void, Failure> read_locations(std::string_view body, Meta& meta) {
    uint8_t version;
    uint32_t flags;
    ByteReader reader = open_full_box(body, version, flags);
    if (version > 2) return fail(Failure("unsupported iloc version"));
    uint16_t sizes = reader.u16();
    // Each half byte is the width of a later field in bytes. 0x4480 means offsets of 4, lengths of
    // 4 and bases of 8 bytes.
    size_t offset_size = sizes >> 12, length_size = sizes >> 8 & 15, base_size = sizes >> 4 & 15;
    // Version 0 has no extent index, so its lowest half byte is ignored.
    size_t index_size = version > 0 ? sizes & 15 : 0;
    // ByteReader::number has room for 8 bytes at most.
    if (std::max({offset_size, length_size, base_size, index_size}) > 8) return fail(Failure("damaged iloc"));
    uint32_t count = version < 2 ? reader.u16() : reader.u32();
    // The count comes from the file and may be far too large. Stopping at the first failed read
    // limits the work to the size of the box.
    for (uint32_t i = 0; i < count && !reader.failed(); ++i) {
        uint32_t id = version < 2 ? reader.u16() : reader.u32();
        int method = version > 0 ? reader.u16() & 15 : 0;
        if (method > 1) return fail(Failure("unsupported construction method in iloc"));
        if (reader.u16() != 0) return fail(Failure("item data lies in another file"));
        uint64_t base = reader.number(base_size);
        // An id that is listed twice adds its extents to the same entry.
        Location& location = meta.locations[id];
        location.in_item_data = method == 1;
        int extents = reader.u16();
        // Extents that take no space in the file could otherwise fill the memory.
        if (extents > 1 && index_size + offset_size + length_size == 0) return fail(Failure("damaged iloc"));
        for (; extents > 0 && !reader.failed(); --extents) {
            reader.skip(index_size);
            uint64_t offset = base + reader.number(offset_size), length = reader.number(length_size);
            location.extents.push_back({offset, length});
        }
    }
    return check(reader, "iloc");
}

Result<void, Failure> read_references(std::string_view body, Meta& meta) {
    uint8_t version;
    uint32_t flags;
    // Version 0 stores item ids in 2 bytes, later versions in 4.
    size_t id_size = open_full_box(body, version, flags).failed() || version == 0 ? 2 : 4;
    // substr throws if it starts beyond the end, hence the minimum for a short body. Positions
    // count from 0 here because references don't use them.
    return for_boxes(body.substr(std::min<size_t>(4, body.size())), 0,
                     [&](const Box& box) -> Result<void, Failure> {
                         ByteReader reader(box.body, true);
                         Reference reference{box.type, uint32_t(reader.number(id_size)), {}};
                         for (int count = reader.u16(); count > 0 && !reader.failed(); --count) {
                             reference.to.push_back(uint32_t(reader.number(id_size)));
                         }
                         meta.references.push_back(std::move(reference));
                         return check(reader, "iref");
                     });
}

Result<void, Failure> read_associations(std::string_view body, Meta& meta) {
    uint8_t version;
    uint32_t flags;
    ByteReader reader = open_full_box(body, version, flags);
    // The lowest flag selects property indices of 2 bytes instead of 1.
    bool wide = flags & 1;
    for (uint32_t count = reader.u32(); count > 0 && !reader.failed(); --count) {
        uint32_t id = version < 1 ? reader.u16() : reader.u32();
        // The order of the links is kept, since read_item builds the list of transforms in this
        // order.
        for (int links = reader.u8(); links > 0 && !reader.failed(); --links) {
            // The highest bit only says that readers must support the property.
            meta.property_indices[id].push_back(wide ? reader.u16() & 0x7fff : reader.u8() & 0x7f);
        }
    }
    return check(reader, "ipma");
}

Result<void, Failure> read_properties(const Box& iprp, Meta& meta) {
    return for_boxes(iprp.body, iprp.body_at, [&](const Box& box) -> Result<void, Failure> {
        if (box.type == "ipma") return read_associations(box.body, meta);
        if (box.type != "ipco") return {};
        return for_boxes(box.body, box.body_at, [&](const Box& property) -> Result<void, Failure> {
            // The position in this list is the number that ipma uses, so properties of unknown
            // types must be stored too.
            meta.properties.push_back(property);
            return {};
        });
    });
}

Result<Meta, Failure> read_meta(const Box& box) {
    Meta meta;
    if (box.body.size() < 4) return fail(Failure("meta is cut off"));
    // Skips the version and flags of the meta box. Adding the same 4 to the position keeps body_at
    // correct for the children.
    TRY(for_boxes(box.body.substr(4), box.body_at + 4, [&](const Box& child) -> Result<void, Failure> {
        uint8_t version;
        uint32_t flags;
        if (child.type == "pitm") {
            ByteReader reader = open_full_box(child.body, version, flags);
            meta.primary = version == 0 ? reader.u16() : reader.u32();
            return check(reader, "pitm");
        }
        if (child.type == "iloc") return read_locations(child.body, meta);
        if (child.type == "iref") return read_references(child.body, meta);
        if (child.type == "iprp") return read_properties(child, meta);
        if (child.type == "idat") meta.item_data = child.body;
        return {};
    }));
    return meta;
}

Fraction read_fraction(ByteReader& reader, bool has_sign) {
    uint32_t num = reader.u32(), den = reader.u32();
    // The same 32 bits give -1 with a sign and 4294967295 without. Only the numerator can be
    // negative.
    return {has_sign ? int64_t(int32_t(num)) : int64_t(num), den};
}

void read_colors(std::string_view body, PictureItem& item) {
    ByteReader reader(body, true);
    std::string_view kind = reader.take(4);
    if (kind == "prof" || kind == "rICC") item.icc = reader.rest();
    if (kind != "nclx") return;
    // The braces matter: they make the reads happen from left to right, which the arguments of a
    // function call wouldn't guarantee.
    CodedColors colors{reader.u16(), reader.u16(), reader.u16(), (reader.u8() & 0x80) != 0};
    // Colours that are cut off are left unset instead of being filled with the reader's zeros.
    if (!reader.failed()) item.colors = colors;
}

Result<PictureItem, Failure> read_item(const Meta& meta, uint32_t id) {
    PictureItem item;
    item.id = id;
    auto indices = meta.property_indices.find(id);
    // An item without properties is valid here and has an empty size and no transforms.
    if (indices == meta.property_indices.end()) return item;
    for (size_t index : indices->second) {
        // 0 means that no property is linked. Without this line, `index - 1` would wrap around.
        if (index == 0) continue;
        if (index > meta.properties.size()) return fail(Failure("ipma names a missing property"));
        const Box& property = meta.properties[index - 1];
        ByteReader reader(property.body, true);
        if (property.type == "ispe") {
            reader.skip(4);
            uint32_t width = reader.u32(), height = reader.u32();
            item.size = {width, height};
        } else if (property.type == "clap") {
            CleanAperture aperture;
            aperture.width = read_fraction(reader, false);
            aperture.height = read_fraction(reader, false);
            aperture.horizontal_offset = read_fraction(reader, true);
            aperture.vertical_offset = read_fraction(reader, true);
            item.transforms.push_back(aperture);
        } else if (property.type == "irot") {
            // Keeping two bits limits the count to 0 to 3, which apply_transforms needs for its
            // table of four entries.
            item.transforms.push_back(QuarterTurns{reader.u8() & 3});
        } else if (property.type == "imir") {
            item.transforms.push_back(Mirror{(reader.u8() & 1) != 0});
        } else if (property.type == "colr") {
            read_colors(property.body, item);
        } else if (property.type == "auxC") {
            reader.skip(4);
            // The type ends at a zero byte. If there is none, `find` returns npos and the whole
            // rest is taken.
            item.auxiliary_type = reader.rest().substr(0, reader.rest().find('\0'));
        }
        TRY(check(reader, property.type));
        if (item.transforms.size() > max_transforms) return fail(Failure("too many transforms"));
    }
    return item;
}

Result<std::optional<PictureItem>, Failure> find_alpha(const Meta& meta) {
    for (const Reference& reference : meta.references) {
        // The link goes from the auxiliary picture to the primary one, so the primary id is
        // searched among the targets.
        if (reference.type != "auxl" || !std::ranges::count(reference.to, meta.primary)) continue;
        PictureItem item = TRY(read_item(meta, reference.from));
        // Auxiliary pictures of other types are passed over, and the first alpha picture wins.
        if (item.auxiliary_type == "urn:mpeg:mpegB:cicp:systems:auxiliary:alpha" ||
            item.auxiliary_type == "urn:mpeg:hevc:2015:auxid:1") {
            return item;
        }
    }
    return std::nullopt;
}

Result<std::string, Failure> read_data(std::string_view file, const std::vector<Box>& media, const Meta& meta,
                                       uint32_t id) {
    auto found = meta.locations.find(id);
    if (found == meta.locations.end()) return fail(Failure("iloc has no place for the picture"));
    std::string data;
    for (Extent extent : found->second.extents) {
        std::string_view source = file;
        if (found->second.in_item_data) {
            // Offsets count from the start of idat here, but from the start of the file otherwise.
            source = meta.item_data;
        } else if (std::ranges::none_of(media, [&](const Box& box) {
                       // Compares remainders, since offset + length could overflow. With a body of
                       // 50 bytes at 100, an extent at 120 may have up to 30 bytes.
                       return extent.offset >= box.body_at &&
                              extent.offset - box.body_at <= box.body.size() &&
                              extent.length <= box.body.size() - (extent.offset - box.body_at);
                   })) {
            return fail(Failure("iloc contains an extent that is not in mdat"));
        }
        // Only idat extents can fail here, as the others have just been checked against mdat.
        // substr would throw for such an offset.
        if (extent.offset > source.size()) return fail(Failure("iloc leaves idat"));
        data += source.substr(extent.offset, extent.length ? extent.length : source.npos);
        // Extents may overlap, but a valid picture is never larger than its file.
        if (data.size() > file.size()) return fail(Failure("iloc repeats the file"));
    }
    return data;
}

}  // namespace

Result<PictureFile, std::string> read_picture_file(std::string_view file, bool with_data) {
    PictureFile result;
    std::optional<Box> meta_box;
    std::vector<Box> media;
    TRY(for_boxes(file, 0, [&](const Box& box) -> Result<void, Failure> {
        // An empty brand shows that this is the first box, which must be ftyp. The brand then has
        // 4 bytes, so this block runs once.
        if (result.major_brand.empty()) {
            if (box.type != "ftyp" || box.body.size() < 4) return fail(Failure("missing ftyp"));
            result.major_brand = box.body.substr(0, 4);
            if (with_data && result.major_brand != "avif") return fail(Failure("ftyp must be 'avif'"));
        }
        if (box.type == "meta") {
            if (meta_box) return fail(Failure("multiple meta boxes"));
            meta_box = box;
        }
        if (box.type == "mdat") media.push_back(box);
        return {};
    }));
    if (!meta_box) return fail(Failure("missing meta"));
    Meta meta = TRY(read_meta(*meta_box));
    result.picture = TRY(read_item(meta, meta.primary));
    result.alpha = TRY(find_alpha(meta));
    for (const Reference& reference : meta.references) {
        // True only if a "prem" link leads from the primary picture to the alpha picture that was
        // found.
        result.premultiplied |= result.alpha && reference.type == "prem" && reference.from == meta.primary &&
                                std::ranges::count(reference.to, result.alpha->id);
    }
    // Without data, the places in iloc are not checked against mdat or idat.
    if (!with_data) return result;
    result.data = TRY(read_data(file, media, meta, meta.primary));
    if (result.alpha) result.alpha_data = TRY(read_data(file, media, meta, result.alpha->id));
    return result;
}

namespace {

struct Span {
    uint32_t first, length;
};

Result<Span, Failure> crop_side(Fraction extent, Fraction offset, uint32_t side) {
    if (extent.num == 0 || extent.den == 0 || offset.den == 0) {
        return fail(Failure("clap: zero extent or denominator"));
    }
    // 100/2 is a whole 50 pixels and passes, while 101/2 is refused.
    if (extent.num % extent.den != 0) return fail(Failure("clap: fractional pixel extent"));
    int64_t length = extent.num / extent.den;
    // From here on, side - length can't be negative.
    if (length > side) return fail(Failure("clap: aperture exceeds image"));
    // The offset moves the centre. All values are doubled, since the centre may be between two pixels.
    __int128 first = __int128(side - length) * offset.den + 2 * __int128(offset.num),
             unit = 2 * __int128(offset.den);
    // A side of 5, a length of 2 and an offset of 1/2 give first = 3 * 2 + 2 * 1 = 8 and unit = 4,
    // so the crop starts at pixel 2. The products can exceed 64 bits, which is why both values
    // have 128.
    if (first < 0 || first / unit > side - length) return fail(Failure("clap: aperture outside image"));
    // With a side of 5, a length of 2 and no offset, first = 3 and unit = 2: the crop would start
    // at 1.5.
    if (first % unit != 0) return fail(Failure("clap: fractional pixel origin"));
    return Span{uint32_t(first / unit), uint32_t(length)};
}

}  // namespace

Result<CropBox, std::string> find_crop(const CleanAperture& aperture, FrameSize size) {
    // The horizontal and vertical sides are independent, and an error in either rejects the whole
    // crop.
    Span x = TRY(crop_side(aperture.width, aperture.horizontal_offset, size.width));
    Span y = TRY(crop_side(aperture.height, aperture.vertical_offset, size.height));
    return CropBox{x.first, y.first, x.length, y.length};
}

Result<FrameSize, std::string> transformed_size(FrameSize size,
                                                const std::vector<PictureTransform>& transforms) {
    // Each transform sees the size that the previous one left. After one quarter turn, 100 x 50 is
    // 50 x 100, and a later aperture must fit into that. Mirrors and half turns change nothing.
    for (const PictureTransform& transform : transforms) {
        if (const auto* aperture = std::get_if<CleanAperture>(&transform)) {
            CropBox crop = TRY(find_crop(*aperture, size));
            size = {crop.width, crop.height};
        } else if (const auto* turns = std::get_if<QuarterTurns>(&transform); turns && turns->count % 2) {
            std::swap(size.width, size.height);
        }
    }
    return size;
}

}  // namespace stage
