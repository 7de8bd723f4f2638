// Appended to the source of every effect. These are the rules:
// - Coordinates are on the layer's grid. fx_pixel returns the integer position of an output texel, and
//   fx_center its centre. Texel (0, 0) of input k is at H.src[k].xy.
// - There is no sampler: fx_sample interpolates itself, so that every device gives the same values.
// - Every result goes through `work`.

struct FxHeader {
    out_origin: vec2i,
    out_size: vec2i,
    src: array<vec4i, 4>,  // position and size of each input
    frame: vec2u,
    time: f32,
    scale: f32,  // texels per document pixel
}

@group(0) @binding(0) var<uniform> H: FxHeader;
@group(0) @binding(1) var<uniform> P: Params;
@group(0) @binding(2) var t0: texture_2d<f32>;
@group(0) @binding(3) var t1: texture_2d<f32>;
@group(0) @binding(4) var t2: texture_2d<f32>;
@group(0) @binding(5) var t3: texture_2d<f32>;
@group(0) @binding(6) var<storage, read> W: array<f32>;

// What is outside a picture.
const EDGE_TRANSPARENT = 0u;
const EDGE_CLAMP = 1u;
const EDGE_REPEAT = 2u;
const EDGE_MIRROR = 3u;

const FX_PI = 3.14159265358979;
const FX_TAU = 6.28318530717959;

@vertex fn fx_vertex(@builtin(vertex_index) i: u32) -> @builtin(position) vec4f {
    return vec4f(select(-1.0, 3.0, i == 1u), select(-1.0, 3.0, i == 2u), 0.0, 1.0);
}

fn fx_pixel(pos: vec4f) -> vec2i {
    return H.out_origin + vec2i(pos.xy);
}
fn fx_center(pos: vec4f) -> vec2f {
    return vec2f(fx_pixel(pos)) + 0.5;
}

// Returns -1 for an index outside a picture with transparent edges. Computes all cases and then picks one:
// software drivers would take every branch anyway, and for them integer remainders are expensive.
fn fx_wrap(index: i32, size: i32, edge: u32) -> i32 {
    let period = select(size, 2 * size, edge == EDGE_MIRROR);
    let turned = index - period * i32(floor(f32(index) / f32(period)));
    let repeated = select(turned, period - 1 - turned, turned >= size);
    let outside = select(select(repeated, clamp(index, 0, size - 1), edge == EDGE_CLAMP), -1,
                         edge == EDGE_TRANSPARENT);
    return select(outside, index, index >= 0 && index < size);
}

// Takes an index into the texture itself.
fn fx_texel(t: texture_2d<f32>, index: vec2i, edge: u32) -> vec4f {
    let size = vec2i(textureDimensions(t));
    let i = vec2i(fx_wrap(index.x, size.x, edge), fx_wrap(index.y, size.y, edge));
    if i.x < 0 || i.y < 0 { return vec4f(0.0); }
    return textureLoad(t, i, 0);
}

// Interpolates between the four texels around a point. `a` is the upper left one, and `f` how far the point
// is from it.
fn fx_mix(t: texture_2d<f32>, a: vec2i, f: vec2f, edge: u32) -> vec4f {
    let size = vec2i(textureDimensions(t));
    let x = vec2i(fx_wrap(a.x, size.x, edge), fx_wrap(a.x + 1, size.x, edge));
    let y = vec2i(fx_wrap(a.y, size.y, edge), fx_wrap(a.y + 1, size.y, edge));
    // Texels outside the picture have no weight.
    let across = select(vec2f(1.0 - f.x, f.x), vec2f(0.0), x < vec2i(0));
    let down = select(vec2f(1.0 - f.y, f.y), vec2f(0.0), y < vec2i(0));
    let i = max(x, vec2i(0));
    let j = max(y, vec2i(0));
    let top = textureLoad(t, vec2i(i.x, j.x), 0) * across.x + textureLoad(t, vec2i(i.y, j.x), 0) * across.y;
    let bottom = textureLoad(t, vec2i(i.x, j.y), 0) * across.x + textureLoad(t, vec2i(i.y, j.y), 0) * across.y;
    return top * down.x + bottom * down.y;
}

// Reads between texels, whose centres are at .5 in the texture itself.
fn fx_sample(t: texture_2d<f32>, p: vec2f, edge: u32) -> vec4f {
    let q = p - 0.5;
    let a = floor(q);
    return fx_mix(t, vec2i(a), q - a, edge);
}

// Reads at a point on the grid. The texture's position is subtracted as an integer, so that a point gives the
// same value wherever a working texture happens to begin.
fn fx_grid(t: texture_2d<f32>, origin: vec2i, p: vec2f, edge: u32) -> vec4f {
    let q = p - 0.5;
    let a = floor(q);
    return fx_mix(t, vec2i(a) - origin, q - a, edge);
}

