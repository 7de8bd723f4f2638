/*
 * Collects the paths that a project refers to, without looking at the drive or dropping
 * duplicates, so a path used twice is listed twice.
 */
#include "stage_session/film_files.h"

namespace app {

std::vector<FilmFile> film_files(const stage::Project& project) {
    std::vector<FilmFile> files;
    for (const stage::DocMedia& media : project.media) files.push_back({media.path, asset_kind(media.kind)});
    for (const stage::DocFont& font : project.fonts) files.push_back({font.path, AssetKind::Font});
    if (project.soundtrack) files.push_back({*project.soundtrack, AssetKind::Audio});
    return files;
}

}  // namespace app
