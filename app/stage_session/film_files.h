// Lists the files that a film uses.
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
    std::string path;  // in the folder of films
    AssetKind kind;
};
// Returns media, fonts and the song over the whole film, in this order.
std::vector<FilmFile> film_files(const stage::Project& project);

}  // namespace app
