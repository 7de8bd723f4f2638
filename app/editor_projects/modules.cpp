/*
 * Keeps the modules in the table foundry_modules and turns them into JSON and back. On saving,
 * read_module checks and completes the input before a transaction begins, write_module inserts or
 * updates the row, and the result is read back through the list so that the caller gets the same
 * form as a listing. The table also holds the user's code from before an agent replaced it, which
 * former_module_code returns.
 */
#include "editor_projects/modules.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "composition/params.h"
#include "editor_projects/tables.h"
#include "system/sql_row.h"

namespace app {

using namespace stage;

namespace {

// The first one replaces an unknown kind in read_module, so the order matters.
constexpr std::string_view kinds[] = {"ui-component", "anim-plugin", "vfx-shader",
                                      "transition",   "camera",      "three-3d"};

// A row of the table of modules, and the names of its columns. Templates have `html`, `css` and `js`, all
// other modules have `code_js`.
struct Module {
    // `tags`, `params_schema` and `default_params` hold JSON as text.
    std::string id, kind, title, description, visual_trigger, tags, params_schema, default_params, code_js;
    std::string source_job_id;
    int64_t reuse_count = 0, created_at = 0, updated_at = 0;
    std::string format, html, css, js;
};
// The order must agree with read_columns in list_foundry_modules and with the values in
// write_module.
constexpr std::string_view columns =
    "id, kind, title, description, visual_trigger, tags_json, params_schema_json, default_params_json, "
    "code_js, source_job_id, reuse_count, created_at, updated_at, format, html, css, js";

// ---- Listing

template <class T>
JsonValue parsed(std::string_view text) {
    // Broken text or a value of another kind becomes an empty T, so one bad column doesn't spoil
    // the listing, and callers may dereference get<T>().
    auto value = parse_json(text);
    return value && value->get<T>() ? *std::move(value) : JsonValue(T());
}

JsonValue listed(Module module) {
    JsonValue::Object listed = {
        {"id", module.id},
        {"kind", module.kind},
        {"title", module.title},
        {"description", module.description},
        {"visual_trigger", module.visual_trigger},
        {"tags", parsed<JsonValue::Array>(module.tags)},
        {"params_schema", parsed<JsonValue::Array>(module.params_schema)},
        {"default_params", parsed<JsonValue::Object>(module.default_params)},
        {"code_js", module.code_js},
        {"source_job_id", module.source_job_id},
        {"reuse_count", module.reuse_count},
        {"created_at", module.created_at},
        {"updated_at", module.updated_at},
        {"is_builtin", false},
    };
    // Other modules are listed without these members. `code_js` is listed for templates too, where
    // read_body leaves it empty.
    if (module.format == "html") {
        listed["format"] = module.format;
        listed["html"] = module.html;
        listed["css"] = module.css;
        listed["js"] = module.js;
    }
    return listed;
}

ProjectAnswer<JsonValue::Array> list_foundry_modules(Database& database) {
    JsonValue::Array modules;
    for (const SqlRow& row :
         TRY(database.query(fill("SELECT {} FROM foundry_modules ORDER BY updated_at DESC", columns)))) {
        Module m;
        const bool is_whole =
            read_columns(row, m.id, m.kind, m.title, m.description, m.visual_trigger, m.tags, m.params_schema,
                         m.default_params, m.code_js, m.source_job_id, m.reuse_count, m.created_at,
                         m.updated_at, m.format, m.html, m.css, m.js);
        // A row with a column that can't be read is left out, and the others are still listed.
        if (is_whole) modules.push_back(listed(std::move(m)));
    }
    return modules;
}

// ---- Saving

ProjectAnswer<std::string> free_module_id(Database& database) {
    // The number is the time in milliseconds modulo 100,000, so it repeats every 100 seconds and
    // has to be looked up. If custom-mod-99999 is taken, custom-mod-0 is tried next.
    for (uint64_t number = unix_time_ms();; ++number) {
        std::string id = fill("custom-mod-{}", number % 100'000);
        if (TRY(database.query("SELECT 1 FROM foundry_modules WHERE id = ?1", {id})).empty()) return id;
    }
}

std::string member(const JsonValue& module, std::string_view name) {
    return std::string(text_at(module, {name}));
}

// Returns the given defaults, completed with those of the schema.
JsonValue::Object default_params(const JsonValue& module, const JsonValue::Array& fields) {
    // The object `default_params` takes precedence. The text in `default_params_json` is read only
    // if there is no such object.
    const auto* given = json_at<JsonValue::Object>(module, {"default_params"});
    JsonValue written =
        given ? JsonValue() : parsed<JsonValue::Object>(member(module, "default_params_json"));
    JsonValue::Object params = given ? *given : std::move(*written.get<JsonValue::Object>());
    for (const JsonValue& field : fields) {
        const JsonValue& value = json_at(field, {"default_value"});
        const std::string_view key = text_at(field, {"key"});
        // Given {"a":1} and schema defaults of 5 for a and 2 for b, the result is {"a":1,"b":2}. A
        // field whose default is null adds nothing.
        if (!value.get<std::nullptr_t>() && !params.contains(key)) params.insert_or_assign(key, value);
    }
    return params;
}

// Fills the members of one form only. The others stay empty, so a module that changes its form
// loses the old code from its row when it is saved.
ProjectAnswer<void> read_body(const JsonValue& source, Module& module) {
    if (text_at(source, {"format"}) == "html") {
        module.format = "html";
        module.html = member(source, "html");
        module.css = member(source, "css");
        module.js = member(source, "js");
        if (is_all_white_space(module.html)) return fail("HTML 칸(html)이 비어 있어요");
    } else {
        module.code_js = member(source, "code_js");
        if (is_all_white_space(module.code_js)) return fail("모듈 실행 코드(code_js)가 비어 있어요");
    }
    return {};
}

// Reads everything except the id and the times.
ProjectAnswer<Module> read_module(const JsonValue& source) {
    Module module;
    module.kind = member(source, "kind");
    // An unknown kind isn't refused but saved as the first one.
    if (std::ranges::find(kinds, module.kind) == std::end(kinds)) module.kind = kinds[0];
    module.title = trim_white_space(text_at(source, {"title"}));
    module.description = member(source, "description");
    module.visual_trigger = member(source, "visual_trigger");
    // Stored without a check. When listed, anything but an array becomes an empty array.
    module.tags = json_text(json_at(source, {"tags"}));
    const auto schema = validate_params_schema(json_at(source, {"params_schema"}));
    if (!schema) return fail(fill("받는 값 목록(params_schema)이 틀렸어요. {}", schema.error()));
    module.params_schema = json_text(schema->fields);
    // Uses the validated fields, so the defaults are completed from the same schema that is
    // stored.
    module.default_params = json_text(default_params(source, schema->fields));
    TRY(read_body(source, module));
    module.source_job_id = member(source, "source_job_id");
    return module;
}

// A module that exists already keeps its source, its count of uses and its time of creation. If an agent
// replaces its code, the user's is kept until the user saves the module again.
ProjectAnswer<void> write_module(Database& database, const Module& m, bool by_agent) {
    // In the update, plain column names mean the row before the change, so former_json can still
    // take the old code. If the user saves A and an agent then saves B and C, A is kept
    // throughout, because a filled former_json isn't replaced. When the user saves D, it is
    // emptied. Saving unchanged code leaves it alone, whoever saves.
    TRY(database.query(
        fill(
            "INSERT INTO foundry_modules ({}) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, 0, ?11, ?11, "
            "?12, ?13, ?14, ?15) ON CONFLICT(id) DO UPDATE SET kind = excluded.kind, title = excluded.title, "
            "description = excluded.description, visual_trigger = excluded.visual_trigger, "
            "tags_json = excluded.tags_json, params_schema_json = excluded.params_schema_json, "
            "default_params_json = excluded.default_params_json, code_js = excluded.code_js, "
            "format = excluded.format, html = excluded.html, css = excluded.css, js = excluded.js, "
            "updated_at = excluded.updated_at, former_json = CASE "
            "WHEN (code_js, html, css, js) = (excluded.code_js, excluded.html, excluded.css, excluded.js) "
            "THEN former_json WHEN NOT ?16 THEN '' WHEN former_json <> '' THEN former_json "
            "ELSE json_object('code_js', code_js, 'html', html, 'css', css, 'js', js) END",
            columns),
        {m.id, m.kind, m.title, m.description, m.visual_trigger, m.tags, m.params_schema, m.default_params,
         m.code_js, m.source_job_id, int64_t(unix_time_ms()), m.format, m.html, m.css, m.js,
         int64_t(by_agent)}));
    return {};
}

// Returns the id.
ProjectAnswer<std::string> save_foundry_module(Database& database, const JsonValue& source, bool by_agent) {
    Module module = TRY(read_module(source));
    // Gathers the steps that use the database, so that their faults all get the same prefix below.
    // Faults in the input were returned before, with their own messages.
    const auto save = [&]() -> ProjectAnswer<void> {
        Transaction transaction = TRY(Transaction::begin(database));
        module.id = foundry_module_id(text_at(source, {"id"}));
        // The search for a free id and the insertion share the transaction, as the upsert would
        // overwrite a module that took the id in between.
        if (module.id.empty()) module.id = TRY(free_module_id(database));
        // Has to follow the choice of the id, which serves as the title if none was given.
        if (module.title.empty()) module.title = module.id;
        TRY(write_module(database, module, by_agent));
        return transaction.commit();
    };
    if (const auto saved = save(); !saved) return fail(fill("모듈 저장 실패: {}", saved.error()));
    return module.id;
}

}  // namespace

// Makes an id of lower-case letters, digits, underscores and hyphens: " My Mod! " becomes
// "my-mod". The same text gives the same id, so saving under it again updates the module. Fewer
// than three remaining characters give an empty text, for which save_foundry_module picks a free
// id.
std::string foundry_module_id(std::string_view text) {
    std::string id;
    for (char c : trim_white_space(text)) {
        // Without this, a Korean syllable of three bytes would become three hyphens instead of
        // one.
        if ((c & 0xC0) == 0x80) continue;  // a further byte of the same character
        id += is_ascii_word(c) || c == '_' ? ascii_lower(c) : '-';
    }
    // If there are only hyphens, `begin` is the size. The length below then wraps around to a
    // large number, and substr returns an empty text.
    const size_t begin = std::min(id.find_first_not_of('-'), id.size());
    id = id.substr(begin, id.find_last_not_of('-') + 1 - begin);
    return id.size() > 2 ? id : "";
}

ProjectAnswer<JsonValue::Array> load_foundry_modules() {
    Database database = TRY(open_foundry_db());
    return list_foundry_modules(database);
}

ProjectAnswer<JsonValue> save_foundry_module_and_reload(const JsonValue& module, bool by_agent) {
    Database database = TRY(open_foundry_db());
    const std::string id = TRY(save_foundry_module(database, module, by_agent));
    JsonValue::Array modules = TRY(list_foundry_modules(database));
    // The id is the one that was really stored, which can differ from the one in the input.
    const auto saved =
        std::ranges::find(modules, id, [](const JsonValue& module) { return text_at(module, {"id"}); });
    if (saved == modules.end()) return fail("저장한 모듈을 불러오지 못했어요");
    return std::move(*saved);
}

ProjectAnswer<JsonValue> former_module_code(const std::string& id) {
    Database database = TRY(open_foundry_db());
    const auto rows = TRY(database.query("SELECT former_json FROM foundry_modules WHERE id = ?1", {id}));
    std::string text;
    // An unknown id and a module without former code both give null, the latter because empty text
    // doesn't parse.
    if (rows.empty() || !read_columns(rows[0], text)) return JsonValue();
    return parse_json(text).value_or(JsonValue());
}

ProjectAnswer<void> remove_foundry_module(const std::string& id) {
    Database database = TRY(open_foundry_db());
    // Deleting an id that doesn't exist succeeds as well.
    TRY(database.query("DELETE FROM foundry_modules WHERE id = ?1", {id}));
    return {};
}

ProjectAnswer<void> count_module_reuse(const std::string& id) {
    Database database = TRY(open_foundry_db());
    // Adding within the statement means that no use is lost when two are counted at once.
    // `updated_at` stays as it is, so the module keeps its place in the list.
    TRY(database.query("UPDATE foundry_modules SET reuse_count = reuse_count + 1 WHERE id = ?1", {id}));
    return {};
}

}  // namespace app
