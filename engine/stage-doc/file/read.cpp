/*
 * Turns the bytes of a document file into a Project. The text is scanned into a flat tree of
 * nodes, the format is read from the tree, and then the records are read from the same tree,
 * brought to the current format and normalized. Loading from a path adds reading the file before
 * this and the document check after it. The first step that fails decides which error the caller
 * gets.
 */
#include "base/files.h"
#include "base/json/value.h"
#include "base/message.h"
#include "stage-doc/check/check.h"
#include "stage-doc/file/file.h"
#include "stage-doc/records/normalize.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// Returns the node of a member's value, or 0 if there is none. Only the root is node 0.
uint32_t find_value(const JsonTree& tree, uint32_t object, std::string_view name) {
    // A member is a key node followed by its value node, and `next` is the index after a whole
    // subtree. In {"a":{"b":1},"c":2} the keys "a" and "c" are nodes 1 and 5: the value of "a" is
    // node 2 and its `next` is 5, so the nested "b" is never compared.
    for (uint32_t at = object + 1; at < tree[object].next; at = tree[at + 1].next) {
        if (tree.is_string(at, name)) return at + 1;
    }
    return 0;
}

Result<uint32_t, LoadError> read_format(const JsonTree& tree) {
    JsonReader in{tree, JsonDialect::File};
    uint32_t format = 0;
    if (tree[0].kind != JsonKind::Object) {
        in.wrong_type(0, "JSON 객체");
    } else {
        for (uint32_t at = 1; at < tree[0].next && in.fault.message.empty(); at = tree[at + 1].next) {
            if (!tree.is_string(at, "format")) continue;
            // A nonzero format means that the key was seen before. The fault ends at the second
            // key, and the loop stops there.
            if (format != 0) in.fail(duplicate_field("format"), 0, tree[at].end);
            format = at + 1;
        }
    }
    if (!in.fault.message.empty()) {
        load_error::Field error = field_error(tree, in.fault);
        error.message =
            fill("맨 위 칸(format)을 읽지 못했다. 문서는 format이 한 번 있는 JSON 객체여야 한다: {}",
                 error.message);
        return fail(LoadError(std::move(error)));
    }
    if (format == 0 || tree[format].kind == JsonKind::Null)
        return fail(LoadError(load_error::MissingFormat()));
    // Compares the text as written, so 2.0 isn't taken for 2.
    if (tree.source(format) == "1") return 1;
    if (tree.source(format) == "2") return 2;
    return fail(LoadError(load_error::UnknownFormat{json_text(json_value(tree, format))}));
}

// Files of format 1 have no part lists.
Result<void, LoadError> check_old_layers(const JsonTree& tree) {
    uint32_t artboards = find_value(tree, 0, "artboards");
    if (artboards == 0) return {};
    // Walks the children without looking at their kinds. This relies on read_json having accepted
    // the tree, so that artboards and layers are known to be lists.
    for (uint32_t artboard = artboards + 1; artboard < tree[artboards].next; artboard = tree[artboard].next) {
        uint32_t layers = find_value(tree, artboard, "layers");
        if (layers == 0) continue;
        for (uint32_t layer = layers + 1; layer < tree[layers].next; layer = tree[layer].next) {
            if (uint32_t parts = find_value(tree, layer, "parts")) {
                return fail(LoadError(load_error::NewerField{json_path(tree, parts), 1}));
            }
        }
    }
    return {};
}

}  // namespace

std::string_view skip_byte_order_mark(std::string_view text) {
    // Offsets in errors count from after the mark, so the trimmed text is also the one that has to
    // be passed to syntax_error.
    if (text.starts_with("\xef\xbb\xbf")) text.remove_prefix(3);
    return text;
}

Result<Project, LoadError> read_document_text(std::string_view text) {
    text = skip_byte_order_mark(text);
    Result<JsonTree, JsonFault> tree = scan_json(text);
    if (!tree) return fail(LoadError(syntax_error(text, tree.error())));
    // Comes before the records are read, so that a file of an unknown format is reported as such
    // and not by the first member that doesn't fit.
    uint32_t format = TRY(read_format(*tree));
    Result<Project, JsonReadFault> project = read_json<Project>(*tree, 0, JsonDialect::File);
    if (!project) return fail(LoadError(field_error(*tree, project.error())));
    if (format == 1) TRY(check_old_layers(*tree));
    // A file of format 1 without part lists needs no other conversion, so it counts as current
    // from here on.
    project->format = document_format;
    normalize_doc_layers(project->artboards, false);
    return *std::move(project);
}

Result<Project, LoadError> parse_document(std::string_view text, const PartKindRegistry& registry) {
    Project project = TRY(read_document_text(text));
    Issues errors = collect_check_errors(check_document(project, registry));
    if (!errors.empty()) return fail(LoadError(load_error::Check{std::move(errors)}));
    return project;
}

Result<Project, LoadError> load_document(const std::string& path, const PartKindRegistry& registry) {
    Result<std::string, std::string> text = read_file(path);
    if (!text) return fail(LoadError(load_error::ReadFailed{path, text.error()}));
    return parse_document(*text, registry);
}

}  // namespace stage
