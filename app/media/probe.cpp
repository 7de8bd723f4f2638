/*
 * Runs ffmpeg on a media file, turns its printed report into a MediaProbe, explains why a file
 * can't be used, and works out the size of SVG drawings. The report passes line by line through
 * one parser, which hands the first real video line to a helper and lets later lines correct the
 * result. describe_media_file may append a line of its own that the same parser recognises. What
 * the parser can't find stays zero or empty, and a length it can't rely on is measured instead.
 * The drawing code at the end works on the text alone.
 */
#include "media/probe.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <vector>

#include "base/text/ascii.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "files/tool_error.h"
#include "stage-media/process.h"
#include "stage-media/video/description.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

using Words = std::vector<std::string_view>;

// The pieces are views into `text`, which must outlive them. There is always at least one, so
// callers may use [0]: "" gives one empty piece, and "a:" gives "a" and "". An empty separator
// would loop forever, since it is found at once and removes nothing.
Words split(std::string_view text, std::string_view separator) {
    Words pieces;
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + separator.size())) {
        pieces.push_back(text.substr(0, end));
    }
    pieces.push_back(text);
    return pieces;
}

std::string_view first_word(std::string_view text) {
    text = trim_white_space(text);
    return text.substr(0, text.find_first_of(" \t"));
}

// A missing mark gives an empty text rather than an error, so calls can be nested without checks
// in between.
std::string_view after(std::string_view text, std::string_view mark) {
    const size_t at = text.find(mark);
    return at == text.npos ? std::string_view() : text.substr(at + mark.size());
}

// Zero means that the text is no usable size. Callers test for it, so a whole number from 1 to
// UINT32_MAX is the only other result.
uint32_t read_side(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto side = parse_integer(text);
    return side && *side > 0 && *side <= UINT32_MAX && text[0] != '-' ? uint32_t(*side) : 0;
}

// The text after "Video: h264 (High), " looks like "yuv420p(tv, bt709, progressive), 1920x1080 …".
std::string read_matrix(std::string_view line, uint32_t height) {
    // The codec with its profile and tag ends at the first ", ", so `format` begins with the pixel
    // format. If there is none it is empty, and the height alone decides below.
    std::string_view format = after(after(line, "Video: "), ", ");
    // RGB pictures name no matrix to go by, and this must come before the guess from the height:
    // "gbrp" at 1920x1080 gives "bt601", where the guess would say "bt709".
    for (std::string_view rgb : {"rgb", "bgr", "gbr", "argb", "abgr", "0rgb", "0bgr", "pal8"}) {
        if (format.starts_with(rgb)) return "bt601";
    }
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"fcc", "bt601"},       {"bt709", "bt709"},     {"bt470bg", "bt601"},      {"bt2020c", "bt2020"},
        {"bt2020nc", "bt2020"}, {"smpte170m", "bt601"}, {"smpte240m", "smpte240m"}};
    // ffmpeg writes matrix, primaries and transfer as "bt470bg/bt470bg/smpte170m", or a single
    // name if they agree. Only the part before the first slash is compared, here giving "bt601".
    // Words such as "tv" or "progressive" match nothing and are passed over.
    while (!format.empty()) {
        const size_t end = std::min(format.find_first_of(" (),"), format.size());
        const std::string_view word = format.substr(0, end);
        for (const auto& [name, matrix] : names) {
            if (word.substr(0, word.find('/')) == name) return std::string(matrix);
        }
        // The last word has no separator after it, so the step is cut to what is left. Otherwise
        // it would reach past the end.
        format.remove_prefix(std::min(end + 1, format.size()));
    }
    // Nothing was named, so the height decides: 1080 gives "bt709", 480 gives "bt601". This is the
    // stored height, as a rotation is reported on a later line.
    return height >= 720 ? "bt709" : "bt601";
}

// Reads texts such as "29.97 fps" or "1k tbr".
double read_rate(std::string_view text) {
    // "90k tbr" gives 90 * 1000 = 90000. An unreadable number gives 0.
    std::string_view number = first_word(text);
    const bool is_thousands = number.ends_with('k');
    if (is_thousands) number.remove_suffix(1);
    return parse_number(number).value_or(0) * (is_thousands ? 1000 : 1);
}

