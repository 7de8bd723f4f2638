// Requests that edit the document or move through its history.
#include "base/match.h"
#include "driver/requests.h"
#include "stage-doc/command/read.h"
#include "stage-doc/session/apply.h"
#include "stage-doc/session/outcome.h"
#include "stage-doc/session/reload.h"

namespace stage::driver {
namespace {

Answer outcome_answer(const Result<EditOutcome, EditError>& outcome) {
    if (!outcome) return fail(error_of(outcome.error()));
    return edit_outcome_to_json(*outcome);
}

}  // namespace

// Takes the batch either as a JSON object in `request` or as a string in `text`. If both are
// there, `request` wins and `text` isn't read.
Answer apply_batch(Driver& driver, const Request& request) {
    std::optional<std::string_view> object = request.source("request");
    // The object is handed on as its JSON source, so both forms go through the same parser and its
    // columns count from the start of the batch.
    auto batch = parse_command_request(object ? std::string(*object) : TRY(request.text("text")));
    if (!batch) return fail(error_of(batch.error()));
    auto outcome = apply_request(driver.session, *batch);
    if (outcome) return edit_outcome_to_json(*outcome);
    Error error = error_of(outcome.error().error);
    // Counts from 0, so a failure in the second command gives 1.
    if (outcome.error().index) error["index"] = *outcome.error().index;
    return fail(std::move(error));
}

Answer undo(Driver& driver, const Request&) {
    return outcome_answer(session_undo(driver.session));
}
Answer redo(Driver& driver, const Request&) {
    return outcome_answer(session_redo(driver.session));
}
Answer jump(Driver& driver, const Request& request) {
    double position = TRY(request.number("to"));
    // Written as a negation so that NaN is refused as well. The upper limit keeps the conversion
    // to an integer in range, and fractions are cut off: 2.7 becomes 2.
    if (!(position >= 0 && position < 1e15)) return fail(error_of("\"to\" is no position"));
    return outcome_answer(session_jump_history(driver.session, uint64_t(position)));
}

Answer reload(Driver& driver, const Request& request) {
    auto outcome = session_reload_external_change(driver.session, TRY(request.text("text")));
    if (outcome) return edit_outcome_to_json(*outcome);
    // The error can have one of several types, and overload resolution picks the matching error_of
    // for each.
    return fail(match(outcome.error(), [](const auto& error) { return error_of(error); }));
}

}  // namespace stage::driver
