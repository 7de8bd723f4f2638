#include "stage-doc/session/apply.h"

#include "base/match.h"
#include "base/message.h"
#include "stage-doc/command/op_table.h"
#include "stage-doc/edit/ops/ops.h"

namespace stage {
namespace {

// These properties connect the effects of a layer, so changing them needs a check of the whole layer.
bool is_connection(std::string_view prop) {
    return prop == "input_a" || prop == "input_b" || prop == "node_key" || prop == "output_route";
}

// Returns the layer or part if the command changes nothing except its values, keys or texts. Otherwise
// returns nullptr.
const std::string* changed_owner(const Command& command) {
    using namespace command;
    return match(
        command, [](const SetPart& c) { return &c.part; }, [](const SetTextStyles& c) { return &c.layer; },
        []<class Kind>(const Kind& c) -> const std::string* {
            if constexpr (requires { c.path.target; }) {
                return is_connection(c.path.prop) ? nullptr : &c.path.target;
            }
            return nullptr;
        });
}

// Returns the layer whose loop the command begins, ends or removes.
const std::string* loop_of(const Command& command) {
    const PropPath* path = nullptr;
    if (const auto* set = std::get_if<command::SetProp>(&command)) path = &set->path;
    if (const auto* reset = std::get_if<command::ResetProp>(&command)) path = &reset->path;
    return path && path->prop.starts_with("time.loop_") ? &path->target : nullptr;
}

// The two ends of a loop need each other. If one command for them follows another, only the last is checked.
bool completes_loop(const Command& command, const Command& next) {
    const std::string* layer = loop_of(command);
    const std::string* other = loop_of(next);
    return layer && other && *layer == *other;
}

EditResult run_and_check(CommandContext& context, const Command& command, const Command* next) {
    TRY(std::visit([&](const auto& held) { return run_command(context, held); }, command));
    if (next && completes_loop(command, *next)) return {};
    if (const std::string* owner = changed_owner(command))
        return finish_property_command(context.draft, *owner);
    return finish_command(context.draft, std::holds_alternative<command::Annotate>(command));
}

std::string batch_label(const Request& request) {
    if (request.label) return *request.label;
    std::string first(op_name(request.commands.front()));
    size_t others = request.commands.size() - 1;
    return others == 0 ? first : fill("{} 외 {}개", first, others);
}

}  // namespace

Result<EditOutcome, BatchError> apply_request(EditSession& session, const Request& request) {
    if (request.base_revision && *request.base_revision != session.revision) {
        return fail(BatchError{edit_error::StaleRevision{*request.base_revision, session.revision}, {}});
    }
    if (request.commands.empty()) return fail(BatchError{edit_error::Empty{}, {}});

    Draft draft = begin_draft(session);
    std::vector<CurveReport> curves;
    const auto run = [&](const Command& command, size_t index, const Command* next = nullptr) {
        CommandContext context = {draft, curves, index, request.snap};
        return run_and_check(context, command, next);
    };
    for (const Command& command : request.before) {
        if (EditResult done = run(command, 0); !done) return fail(BatchError{std::move(done).error(), {}});
    }
    for (size_t i = 0; i < request.commands.size(); ++i) {
        const bool is_last = i + 1 == request.commands.size();
        EditResult done = run(request.commands[i], i, is_last ? nullptr : &request.commands[i + 1]);
        if (!done) return fail(BatchError{std::move(done).error(), i});
    }
    return session_commit_document(session, batch_label(request), std::move(draft), std::move(curves));
}

}  // namespace stage
