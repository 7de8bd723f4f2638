#include "stage-media/length.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/text/number_text.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

// Reads ffmpeg's "framecrc" output. "#tb 0: 1/1000" is a stream's unit of time, "#media_type 0: video" its
// type, and "0, dts, pts, duration, size, …" a packet.
class PacketTimes {
  public:
    void add_line(std::string_view line) {
        if (line.starts_with("#tb ")) {
            const size_t colon = std::min(line.find(": "), line.size()),
                         slash = std::min(line.find('/'), line.size());
            if (slash <= colon + 2 || slash == line.size()) return;
            units_.push_back(parse_number(line.substr(colon + 2, slash - colon - 2)).value_or(0) /
                             parse_number(line.substr(slash + 1)).value_or(1));
        } else if (line.starts_with("#media_type 0: ")) {
            has_pictures_ = line.ends_with("video");
        } else if (!line.starts_with('#')) {
            add_packet(line);
        }
    }
    MediaLength length() const { return {std::max(end_ - begin_, 0.0), pictures_}; }

  private:
    void add_packet(std::string_view line) {
        std::optional<int64_t> fields[4];
        for (auto& field : fields) {
            const size_t comma = std::min(line.find(','), line.size());
            field = parse_integer(trim_white_space(line.substr(0, comma)));
            line.remove_prefix(std::min(comma + 1, line.size()));
        }
        const auto& [stream, decoded, time, duration] = fields;
        if (!stream || !time || !duration || *time == INT64_MIN) return;
        if (*stream < 0 || size_t(*stream) >= units_.size()) return;
        const double unit = units_[size_t(*stream)];
        begin_ = std::min(begin_, double(*time) * unit);
        end_ = std::max(end_, (double(*time) + double(*duration)) * unit);
        pictures_ += *stream == 0 && has_pictures_;
    }

    std::vector<double> units_;  // in seconds, for each stream
    bool has_pictures_ = false;
    uint64_t pictures_ = 0;
    double begin_ = INFINITY, end_ = -INFINITY;
};

}  // namespace

MediaLength measure_media(const Ffmpeg& ffmpeg, const std::filesystem::path& file) {
    ChildCommand command = make_ffmpeg_command(ffmpeg);
    // Enough for the largest films on slow drives. Without a limit, some damaged files would be read for
    // ever.
    command.time_limit = std::chrono::minutes(10);
    command.add({"-v", "error"});
    add_media_input(command, file);
    command.add({"-map", "0:V:0?", "-map", "0:a:0?", "-c", "copy", "-f", "framecrc", "pipe:1"});
    PacketTimes times;
    (void)run_child_lines(command, [&](std::string_view line) { times.add_line(line); });
    return times.length();
}

}  // namespace stage
