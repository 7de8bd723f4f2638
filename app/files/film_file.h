// Reads how a film's file is built: details that ffmpeg doesn't report and that a web view needs.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>

namespace app {

// Replacements for single bytes of a file, by position.
using ChangedBytes = std::map<uint64_t, char>;

// Describes MP4 and Matroska files. Nothing is known about others.
struct FilmFile {
    bool is_cut_off = false;
    // Written in fragments by a recorder that may stop at any time, so the header doesn't contain the length.
    bool is_in_pieces = false;
    bool is_mirrored = false;  // by its header, as some phones record selfies
    // These bytes make players ignore the sound tracks. Otherwise a web view opens a stream at the sound
    // server before it plays, even if nothing can be heard, which may take seconds.
    ChangedBytes silence = {};
};
FilmFile read_film_file(const std::filesystem::path& path);

}  // namespace app
