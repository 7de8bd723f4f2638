// Pictures that follow each other closely, side by side in one: how a model sees motion.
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

// How the sheets of one kind are made, and from which lengths of a film on there are more of them.
struct SheetKind {
    std::string_view folder, file;      // in the job's folder
    double seconds;                     // that one shows
    std::string_view read_seconds;      // a little more, so that the last picture is there
    std::string_view filter;            // of ffmpeg
    std::string_view run, label, kept;  // for people; `kept` for those of an earlier run
    double more_from[2];                // seconds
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

// Spread over the film of a job's folder. Without it those of an earlier run serve, whose times are made up;
// there may be none at all.
std::vector<MotionSheet> build_sheets(const SheetKind& kind, const std::filesystem::path& folder,
                                      double duration);

}  // namespace app
