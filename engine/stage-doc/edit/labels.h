// What an ID names, as messages say it, and the IDs that named something earlier in the session.
#pragma once

#include "base/lists/shared_map.h"
#include "stage-core/part/node.h"
#include "stage-doc/edit/error.h"
#include "stage-doc/records/records.h"

namespace stage {

enum class ObjectKind : uint8_t { Media, Scene, Artboard, Layer, Part, Marker };

struct IdLabel {
    ObjectKind kind = ObjectKind::Media;
    LayerType layer = {};             // of a layer
    std::string_view part_kind = {};  // of a part; the name stands in the registry
    bool operator==(const IdLabel&) const = default;
};
std::string id_label_text(const IdLabel& label);  // shape 레이어

// IDs that were removed since the session was opened, with what they named last.
using RetiredIds = SharedMap<IdLabel>;

// Within a session an ID never names another sort of thing, and an automatic ID never comes back. `before` is
// what the ID names now, if anything.
Result<void, EditError> check_id_label(std::string_view id, const std::optional<IdLabel>& before,
                                       const RetiredIds& retired, const IdLabel& now);

}  // namespace stage
