/*
 * Turns the outcome of an edit into a JSON object; lists go through `list_json`, which calls one
 * converter per record, and optional values that are missing leave out their key instead of giving
 * null.
 */
#include "stage-doc/session/outcome.h"

namespace stage {

namespace {

JsonValue change_json(const DocChange& change) {
    // The operation serves as an index, so the names must keep the order of ChangeOp: Updated is 2
    // and gives "updated".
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

}  // namespace

JsonValue::Object edit_outcome_to_json(const EditOutcome& outcome) {
    JsonValue::Object object = {{"revision", outcome.revision},
                                {"label", outcome.label},
                                {"changes", list_json(outcome.changes, change_json)}};
    // Without edited keys there is no "curves" at all, so readers must not expect an empty list.
    if (!outcome.curves.empty()) object["curves"] = list_json(outcome.curves, curve_json);
    return object;
}

}  // namespace stage