// Added to ffmpeg's text if only the decoder from `clear_decoder` finds transparency.
constexpr std::string_view clear_note = "is transparent";
// These are compared with the start of the pixel format, so "yuva" also covers "yuva420p" and its
// deeper variants.
constexpr std::string_view clear_formats[] = {"yuva", "rgba", "bgra", "argb", "abgr", "ya8", "gbrap", "ya16"};

// Reads texts such as "1440x1080 [SAR 4:3 DAR 16:9]". If there are several, the last one is right.
double pixel_shape(std::string_view line) {
    // The result is the factor by which the width must be stretched: "SAR 4:3" gives 1.333. A
    // missing or unreadable ratio, or one with a zero such as "0:1", gives 1 and leaves the width
    // alone.
    const size_t at = line.rfind("SAR ");
    if (at == line.npos) return 1;
    const std::string_view shape = first_word(line.substr(at + 4));
    const size_t colon = shape.find(':');
    if (colon == shape.npos) return 1;
    const double width = read_side(shape.substr(0, colon)), height = read_side(shape.substr(colon + 1));
    const bool is_known = width > 0 && height > 0;
    // Ignores small differences: many films are one pixel wider than their aspect ratio says.
    return is_known && std::abs(width / height - 1) >= 0.01 ? width / height : 1;
}

// The order matters here. The size must be known before the width is stretched, and the height
// before the matrix is guessed from it.
void read_video_line(MediaProbe& probe, std::string_view line) {
    const std::string_view stream = after(line, "Video: "), format = after(stream, ", ");
    probe.codec = stream.substr(0, stream.find_first_of(" ,"));
    probe.has_alpha = std::ranges::any_of(clear_formats, [&](auto name) { return format.starts_with(name); });
    probe.is_interlaced = line.contains("top first") || line.contains("bottom first") ||
                          line.contains("top coded first") || line.contains("bottom coded first");
    // This also cuts inside parentheses, which does no harm: a size counts only if the first word
    // of a piece is two positive numbers around an "x", as in "1920x1080 [SAR 1:1 DAR 16:9]".
    for (std::string_view piece : split(line, ", ")) {
        const std::string_view word = first_word(piece);
        if (const size_t cross = word.find('x'); cross != word.npos) {
            const uint32_t width = read_side(word.substr(0, cross)),
                           height = read_side(word.substr(cross + 1));
            if (width && height) probe.width = width, probe.height = height;
        }
        if (piece.ends_with(" fps")) probe.fps = read_rate(piece);
        if (piece.ends_with(" tbr")) probe.finest_fps = read_rate(piece);
    }
    // Stores the width as shown: 1440 with a pixel shape of 4:3 becomes 1920, while the height
    // stays. The clamp keeps the conversion to an integer defined for extreme ratios.
    probe.width = uint32_t(std::clamp(std::round(probe.width * pixel_shape(line)), 0.0, double(UINT32_MAX)));
    probe.matrix = read_matrix(line, probe.height);
    // The "yuvj" formats are full range by definition. For others, "pc" must stand first in the
    // parentheses of the format, as in "yuv420p(pc, bt709)", so the search ends at the first ")".
    probe.is_full_range = format.starts_with("yuvj") || format.substr(0, format.find(')')).contains("(pc");
    // A transfer counts as HDR only together with the bt2020 matrix. Otherwise the field stays
    // empty, so this has to follow read_matrix.
    for (std::string_view transfer : {"smpte2084", "arib-std-b67"}) {
        if (probe.matrix == "bt2020" && line.contains(transfer)) probe.transfer = transfer;
    }
    probe.has_video = true;
}

}  // namespace

// "00:01:02.50" gives 0 * 3600 + 1 * 60 + 2.5 = 62.5. Parts that aren't numbers are dropped, so
// the count of three is what rejects "N/A".
std::optional<double> parse_clock_seconds(std::string_view text) {
    std::vector<double> numbers;
    for (std::string_view part : split(trim_white_space(text), ":")) {
        if (const auto number = parse_number(part)) numbers.push_back(*number);
    }
    if (numbers.size() != 3) return std::nullopt;
    return numbers[0] * 3600 + numbers[1] * 60 + numbers[2];
}

