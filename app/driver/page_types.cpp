#include "driver/page_types.h"

#include <map>

#include "base/message.h"
#include "composition/limits.h"
#include "design/preview/limits.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/state.h"
#include "editor_sound/builtin.h"
#include "files/file_kinds.h"
#include "stage-core/names.h"
#include "stage-doc/command/op_table.h"
#include "stage-kinds/effects.h"
#include "stage-kinds/masks.h"
#include "stage-kinds/registry.h"
#include "stage_bridge/preview.h"
#include "stage_mcp/tools/check_edit.h"
#include "stage_output/options.h"
#include "stage_session/batch.h"
#include "video_jobs/dataset/upload.h"
#include "video_store/known_texts.h"

namespace app {

using namespace stage;

namespace {

class Types {
  public:
    // All names begin with the prefix.
    explicit Types(std::string_view prefix = {}) : prefix_(prefix) {}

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
        if (record.name.empty()) {  // the arguments of a single command
            std::string members;
            for (const JsonMember& member : record.members) {
                members +=
                    stage::fill("{}{}{}: {}", members.empty() ? "" : "; ", member.name,
                                member.presence == Required ? "" : "?", type_of(*member.form, is_argument));
            }
            return "{ " + members + " }";
        }
        const std::string name = prefix_ + std::string(record.name);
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
    std::string prefix_;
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
    Types film("Film");
    std::string edits;
    for (const OpHelp& op : command_help_catalogue()) {
        std::string fields;
        for (const FieldHelp& field : op.fields) {
            const AnyJsonForm* form = field.member.form;
            while (form->shape == JsonShape::Optional) form = form->inner;
            fields += stage::fill("{}{}{}: {}{}", fields.empty() ? "" : "; ", field.member.name,
                                  field.absent.empty() ? "" : "?", film.type_of(*form, true),
                                  field.type.ends_with(or_null_type) ? " | null" : "");
        }
        edits += stage::fill("  {}: { {} }\n", op.op, fields);
    }
    for (const Types* all : {&types, &film}) {
        if (!all->twice().empty()) return fail(stage::fill("two records are named {}", all->twice()));
    }
    std::string names;
    for (const auto& catalogue : {timeline_tool_entries(), stage_tool_entries(), design_tool_entries()}) {
        for (const ToolEntry& tool : catalogue) {
            if (!tool.title.empty()) names += stage::fill("  {}: '{}',\n", tool.name, tool.title);
        }
    }
    std::string files;
    for (const FileKind& file : file_kinds) {
        files += stage::fill("  { extension: '{}', kind: '{}', layered: {} },\n", file.extension,
                             asset_kind_names[size_t(file.kind)], file.is_layered ? "true" : "false");
    }
    std::string blends;
    for (std::string_view mode : blend_mode_names) blends += stage::fill("  '{}',\n", mode);
    std::string effects, behind;
    for (const EffectGroup& group : effect_groups()) {
        std::string kinds;
        for (std::string_view kind : group.kinds) {
            kinds += stage::fill("{}'{}'", kinds.empty() ? "" : ", ", kind);
            const EffectDef* def = find_effect_def(kind);
            if (def && def->reads_backdrop) behind += stage::fill("'{}', ", kind);
        }
        effects += stage::fill("  { name: '{}', kinds: [{}] },\n", group.name, kinds);
    }
    const std::pair<std::string_view, double> limits[] = {
        {"import_commands", max_import_commands},
        {"preview_commands", max_preview_commands},
        {"tried_batches", max_tried_batches},
        {"tried_commands", max_tried_commands},
        {"max_output_side", max_output_side},
        {"max_output_pixels", max_output_pixels},
        {"min_film_side", min_film_side},
        {"max_film_side", max_film_side},
        {"min_film_rate", min_film_rate},
        {"max_film_rate", max_film_rate},
        {"max_film_frames", max_film_frames},
        {"min_film_layer", min_film_layer},
        {"max_film_layer", max_film_layer},
        {"max_scopes", preview::max_scopes},
        {"max_levels", preview::max_levels},
        {"max_groups", preview::max_groups},
        {"max_shadows", preview::max_shadows},
        {"max_effect_length", preview::max_effect_length},
        {"max_path_verbs", preview::max_path_verbs},
        {"max_picture_verbs", preview::max_picture_verbs},
        {"max_path_text", preview::max_path_text},
        {"max_items", preview::max_items},
        {"max_parts", preview::max_parts},
        {"max_planes", preview::max_planes},
        {"max_images", preview::max_images},
        {"max_image_bytes", preview::max_image_bytes},
        {"max_area", preview::max_area},
        {"max_length", preview::max_length},
        {"max_number", preview::max_number},
        {"max_mask_reach", stage::max_mask_reach},
        {"max_recent_calls", max_recent_calls},
        {"longest_music", longest_music},
        {"upload_version", upload_version},
    };
    std::string numbers;
    for (const auto& [name, value] : limits) numbers += stage::fill("  {}: {},\n", name, value);
    std::string texts, marks;
    for (const KnownText& known : known_texts) texts += stage::fill("  {}: '{}',\n", known.code, known.text);
    for (std::string_view mark : failure_marks)
        marks += stage::fill("{}'{}'", marks.empty() ? "" : ", ", mark);
    return stage::fill(
        "// Written by `app-driver --page-types` while building.\n{}\n"
        "export interface Commands {\n{}}\n\n"
        "// The operations that edit layered films, with their fields.\n"
        "export interface Edits {\n{}}\n\n"
        "// The names of agents' tools for people.\n"
        "export const toolNames: Record<string, string> = {\n{}}\n\n"
        "// The types of files that can be imported. Films made of layers only take some of them.\n"
        "export const fileKinds: { extension: string; kind: string; layered: boolean }[] = [\n{}]\n\n"
        "// The ways in which layers mix with what is below them.\n"
        "export const blendModes = [\n{}] as const\n\n"
        "// The effects for layers, in the groups in which lists show them.\n"
        "export const effectGroups: { name: string; kinds: string[] }[] = [\n{}]\n\n"
        "// Those that change the picture behind their layer.\n"
        "export const backdropEffects: string[] = [{}]\n\n"
        "// Numbers that pages and the program share. Its headers have the reasons.\n"
        "export const limits = {\n{}}\n\n"
        "// Errors and notes of the video library with which pages do more than showing them.\n"
        "export const knownTexts = {\n{}}\n"
        "// Notes about steps that failed contain one of these.\n"
        "export const failureMarks = [{}]\n",
        types.interfaces() + film.interfaces(), rows, edits, names, files, blends, effects, behind, numbers,
        texts, marks);
}

}  // namespace app
