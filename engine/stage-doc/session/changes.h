// Lists the differences between two versions of a document for tools and pages.
#pragma once

#include "stage-doc/records/records.h"

namespace stage {

enum class ChangeOp : uint8_t { Created, Removed, Updated };
inline constexpr std::array<std::string_view, 3> change_op_names = {"created", "removed", "updated"};

struct DocChange {
    std::string field;                  // such as width, props.size.width or fonts.Noto Sans
    std::optional<std::string> target;  // the object that has the field; nothing for the project itself
    ChangeOp op = ChangeOp::Updated;
    bool operator==(const DocChange&) const = default;
};

// The time depends on how much has changed: layers that both versions share are skipped. IDs must be unique
// within each document.
std::vector<DocChange> diff_documents(const Project& before, const Project& after);

}  // namespace stage