MediaProbe parse_ffmpeg_probe_output(std::string_view text) {
    MediaProbe probe;
    bool in_video = false;  // the following lines may belong to a stream
    bool guessed = false;
    for (std::string_view line : split(text, "\n")) {
        line = trim_white_space(line);
        if (line.contains(guessed_length_mark)) guessed = true;
        if (line.starts_with("Input #0, ")) {
            // "Input #0, " has 10 characters. What follows, up to the file name, is the list of
            // format names, which itself contains commas but no spaces.
            probe.format = line.substr(10, line.rfind(", from ") - 10);
        } else if (line.starts_with("Duration: ")) {
            const std::string_view duration = line.substr(10);
            probe.duration = parse_clock_seconds(duration.substr(0, duration.find(','))).value_or(0);
            // A line without "start: " leaves an empty piece and a start of 0.
            probe.start = parse_number(first_word(split(after(line, "start: "), ",")[0])).value_or(0);
        } else if (line == clear_note) {
            probe.has_alpha = true;
        } else if (line.starts_with("Stream #")) {
            // The first video stream that isn't a cover picture is the film. Every further stream
            // line sets this anew, so a rotation reported below another stream doesn't turn the
            // film.
            in_video = !probe.has_video && line.contains("Video:") && !line.contains("attached pic");
            if (has_playable_sound(line) && !probe.has_audio) {
                probe.has_audio = true;
                const Words pieces = split(line, ", ");
                // Describes the first playable sound stream, even if a later one is stereo. Pieces
                // are compared by their first word.
                probe.mono = std::ranges::find(pieces, "mono", first_word) != pieces.end();
            }
            if (in_video) read_video_line(probe, line);
        } else if (in_video && line.contains("rotation of") &&
                   (line.contains("90.00") || line.contains("270.00"))) {
            // A quarter turn lays the picture on its side: 1920x1080 is shown as 1080x1920.
            // "-90.00" matches too, as it contains "90.00", and a half turn keeps the size.
            std::swap(probe.width, probe.height);
        }
    }
    // The pieces of a recording continue the first one's clock, and some files include that in their length.
    constexpr double usual_start = 0.1;
    // A file whose clock starts at 3.2, for example, is not exact even with a plausible length,
    // and probe_media_file then measures it.
    probe.is_length_exact = probe.duration > 0 && !guessed && std::abs(probe.start) < usual_start;
    return probe;
}

// ---- ffmpeg

Result<ChildCommand, std::string> media_command(const std::filesystem::path& file,
                                                std::initializer_list<std::string_view> before) {
    return media_command(file, std::span(before.begin(), before.size()));
}

Result<ChildCommand, std::string> media_command(const std::filesystem::path& file,
                                                std::span<const std::string_view> before) {
    const auto ffmpeg = find_ffmpeg();
    if (!ffmpeg) return fail(std::string(no_ffmpeg_text));
    ChildCommand command = new_tool_command(*ffmpeg);
    // ffmpeg applies options to the next file on its command line, so these must be added before
    // the input.
    command.arguments.insert(command.arguments.end(), before.begin(), before.end());
    add_media_input(command, file);
    command.idle_limit = std::chrono::minutes(1);  // in case a drive doesn't answer
    return command;
}

// Both names are ffmpeg's decoders built on libvpx. For other codecs the empty result spares
// describe_media_file a second run.
std::string_view clear_decoder(std::string_view codec) {
    return codec == "vp8" ? "libvpx" : codec == "vp9" ? "libvpx-vp9" : "";
}

// ffmpeg prints its description to the error output and then complains that no output file was
// given. A failing exit is therefore normal and is not checked; the printed text is the result.
Result<std::string, std::string> describe_media_file(const std::filesystem::path& file) {
    const auto describe =
        [&](std::initializer_list<std::string_view> options) -> Result<std::string, std::string> {
        ChildCommand command = TRY(media_command(file, options));
        command.error_tail = 1 << 20;
        const auto run = run_child(std::move(command), 1 << 20);
        if (!run) return fail(io_error_text(run.error()));
        return to_utf8(run->exit.error_text);
    };
    std::string text = TRY(describe({"-hide_banner"}));
    // The first run is parsed just for the codec, which decides whether a second run with another
    // decoder is worthwhile.
    const std::string_view decoder = clear_decoder(parse_ffmpeg_probe_output(text).codec);
    // Browsers mark all their recordings as transparent, so only the first picture tells whether it is true.
    const bool is_marked = !decoder.empty() && lower_case(text).contains("alpha_mode");
    // With this decoder, the pixel format reads " yuva420p" if the picture really has
    // transparency. The note goes on a line of its own, because the parser compares whole lines
    // with it.
    if (is_marked && TRY(describe({"-hide_banner", "-c:v", decoder})).contains(" yuva"))
        text.append("\n").append(clear_note);
    return text;
}