fn fx_load0(i: vec2i, edge: u32) -> vec4f { return fx_texel(t0, i - H.src[0].xy, edge); }
fn fx_load1(i: vec2i, edge: u32) -> vec4f { return fx_texel(t1, i - H.src[1].xy, edge); }
fn fx_load2(i: vec2i, edge: u32) -> vec4f { return fx_texel(t2, i - H.src[2].xy, edge); }
fn fx_load3(i: vec2i, edge: u32) -> vec4f { return fx_texel(t3, i - H.src[3].xy, edge); }

fn fx_at0(p: vec2f, edge: u32) -> vec4f { return fx_grid(t0, H.src[0].xy, p, edge); }
fn fx_at1(p: vec2f, edge: u32) -> vec4f { return fx_grid(t1, H.src[1].xy, p, edge); }
fn fx_at2(p: vec2f, edge: u32) -> vec4f { return fx_grid(t2, H.src[2].xy, p, edge); }
fn fx_at3(p: vec2f, edge: u32) -> vec4f { return fx_grid(t3, H.src[3].xy, p, edge); }

fn fx_unpremul(c: vec4f) -> vec3f {
    return select(vec3f(0.0), c.rgb / c.a, c.a > 0.0);
}
fn fx_premul(rgb: vec3f, a: f32) -> vec4f {
    return vec4f(rgb * a, a);
}
fn fx_luma(rgb: vec3f) -> f32 {
    return dot(rgb, vec3f(0.2126, 0.7152, 0.0722));
}
fn fx_sat(x: f32) -> f32 {
    return clamp(x, 0.0, 1.0);
}

// Depends only on the position and the seed; at least 0 and less than 1.
fn rand(i: vec2i, seed: u32) -> f32 {
    return f32(fx_cell(i, seed) >> 8u) / 16777216.0;
}
fn fx_cell(i: vec2i, seed: u32) -> u32 {
    return hash(hash(hash(seed) ^ bitcast<u32>(i.x)) ^ bitcast<u32>(i.y));
}

// The devices' own trigonometric functions differ in their last digits; these don't.
fn fx_sin(x: f32) -> f32 {
    let t = x * 0.159154943091895;
    var u = t - floor(t + 0.5);
    if u > 0.25 { u = 0.5 - u; }
    if u < -0.25 { u = -0.5 - u; }
    let z = u * FX_TAU;
    let s = z * z;
    return z * (1.0 + s * (-0.166666666666667 + s * (0.00833333333333333 + s * (-0.000198412698412698 +
        s * (2.75573192239859e-6 + s * -2.50521083854417e-8)))));
}
fn fx_cos(x: f32) -> f32 {
    return fx_sin(x + 1.5707963267949);
}
fn fx_atan2(y: f32, x: f32) -> f32 {
    let size = abs(vec2f(x, y));
    if size.x == 0.0 && size.y == 0.0 { return 0.0; }
    let t = min(size.x, size.y) / max(size.x, size.y);
    let s = t * t;
    var r = t * (0.99997726 + s * (-0.33262347 + s * (0.19354346 + s * (-0.11643287 +
        s * (0.05265332 + s * -0.0117212)))));
    if size.y > size.x { r = FX_PI / 2.0 - r; }
    if x < 0.0 { r = FX_PI - r; }
    return select(r, -r, y < 0.0);
}

const fx_directions = array<vec2f, 8>(
    vec2f(1.0, 0.0), vec2f(0.70710678, 0.70710678), vec2f(0.0, 1.0), vec2f(-0.70710678, 0.70710678),
    vec2f(-1.0, 0.0), vec2f(-0.70710678, -0.70710678), vec2f(0.0, -1.0), vec2f(0.70710678, -0.70710678));

fn fx_grad(i: vec2i, seed: u32) -> vec2f {
    var directions = fx_directions;
    return directions[fx_cell(i, seed) & 7u];
}
// Smooth noise between about -1 and 1, with one hill or valley per unit.
fn fx_noise(p: vec2f, seed: u32) -> f32 {
    let cell = floor(p);
    let i = vec2i(cell);
    let f = p - cell;
    let u = f * f * f * (f * (6.0 * f - 15.0) + 10.0);
    let top = mix(dot(fx_grad(i, seed), f),
                  dot(fx_grad(i + vec2i(1, 0), seed), f - vec2f(1.0, 0.0)), u.x);
    let bottom = mix(dot(fx_grad(i + vec2i(0, 1), seed), f - vec2f(0.0, 1.0)),
                     dot(fx_grad(i + vec2i(1, 1), seed), f - vec2f(1.0, 1.0)), u.x);
    return mix(top, bottom, u.y) * 1.41421356;
}
