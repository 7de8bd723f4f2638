/*
 * Turns the text that ffmpeg prints about its input into an InputDescription, by cutting lines
 * into words and comparing these with known names. read_input_description walks through the lines
 * once. It passes the first video stream that isn't a cover picture to read_video_line, and the
 * lines below that stream to read_rotation and is_alpha_mode. Separate functions shorten an error
 * message to its end and look for an HDR transfer in a trace of the headers.
 */
#include "stage-media/video/description.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/message.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

constexpr std::string_view matrix_names[] = {"bt709",   "bt470bg", "smpte170m", "smpte240m", "bt2020nc",
                                             "bt2020c", "fcc",     "gbr",       "ycgco"};
constexpr std::string_view hdr_transfers[] = {"smpte2084", "arib-std-b67"};
// These are compared as prefixes, so "yuva" also covers "yuva420p10le".
constexpr std::string_view alpha_formats[] = {"yuva", "rgba", "bgra", "argb", "abgr", "gbrap", "ya8", "ya16"};

template <size_t Size>
bool is_one_of(std::string_view word, const std::string_view (&names)[Size]) {
    return std::ranges::find(names, word) != std::end(names);
}

// Removes and returns the text before the next separator.
std::string_view next_piece(std::string_view& rest, std::string_view separators) {
    // If no separator is left, the piece is the whole rest, which then becomes empty and ends the
    // callers' loops. Adjacent separators give empty pieces, which match no name.
    size_t end = rest.find_first_of(separators);
    std::string_view piece = rest.substr(0, end);
    rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
    return piece;
}

// Returns the part of a stream line after the next comma outside brackets.
std::string_view behind_comma(std::string_view line) {
    int depth = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        // The depth rises and falls with the brackets, so the commas within "(tv, bt709)" are
        // passed over.
        depth += (line[i] == '(') - (line[i] == ')');
        if (line[i] == ',' && depth == 0) return trim_white_space(line.substr(i + 1));
    }
    return {};
}

// Reads a line such as "h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt2020nc/bt2020/smpte2084, progressive),
// 1920x1080 …".
void read_video_line(InputDescription& input, std::string_view line) {
    input.has_video = true;
    std::string_view codec = line, format = behind_comma(line);
    input.codec = next_piece(codec, " (,");
    std::string_view pixel_format = format;
    input.pixel_format = next_piece(pixel_format, " (,");
    input.has_alpha = std::ranges::any_of(
        alpha_formats, [&](std::string_view name) { return input.pixel_format.starts_with(name); });

    // The first match is kept for range, matrix and transfer. In "bt2020nc/bt2020/smpte2084", the
    // first part gives the matrix, and the inner loop finds the transfer in the third.
    while (!format.empty()) {
        std::string_view word = next_piece(format, "(), ");
        if ((word == "tv" || word == "pc") && !input.color_range) input.color_range = word;
        input.progressive &= word != "top" && word != "bottom";
        // Matrix, primaries and transfer are a single word if they are equal, and separated by slashes if
        // not.
        std::string_view matrix = next_piece(word, "/");
        if (is_one_of(matrix, matrix_names) && !input.color_matrix) input.color_matrix = matrix;
        for (std::string_view name = matrix; !name.empty(); name = next_piece(word, "/")) {
            if (is_one_of(name, hdr_transfers) && !input.transfer) input.transfer = name;
        }
    }
}

MediaResult<void> read_rotation(InputDescription& input, std::string_view line) {
    constexpr std::string_view mark = "rotation of ";
    size_t at = line.find(mark);
    if (at == line.npos) return {};
    std::string_view rest = line.substr(at + mark.size());
    std::string_view number = next_piece(rest, " ");
    double angle = parse_number(number).value_or(NAN);
    // Written as a negation so that NaN, which stands for an unreadable number, is refused as
    // well.
    if (!(std::remainder(angle, 90) == 0)) return invalid_media(fill("회전 {}°", angle));
    // The sign changes because ffmpeg counts counterclockwise: -90 becomes 90, while 90 becomes
    // -90 and then 270. The outer fmod turns 360 into 0.
    input.rotation = uint16_t(std::fmod(std::fmod(-angle, 360) + 360, 360));
    return {};
}