// Measuring reads the whole file, so it happens only when the reported length can't be relied on
// and there is a stream to measure. `is_length_exact` stays false even after the duration was
// replaced.
Result<MediaProbe, std::string> probe_media_file(const std::filesystem::path& file) {
    MediaProbe probe = parse_ffmpeg_probe_output(TRY(describe_media_file(file)));
    if (!probe.is_length_exact && (probe.has_video || probe.has_audio))
        probe.duration = measure_media_file(file).seconds;
    return probe;
}

// Without ffmpeg this returns a default MediaLength, not an error.
MediaLength measure_media_file(const std::filesystem::path& file) {
    const auto ffmpeg = find_ffmpeg();
    return ffmpeg ? measure_media({*ffmpeg}, file) : MediaLength();
}

// Meant for a file that has already been refused: one whose description looks fine still gets the
// text for a damaged film. The checks run from the most specific cause to the most general, and
// the first that fits is returned.
std::string film_fault(const std::filesystem::path& file) {
    std::error_code error;
    // If the size can't be read, the file isn't called empty; ffmpeg's description is asked for
    // instead.
    if (std::filesystem::file_size(file, error) == 0 && !error) return "빈 파일이에요.";
    const auto text = describe_media_file(file);
    if (!text) return text.error();
    // An MP4 file begins with its type. If it has no index, it was never finished.
    char head[8] = {};
    // Bytes 4 to 7 of an MP4 file are "ftyp", after a length of four bytes. A shorter file leaves
    // the zeros in `head` and doesn't match.
    std::ifstream(file, std::ios::binary).read(head, sizeof head);
    if (std::string_view(head, sizeof head).ends_with("ftyp") && text->contains("moov atom not found"))
        return "끝까지 저장되지 않은 영상이에요. 녹화나 내려받기가 중간에 끊겼어요.";
    const MediaProbe probe = parse_ffmpeg_probe_output(*text);
    if (probe.has_audio && !probe.has_video) return "소리만 있고 그림이 없는 파일이에요.";
    return probe.has_video ? "영상이 손상되어 읽을 수 없어요." : "영상 파일이 아니거나 손상됐어요.";
}

// ---- Drawings. Read by hand, since a regular expression would overflow the stack on a long comment.

