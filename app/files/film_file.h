// How the file of a film is built: what ffmpeg doesn't tell of it, and what a web view needs to know.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>

namespace app {

// Single bytes of a file, by their places, that stand in for its own.
using ChangedBytes = std::map<uint64_t, char>;

// Of an MP4 or Matroska file; nothing is known of others.
struct FilmFile {
    bool is_cut_off = false;
    // Cut off behind an index that still names all pictures and sounds: reading them fails in the middle.
    bool lacks_samples = false;
    // Written piece by piece, as recorders do that may end at any time: its head doesn't tell how long it is.
    bool is_in_pieces = false;
    // With these, players pass over the tracks with sound: a web view that plays one opens a stream at the
    // sound server first, also when nothing is to be heard, which may take seconds.
    ChangedBytes silence = {};
};
FilmFile read_film_file(const std::filesystem::path& path);

}  // namespace app