bool is_alpha_mode(std::string_view line) {
    size_t colon = line.find(':');
    return colon != line.npos && lower_case(trim_white_space(line.substr(0, colon))) == "alpha_mode" &&
           trim_white_space(line.substr(colon + 1)) == "1";
}

std::optional<double> read_start(std::string_view line) {
    constexpr std::string_view mark = "start: ";
    size_t at = line.find(mark);
    if (at == line.npos) return {};
    std::string_view rest = line.substr(at + mark.size());
    return parse_number(next_piece(rest, ","));
}

}  // namespace

MediaResult<InputDescription> read_input_description(std::string_view error_text) {
    InputDescription input;
    bool in_video = false;  // the following lines may belong to a stream
    while (!error_text.empty()) {
        std::string_view line = trim_white_space(next_piece(error_text, "\n"));
        // From here on, ffmpeg describes its output, whose stream lines would otherwise be taken
        // for more input streams.
        if (line.starts_with("Output #") || line.starts_with("Stream mapping:")) break;
        if (line.starts_with("Input #0, ")) {
            line.remove_prefix(10);
            input.format = line.substr(0, line.find(", from "));
        } else if (line.starts_with("Duration: ")) {
            input.start = read_start(line);
        } else if (line.starts_with("Stream #")) {
            // Unplayable tracks get an entry too, so that an index into sounds remains the number
            // of the audio track.
            if (line.find("Audio:") != line.npos) input.sounds.push_back(has_playable_sound(line));
            size_t video = line.find("Video: ");
            // The next stream line sets this to false again, so rotation and alpha mode come from
            // the lines below the chosen stream and not from those of another.
            in_video = !input.has_video && video != line.npos && line.find("attached pic") == line.npos;
            if (in_video) read_video_line(input, line.substr(video + 7));
        } else if (in_video) {
            TRY(read_rotation(input, line));
            input.has_alpha |= input.format == "matroska,webm" && is_alpha_mode(line);
        }
    }
    return input;
}

bool has_playable_sound(std::string_view line) {
    constexpr double lowest_rate = 1000;
    if (line.find("Audio:") == line.npos) return false;
    const size_t end = line.find(" Hz");
    // A line without a rate counts as playable, and so does one whose rate can't be parsed.
    if (end == line.npos) return true;
    const size_t begin = line.rfind(' ', end - 1) + 1;
    return parse_number(line.substr(begin, end - begin)).value_or(lowest_rate) >= lowest_rate;
}

std::string last_error_lines(std::string_view text) {
    // Trailing white space must go first, or a final newline would count as one of the three
    // lines.
    std::string clean(trim_white_space_end(to_utf8(text)));
    size_t begin = clean.size();
    // Each pass steps back over one newline. For "a\nb\nc\nd", begin goes from 7 to 5, 3 and 1, so
    // the result starts at "b". With fewer lines it reaches npos, and the whole text is returned.
    for (int lines = 0; lines < 3 && begin != clean.npos && begin > 0; ++lines) {
        begin = clean.rfind('\n', begin - 1);
    }
    return begin == clean.npos || begin == 0 ? clean : clean.substr(begin + 1);
}

std::optional<std::string> transfer_of_trace(std::string_view error_text) {
    while (!error_text.empty()) {
        std::string_view line = next_piece(error_text, "\n");
        if (line.find("transfer_characteristics") == line.npos) continue;
        // The value comes after the equals sign, since the line also contains the position of the bits.
        std::string_view value =
            trim_white_space(line.substr(std::min(line.rfind('='), line.size() - 1) + 1));
        // The value is empty if the line has no equals sign. Any value other than these two is
        // passed over, and the search goes on with the next line.
        if (value == "16") return "smpte2084";
        if (value == "18") return "arib-std-b67";
    }
    return {};
}

}  // namespace stage