namespace {

bool is_word(char c) {
    return is_ascii_word(c) || c == '_';
}

void remove_comments(std::string& text) {
    std::string kept;
    size_t at = 0;
    // A comment that is never closed stays in the text, so a tag inside it can still be found. The
    // search for the end starts after the four opening characters, so their dashes can't count as
    // part of "-->".
    for (size_t begin; (begin = text.find("<!--", at)) != text.npos;) {
        const size_t end = text.find("-->", begin + 4);
        if (end == text.npos) break;
        kept.append(text, at, begin - at);
        at = end + 3;
    }
    text = kept.append(text, at);
}

// Finds the first start tag of an "svg" element, with or without a namespace. Quoted values may contain ">".
std::string_view root_tag(std::string_view text) {
    for (size_t begin = 0; (begin = text.find('<', begin)) != text.npos; ++begin) {
        size_t at = begin + 1;
        while (at < text.size() && is_word(text[at])) ++at;
        // For "<s:svg" the name starts after the colon; otherwise `at` returns to just behind the
        // "<".
        const bool has_space = at > begin + 1 && at < text.size() && text[at] == ':';
        at = has_space ? at + 1 : begin + 1;
        // The character after the name is checked as well, so that "<svgs" is not taken for
        // "<svg".
        if (text.substr(at, 3) != "svg" || (at + 3 < text.size() && is_word(text[at + 3]))) continue;
        while (at < text.size() && text[at] != '>') {
            // Jumps to the closing quote, so a ">" inside a value doesn't end the tag. Without a
            // closing quote `at` becomes npos, which ends the loop and yields an empty result.
            if (text[at] == '"' || text[at] == '\'') at = text.find(text[at], at + 1);
            if (at != text.npos) ++at;
        }
        // An unclosed tag means a broken file. Looking for another would take very long in a text full of
        // them.
        return at < text.size() ? text.substr(begin, at + 1 - begin) : std::string_view();
    }
    return {};
}

std::string_view svg_attribute_value(std::string_view tag, std::string_view name) {
    constexpr std::string_view space = " \t\r\n\f\v";
    for (size_t at = 0; (at = tag.find(name, at)) != tag.npos; at += name.size()) {
        // The name must follow white space, so "stroke-width" is not read as "width".
        if (at == 0 || !space.contains(tag[at - 1])) continue;
        size_t value = tag.find_first_not_of(space, at + name.size());
        if (value == tag.npos || tag[value] != '=') continue;
        value = tag.find_first_not_of(space, value + 1);
        if (value == tag.npos || (tag[value] != '"' && tag[value] != '\'')) continue;
        const size_t end = tag.find_first_of("\"'", value + 1);
        if (end != tag.npos) return trim_white_space(tag.substr(value + 1, end - value - 1));
    }
    return {};
}

// CSS fixes an inch at 96 pixels, so "100mm" is 100 * 9.6 / 2.54 = 377.95. "50%" has no entry in
// the table and counts as not given.
std::optional<double> svg_length_px(std::string_view value) {
    constexpr std::pair<std::string_view, double> units[] = {
        {"", 1},           {"px", 1},          {"pt", 4.0 / 3}, {"pc", 16}, {"in", 96},
        {"cm", 96 / 2.54}, {"mm", 9.6 / 2.54}, {"em", 16},      {"rem", 16}};
    const size_t end = std::min(value.find_first_not_of("0123456789.+-"), value.size());
    const auto unit =
        std::ranges::find(units, value.substr(end), &std::pair<std::string_view, double>::first);
    std::string_view digits = value.substr(0, end);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const auto number = parse_number(digits);
    // Written as a negated comparison so that it refuses NaN as well as zero and negative lengths.
    if (unit == std::end(units) || !number || !(*number * unit->second > 0)) return std::nullopt;
    return *number * unit->second;
}

std::optional<std::pair<double, double>> view_box_size(std::string_view value) {
    std::vector<double> numbers;
    while (!value.empty()) {
        const size_t end = std::min(value.find_first_of(" \t\r\n,"), value.size());
        if (const auto number = parse_number(value.substr(0, end))) numbers.push_back(*number);
        value.remove_prefix(std::min(end + 1, value.size()));
    }
    // The four numbers are left, top, width and height, so "0,0,64,32" gives 64 and 32. The size
    // divides by these in svg_intrinsic_size, so neither may be zero.
    if (numbers.size() != 4 || !(numbers[2] > 0) || !(numbers[3] > 0)) return std::nullopt;
    return std::pair(numbers[2], numbers[3]);
}

// Rounds 377.95 to 378 and never returns 0, so even a very thin drawing has a pixel to show.
uint32_t whole_side(double side) {
    return uint32_t(std::clamp(std::round(side), 1.0, double(UINT32_MAX)));
}

}  // namespace

// Takes a copy because comments are cut out of it. `tag` is a view into that copy, so the text
// must not change again after root_tag.
std::optional<FrameSize> svg_intrinsic_size(std::string text) {
    remove_comments(text);
    const std::string_view tag = root_tag(text);
    if (tag.empty()) return std::nullopt;
    const auto box = view_box_size(svg_attribute_value(tag, "viewBox"));
    const auto width = svg_length_px(svg_attribute_value(tag, "width")),
               height = svg_length_px(svg_attribute_value(tag, "height"));
    // Browsers use this size if a drawing specifies none.
    const auto [box_width, box_height] = box.value_or(std::pair(300.0, 150.0));
    if (!width && !height) return FrameSize{whole_side(box_width), whole_side(box_height)};
    // A missing side follows from the other through the view box: a height of 10 with a box of 20
    // by 5 gives a width of 20 * 10 / 5 = 40. Without a box it is 300 or 150.
    return FrameSize{whole_side(width ? *width
                                : box ? box_width * *height / box_height
                                      : 300),
                     whole_side(height ? *height
                                : box  ? *width * box_height / box_width
                                       : 150)};
}

}  // namespace app
