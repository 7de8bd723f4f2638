// Draws points, lines and sprites with integers, so that every GPU gives the same bytes. Positions and radii
// are in sixteenths of a pixel, colours and fractions in 65536ths. draw_on_cpu.cpp does the same arithmetic.

const SPRITE = 0x80000000u;

struct Instance {
    a: vec2i,
    b: vec2i,
    dir: vec2i,
    radius: i32,
    kind: u32,
    color: vec4u,
}
@group(0) @binding(0) var<uniform> frame: vec4u;  // width, height, instances
@group(0) @binding(1) var<storage, read> items: array<Instance>;
@group(0) @binding(2) var<storage, read_write> sums: array<atomic<u32>>;
@group(0) @binding(3) var<storage, read> tiles: array<u32>;
@group(0) @binding(4) var atlas: texture_2d<f32>;

// ---- Distances

// How far v reaches along a unit direction. Split up so that no product exceeds 32 bits.
fn along(v: vec2i, d: vec2i) -> i32 {
    let hi = d >> vec2u(8u);
    let p = v * hi;
    let q = v * (d - 256 * hi);
    return (p.x + p.y + ((q.x + q.y) >> 8u) + 128) >> 8u;
}

fn squared(v: vec2i) -> i32 {
    let c = clamp(v, vec2i(-20000), vec2i(20000));
    return c.x * c.x + c.y * c.y;
}

fn distance2(s: Instance, p: vec2i) -> i32 {
    let v = p - s.a;
    if s.kind == 1u || s.kind == 2u || along(v, s.dir) <= 0 { return squared(v); }
    if along(p - s.b, s.dir) >= 0 { return squared(p - s.b); }
    let n = clamp(along(v, vec2i(-s.dir.y, s.dir.x)), -20000, 20000);
    return n * n;
}

fn ratio(n: u32, d: u32) -> u32 {
    if n >= d { return 65536u; }
    let shift = max(firstLeadingBit(d), 15u) - 15u;
    return ((n >> shift) << 16u) / (d >> shift);
}

// ---- Coverage

fn line_weight(s: Instance, p: vec2i, d: i32) -> u32 {
    var r = s.radius;
    if s.kind >= 3u {
        let length = max(1, along(s.b - s.a, s.dir));
        let t = i32(ratio(u32(max(0, along(p - s.a, s.dir))), u32(length)));
        r += ((i32(s.kind - 2u) - r) * t + 32768) >> 16u;
    }
    let hi = (r + 8) * (r + 8);
    let inner = max(0, r - 8);
    if d >= hi { return 0u; }
    return (ratio(u32(hi - d), u32(hi - inner * inner)) * u32(min(r, 8))) >> 3u;
}

fn weight(s: Instance, p: vec2i) -> u32 {
    let d = distance2(s, p);
    if s.kind != 1u && s.kind != 2u { return line_weight(s, p, d); }
    let size = s.radius * s.radius;
    if d >= size { return 0u; }
    let f = ratio(u32(size - d), u32(size));
    if s.kind == 1u || f == 65536u { return f; }
    let g = (f * f) >> 16u;
    return (g * g) >> 16u;
}

// ---- Colours

fn scale_channels(c: vec4u, k: vec4u) -> vec4u {
    return (c >> vec4u(16u)) * k + (((c & vec4u(65535u)) * k + 32768u) >> vec4u(16u));
}
fn scale(c: vec4u, k: u32) -> vec4u {
    return scale_channels(c, vec4u(k));
}

fn texel(q: vec2i) -> vec4u {
    return vec4u(round(clamp(textureLoad(atlas, q, 0), vec4f(0.0), vec4f(65504.0, 65504.0, 65504.0, 1.0)) * 65536.0));
}

fn blend_texels(a: vec4u, b: vec4u, k: u32) -> vec4u {
    let delta = scale(max(a, b) - min(a, b), k);
    return select(a - delta, a + delta, b >= a);
}

// Multiplies two colours, limited to 32 bits.
fn tint(c: vec4u, t: vec4u) -> vec4u {
    let whole = t >> vec4u(16u);
    let part = scale_channels(c, t & vec4u(65535u));
    let ceiling = (~part) / max(whole, vec4u(1u));
    return select(part + c * whole, vec4u(0xffffffffu), (c > ceiling) & (whole > vec4u(0u)));
}

