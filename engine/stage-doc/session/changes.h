// What differs between two versions of a document, as tools and pages are told.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

enum class ChangeOp : uint8_t { Created, Removed, Updated };
inline constexpr std::array<std::string_view, 3> change_op_names = {"created", "removed", "updated"};

struct DocChange {
    std::string field;                  // like width, props.size.width or fonts.Noto Sans
    std::optional<std::string> target;  // the object whose field it is; none for the project's own
    ChangeOp op = ChangeOp::Updated;
    bool operator==(const DocChange&) const = default;
};

// Costs what changed: layers that both share aren't looked at. IDs must be unique in each document.
std::vector<DocChange> diff_documents(const Project& before, const Project& after);

}  // namespace stage
