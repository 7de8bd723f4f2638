#include "command/command.h"

#include <algorithm>

#include "base/json/fault.h"
#include "base/message.h"
#include "system/workers.h"

namespace app {

using namespace stage;

Refusal::Refusal(std::string_view sentence) {
    JsonWriter out;
    out.text(sentence);
    json = out.take();
}

Refusal Refusal::object(std::string json) {
    Refusal refusal("");
    refusal.json = std::move(json);
    return refusal;
}

namespace {

// Finds the last member of that name; returns 0 if there is none.
uint32_t find_argument(const JsonTree& tree, std::string_view name) {
    uint32_t found = 0;
    if (tree[0].kind != JsonKind::Object) return found;
    for (uint32_t at = 1; at < tree[0].next; at = tree[at + 1].next) {
        if (tree.is_string(at, name)) found = at + 1;
    }
    return found;
}

bool is_own_origin(const std::optional<std::string>& origin) {
    if (!origin) return true;
    if (!std::ranges::all_of(*origin, [](char c) { return c == '\t' || (c >= 32 && c <= 126); }))
        return false;
    const size_t begin = origin->find_first_not_of(" \t");
    if (begin == std::string::npos) return true;
    return std::string_view(*origin).substr(begin, origin->find_last_not_of(" \t") + 1 - begin) ==
           page_origin;
}

// Refuses bytes sent to a command that takes its values by name.
Refusal bytes_refusal(const CommandRow& row) {
    return fill("command {} expected a value for key {} but the IPC call used a bytes payload", row.name,
                row.args->record->members.front().name);
}

// If memory runs out, only the command fails; the program and its open film stay.
Answer<PagePayload> run_row(const CommandRow& row, Caller& caller, Upload upload) {
    try {
        return row.run(row, caller, std::move(upload));
    } catch (const std::exception& error) {
        return fail(Refusal(error.what()));
    }
}

}  // namespace

Answer<void> read_arguments(const CommandRow& row, std::string_view json, void* args) {
    const auto tree = scan_json(json.empty() ? "{}" : json);
    if (!tree)
        return fail(Refusal(fill("invalid args for command `{}`: {}", row.name, tree.error().message)));
    JsonReader in = {*tree, JsonDialect::Command};
    for (const JsonMember& member : row.args->record->members) {
        const uint32_t node = find_argument(*tree, member.name);
        const bool given = node != 0 && (member.presence == Required || (*tree)[node].kind != JsonKind::Null);
        if (!given) {
            if (member.presence != Required) continue;
            return fail(Refusal(fill("command {} missing required key {}", row.name, member.name)));
        }
        if (member.form->read(*member.form, in, node, member.get(args))) continue;
        return fail(
            Refusal(fill("invalid args `{}` for command `{}`: {}", member.name, row.name, in.fault.message)));
    }
    return {};
}

Result<std::string, std::string_view> raw_body(Upload upload, std::string_view no_bytes,
                                               std::string_view no_array) {
    if (!upload.is_json) return std::move(upload.bytes);
    const auto tree = scan_json(upload.bytes);
    if (!tree || (*tree)[0].kind != JsonKind::Array) return fail(no_array);
    std::string bytes;
    for (uint32_t at = 1; at < (*tree)[0].next; at = (*tree)[at].next) {
        const auto number = (*tree)[at].kind == JsonKind::Integer ? tree->integer(at) : std::nullopt;
        if (!number || number->negative || number->size > 255) return fail(no_bytes);
        bytes += char(number->size);
    }
    return bytes;
}

CommandTable::CommandTable(std::span<const std::span<const CommandRow>> lists) {
    for (auto list : lists) rows_.insert(rows_.end(), list.begin(), list.end());
    std::ranges::sort(rows_, {}, &CommandRow::name);
}

const CommandRow* CommandTable::find(std::string_view name) const {
    auto at = std::ranges::lower_bound(rows_, name, {}, &CommandRow::name);
    return at != rows_.end() && at->name == name ? &*at : nullptr;
}

void CommandTable::handle(App& app, PageRequest request) const {
    if (!is_own_origin(request.origin))
        return request.answer(fail(Refusal("허용되지 않은 출처의 요청이에요")));
    const CommandRow* row = find(request.name);
    const uint8_t window = request.unseen ? render_window : pages;
    if (!row || !(row->windows & window)) {
        return request.answer(fail(Refusal(fill("Command {} not found", request.name))));
    }
    if (!request.is_json && row->args) return request.answer(fail(bytes_refusal(*row)));
    if (request.upload.too_large && !row->max_upload)
        return request.answer(fail(Refusal("보내는 내용이 너무 큽니다")));
    request.upload.is_json = request.is_json;
    auto run = [row, &app, request = std::move(request)]() mutable {
        Caller caller = {app, std::move(request.window)};
        request.answer(run_row(*row, caller, std::move(request.upload)));
    };
    if (row->thread == Thread::Main) return run();
    run_on_worker(std::move(run));
}

}  // namespace app
