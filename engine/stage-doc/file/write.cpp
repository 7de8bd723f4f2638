/*
 * Turns a Project into the text of a file. Saving runs the document check, brings a copy into the
 * form of files, writes it as JSON and only then hands the whole text to the file. The form of
 * files means normalized layers and no sign on certain zeros, so that documents differing only in
 * these give the same text. Layers are shared between documents and are replaced by changed
 * copies, never edited in place.
 */
#include <cmath>

#include "base/files.h"
#include "base/match.h"
#include "stage-doc/check/check.h"
#include "stage-doc/file/file.h"
#include "stage-doc/records/normalize.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// ---- Numbers of a layer for which files don't store the sign of 0. The layer may be const.

template <class Keys, class Visit>
void visit_keys(Keys& keys, const Visit& visit) {
    for (auto& key : keys) {
        visit(key.time);
        // The members decide the branch: curves with y1 or dv1 have four numbers to visit. Other
        // kinds fall through, so a spring's velocity of -0.0 keeps its sign, and so does anything
        // else not visited here.
        match(
            key.interp, [&](auto& i) requires requires { i.y1; } {
                visit(i.x1), visit(i.y1), visit(i.x2), visit(i.y2);
            },
            [&](auto& i) requires requires { i.dv1; } {
                visit(i.x1), visit(i.dv1), visit(i.x2), visit(i.dv2);
            },
            [](auto&) {});
    }
}
template <class Parts, class Visit>
void visit_parts(Parts& parts, const Visit& visit) {
    for (auto& part : parts) {
        for (auto& [name, channel] : part.channels) visit_keys(channel.keys, visit);
        // Parts nest to any depth through their children.
        visit_parts(part.children, visit);
    }
}
// The test for signs and the clearing of them both use this walk, so they can't disagree about
// which numbers count. The channels of transform_3d aren't part of it.
template <class Layer, class Visit>
void visit_unsigned_zeros(Layer& layer, const Visit& visit) {
    visit(layer.range.start);
    visit(layer.range.end);
    for (auto& [name, channel] : layer.channels) visit_keys(channel.keys, visit);
    for (auto& channel : layer.char_channels) visit_keys(channel.keys, visit);
    for (auto& [list, parts] : layer.parts) visit_parts(parts, visit);
}

void clear_sign(auto& number) {
    // -0.0 == 0 holds, so the assignment replaces it with a plain 0. Other numbers, NaN included,
    // stay as they are.
    if (number == 0) number = 0;
}

bool is_file_form(const DocLayer& layer) {
    bool signed_zero = false;
    // The comparison alone can't tell the two zeros apart, so signbit has to.
    visit_unsigned_zeros(layer, [&](double number) { signed_zero |= number == 0 && std::signbit(number); });
    return !signed_zero && is_normal_layer(layer, true);
}

// Returns the document in the form that files have. Layers that have it already stay shared.
Project file_form(Project project) {
    for (const OpticsRange& range : optics_ranges) clear_sign(project.optics.*range.member);
    for (DocScene& scene : project.scenes) {
        clear_sign(scene.range.start);
        clear_sign(scene.range.end);
    }
    for (DocArtboard& artboard : project.artboards) {
        for (size_t i = 0; i < artboard.layers.size(); ++i) {
            if (is_file_form(*artboard.layers[i])) continue;
            // The caller's document still points to the old layer, so the changes go to a copy.
            auto layer = std::make_shared<DocLayer>(*artboard.layers[i]);
            // The flag must be the same as in is_file_form, or layers would be copied without need
            // or left in another form.
            normalize_layer(*layer, true);
            visit_unsigned_zeros(*layer, [](double& number) { clear_sign(number); });
            artboard.layers.set(i, std::move(layer));
        }
    }
    return project;
}

}  // namespace

Result<std::string, SaveError> write_document_text(const Project& project) {
    // A number that isn't finite would be written as null, which no reader accepts.
    JsonWriter out({.pretty = true, .not_finite = not_finite_message});
    write_json(out, file_form(project));
    // The writer only remembers that it met such a number, so this has to be asked before the text
    // is used.
    if (!out.refusal().empty()) return fail(SaveError(save_error::Json{std::string(out.refusal())}));
    return out.take() + "\n";
}

Result<std::string, SaveError> serialize_document(const Project& project, const PartKindRegistry& registry) {
    Issues errors = collect_check_errors(check_document(project, registry));
    if (!errors.empty()) return fail(SaveError(save_error::Check{std::move(errors)}));
    return write_document_text(project);
}

Result<void, SaveError> save_document(const std::string& path, const Project& project,
                                      const PartKindRegistry& registry) {
    // The text is complete before the file is touched, so a failed check or a number that can't be
    // written leaves the old file as it was.
    std::string text = TRY(serialize_document(project, registry));
    Result<void, std::string> written = write_file(path, text);
    if (!written) return fail(SaveError(save_error::WriteFailed{path, written.error()}));
    return {};
}

}  // namespace stage
