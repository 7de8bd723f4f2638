// What kind of object an ID refers to, and what it referred to earlier in the session.
#pragma once

#include "base/lists/shared_map.h"
#include "stage-core/part/node.h"
#include "stage-doc/edit/error.h"
#include "stage-doc/records/records.h"

namespace stage {

enum class ObjectKind : uint8_t { Media, Scene, Artboard, Layer, Part, Marker };

struct IdLabel {
    ObjectKind kind = ObjectKind::Media;
    LayerType layer = {};             // for a layer
    std::string_view part_kind = {};  // for a part; points to the name in the registry
    bool operator==(const IdLabel&) const = default;
};
std::string id_label_text(const IdLabel& label);  // such as "shape 레이어"

// IDs removed since the session was opened, with the kind of object that they last referred to.
using RetiredIds = SharedMap<IdLabel>;

// Within a session, an ID can't be reused for a different kind of object, and an automatic ID can't be reused
// at all. `before` is what the ID refers to now, if anything.
Result<void, EditError> check_id_label(std::string_view id, const std::optional<IdLabel>& before,
                                       const RetiredIds& retired, const IdLabel& now);

}  // namespace stage
