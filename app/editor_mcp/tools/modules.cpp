/*
 * Answers a query over a snapshot of the editor's modules with filtered, ordered rows of JSON and
 * a short summary. list_modules first validates the ID, then asks the page for its shelf of
 * favourites and recent modules, a request that can also change one favourite. Each module then
 * passes through Filter and list_module, which joins the module with its marks from the shelf.
 * Sorting comes next, and shortening last, because it measures the finished rows. The shared
 * editor state is locked only long enough to read whether a page is connected.
 */
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

namespace {

constexpr auto shelf_patience = std::chrono::seconds(5);

// The result is a view of text in `args`, so it must not outlive them.
std::string_view trimmed_at(const JsonValue& args, std::string_view name) {
    return trim_white_space(text_at(args, {name}));
}

// Asks the page for favourites and recently used modules. Without an answer, the list is still useful.
EditorToolAnswer<JsonValue> read_shelf(App& app, const JsonValue& args, const Array& modules) {
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    const bool has_page = state->frontend_connected;
    // Released before the request, so that nobody waits for the state while the page takes its
    // time to answer.
    guard.unlock();
    Object wanted = {{"kind", "effect"}};
    const std::string_view marked = trimmed_at(args, "set_favorite");
    if (marked.empty()) {
        if (!has_page) return JsonValue();
        // A failed request becomes a null shelf here. The list then has no marks and keeps the
        // order of the snapshot.
        return editor_mcp_rpc(app, "shelf", std::move(wanted), shelf_patience).value_or(JsonValue());
    }
    // Checked before the connection, so an unknown ID gets its own message even when no page is
    // open.
    if (!find_by_id(modules, marked)) return fail(fill("없는 효과예요: {}", marked));
    if (!has_page) return fail("앱 창이 열려 있어야 즐겨찾기를 바꿀 수 있어요");
    wanted["id"] = marked;
    // Only a literal false removes the mark. A missing "favorite" counts as true, so naming the
    // module alone is enough to add it.
    wanted["on"] = json_at(args, {"favorite"}) != JsonValue(false);
    // Unlike the plain read above, this passes an error on, because the caller asked for a change
    // and has to learn that it failed.
    return editor_mcp_rpc(app, "shelf", std::move(wanted), shelf_patience);
}

// All conditions must hold, and an empty one accepts everything. `query` must already be in lower
// case, since only the module's text is lowered here.
struct Filter {
    std::string_view id, kind;
    std::string query;

    bool takes(const JsonValue& module) const {
        if (!id.empty() && text_at(module, {"id"}) != id) return false;
        if (!kind.empty() && text_at(module, {"kind"}) != kind) return false;
        if (query.empty()) return true;
        std::string words;
        for (std::string_view name : {"id", "title", "description", "visual_trigger"}) {
            // The line break keeps a one-line query from matching across two fields: "red"
            // followed by "dot" isn't found by "reddot".
            words += fill("{}\n", text_at(module, {name}));
        }
        for (const JsonValue& tag : list_at(module, {"tags"})) words += fill("{}\n", text_at(tag, {}));
        return lower_case(words).contains(query);
    }
};

Object module_row(const JsonValue& module, bool with_code) {
    Object row;
    for (std::string_view name :
         {"id", "kind", "title", "description", "visual_trigger", "params_schema", "default_params"}) {
        row[name] = json_at(module, {name});
    }
    // Only an explicit false marks a custom module; one without the member counts as built in.
    // count_modules in status.cpp uses the same rule.
    row["is_builtin"] = json_at(module, {"is_builtin"}) != JsonValue(false);
    const bool is_template = text_at(module, {"format"}) == "html";
    if (is_template) row["format"] = "html";
    if (!with_code) return row;
    // A template has its code in three panes and gets no `code_js`; every other module gets
    // `code_js` and no panes.
    if (!is_template) row["code_js"] = json_at(module, {"code_js"});
    for (std::string_view pane : {"html", "css", "js"}) {
        if (is_template) row[pane] = text_at(module, {pane});
    }
    return row;
}

// Sorts favourites first, then recently used modules; the others keep their order.
struct Listed {
    Object row;
    bool is_favorite = false;
    // The largest value means "not used recently". It sorts behind every real position, and
    // list_modules tests for it when only recent modules are wanted.
    size_t recent = SIZE_MAX;

