struct Params {
    glow: f32,
    lens: f32,
    ca: f32,
    grain: f32,
    frame: vec2u,
    seed: u32,
    pad: u32,
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;
@group(0) @binding(2) var b0: texture_2d<f32>;
@group(0) @binding(3) var b1: texture_2d<f32>;
@group(0) @binding(4) var b2: texture_2d<f32>;
@group(0) @binding(5) var b3: texture_2d<f32>;

fn level(t: texture_2d<f32>, x: vec2f, size: vec2f) -> vec3f {
    return sample_pixel(t, x * (vec2f(textureDimensions(t)) / size)).rgb;
}

// The picture at x with its glow. Light that falls on transparent parts covers them.
fn light(x: vec2f, size: vec2f) -> vec4f {
    var c: vec4f;
    if p.lens == 0.0 && p.ca == 0.0 { c = textureLoad(src, vec2i(x), 0); } else { c = sample_pixel(src, x); }
    if p.glow == 0.0 { return c; }
    let sum = level(b0, x, size) + 0.65 * level(b1, x, size) + 0.42 * level(b2, x, size) +
              0.25 * level(b3, x, size);
    let glow = sum * p.glow / 2.32;
    let a = saturate(max(glow.r, max(glow.g, glow.b)));
    return vec4f(c.rgb + glow, c.a + (1.0 - c.a) * a);
}

fn triangle(v: u32) -> f32 {
    return noise(v) + noise(v ^ 0x9e3779b9u) - 1.0;
}

// Strongest in the mid-tones, mostly the same in all channels.
fn grained(c: vec4f, i: vec2u) -> vec4f {
    let f = pcg(pcg(p.seed) ^ p.frame.y) ^ p.frame.x;
    let s = pcg(pcg(f) ^ i.x) ^ pcg(i.y);
    let n = 0.75 * triangle(s) + 0.25 * vec3f(triangle(s + 1u), triangle(s + 2u), triangle(s + 3u));
    let y = saturate(dot(c.rgb / c.a, vec3f(0.2126, 0.7152, 0.0722)));
    let amplitude = c.a * p.grain * 0.045 * 4.0 * y * (1.0 - y);
    return vec4f(max(c.rgb + n * amplitude, vec3f(0.0)), c.a);
}

@fragment fn finish(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let size = vec2f(textureDimensions(src));
    let center = size * 0.5;
    let d = at.xy - center;
    let r2 = 4.0 * dot(d, d) / dot(size, size);
    let delta = d / max(1.0, 1.0 + p.lens + p.ca);
    var place = at.xy;
    if p.lens != 0.0 || p.ca != 0.0 { place = center + delta * (1.0 + p.lens * r2); }
    var c = light(place, size);
    if p.ca > 0.0 {
        let red = light(place + delta * p.ca * r2, size);
        let blue = light(place - delta * p.ca * r2, size);
        c = vec4f(red.r, c.g, blue.b, max(c.a, max(red.a, blue.a)));
    }
    if p.grain > 0.0 && c.a > 0.0 { c = grained(c, vec2u(at.xy)); }
    return work(c);
}
