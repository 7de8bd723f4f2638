// The files that a film names.
#pragma once

#include <string>
#include <vector>

#include "files/names.h"
#include "stage-doc/records/records.h"

namespace app {

constexpr AssetKind asset_kind(stage::MediaKind kind) {
    return kind == stage::MediaKind::Video   ? AssetKind::Video
           : kind == stage::MediaKind::Image ? AssetKind::Image
                                             : AssetKind::Audio;
}

struct FilmFile {
    std::string path;  // within the folder of films
    AssetKind kind;
};
// Media, then fonts, then the song over the whole film.
std::vector<FilmFile> film_files(const stage::Project& project);

}  // namespace app
