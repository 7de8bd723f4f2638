#include "driver/page_types.h"

#include <map>

#include "base/message.h"
#include "editor_mcp/catalogue.h"

namespace app {

using namespace stage;

namespace {

class Types {
  public:
    std::string type_of(const AnyJsonForm& form, bool is_argument) {
        switch (form.shape) {
            case JsonShape::Value:
                return "unknown";
            case JsonShape::Flag:
                return "boolean";
            case JsonShape::Number:
                return "number";
            case JsonShape::Text:
                return "string";
            case JsonShape::Choice:
                return choice(form.names);
            case JsonShape::Record:
                return record(*form.record, is_argument);
            case JsonShape::Same:
                return type_of(*form.inner, is_argument);
            case JsonShape::Optional:
                return type_of(*form.inner, is_argument) + " | null";
            case JsonShape::List:
                return stage::fill("Array<{}>", type_of(*form.inner, is_argument));
            case JsonShape::Tuple:
                return tuple(type_of(*form.inner, is_argument), form.size);
            case JsonShape::Map:
                return stage::fill("Record<string, {}>", type_of(*form.inner, is_argument));
        }
        return "unknown";
    }

    // Returns a name that two different records share, if any. Pages would confuse them.
    const std::string& twice() const { return twice_; }

    // Returns all requested records, sorted by name.
    std::string interfaces() const {
        std::string text;
        for (const auto& [name, interface] : records_) {
            const std::string& members = interface.members;
            text += stage::fill("export interface {} {{}}\n", name, members.empty() ? "" : "\n" + members);
        }
        return text;
    }

  private:
    static std::string choice(std::span<const std::string_view> names) {
        std::string text;
        for (std::string_view name : names) text += stage::fill("{}'{}'", text.empty() ? "" : " | ", name);
        return text;
    }

    static std::string tuple(const std::string& type, size_t size) {
        std::string text;
        for (size_t i = 0; i < size; ++i) text += (i ? ", " : "") + type;
        return "[" + text + "]";
    }

    // Members with defaults may be left out of arguments.
    std::string record(const JsonRecord& record, bool is_argument) {
        const std::string name(record.name);
        if (name.empty()) {  // the arguments of a single command
            std::string members;
            for (const JsonMember& member : record.members) {
                members +=
                    stage::fill("{}{}{}: {}", members.empty() ? "" : "; ", member.name,
                                member.presence == Required ? "" : "?", type_of(*member.form, is_argument));
            }
            return "{ " + members + " }";
        }
        const auto [entry, is_new] = records_.try_emplace(name, Interface{&record, {}});
        if (entry->second.record != &record) twice_ = name;
        if (!is_new) return name;
        std::string members;
        for (const JsonMember& member : record.members) {
            const bool may_miss = member.presence == Sparse || (is_argument && member.presence != Required);
            members += stage::fill("  {}{}: {}\n", member.name, may_miss ? "?" : "",
                                   type_of(*member.form, is_argument));
        }
        records_[name].members = std::move(members);
        return name;
    }

    struct Interface {
        const JsonRecord* record = nullptr;
        std::string members;
    };
    std::map<std::string, Interface> records_;
    std::string twice_;
};

}  // namespace

Result<std::string, std::string> page_types(std::span<const CommandRow> commands) {
    Types types;
    std::string rows;
    for (const CommandRow& row : commands) {
        const std::string args = row.max_upload ? "ArrayBuffer"
                                 : row.args     ? types.type_of(*row.args, true)
                                                : "{}";
        const std::string reply = row.replies_bytes ? "ArrayBuffer"
                                  : row.reply       ? types.type_of(*row.reply, false)
                                                    : "unknown";
        rows += stage::fill("  {}: { args: {}; reply: {} }\n", row.name, args, reply);
    }
    if (!types.twice().empty()) return fail(stage::fill("two records are named {}", types.twice()));
    std::string names;
    for (const auto& catalogue : {timeline_tool_entries(), stage_tool_entries(), design_tool_entries()}) {
        for (const ToolEntry& tool : catalogue) {
            if (!tool.title.empty()) names += stage::fill("  {}: '{}',\n", tool.name, tool.title);
        }
    }
    return stage::fill(
        "// Written by `app-driver --page-types` while building.\n{}\n"
        "export interface Commands {\n{}}\n\n"
        "// The names of agents' tools for people.\n"
        "export const toolNames: Record<string, string> = {\n{}}\n",
        types.interfaces(), rows, names);
}

}  // namespace app