    // The flag is negated because false sorts before true. A favourite used third gives (false, 3)
    // and comes before another module used first, (true, 1).
    auto place() const { return std::pair(!is_favorite, recent); }
};
Listed list_module(const JsonValue& module, bool with_code, const JsonValue& shelf) {
    Listed listed = {.row = module_row(module, with_code)};
    const JsonValue& id = listed.row["id"];
    if (!id.get<std::string>()) return listed;
    const Array& recent = list_at(shelf, {"recent"});
    listed.is_favorite = std::ranges::count(list_at(shelf, {"fav"}), id) > 0;
    const auto used = std::ranges::find(recent, id);
    if (used != recent.end()) listed.recent = size_t(used - recent.begin()) + 1;
    // Both keys are set only on marked rows, because ids_with looks for their presence and not for
    // their value.
    if (listed.is_favorite) listed.row["favorite"] = true;
    if (used != recent.end()) listed.row["recent"] = listed.recent;
    return listed;
}

// Agents cut off longer answers, or soon run out of memory. They get the rest of a module by its ID.
constexpr size_t most_text = 48'000;
bool shorten(Array& rows) {
    // A single row is never cut, whatever its size, so asking by module_id always returns the
    // code. Text of exactly 48,000 bytes still passes.
    if (rows.size() < 2 || json_text(rows, {.pretty = true}).size() <= most_text) return false;
    for (JsonValue& row : rows) {
        for (std::string_view name : {"params_schema", "default_params", "code_js", "html", "css", "js"})
            row.get<Object>()->erase(name);
    }
    return true;
}

// Keeps the order of the rows. Since favourites are sorted first, the IDs under "recent" aren't
// purely in order of use.
Array ids_with(const Array& rows, std::string_view mark) {
    Array ids;
    for (const JsonValue& row : rows) {
        if (row.find(mark)) ids.push_back(json_at(row, {"id"}));
    }
    return ids;
}

}  // namespace

EditorToolReply list_modules(App& app, const JsonValue& args) {
    const Array modules = editor_modules_snapshot(app);
    const Filter filter = {trimmed_at(args, "module_id"), trimmed_at(args, "kind"),
                           lower_case(trimmed_at(args, "query"))};
    if (!filter.id.empty() && !find_by_id(modules, filter.id))
        return fail(fill("없는 모듈이에요: {}", filter.id));
    const JsonValue shelf = TRY(read_shelf(app, args, modules));

    // Naming one module implies its code; a longer list needs the flag.
    const bool with_code = !filter.id.empty() || flag_at(args, {"include_code"});
    const std::string_view only = text_at(args, {"only"});
    std::vector<Listed> found;
    for (const JsonValue& module : modules) {
        if (!filter.takes(module)) continue;
        Listed listed = list_module(module, with_code, shelf);
        if (only == "favorites" && !listed.is_favorite) continue;
        if (only == "recent" && listed.recent == SIZE_MAX) continue;
        found.push_back(std::move(listed));
    }
    std::ranges::stable_sort(found, {}, &Listed::place);
    Array rows;
    for (Listed& listed : found) rows.push_back(std::move(listed.row));
    const bool is_shortened = shorten(rows);

    const std::string_view marked = trimmed_at(args, "set_favorite");
    const std::string_view change = json_at(args, {"favorite"}) == JsonValue(false) ? "빼기" : "넣기";
    const std::string summary = marked.empty() ? fill("모듈 레지스트리 조회 ({}종)", rows.size())
                                               : fill("즐겨찾기 {} ({})", change, marked);
    // These members read `rows`, so the array may be moved into the answer only after them.
    Object list = {{"favorites", ids_with(rows, "favorite")},
                   {"recent", ids_with(rows, "recent")},
                   {"total", rows.size()}};
    if (is_shortened)
        list["note"] =
            "목록이 길어서 params_schema 와 코드는 뺐어요. module_id 로 하나를 짚거나 query · kind 로 줄이면 "
            "함께 와요";
    list["modules"] = std::move(rows);
    return editor_tool_text_result(list, summary);
}

}  // namespace app
