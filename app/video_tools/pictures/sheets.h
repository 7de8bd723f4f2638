// Combines consecutive pictures into one, which shows motion to a model.
#pragma once

#include <filesystem>
#include <vector>

namespace app {

struct MotionSheet {
    std::string label;
    double start_sec = 0, end_sec = 0;
    std::filesystem::path path;
    bool operator==(const MotionSheet&) const = default;
};

// How sheets of one kind are made, and how many a film gets.
struct SheetKind {
    std::string_view folder, file;      // in the job's folder
    double seconds;                     // how much of the film a sheet shows
    std::string_view read_seconds;      // slightly more, so that the last picture is included
    std::string_view filter;            // for ffmpeg
    std::string_view run, label, kept;  // texts for people; `kept` is for sheets from an earlier run
    double more_from[2];                // longer films get more sheets; in seconds
    int counts[3];
    int fps;
    std::string_view grid;
};
extern const SheetKind cine_sheets, motion_strips;

struct SheetTime {
    double start = 0, end = 0;
    bool operator==(const SheetTime&) const = default;
};
std::vector<SheetTime> plan_sheets(const SheetKind& kind, double duration);

// Makes sheets from all parts of the job's film. If the film is missing, returns those of an earlier run with
// estimated times, if there are any.
std::vector<MotionSheet> build_sheets(const SheetKind& kind, const std::filesystem::path& folder,
                                      double duration);

}  // namespace app
