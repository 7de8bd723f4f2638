// Edits and the history.
#include "base/match.h"
#include "driver/requests.h"
#include "stage-doc/command/read.h"
#include "stage-doc/session/apply.h"
#include "stage-doc/session/reload.h"

namespace stage::driver {
namespace {

JsonValue change_json(const DocChange& change) {
    JsonValue::Object object = {{"op", change_op_names[size_t(change.op)]}, {"field", change.field}};
    if (change.target) object["target"] = *change.target;
    return object;
}

JsonValue curve_json(const CurveReport& curve) {
    JsonValue::Object object = {{"command", curve.command}, {"target", curve.target},
                                {"prop", curve.prop},       {"time", curve.time},
                                {"kept", curve.kept},       {"edit", curve.inserted ? "insert" : "remove"}};
    if (curve.max_error) object["max_error"] = *curve.max_error;
    return object;
}

template <class Record>
JsonValue list_json(const std::vector<Record>& records, JsonValue (*json_of)(const Record&)) {
    JsonValue::Array array;
    for (const Record& record : records) array.push_back(json_of(record));
    return array;
}

JsonValue outcome_json(const EditOutcome& outcome) {
    JsonValue::Object object = {{"revision", outcome.revision},
                                {"label", outcome.label},
                                {"changes", list_json(outcome.changes, change_json)}};
    if (!outcome.curves.empty()) object["curves"] = list_json(outcome.curves, curve_json);
    return object;
}

Answer outcome_answer(const Result<EditOutcome, EditError>& outcome) {
    if (!outcome) return fail(error_of(outcome.error()));
    return outcome_json(*outcome);
}

}  // namespace

Answer apply_batch(Driver& driver, const Request& request) {
    std::optional<std::string_view> object = request.source("request");
    auto batch = parse_command_request(object ? std::string(*object) : TRY(request.text("text")));
    if (!batch) return fail(error_of(batch.error()));
    auto outcome = apply_request(driver.session, *batch);
    if (outcome) return outcome_json(*outcome);
    Error error = error_of(outcome.error().error);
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
    if (!(position >= 0 && position < 1e15)) return fail(error_of("\"to\" is no position"));
    return outcome_answer(session_jump_history(driver.session, uint64_t(position)));
}

Answer reload(Driver& driver, const Request& request) {
    auto outcome = session_reload_external_change(driver.session, TRY(request.text("text")));
    if (outcome) return outcome_json(*outcome);
    return fail(match(outcome.error(), [](const auto& error) { return error_of(error); }));
}

}  // namespace stage::driver
