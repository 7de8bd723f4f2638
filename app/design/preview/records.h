// The records that the design page sends for one frame of its canvas. Films have other records with the same
// names.
//
// Unless a member says otherwise, lengths are in units of the canvas, and colours are sRGB with straight
// alpha from 0 to 1.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "curve/affine.h"
#include "curve/measure.h"
#include "stage-core/value/value.h"

namespace app::preview {

using stage::Affine;
using stage::Box;
using stage::Point;
using stage::Rgba;

// ---- Effects

struct Shadow {
    Point offset;
    Rgba color;  // in linear light
    double radius = 0, spread = 0;
    bool behind = false;               // a drop shadow shows through translucent parts too
    std::optional<std::string> blend;  // in lower case
    bool operator==(const Shadow&) const = default;
};
struct Grain {
    Point size;
    uint32_t seed = 0;
    std::string kind;  // mono, duo or multi
    Rgba color, other;
    double opacity = 1, density = 1;
    std::string blend;
    bool operator==(const Grain&) const = default;
};
struct Scatter {
    Point size;
    uint32_t seed = 0;
    double radius = 0;
    bool clip = false;  // to the shape
    bool operator==(const Scatter&) const = default;
};
// A blur that changes from `radius` at `start` to the effect's own at `end`.
struct Ramp {
    double radius = 0;
    Point start, end;
    bool operator==(const Ramp&) const = default;
};
struct Glass {
    double depth = 0;
    float refraction = 0, dispersion = 0, angle = 0, intensity = 0, splay = 0;
    bool operator==(const Glass&) const = default;
};
// Blurs everything behind it.
struct Backdrop {
    double radius = 0;
    Box rect;
    std::optional<Ramp> ramp;
    std::optional<Glass> glass;
    bool operator==(const Backdrop&) const = default;
};
struct Effect {
    std::string id;
    float opacity = 1;
    double blur = 0;
    std::optional<Shadow> shadow;
    std::vector<Shadow> additional, inner;
    std::optional<double> gain;  // scales the alpha of shapes filled with one translucent colour
    std::optional<float> invert;
    std::optional<Affine> grid;  // the frame of noise and texture
    std::vector<Grain> noise;
    std::optional<Scatter> texture;
    std::optional<Backdrop> backdrop;
    std::optional<Ramp> ramp;
    bool operator==(const Effect&) const = default;
};

// ---- Groups around items

struct Depth {  // planes in it intersect each other
    std::string id;
    bool operator==(const Depth&) const = default;
};
struct Plane {
    std::string id;
    std::optional<std::array<double, 3>> depth;  // at a point of the canvas: a·x + b·y + c
    std::array<double, 9> matrix = {};           // rows; from the plane to the canvas
    Box rect;                                    // on the plane
    bool operator==(const Plane&) const = default;
};
struct Matte {  // its source masks what follows
    std::string id;
    bool source = false, luma = false;
    bool operator==(const Matte&) const = default;
};
struct EffectGroup {
    Effect fx;
    bool operator==(const EffectGroup&) const = default;
};
struct Opacity {
    std::string id;
    float opacity = 1;
    bool operator==(const Opacity&) const = default;
};
struct Clip {
    std::string id, path;
    Affine matrix;
    bool evenodd = false;
    bool operator==(const Clip&) const = default;
};
struct Blend {
    std::string id, mode;  // in upper case
    bool operator==(const Blend&) const = default;
};
// Neighbouring items with equal scopes belong to the same group.
using Scope = std::variant<Depth, Plane, Matte, EffectGroup, Opacity, Clip, Blend>;

// ---- Items

struct Stop {
    float offset = 0;
    Rgba color;
    bool operator==(const Stop&) const = default;
};
struct Gradient {
    std::string kind;
    std::optional<Point> focus;
    Affine matrix;  // to the item's space
    std::vector<Stop> stops;
    bool operator==(const Gradient&) const = default;
};
struct Pattern {
    uint32_t id = 0;  // of a bitmap
    Affine matrix;    // from its pixels to the item's space
    bool repeat = false;
    float opacity = 1;
    bool operator==(const Pattern&) const = default;
};
struct Part {
    std::optional<Gradient> gradient;
    std::optional<Pattern> pattern;
    std::string path;
    Rgba color;
    bool evenodd = false;
    bool operator==(const Part&) const = default;
};
struct Item {
    std::optional<Effect> effect;
    std::vector<Scope> scopes;  // outermost first
    bool ellipse = false;
    Affine matrix;  // from the item's space
    Point size;
    Rgba color;  // of the box or ellipse that is drawn if there are no parts
    std::vector<Part> parts;
    bool operator==(const Item&) const = default;
};

// A picture made of items.
struct Tile {
    std::vector<Item> items;
    std::vector<Affine> views;  // the items are drawn once for each; to the bitmap's pixels
    bool operator==(const Tile&) const = default;
};
struct Bitmap {
    uint32_t id = 0, width = 0, height = 0;
    std::optional<std::string> data;  // Base64 of RGBA with straight alpha
    std::optional<Tile> tile;         // used if there is no data
    bool operator==(const Bitmap&) const = default;
};

struct Change {
    uint64_t index = 0;
    Item item;
    bool operator==(const Change&) const = default;
};

struct Packet {
    std::string session;
    bool p3 = false;
    uint32_t tile = 0;  // side length of cached tiles; 0: no cache
    bool zooming = false;
    bool metrics = false, profile_pan = false;     // more numbers in the reply
    bool transient = false;                        // the session's scene is neither used nor replaced
    std::vector<std::array<uint32_t, 4>> regions;  // to read back; empty: everything
    std::vector<Bitmap> images;
    std::optional<uint64_t> base;  // stamp of the reply whose scene this changes; empty: sends a whole scene
    uint32_t width = 0, height = 0;
    Affine view;  // from the canvas to the picture's pixels
    Rgba background;
    uint64_t count = 0;  // how many items there are afterwards
    std::vector<Change> changes;
    bool operator==(const Packet&) const = default;
};

}  // namespace app::preview
