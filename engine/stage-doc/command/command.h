// The edit operations: plain records of what each command asks for. op_table.cpp describes their fields.
//
// If an optional field is missing, the setting stays unchanged. Settings that can be removed have two
// optionals inside each other: an empty inner one removes the setting. Times are in seconds. Nothing here is
// checked against the document.
#pragma once

#include "stage-doc/records/command_values.h"

namespace stage {

namespace annotation_change {
// Has to stay a record with a single member: bare_form in annotation_change.cpp writes it as that
// member alone. The same goes for Ripple and Migrated.
struct Remove {
    std::string marker;
    // The variant AnnotationChange can be compared only if each of its alternatives can, so these
    // operators are needed for that.
    bool operator==(const Remove&) const = default;
};
// A type of its own rather than a bool, so that the variant can tell it from Migrated, which holds
// the same data.
struct Ripple {
    bool on = false;
    bool operator==(const Ripple&) const = default;
};
struct Migrated {
    bool on = false;
    bool operator==(const Migrated&) const = default;
};
}  // namespace annotation_change
using AnnotationChange = std::variant<Marker, annotation_change::Remove, Tag, annotation_change::Ripple, Bins,
                                      annotation_change::Migrated>;

namespace command {

// Assigning std::nullopt clears the outer optional and so means unchanged. To remove a setting,
// assign an empty optional of T. Testing the field itself only tells whether it was given.
template <class T>
using Removable = std::optional<std::optional<T>>;

// Wraps the variant so that it counts as a single alternative of Command instead of adding its own
// six.
struct Annotate {
    AnnotationChange change;
};

// ---- The project

struct SetProject {
    // Separate optionals, so one side can change without stating the other.
    std::optional<uint32_t> width, height;
    std::optional<FpsParts> fps;
    std::optional<Rgba> background;
    std::optional<WorkingSpace> working_space;
    Removable<std::string> soundtrack, overlay;
    Removable<Camera> camera;
};
struct SetOptics {
    OpticsSettings optics;
};
struct AddFont {
    std::string family, path;
};
struct RemoveFont {
    std::string family;
};
struct AddMedia {
    std::optional<std::string> id;
    // Value-initialized, so that a record made without a kind does not hold an indeterminate one.
    MediaKind kind = {};
    std::string path;
};
struct SetMediaPath {
    std::string media, path;
};
struct RemoveMedia {
    std::string media;
};

// ---- Scenes and artboards

struct AddScene {
    std::optional<std::string> id;
    std::string name;
    // The default duration is not usable as it stands, since check_range wants a span above 1e-6
    // seconds.
    double at = 0, duration = 0;
    Placement placement = {};
    // The batch example in help.cpp gives new_artboard_id "main" and then adds a layer to artboard
    // "main" in the next command.
    std::optional<std::string> artboard, new_artboard_id;
};
struct DuplicateScene {
    std::string scene;
    std::optional<double> split_at;
    std::optional<std::string> id;
    std::optional<double> at;
    Placement placement = {};
    bool copy_artboard = false;
};
struct MoveScene {
    std::string scene;
    double to = 0;
    Placement placement = {};
};
struct ResizeScene {
    std::string scene;
    double duration = 0;
    Placement placement = {};
};
struct RemoveScene {
    std::string scene;
    bool close_gap = false;
};
struct RenameScene {
    std::string scene, name;
};
struct SetSceneArtboard {
    std::string scene, artboard;
};
struct AddArtboard {
    std::optional<std::string> id;
    std::string name;
    // Plain numbers, since a new artboard has no size to keep; SetArtboard has optionals in their
    // place.
    uint32_t width = 0, height = 0;
};
struct SetArtboard {
    std::string artboard;
    std::optional<std::string> name;
    std::optional<uint32_t> width, height;
};
struct RemoveArtboard {
    std::string artboard;
};

// ---- Layers

struct AddLayer {
    std::optional<std::string> id;
    std::string artboard;
    std::string name;
    LayerKind kind;
    TimeRange range;
    std::optional<std::string> parent;
    std::optional<uint64_t> index;
    std::optional<BlendMode> blend;
    std::optional<std::vector<Clip>> clips;
    std::optional<bool> adjustment, isolate, continuous_raster;
    // Single optionals are enough for the cloud, the transform and the meta data, since a new
    // layer has nothing to remove. SetLayer uses Removable for the same three.
    std::optional<Cloud> cloud;
    std::optional<Transform3D> transform_3d;
    std::optional<LayerMeta> meta;
    PropMap props;
};
struct DuplicateLayer {
    std::string layer;
    std::optional<std::string> id;
    std::optional<double> split_at;
};
struct RemoveLayer {
    std::string layer;
    bool with_children = false;
};
// Range, lock, parent, mask and properties are not here; they have commands of their own below.
struct SetLayer {
    std::string layer;
    std::optional<std::vector<MotionLink>> motion_links;
    std::optional<std::string> name;
    std::optional<bool> visible;
    std::optional<BlendMode> blend;
    // An empty list is a given value and differs from a missing one, which leaves the clips as
    // they are.
    std::optional<std::vector<Clip>> clips;
    std::optional<bool> adjustment, isolate, continuous_raster;
    Removable<Cloud> cloud;
    Removable<Transform3D> transform_3d;
    Removable<LayerMeta> meta;
};
struct SetLocked {
    std::string layer;
    bool locked = false;
};
struct SetLayerRange {
    std::string layer;
    TimeRange range;
};
struct ReorderLayer {
    std::string layer;
    uint64_t index = 0;
};
struct SetParent {
    std::string layer;
    std::optional<std::string> parent;
};
struct SetMask {
    std::string layer;
    std::optional<Mask> mask;
};
struct SetShape {
    std::string layer;
    ShapeKind shape = {};
};
struct SetLayerMedia {
    std::string layer, media;
};
struct SetLayerArtboard {
    std::string layer, artboard;
};

// ---- Parts

struct AddPart {
    std::optional<std::string> id;
    std::string layer;
    PartList list = {};
    std::string kind;
    std::optional<std::string> parent;
    std::optional<uint64_t> index;
    std::string name;
    // The one flag among the commands that starts as true, so a part made without stating it is
    // enabled.
    bool enabled = true;
    PropMap props;
};
struct RemovePart {
    std::string part;
    bool with_children = false;
};
struct MovePart {
    std::string part;
    std::optional<std::string> layer;
    std::optional<PartList> list;
    std::optional<std::string> parent;
    std::optional<uint64_t> index;
};
struct DuplicatePart {
    std::string part;
    std::optional<std::string> id;
};
struct SetPart {
    std::string part;
    std::optional<std::string> name;
    std::optional<bool> enabled;
};

// ---- Properties and keys

struct SetProp {
    PropPath path;
    PropValue value;
};
struct ResetProp {
    PropPath path;
};
struct SetTextStyles {
    std::string layer;
    std::vector<TextStyleRange> styles;
};
// A key is picked out by path and time, as it has no id here; RemoveKey and MoveKey do the same.
// Value, interpolation and tangent are optional one by one, so the record can ask for one of them
// without restating the others.
struct SetKey {
    PropPath path;
    double time = 0;
    std::optional<PropValue> value;
    std::optional<Interp> interp;
    std::optional<Tangent> tangent;
};
struct RemoveKey {
    PropPath path;
    double time = 0;
};
struct MoveKey {
    PropPath path;
    // `time` finds the key and `to` is where it goes.
    double time = 0, to = 0;
};
struct SetKeyInterp {
    PropPath path;
    double time = 0;
    Interp interp;
};
struct SetKeyTangent {
    PropPath path;
    double time = 0;
    Tangent tangent = {};
};
struct SetChannel {
    PropPath path;
    std::vector<Key> keys;
};
struct ClearChannel {
    PropPath path;
};
struct AlignLayers {
    std::vector<std::string> layers;
    Axis axis = {};
    Alignment mode = {};
};
struct PasteKeys {
    PropPath path;
    std::vector<Key> keys;
    double at = 0;
};
struct ImportKeys {
    PropPath path;
    // Says how to read `data`, which is kept as unparsed text in this record.
    DataFormat format = {};
    std::string data;
};
struct EditVertex {
    PropPath path;
    VertexEdit edit;
    std::optional<double> time;
};

}  // namespace command

using Command = std::variant<
    command::Annotate, command::SetProject, command::SetOptics, command::AddFont, command::RemoveFont,
    command::AddMedia, command::SetMediaPath, command::RemoveMedia, command::AddScene,
    command::DuplicateScene, command::MoveScene, command::ResizeScene, command::RemoveScene,
    command::RenameScene, command::SetSceneArtboard, command::AddArtboard, command::SetArtboard,
    command::RemoveArtboard, command::AddLayer, command::DuplicateLayer, command::RemoveLayer,
    command::SetLayer, command::SetLocked, command::SetLayerRange, command::ReorderLayer, command::SetParent,
    command::SetMask, command::SetShape, command::SetLayerMedia, command::SetLayerArtboard, command::AddPart,
    command::RemovePart, command::MovePart, command::DuplicatePart, command::SetPart, command::SetProp,
    command::ResetProp, command::SetTextStyles, command::SetKey, command::RemoveKey, command::MoveKey,
    command::SetKeyInterp, command::SetKeyTangent, command::SetChannel, command::ClearChannel,
    command::AlignLayers, command::PasteKeys, command::ImportKeys, command::EditVertex>;

// A batch, which becomes a single undo step if all its commands succeed, and otherwise changes nothing.
struct Request {
    // Left out, it is not looked at; given, a number other than the current revision gets the
    // batch refused.
    std::optional<uint64_t> base_revision;  // the version of the document that it was made for
    // At 30 frames a second, for example, 1.01 seconds is frame 30.3 and becomes 1.0.
    bool snap = true;                       // move times to the nearest frame
    std::optional<std::string> label;       // of the undo step; nothing: made from the operations
    // The order matters: a command can use an id made by an earlier one, as the batch example in
    // help.cpp does with "box".
    std::vector<Command> commands;
    std::vector<Command> before = {};  // run first; needed by the others, but not counted in errors
};

}  // namespace stage
