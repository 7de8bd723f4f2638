#include "stage_studio/media_source.h"

#include <algorithm>

#include "files/project_files.h"
#include "stage-core/id.h"
#include "stage_session/errors.h"
#include "stage_session/film_files.h"
#include "stage_session/session.h"

namespace app {

using namespace stage;

Result<MediaSource, std::string> resolve_media_source(const Caller& caller, const std::string& id) {
    if (const auto checked = check_id(id); !checked) return fail(fmt_id_error(checked.error()));
    const auto session = caller.find<StageSession>();
    if (!session) return fail(no_session_error().text());
    const SnapshotPtr snapshot = session->snapshot();
    const std::vector<DocMedia>& media = snapshot->document().media;
    const auto at = std::ranges::find(media, id, &DocMedia::id);
    if (at == media.end()) return fail(std::string("등록된 미디어가 없습니다"));
    const auto path = resolve_project_asset_path(session->projects(), at->path, asset_kind(at->kind));
    if (!path) return fail(path.error().text());
    return MediaSource{*path, at->kind};
}

}  // namespace app
