/*
 * Tells the kind of a file from its bytes, and the size of its picture where one can be read.
 * sniff_asset tries the formats in turn: mostly fixed marks first, then the boxes of films, and at
 * last SVG, which has to be searched for as text. Once the kind is clear, an unreadable size
 * doesn't make the file unknown; the kind is returned without it. For JPEG, films and SVG, the
 * stored numbers are adjusted to how the picture is shown.
 */
#include "design/store/asset_kind.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "stage-media/still/bytes.h"
#include "stage-media/still/size.h"
#include "stage-media/still/still.h"

namespace app {

using namespace stage;

namespace {

using Kind = DesignAssetKind;
using Size = std::optional<std::array<double, 2>>;
using Sniffed = std::optional<SniffedAsset>;

bool contains(std::span<const std::string_view> names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

Size stored_size(std::string_view bytes) {
    const auto size = read_picture_size(bytes);
    return size ? Size({double(size->width), double(size->height)}) : std::nullopt;
}

// ---- Pictures

// Reads how a JPEG is to be turned, from the data before its picture.
int jpeg_orientation(std::string_view bytes) {
    constexpr std::string_view exif("Exif\0\0", 6);
    int orientation = 1;
    ByteReader in(bytes, true);
    in.seek(2);
    while (!in.failed() && in.u8() == 0xff) {
        uint8_t marker = in.u8();
        while (marker == 0xff && !in.failed()) marker = in.u8();
        if (marker == 0x01 || (marker & 0xf8) == 0xd0) continue;  // these have no content
        // The frame header or the picture's data begins here, and only what comes before them is
        // searched.
        if (marker == 0xda || (marker >= 0xc0 && marker <= 0xc3)) break;
        const size_t length = in.u16();
        // The length includes its own two bytes. Below 2, the subtraction in the next step would
        // wrap around.
        if (length < 2) break;
        const std::string_view segment = in.take(length - 2);
        if (marker == 0xe1 && segment.starts_with(exif)) {
            orientation = exif_orientation(segment.substr(exif.size()));
        }
    }
    return orientation;
}

Sniffed sniff_jpeg(std::string_view bytes) {
    Size size = stored_size(bytes);
    // Orientations 5 to 8 include a quarter turn, so a stored 4000 x 3000 is shown as 3000 x 4000.
    if (size && jpeg_orientation(bytes) >= 5) std::swap((*size)[0], (*size)[1]);
    return SniffedAsset{Kind::Jpeg, size};
}

Sniffed sniff_gif(std::string_view bytes) {
    ByteReader in(bytes);
    in.seek(6);
    const double width = in.u16(), height = in.u16();
    return SniffedAsset{Kind::Gif, in.failed() ? std::nullopt : Size({width, height})};
}

Sniffed sniff_riff(std::string_view bytes) {
    // The second substr throws if there are fewer than 8 bytes, so the caller has to check the
    // length first.
    const std::string_view form = bytes.substr(0, 12).substr(8);
    if (form == "WEBP") return SniffedAsset{Kind::Webp, stored_size(bytes)};
    if (form == "WAVE") return SniffedAsset{Kind::Wav};
    return std::nullopt;
}

// ---- Films

struct Box {
    std::string_view type, content;
};

// Removes the first box from `bytes` and returns it.
std::optional<Box> next_box(std::string_view& bytes) {
    ByteReader in(bytes, true);
    uint64_t size = in.u32();
    const std::string_view type = in.take(4);
    // A size of 0 means that the box reaches to the end of the data, and 1 that the real size
    // follows in 8 bytes.
    if (size == 0) size = bytes.size();
    if (size == 1) size = in.number(8);
    // The size includes the header, so it can't be smaller than what was read so far. On failure
    // `bytes` stays as it was, and the empty result ends the callers' loops. A box cut off by the
    // end of the data counts as missing too.
    if (in.failed() || size < in.at() || size > bytes.size()) return std::nullopt;
    const Box box = {type, bytes.substr(in.at(), size - in.at())};
    bytes.remove_prefix(size);
    return box;
}

std::optional<std::string_view> find_box(std::string_view bytes, std::string_view type) {
    while (const auto box = next_box(bytes)) {
        if (box->type == type) return box->content;
    }
    return std::nullopt;
}

// Returns the size at which a film's track is shown.
Size track_size(std::string_view track) {
    const auto media = find_box(track, "mdia"), header = find_box(track, "tkhd");
    const auto handler = media ? find_box(*media, "hdlr") : std::nullopt;
    // The handler's type is in bytes 8 to 11. std::min keeps the second substr from throwing on
    // shorter content.
    if (!header || !handler ||
        handler->substr(0, 12).substr(std::min<size_t>(handler->size(), 8)) != "vide") {
        return std::nullopt;
    }
    ByteReader in(*header, true);
    in.seek(in.u8() == 1 ? 52 : 40);  // the matrix, which follows times of 8 or 4 bytes
    const uint32_t a = in.u32(), b = in.u32();
    // Together with a and b, this passes the 36 bytes of the matrix. Width and height follow as
    // 16.16 fixed point: 0x07800000 / 65536 = 1920.
    in.skip(28);
    const double width = in.u32() / 65536., height = in.u32() / 65536.;
    if (in.failed() || width == 0 || height == 0) return std::nullopt;
    // Such a matrix makes a quarter turn, so 1920 x 1080 becomes 1080 x 1920.
    const bool is_turned = a == 0 && b != 0;
    return is_turned ? Size({height, width}) : Size({width, height});
}

Size film_size(std::string_view film) {
    while (const auto box = next_box(film)) {
        if (box->type != "trak") continue;
        if (const Size size = track_size(box->content)) return size;
    }
    return std::nullopt;
}

Sniffed sniff_boxes(std::string_view bytes) {
    constexpr std::string_view first[] = {"free", "mdat", "moov", "skip", "wide"};
    // These pictures begin like films.
    constexpr std::string_view pictures[] = {"avif", "avis", "heic", "heim", "heis",
                                             "heix", "hevc", "hevx", "mif1", "msf1"};
    const std::string_view type = bytes.substr(4, 4), brand = bytes.substr(8, 4);
    // Finds nothing if an earlier box, such as a long mdat, is cut off. A file with ftyp still
    // gets its kind then, only without a size.
    const auto film = find_box(bytes, "moov");
    const Size size = film ? film_size(*film) : std::nullopt;
    if (type == "ftyp") {
        if (contains(pictures, brand)) return std::nullopt;
        return SniffedAsset{brand == "qt  " ? Kind::Quicktime : Kind::Mp4, size};
    }
    // Without ftyp, the type of the first box alone says little, so a moov box has to be found
    // too.
    if (!film || !contains(first, type)) return std::nullopt;
    return SniffedAsset{Kind::Quicktime, size};
}

// ---- Sounds

bool is_mp3_frame(std::string_view bytes) {
    ByteReader in(bytes);
    const uint8_t sync = in.u8(), version = in.u8(), rate = in.u8();
    // Accepts the sync bits with Layer III, and refuses values that the format forbids for
    // version, bit rate and sample rate. The bytes ff fb 90 pass: fb & e6 = e2, fb & 18 = 18 and
    // 90 & 0c = 0.
    return bytes.size() >= 4 && sync == 0xff && (version & 0xe6) == 0xe2 && (version & 0x18) != 0x08 &&
           rate <= 0xef && (rate & 0x0c) != 0x0c;
}

// ---- Drawings

// Returns the text after the next `mark`, or nothing if there is none.
std::optional<std::string_view> behind(std::string_view text, std::string_view mark) {
    const size_t at = text.find(mark);
    return at == text.npos ? std::nullopt : std::optional(text.substr(at + mark.size()));
}

// Returns the root's tag after "<svg", skipping everything that may come before it.
std::optional<std::string_view> svg_tag(std::string_view text) {
    while (text.starts_with("\ufeff")) text.remove_prefix(3);
    for (;;) {
        text = trim_white_space(text);
        std::optional<std::string_view> rest;
        if (text.starts_with("<?")) {
            rest = behind(text, "?>");
        } else if (text.starts_with("<!--")) {
            rest = behind(text, "-->");
        } else if (text.starts_with("<!")) {
            const size_t list = text.find('[');  // declarations inside the declaration
            // A list ends at "]>", since the declarations in it contain ">" themselves. Without a
            // '[', `list` is npos, which is never the smaller position.
            rest = list < text.find('>') ? behind(text.substr(list), "]>") : behind(text, ">");
        } else if (text.starts_with("<svg") && text.size() > 4) {
            text.remove_prefix(4);
            size_t at = 0;
            const char32_t next = next_char(text, at);
            if (next != '/' && next != '>' && !is_white_space(next)) return std::nullopt;
            return text.substr(0, text.find('>'));
        }
        if (!rest) return std::nullopt;
        text = *rest;
    }
}

std::string_view svg_attribute(std::string_view tag, std::string_view name) {
    for (size_t at = tag.find(name); at != tag.npos; at = tag.find(name, at + 1)) {
        const std::string_view before = tag.substr(0, at);
        if (trim_white_space_end(before).size() == before.size() && at > 0)
            continue;  // only the end of a longer name
        std::string_view rest = trim_white_space(tag.substr(at + name.size()));
        if (!rest.starts_with('=')) continue;
        rest = trim_white_space(rest.substr(1));
        if (rest.empty()) return {};
        if (rest[0] != '"' && rest[0] != '\'') continue;
        const size_t end = rest.find(rest[0], 1);
        // A value without its closing quote counts as empty, just like a missing attribute.
        return end == rest.npos ? std::string_view() : rest.substr(1, end - 1);
    }
    return {};
}

std::optional<double> svg_number(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    return parse_number(text);
}

// Returns a length in pixels, or 0 if it is missing or depends on where the picture is shown.
double svg_length(std::string_view text) {
    text = trim_white_space(text);
    if (text.ends_with("px")) text = trim_white_space(text.substr(0, text.size() - 2));
    return std::max(svg_number(text).value_or(0), 0.);
}

std::array<double, 2> svg_view_box(std::string_view text) {
    std::vector<double> numbers;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(" ,\t\r\n\f"), text.size());
        if (const auto number = svg_number(text.substr(0, end))) numbers.push_back(*number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    // Zeros tell svg_size that there is no usable view box. "0 0 24 12" gives 24 and 12.
    if (numbers.size() != 4 || !(numbers[2] > 0) || !(numbers[3] > 0)) return {};
    return {numbers[2], numbers[3]};
}

Size svg_size(std::string_view tag) {
    double width = svg_length(svg_attribute(tag, "width")), height = svg_length(svg_attribute(tag, "height"));
    const auto [across, down] = svg_view_box(svg_attribute(tag, "viewBox"));
    if (across > 0) {
        // The order matters. With a view box of 24 x 12 and only a width of 48, the height becomes
        // 48 * 12 / 24 = 24. With neither, this line sets the width to 24, from which the last one
        // derives a height of 12.
        if (!width && !height) width = across;
        if (!width) width = height * across / down;
        if (!height) height = width * down / across;
    }
    // Huge lengths can overflow to infinity in the products above.
    return width && height && std::isfinite(width) && std::isfinite(height) ? Size({width, height})
                                                                            : std::nullopt;
}

Sniffed sniff_svg(std::string_view bytes) {
    constexpr size_t looked_at = 65536;
    std::string_view text = bytes.substr(0, looked_at);
    // Ends the text at the first byte that isn't valid text.
    for (size_t at = 0, before = 0; at < text.size(); before = at) {
        // next_char gives U+FFFD for invalid bytes, but the text may also contain that character
        // itself, hence the second test. This also drops a character that the limit has split.
        if (next_char(text, at) == 0xfffd && !text.substr(before).starts_with("\ufffd"))
            text = text.substr(0, before);
    }
    const auto tag = svg_tag(text);
    if (!tag) return std::nullopt;
    return SniffedAsset{Kind::Svg, svg_size(*tag)};
}

constexpr std::string_view png_mark = "\x89PNG\r\n\x1a\n";

}  // namespace

std::optional<std::array<uint32_t, 2>> png_size(std::string_view bytes) {
    const auto size = read_picture_size(bytes);
    // read_picture_size is used for JPEG and WebP as well, so the mark has to be checked here.
    if (!bytes.starts_with(png_mark) || !size) return std::nullopt;
    return {{size->width, size->height}};
}

Sniffed sniff_asset(std::string_view bytes) {
    Sniffed found;
    if (bytes.starts_with(png_mark)) return SniffedAsset{Kind::Png, stored_size(bytes)};
    if (bytes.starts_with("\xff\xd8\xff")) return sniff_jpeg(bytes);
    if (bytes.starts_with("GIF87a") || bytes.starts_with("GIF89a")) return sniff_gif(bytes);
    // Other RIFF forms leave `found` empty and go on to the tests below.
    if (bytes.starts_with("RIFF") && bytes.size() >= 12) found = sniff_riff(bytes);
    if (found) return found;
    const bool has_tags = bytes.size() >= 10 && bytes.starts_with("ID3") && bytes[3] >= 2 && bytes[3] <= 4;
    if (has_tags || is_mp3_frame(bytes)) return SniffedAsset{Kind::Mp3};
    // Other Matroska files share these four bytes, so the name has to appear near the start too.
    if (bytes.starts_with("\x1a\x45\xdf\xa3") && bytes.substr(0, 256).contains("webm")) {
        return SniffedAsset{Kind::Webm};
    }
    if (bytes.size() >= 12) found = sniff_boxes(bytes);
    return found ? found : sniff_svg(bytes);
}

}  // namespace app
