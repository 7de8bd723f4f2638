/*
 * Answers each line of JSON with one line of JSON: the text under "do" picks a row of a fixed
 * table, and that row's function does the work. Those functions share one Driver, so a request
 * sees what earlier ones left in it. Failures to parse, to find a row or to carry out the request
 * all become error objects, and the outermost function turns standard exceptions into the same
 * form. A driver has to come from new_driver, because some requests read the registry without
 * checking that it is set.
 */
#include "driver/driver.h"

#include <algorithm>

#include "base/message.h"
#include "driver/requests.h"
#include "stage-kinds/registry.h"

namespace stage::driver {
namespace {

struct Row {
    std::string_view name;
    Answer (*answer)(Driver&, const Request&);
};
constexpr Row rows[] = {
    {"new", new_document},
    {"open", open_document},
    {"load", load_text},
    {"text", document_text},
    {"save", save_document_to},
    {"digest", document_digest},
    {"check", check_issues},
    {"support", unsupported_features},
    {"frame", frame_picture},
    {"export", export_film},
    {"apply", apply_batch},
    {"undo", undo},
    {"redo", redo},
    {"jump", jump},
    {"reload", reload},
    {"help", command_help},
    {"properties", property_tables},
    {"sample", sample_value},
    {"expression", expression_value},
};

Answer answer(Driver& driver, std::string_view line) {
    Result<JsonTree, JsonFault> tree = scan_json(line);
    // Goes through LoadError instead of a plain message, so the answer also carries fields such as
    // `code` and `column`. An empty line gives `syntax` and 0.
    if (!tree) return fail(error_of(LoadError(syntax_error(line, tree.error()))));
    Request request(*std::move(tree));
    std::string name = TRY(request.text("do"));
    auto row = std::ranges::find(rows, name, &Row::name);
    if (row == std::end(rows)) return fail(error_of(fill("there is no request {}", quoted(name))));
    return row->answer(driver, request);
}

}  // namespace

Result<Driver, std::string> new_driver() {
    Driver driver;
    driver.registry = TRY(part_kind_registry());
    if (auto made = new_document(driver, Request({})); !made) return fail(json_text(std::move(made).error()));
    return driver;
}

std::string answer_line(Driver& driver, std::string_view line) {
    Answer answered = JsonValue();
    try {
        answered = answer(driver, line);
    } catch (const std::exception& failure) {  // most likely out of memory
        answered = fail(error_of(failure.what()));
    }
    if (answered) return json_text(JsonValue::Object{{"ok", *std::move(answered)}});
    return json_text(JsonValue::Object{{"error", std::move(answered).error()}});
}

}  // namespace stage::driver