fn sprite(s: Instance, p: vec2i) -> vec4u {
    let v = 16 * p + 8 - s.a;
    let wh = vec2i(vec2u(s.kind & 65535u, (s.kind >> 16u) & 32767u));
    let scaled = vec2i(along(v, s.dir), along(v, vec2i(-s.dir.y, s.dir.x))) * max(wh.x, wh.y);
    let span = wh * s.radius;
    if any(scaled < -span) || any(scaled >= span) { return vec4u(0u); }
    let n = scaled + span;
    // Divides before shifting, which would otherwise exceed 32 bits.
    let uv = (n / s.radius) * 128 + ((n % s.radius) * 128) / s.radius - 128;
    let q = uv >> vec2u(8u);
    let a = s.b + max(q, vec2i(0));
    let b = s.b + min(q + 1, wh - 1);
    let f = vec2u(uv & vec2i(255)) * 256u;
    let top = blend_texels(texel(a), texel(vec2i(b.x, a.y)), f.x);
    let bottom = blend_texels(texel(vec2i(a.x, b.y)), texel(b), f.x);
    return tint(s.color, blend_texels(top, bottom, f.y));
}

fn source(s: Instance, p: vec2i) -> vec4u {
    var c: vec4u;
    if (s.kind & SPRITE) != 0u {
        c = sprite(s, p);
    } else {
        c = scale(s.color, weight(s, 16 * p + 8));
    }
    return select(c, vec4u(0u), c.a == 0u);
}

// Rounds to what a half float can store, ties to even, so that the texture doesn't round again.
fn finish(sum: vec4u) -> vec4f {
    let v = min(sum, vec4u(0xffe00000u, 0xffe00000u, 0xffe00000u, 65536u));
    let shift = max(firstLeadingBit(max(v, vec4u(1u))), vec4u(10u)) - 10u;
    let unit = vec4u(1u) << shift;
    let bias = (unit >> vec4u(1u)) - (~(v >> shift) & vec4u(1u));
    return vec4f(select((v + bias) & ~(unit - 1u), v, shift == vec4u(0u))) / 65536.0;
}

// ---- Colours that are added up, with each instance drawn in its own rectangle

struct Quad {
    @builtin(position) at: vec4f,
    @location(0) @interpolate(flat) id: u32,
}

@vertex fn quad(@builtin(vertex_index) corner: u32, @builtin(instance_index) id: u32) -> Quad {
    let s = items[id];
    let sprite = (s.kind & SPRITE) != 0u;
    let extent = select(s.radius + 8, 2 * s.radius, sprite);
    let other = select(s.b, s.a, sprite);
    let lo = (min(s.a, other) - extent) >> vec2u(4u);
    let hi = (max(s.a, other) + extent + 15) >> vec2u(4u);
    // Two triangles with the corners 0, 1, 2 and 2, 1, 3.
    let v = array(0u, 1u, 2u, 2u, 1u, 3u)[corner];
    let at = vec2f(select(lo, hi, vec2(( v & 1u) != 0u, (v & 2u) != 0u)));
    return Quad(vec4f(at.x / f32(frame.x) * 2.0 - 1.0, 1.0 - at.y / f32(frame.y) * 2.0, 0.0, 1.0), id);
}

fn accumulate(at: u32, value: u32) {
    var old = atomicLoad(&sums[at]);
    loop {
        let tried = atomicCompareExchangeWeak(&sums[at], old, old + min(value, 0xffffffffu - old));
        if tried.exchanged { break; }
        old = tried.old_value;
    }
}

@fragment fn add(q: Quad) -> @location(0) vec4f {
    let p = vec2u(q.at.xy);
    let c = source(items[q.id], vec2i(p));
    if c.a != 0u {
        let at = 4u * (p.y * frame.x + p.x);
        for (var i = 0u; i < 4u; i++) { accumulate(at + i, c[i]); }
    }
    return vec4f(0.0);
}

// Leaves zeros behind for the next picture.
@fragment fn resolve(@builtin(position) position: vec4f) -> @location(0) vec4f {
    let p = vec2u(position.xy);
    let at = 4u * (p.y * frame.x + p.x);
    var sum: vec4u;
    for (var i = 0u; i < 4u; i++) { sum[i] = atomicExchange(&sums[at + i], 0u); }
    return finish(sum);
}

// ---- Near covers far: each tile of 8 x 8 pixels has its own list, with the farthest first

@fragment fn normal(@builtin(position) position: vec4f) -> @location(0) vec4f {
    let p = vec2u(position.xy);
    let tile = p.y / 8u * ((frame.x + 7u) / 8u) + p.x / 8u;
    var dst = vec4u(0u);
    for (var k = tiles[tile]; k < min(tiles[tile + 1u], arrayLength(&tiles)); k++) {
        let id = tiles[k];
        if id >= frame.z { continue; }
        let c = source(items[id], vec2i(p));
        dst = c + min(scale(dst, 65536u - c.a), ~c);
    }
    return finish(dst);
}
