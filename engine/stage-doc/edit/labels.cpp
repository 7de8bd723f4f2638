/*
 * Describes labels in messages and decides whether an ID may take a label, given what it last
 * referred to.
 */
#include "stage-doc/edit/labels.h"

#include "base/message.h"
#include "stage-core/id.h"

namespace stage {

std::string id_label_text(const IdLabel& label) {
    switch (label.kind) {
        case ObjectKind::Media:
            return "미디어";
        case ObjectKind::Scene:
            return "장면";
        case ObjectKind::Artboard:
            return "그림판";
        case ObjectKind::Layer:
            return fill("{} 레이어", layer_type_name(label.layer));
        case ObjectKind::Part:
            return fill("{} 부품", label.part_kind);
        case ObjectKind::Marker:
            return "마커";
    }
    return {};
}

Result<void, EditError> check_id_label(std::string_view id, const std::optional<IdLabel>& before,
                                       const RetiredIds& retired, const IdLabel& now) {
    // The retired IDs are consulted only if nothing has the ID now.
    const IdLabel* was = before ? &*before : retired.get(id);
    if (!was) return {};
    bool returns = !before;
    // Labels also differ by layer type or part kind. A removed ID may return with the same label,
    // unless it is automatic.
    if (*was == now && !(returns && is_auto_id(id))) return {};
    return fail(edit_error::RetiredId{std::string(id), id_label_text(*was), id_label_text(now)});
}

}  // namespace stage
