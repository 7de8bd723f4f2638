// The stage document as plain records, whose members have the same order as in files.
//
// schema.h describes how each record is written in JSON. Times are in seconds.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>

#include "base/lists/shared_list.h"
#include "stage-core/camera.h"
#include "stage-core/frame_time.h"
#include "stage-core/names.h"
#include "stage-core/optics.h"
#include "stage-core/value/key.h"

namespace stage {

// From start up to, but not including, end.
struct TimeRange {
    double start = 0, end = 0;
    bool operator==(const TimeRange&) const = default;
};

struct Part {
    std::string id;
    std::string kind;  // from the registry of part kinds
    std::string name;
    bool enabled = true;
    PropMap props;
    ChannelMap channels;
    std::vector<Part> children;
    bool operator==(const Part&) const = default;
};

// An empty list is kept until the next edit or save.
using PartLists = std::map<PartList, std::vector<Part>>;

// What a layer shows.
namespace layer_kind {
struct Shape {
    static constexpr LayerType type = LayerType::Shape;
    ShapeKind shape = ShapeKind::Rect;
    bool operator==(const Shape&) const = default;
};
struct Solid {
    static constexpr LayerType type = LayerType::Solid;
    bool operator==(const Solid&) const = default;
};
struct Cloud {
    static constexpr LayerType type = LayerType::Cloud;
    bool operator==(const Cloud&) const = default;
};
struct Text {
    static constexpr LayerType type = LayerType::Text;
    bool operator==(const Text&) const = default;
};
struct Media {
    static constexpr LayerType type = LayerType::Media;
    std::string media;
    bool operator==(const Media&) const = default;
};
struct Group {
    static constexpr LayerType type = LayerType::Group;
    bool operator==(const Group&) const = default;
};
struct Artboard {
    static constexpr LayerType type = LayerType::Artboard;
    std::string artboard;
    bool operator==(const Artboard&) const = default;
};
}  // namespace layer_kind
using LayerKind = std::variant<layer_kind::Shape, layer_kind::Solid, layer_kind::Cloud, layer_kind::Text,
                               layer_kind::Media, layer_kind::Group, layer_kind::Artboard>;

inline LayerType layer_type(const LayerKind& kind) {
    return std::visit([](const auto& held) { return held.type; }, kind);
}

struct Mask {
    std::string layer;
    MatteMode mode = MatteMode::Alpha;
    bool operator==(const Mask&) const = default;
};

struct Clip {
    std::string layer;
    bool inverted = false;
    bool operator==(const Clip&) const = default;
};

// Links a layer to an event of another object.
struct MotionLink {
    std::string source;
    std::optional<std::string> scene;
    std::string event;
    std::string label;
    double time = 0;
    Point point;
    bool operator==(const MotionLink&) const = default;
};

enum class CloudEdge : uint8_t { Soft, Glow };
inline constexpr std::array<std::string_view, 2> cloud_edge_names = {"soft", "glow"};

// Whether the width of a line is measured on the screen or in perspective.
enum class CloudWidthMode : uint8_t { Screen, Perspective };
inline constexpr std::array<std::string_view, 2> cloud_width_mode_names = {"screen", "perspective"};

struct CloudGenerator {
    std::string name;
    PropMap props;
    ChannelMap channels;
    std::optional<std::array<std::string, 3>> expressions;  // for a surface: x, y and z
    bool operator==(const CloudGenerator&) const = default;
};

struct CloudPoint {
    Vec3 position;
    double size = 2;
    Rgba color = {1, 1, 1, 1};
    double brightness = 1;
    bool operator==(const CloudPoint&) const = default;
};

struct CloudLine {
    std::vector<Vec3> vertices;
    double width = 1;
    Rgba color = {1, 1, 1, 1};
    bool operator==(const CloudLine&) const = default;
};

// Points and lines in space, either generated or placed by hand.
struct Cloud {
    std::optional<CloudGenerator> generator;
    std::vector<CloudPoint> points;
    std::vector<CloudLine> lines;
    CloudEdge edge = CloudEdge::Soft;
    CloudWidthMode width_mode = CloudWidthMode::Screen;
    double falloff = 0;
    bool operator==(const Cloud&) const = default;
};

struct Transform3D {
    PropMap props;
    ChannelMap channels;
    bool operator==(const Transform3D&) const = default;
};

// An animated property of the characters from start up to, but not including, end.
struct CharChannel {
    std::string prop;
    uint32_t start = 0, end = 0;
    std::vector<Key> keys;
    bool operator==(const CharChannel&) const = default;
};

struct TextStyleRange {
    uint32_t start = 0, end = 0;
    PropMap props;
    bool operator==(const TextStyleRange&) const = default;
};

struct MetaOrigin {
    std::string source, doc, node;
    std::optional<std::string> part;
    bool operator==(const MetaOrigin&) const = default;
};

// Where a layer came from, and notes about it. None of this is drawn.
struct LayerMeta {
    std::optional<MetaOrigin> origin;
    NameMap<std::string> data;
    bool operator==(const LayerMeta&) const = default;
};

struct DocLayer {
    std::string id;
    std::string name;
    LayerKind kind;
    TimeRange range;
    std::optional<std::string> parent;
    bool locked = false;
    bool visible = true;
    BlendMode blend = BlendMode::Normal;
    std::optional<Mask> mask;
    std::vector<Clip> clips;
    bool adjustment = false;
    bool isolate = false;
    bool continuous_raster = false;
    std::vector<MotionLink> motion_links;
    std::optional<Cloud> cloud;
    std::optional<Transform3D> transform_3d;
    PropMap props;
    ChannelMap channels;
    std::vector<CharChannel> char_channels;  // sorted by prop, start and end
    std::vector<TextStyleRange> text_styles;
    PartLists parts;
    LayerMeta meta;
    bool operator==(const DocLayer&) const = default;
};

// Layers are shared between versions of a document and never change: an edit replaces a layer with a changed
// copy. So the same pointer always means the same content.
using LayerPtr = std::shared_ptr<const DocLayer>;

struct DocArtboard {
    std::string id;
    std::string name;
    uint32_t width = 0, height = 0;
    SharedList<LayerPtr> layers;                      // the first is at the bottom
    bool operator==(const DocArtboard& other) const;  // compares the contents of layers
};

struct DocScene {
    std::string id;
    double source_in = 0;  // the artboard's time when the scene starts
    std::string name;
    TimeRange range;
    std::string artboard;
    bool operator==(const DocScene&) const = default;
};

enum class MediaKind : uint8_t { Video, Image, Audio };
inline constexpr std::array<std::string_view, 3> media_kind_names = {"video", "image", "audio"};

// Paths are relative to the document's folder.
struct DocMedia {
    std::string id;
    MediaKind kind = MediaKind::Video;
    std::string path;
    bool operator==(const DocMedia&) const = default;
};

struct DocFont {
    std::string family;
    std::string path;
    bool operator==(const DocFont&) const = default;
};

struct Marker {
    std::string id;
    std::optional<std::string> owner;  // the scene or layer whose time the marker uses
    double time = 0;
    double duration = 0;
    std::string label;
    std::string color;
    std::string notes;
    std::string keywords;
    bool operator==(const Marker&) const = default;
};

enum class TagKind : uint8_t { Clip, Track, Flag, Scenes, Audio };
inline constexpr std::array<std::string_view, 5> tag_kind_names = {"clip", "track", "flag", "scenes",
                                                                   "audio"};

struct Tag {
    TagKind kind = TagKind::Clip;
    std::optional<std::string> target;
    std::vector<std::string> colors;
    bool operator==(const Tag&) const = default;
};

// Folders for media in the editor.
struct Bins {
    std::vector<std::string> folders;
    NameMap<std::string> files;   // from media to folder
    NameMap<std::string> colors;  // from folder to colour
    bool operator==(const Bins&) const = default;
};

// The editor's marks, which are never drawn.
struct Annotations {
    std::vector<Marker> markers;
    std::vector<Tag> tags;
    bool ripple = false;    // move markers along with the scenes
    bool migrated = false;  // marks from before documents could contain them have been imported
    Bins bins;
    bool operator==(const Annotations&) const = default;
};

struct Camera {
    CameraType type = CameraType::OneNode;
    PropMap props;
    ChannelMap channels;
    bool operator==(const Camera&) const = default;
};

enum class WorkingSpace : uint8_t { Linear, Gamma };
inline constexpr std::array<std::string_view, 2> working_space_names = {"linear", "gamma"};

constexpr uint32_t oldest_document_format = 1, document_format = 2;

struct Project {
    uint32_t format = document_format;
    uint32_t width = 0, height = 0;
    FpsParts fps;
    Rgba background;
    WorkingSpace working_space = WorkingSpace::Linear;
    std::optional<std::string> soundtrack;
    Annotations annotations;
    std::optional<std::string> overlay;  // the artboard shown over all scenes
    std::optional<Camera> camera;
    OpticsSettings optics;
    uint64_t next_id = 1;
    std::vector<DocFont> fonts;
    std::vector<DocMedia> media;
    std::vector<DocScene> scenes;  // sorted by start
    std::vector<DocArtboard> artboards;
    bool operator==(const Project&) const = default;
};

}  // namespace stage
