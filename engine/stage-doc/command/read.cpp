#include "stage-doc/command/read.h"

#include <algorithm>

#include "base/message.h"
#include "stage-doc/command/op_table.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

struct BatchReader : JsonReader {
    // A missing or repeated field can't be located itself, so its name is added to the path of its object.
    std::string_view field = {};
};

// Finds a command's operation before any of its fields are checked.
const OpHelp* find_op(BatchReader& in, uint32_t node) {
    const JsonTree& tree = in.tree;
    const OpHelp* found = nullptr;
    for (uint32_t at = node + 1; at < tree[node].next; at = tree[at + 1].next) {
        if (!tree.is_string(at, "op")) continue;
        uint32_t value = at + 1;
        if (found) {
            in.field = "op";
            in.fail(duplicate_field("op"), node, tree[at].end);
            return nullptr;
        }
        if (tree[value].kind != JsonKind::Text) {
            in.wrong_type(value, "variant identifier");
            in.fault.node = node;
            return nullptr;
        }
        auto op = std::ranges::find_if(command_help_catalogue(),
                                       [&](const OpHelp& each) { return tree.is_string(value, each.op); });
        if (op == command_help_catalogue().end()) {
            in.fail(unknown_variant(tree.string(value), op_names()), node, tree[value].end);
            return nullptr;
        }
        found = &*op;
    }
    if (!found) in.fail(missing_field("op"), node);
    return found;
}

// If an error has no node of its own, returns the member of the command that it is about.
std::string_view faulty_field(const JsonReader& in, const OpHelp& op) {
    for (const FieldHelp& field : op.fields) {
        std::string_view name = field.member.name;
        if (in.fault.message == missing_field(name) || in.fault.message == duplicate_field(name)) return name;
    }
    return {};
}

bool read_command(const AnyJsonForm&, JsonReader& reader, uint32_t node, void* command) {
    auto& in = static_cast<BatchReader&>(reader);
    if (in.tree[node].kind != JsonKind::Object) return in.wrong_type(node, "JSON 객체");
    const OpHelp* op = find_op(in, node);
    if (!op) return false;
    if (read_record(op->record, in, node, op->emplace(*static_cast<Command*>(command)), "op")) return true;
    if (in.fault.node == node) in.field = faulty_field(in, *op);
    in.fault.end = in.tree[node].end;
    return false;
}

// Batches are only read, never written.
constexpr JsonForm<Command> command_form = {{.read = read_command, .write = nullptr}};
constexpr JsonMember request_members[] = {
    json_member<&Request::base_revision>("base_revision", Sparse),
    json_member<&Request::snap>("snap", Sparse),
    json_member<&Request::label>("label", Sparse),
    {.name = "commands",
     .presence = Required,
     .form = &list_of<command_form>,
     .get = [](void* request) -> void* { return &static_cast<Request*>(request)->commands; },
     .is_default = nullptr,
     .same = nullptr},
};
constexpr JsonRecord request_record = {"Request", request_members};

// Returns the command in which a text ends, such as "commands[2]", or "." if it ends elsewhere. The text must
// be valid up to there.
std::string command_at_end(std::string_view text) {
    std::string_view member;  // the last member of the batch that has begun
    size_t depth = 0, number = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        const char sign = text[at];
        if (sign == '"') {
            const size_t begin = ++at;
            while (text[at] != '"') at += text[at] == '\\' ? 2 : 1;
            if (depth == 1) member = text.substr(begin, at - begin);
        }
        if (sign == '[' || sign == '{') number = ++depth == 2 ? 0 : number;
        if (sign == ']' || sign == '}') --depth;
        if (sign == ',' && depth == 2) ++number;
    }
    return member == "commands" ? fill("commands[{}]", number) : ".";
}

LoadError scan_error(std::string_view text, const JsonFault& fault) {
    if (!fault.too_deep) return syntax_error(text, fault);
    // Nesting too deeply isn't a syntax error, and syntax errors are reported first.
    if (auto syntax = check_json_syntax(text); !syntax) return syntax_error(text, syntax.error());
    auto [message, line, column] = syntax_error(text, fault);
    return load_error::Field{command_at_end(text.substr(0, fault.end)), message, line, column};
}

bool is_member_of_batch(const JsonTree& tree, uint32_t name) {
    uint32_t at = 1;
    while (at < name) at = tree[at + 1].next;
    return at == name && tree[0].kind == JsonKind::Object;
}

LoadError batch_error(const BatchReader& in) {
    load_error::Field error = field_error(in.tree, in.fault);
    if (!in.field.empty()) error.path.append(".").append(in.field);
    // An unknown member of the batch is reported for the batch as a whole.
    if (is_member_of_batch(in.tree, in.fault.node)) error.path = ".";
    return error;
}

}  // namespace

Result<Request, LoadError> parse_command_request(std::string_view text) {
    text = skip_byte_order_mark(text);
    Result<JsonTree, JsonFault> tree = scan_json(text);
    if (!tree) return fail(scan_error(text, tree.error()));
    BatchReader in{{*tree, JsonDialect::Command}};
    Request request;
    if (!read_record_or_array(request_record, in, 0, &request)) return fail(batch_error(in));
    return request;
}

}  // namespace stage
