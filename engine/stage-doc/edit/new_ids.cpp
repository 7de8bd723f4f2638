/*
 * Supplies IDs for new objects, either from the project's `next_id` counter or from the command.
 * The counter only rises here, so a number is not given out twice.
 */
#include "stage-doc/edit/new_ids.h"

#include "base/message.h"
#include "stage-core/id.h"
#include "stage-doc/check/settings.h"

namespace stage {

Result<std::string, std::string> allocate_auto_id(Project& project, std::string_view prefix) {
    // The last number given out is max_next_id - 1. With `next_id` at 12, the ID ends in 12 and
    // the counter moves to 13.
    if (project.next_id < 1 || project.next_id >= max_next_id) {
        return fail(fill("자동 ID 번호가 다 찼다(next_id {}, 최대 {})", project.next_id, max_next_id));
    }
    return fill("{}-{}", prefix, project.next_id++);
}

Result<std::string, EditError> new_auto_id(CommandContext& context, std::string_view prefix,
                                           std::string_view target) {
    // A number that is taken is skipped for good. The loop ends at the latest when the numbers run
    // out.
    while (true) {
        Result<std::string, std::string> id = allocate_auto_id(context.project(), prefix);
        if (!id) return fail(edit_error::Invalid{std::string(target), std::move(id).error()});
        // Only a marker can have this ID already: for other objects, such IDs are given out only here.
        if (!is_id_used(context.index(), *id)) return *std::move(id);
    }
}

Result<std::string, EditError> resolve_new_id(CommandContext& context,
                                              const std::optional<std::string>& given,
                                              std::string_view prefix) {
    if (!given) return new_auto_id(context, prefix);
    // Refused even if unused, as the counter could reach it later.
    if (is_auto_id(*given)) return fail(edit_error::ReservedId{*given});
    if (is_id_used(context.index(), *given)) return fail(edit_error::IdTaken{*given});
    return *given;
}

}  // namespace stage
