struct Params {
    exposure: u32,  // where the tables of an adjustment begin in W; 0: off
    contrast: u32,
    highlights: u32,
    shadows: u32,
    white: vec2f,
    saturation: f32,
}

// The tables at the start of W, and what they contain.
const TABLE_SIZE = 4226u;
const DECODE = 0u;
const ENCODE = 4226u;
const CUBE_ROOT = 8452u;

// Finds the position from the bits of the float, using seven of them within each power of two.
fn table_at(table: u32, x: f32) -> f32 {
    if !(x > 0.0) { return W[table]; }
    let bits = bitcast<u32>(x);
    if bits < 0x2f800000u { return mix(W[table], W[table + 1u], x * 4294967296.0); }
    let way = bits - 0x2f800000u;
    let cell = table + 1u + (way >> 16u);
    if cell >= table + TABLE_SIZE - 1u { return W[table + TABLE_SIZE - 1u]; }
    return mix(W[cell], W[cell + 1u], f32(way & 0xffffu) / 65536.0);
}
fn table_rgb(table: u32, c: vec3f) -> vec3f {
    return vec3f(table_at(table, c.r), table_at(table, c.g), table_at(table, c.b));
}

// Beyond its ends, the curve continues in the same direction.
fn curve_at(curve: u32, lightness: f32) -> f32 {
    let s = (lightness + 16.0) * (4096.0 / 116.0);
    let k = clamp(floor(s), 0.0, 4095.0);
    let at = curve + u32(k);
    return W[at] + (W[at + 1u] - W[at]) * (s - k);
}

fn brightness(c: vec3f) -> f32 {
    return dot(c, vec3f(0.2126729, 0.7151522, 0.072175));
}
fn to_lab(c: vec3f) -> vec3f {
    let xyz = vec3f(dot(c, vec3f(0.4124564, 0.3575761, 0.1804375)) / 0.95047, brightness(c),
                    dot(c, vec3f(0.0193339, 0.119192, 0.9503041)) / 1.08883);
    let f = table_rgb(CUBE_ROOT, xyz);
    return vec3f(116.0 * f.y - 16.0, 500.0 * (f.x - f.y), 200.0 * (f.y - f.z));
}
fn from_lab(lab: vec3f) -> vec3f {
    let y = (lab.x + 16.0) / 116.0;
    let f = vec3f(y + lab.y / 500.0, y, y - lab.z / 200.0);
    let xyz = f * f * f * vec3f(0.95047, 1.0, 1.08883);
    let c = vec3f(dot(xyz, vec3f(3.2404542, -1.5371385, -0.4985314)),
                  dot(xyz, vec3f(-0.969266, 1.8760108, 0.041556)),
                  dot(xyz, vec3f(0.0556434, -0.2040259, 1.0572252)));
    return clamp(c, vec3f(0.0), vec3f(1.0));
}

fn expose(c: vec3f) -> vec3f {
    let y = brightness(c);
    if y <= 0.0 { return vec3f(0.0); }
    let grey = table_at(P.exposure, y);
    return clamp(grey + (c - y) * table_at(P.exposure + TABLE_SIZE, y), vec3f(0.0), vec3f(1.0));
}

fn tone(table: u32, c: vec3f) -> vec3f {
    let lab = to_lab(c);
    let more = curve_at(table + 4098u, lab.x) - 1.0;
    let chroma = 1.0 + more / (1.0 + dot(lab.yz, lab.yz) * W[table]);
    return from_lab(vec3f(curve_at(table + 1u, lab.x), lab.yz * chroma));
}

// Stops as soon as a channel would go out of range.
fn saturate_by(c: vec3f, amount: f32) -> vec3f {
    let y = brightness(c);
    let d = c - y;
    let room = select(vec3f(1.0 - y), vec3f(y), d < vec3f(0.0));
    var k = 1.0 + clamp(amount, -1.0, 1.0);
    if k > 1.0 {
        for (var i = 0; i < 3; i++) {
            if abs(d[i]) * k > room[i] { k = min(k, room[i] / abs(d[i])); }
        }
    }
    return clamp(y + d * k, vec3f(0.0), vec3f(1.0));
}

@fragment fn image_adjust(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let texel = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if texel.a <= 0.0 { return vec4f(0.0); }
    var c = table_rgb(DECODE, texel.rgb / texel.a);
    if P.exposure != 0u { c = expose(c); }
    if P.contrast != 0u { c = tone(P.contrast, c); }
    if any(P.white != vec2f(0.0)) { c = from_lab(to_lab(c) + vec3f(0.0, P.white)); }
    if P.saturation != 0.0 { c = saturate_by(c, P.saturation); }
    if P.highlights != 0u { c = tone(P.highlights, c); }
    if P.shadows != 0u { c = tone(P.shadows, c); }
    return work(fx_premul(table_rgb(ENCODE, c), texel.a));
}
