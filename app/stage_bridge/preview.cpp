// Draws previews in one of three ways, the fastest first: with other values for a layer's transform, with
// other transforms in the scene, or with a copy of the document to which the edits are applied.
#include "stage_bridge/preview.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "stage-doc/command/read.h"
#include "stage-doc/records/command_values.h"
#include "stage-doc/session/apply.h"
#include "stage-engine/render/preview.h"
#include "stage-engine/scene/build.h"
#include "stage-kinds/registry.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

namespace {

// Fits the longer side into 960 pixels and never enlarges: 1920 x 1080 gives 0.5, while 640 x 360
// stays at 1.
double preview_scale(const Project& project) {
    return std::min(max_preview_side / std::max(project.width, project.height), 1.0);
}

// The property that a command changes, or nothing if it isn't a plain one.
struct PropAddress {
    // These are views, not copies, so an address is used only while its command is alive.
    std::string_view target, prop;
};
std::optional<PropAddress> prop_address(const JsonValue& command) {
    if (json_at(command, {"path"}).find("sub")) return std::nullopt;
    const PropAddress address = {text_at(command, {"path", "target"}), text_at(command, {"path", "prop"})};
    if (address.target.empty() || address.prop.empty()) return std::nullopt;
    return address;
}

// ---- Other values

std::optional<Scene> scene_with_values(PreparedDocument& document, const PreviewArgs& args, double scale) {
    // One command that doesn't fit gives up the whole attempt, so a preview never shows just some
    // of the edits. The caller then tries the edited copy.
    std::vector<PreviewOverride> overrides;
    for (const JsonValue& command : args.commands) {
        const auto address = prop_address(command);
        const JsonValue* json = command.find("value");
        if (!address || !json) return std::nullopt;
        const std::string text = json_text(*json);  // must outlive the tree, which points into it
        const auto tree = scan_json(text);
        auto value = read_json<PropValue>(*tree, 0, JsonDialect::Command);
        if (!value) return std::nullopt;
        overrides.push_back({std::string(address->target), std::string(address->prop), *std::move(value)});
    }
    return build_overridden_scene(document, args.frame, overrides, scale);
}

// ---- Other transforms

constexpr std::string_view moved_props[] = {"scale.x",  "scale.y",    "rotation",  "anchor.x",
                                            "anchor.y", "position.x", "position.y"};

// Whether moving the layer changes nothing else in the picture and not the layer's own content either.
bool can_move_alone(const DocVersion& version, const CheckedLayer* checked) {
    if (!checked || count_users(version.index, checked->layer->id) > 0) return false;
    const DocLayer& layer = *checked->layer;
    const LayerType type = layer_type(layer.kind);
    // A property counts as soon as the layer stores it in either place, whatever its value.
    const auto has = [&](std::string_view prop) {
        return layer.props.contains(prop) || layer.channels.contains(prop);
    };
    return !layer.mask && layer.clips.empty() && !layer.parent && !layer.locked && !layer.adjustment &&
           !layer.continuous_raster && !layer.transform_3d && !has("skew.x") && !has("skew.y") &&
           !has("time.frame_blending") && type != LayerType::Cloud && type != LayerType::Group &&
           type != LayerType::Artboard;
}

// Complements can_move_alone, which looks at the document, with checks on the built scene. It
// reads layer.pick unchecked, because the caller has matched the layer through it.
bool can_move(const SceneLayer& layer) {
    const auto& kind = layer.content->kind;
    return !layer.pick->locked && !layer.pick->groups &&
           (std::holds_alternative<VectorContent>(kind) || std::holds_alternative<PaintContent>(kind) ||
            std::holds_alternative<PictureContent>(kind));
}

std::optional<Scene> scene_with_transforms(PreparedDocument& document, const PreviewArgs& args,
                                           double scale) {
    std::map<std::string_view, Affine> moved;  // the last one for each layer counts
    for (const auto& [id, m] : *args.transforms) moved[id] = {m[0], m[1], m[2], m[3], m[4], m[5]};
    // The commands aren't applied here. The matrices already contain their effect, so this only
    // checks that they change nothing else: a key for fill.color, or for a layer without a matrix,
    // ends the attempt.
    for (const JsonValue& command : args.commands) {
        const auto address = prop_address(command);
        const std::string_view op = text_at(command, {"op"});
        if (op != "set_key" && op != "reset_prop" && op != "set_prop") return std::nullopt;
        if (!address || !moved.contains(address->target)) return std::nullopt;
        if (std::ranges::find(moved_props, address->prop) == std::end(moved_props)) return std::nullopt;
    }
    for (const auto& [id, transform] : moved) {
        if (!can_move_alone(*document.checked->version, document.checked->find_layer(id)))
            return std::nullopt;
    }

    auto scene = build_frame_scene(document, args.frame, scale);
    if (!scene) return std::nullopt;
    const Project& project = document.project();
    // Uses the sides that the scene really has rather than the scale, since they are whole numbers
    // and may be rounded.
    const Affine to_preview = Affine::scale(double(scene->frame.width) / project.width,
                                            double(scene->frame.height) / project.height);
    size_t found = 0;
    for (SceneLayer& layer : scene->layers) {
        const auto at = layer.pick ? moved.find(layer.pick->layer) : moved.end();
        if (at == moved.end()) continue;
        if (!can_move(layer)) return std::nullopt;
        // Read from the right: from the content to the layer's own space, from there to the
        // picture, and then to the smaller preview. With a preview at half size, a matrix that
        // moves the layer to x = 1400 puts it at 700.
        layer.transform = to_preview * at->second * inverse(layer.pick->to_content);
        if (!is_finite(layer.transform)) return std::nullopt;
        ++found;
    }
    // A dragged layer that isn't in this frame's scene leaves the count short. The matrix can't be
    // shown then, so the attempt is given up.
    if (found != moved.size()) return std::nullopt;
    return *std::move(scene);
}

// A matrix without an area, such as one with a scale of 0, has the determinant 0 and is refused.
// The edited copy draws that case instead.
bool is_usable(const PreviewTransform& transform) {
    const Matrix6& m = transform.matrix;
    return std::ranges::all_of(m, [](double x) { return std::isfinite(x); }) &&
           std::abs(m[0] * m[3] - m[1] * m[2]) >= 1e-12;
}

std::optional<Scene> build_fast_preview(DrawingThreadState& state, const PreviewArgs& args) {
    // The fast ways change the scene of the document that is already prepared, so it has to be
    // free of errors and at exactly the revision that the page edited.
    if (state.document_error || !state.document || state.info.revision != args.revision) return std::nullopt;
    if (args.commands.empty() || args.commands.size() > max_preview_commands) return std::nullopt;
    if (args.frame < 0 || args.frame >= state.info.frame_count) return std::nullopt;
    const bool has_transforms = args.transforms && !args.transforms->empty();
    if (has_transforms && (args.transforms->size() > max_preview_commands ||
                           !std::ranges::all_of(*args.transforms, is_usable))) {
        return std::nullopt;
    }
    const double scale = preview_scale(state.document->project());
    const auto sets_value = [](const JsonValue& command) { return text_at(command, {"op"}) == "set_prop"; };
    // A batch of nothing but set_prop goes this way even if it comes with matrices. If it fails,
    // they aren't tried.
    if (std::ranges::all_of(args.commands, sets_value))
        return scene_with_values(*state.document, args, scale);
    return has_transforms ? scene_with_transforms(*state.document, args, scale) : std::nullopt;
}

// ---- Edited copies

bool is_previewable(const JsonValue& command) {
    const std::string_view op = text_at(command, {"op"}), list = text_at(command, {"list"});
    if (op == "add_part") return list == "masks" || list == "effects";
    return op == "set_prop" || op == "reset_prop" || op == "set_key" || op == "set_key_interp";
}

StageThreadError session_error(const EditError& error) {
    return {fmt_edit_error(error), "session"};
}

StageResult<VersionPtr> apply_edits(const DocumentSnapshot& snapshot, const PreviewArgs& args) {
    // Wraps the commands as a batch in JSON text, so they pass through the parser for command
    // requests and get its errors.
    const JsonValue batch = JsonValue::Object{{"commands", args.commands}, {"snap", true}};
    const auto request = parse_command_request(json_text(batch));
    if (!request) return fail(StageThreadError{fmt_load_error(request.error()), "session"});
    EditSession session = preview_session(snapshot.version, **part_kind_registry());
    const auto outcome = apply_request(session, *request);
    if (!outcome) return fail(session_error(outcome.error().error));
    // Only the resulting version leaves this function. The temporary session ends here, and the
    // open document keeps its revision.
    return session.current;
}

// Returns the fonts and stills that the open film has already read. Decoders can't be shared.
EngineCaches shared_caches(const PreparedDocument& document) {
    EngineCaches caches;
    caches.document = document.caches.document;
    caches.fonts = document.caches.fonts;
    caches.ffmpeg = document.caches.ffmpeg;
    caches.stills = document.caches.stills;
    return caches;
}

StageResult<PreparedDocument*> prepare_edited(DrawingThreadState& state, const PreviewArgs& args) {
    const auto session = state.app.state.find<StageSession>();
    if (!session) return fail(StageThreadError{"문서 세션이 없습니다"});
    // Holds one snapshot for all the steps below, so the checks, the version and the folder belong
    // to the same revision.
    const SnapshotPtr snapshot = session->snapshot();
    if (snapshot->revision != args.revision || args.frame < 0 ||
        args.frame >= frame_count(snapshot->document())) {
        return fail(StageThreadError{"미리 볼 프레임이 변경되었습니다"});
    }
    if (args.commands.empty() || args.commands.size() > max_preview_commands ||
        !std::ranges::all_of(args.commands, is_previewable)) {
        return fail(StageThreadError{"미리 보기에서 지원하지 않는 명령입니다"});
    }
    const VersionPtr version = TRY(apply_edits(*snapshot, args));
    (void)sync_prepared_document(state);
    // Keeps what the previous preview has prepared.
    EngineCaches caches;
    // The edits have succeeded by now, so a refused command leaves the previous preview in place.
    // The exchange empties state.preview before its caches are reused, and it stays empty if
    // preparing fails. Without a previous preview, the open document lends what can be shared.
    if (state.preview) {
        caches = prune_engine_caches(*std::exchange(state.preview, {}));
    } else if (state.document) {
        caches = shared_caches(*state.document);
    }
    state.preview = TRY(prepare_document(state, version, snapshot->folder(), caches));
    // The pointer is valid until the next call replaces state.preview.
    return &*state.preview;
}

}  // namespace

// An interactive preview tries the fast ways first and falls back to an edited copy, drawn at the
// same small scale. Any other preview goes straight to the copy and is planned in final quality.
StageResult<RenderedFrame> draw_preview(DrawingThreadState& state, const PreviewArgs& args) {
    const bool interactive = args.interactive.value_or(false);
    FrameRenderer& renderer = *TRY(side_renderer(state));
    if (interactive) {
        const auto session = state.app.state.find<StageSession>();
        // Without a session, the revision is compared with itself and passes. prepare_edited
        // reports the missing session if the fast ways don't draw the frame.
        const uint64_t revision = session ? session->snapshot()->revision : args.revision;
        if (revision != args.revision) {
            return fail(session_error(edit_error::StaleRevision{args.revision, revision}));
        }
        // An empty result isn't an error. It only means that the edits need the slower way.
        if (const std::optional<Scene> scene = build_fast_preview(state, args))
            return draw_scene(renderer, *scene);
    }
    PreparedDocument& document = *TRY(prepare_edited(state, args));
    if (interactive) {
        return draw_scene(renderer,
                          build_frame_scene(document, args.frame, preview_scale(document.project())));
    }
    return draw_scene(renderer, plan_frame_scene(document, args.frame, true));
}

}  // namespace app
