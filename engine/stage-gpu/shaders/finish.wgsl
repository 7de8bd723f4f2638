struct Params {
    glow: f32,
    lens: f32,
    fringes: f32,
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

// The picture at x, including its glow.
fn light(x: vec2f, size: vec2f) -> vec4f {
    var c: vec4f;
    if p.lens == 0.0 && p.fringes == 0.0 { c = textureLoad(src, vec2i(x), 0); } else { c = sample_pixel(src, x); }
    if p.glow == 0.0 { return c; }
    let l0 = level(b0, x, size);
    let l1 = level(b1, x, size);
    let l2 = level(b2, x, size);
    let l3 = level(b3, x, size);
    // steps: glow
    return result;
}

fn triangle(v: u32) -> f32 {
    return noise(v) + noise(v ^ 0x9e3779b9u) - 1.0;
}

fn grained(c: vec4f, i: vec2u) -> vec4f {
    // steps: grain
    return result;
}

@fragment fn finish(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let size = vec2f(textureDimensions(src));
    let center = size * 0.5;
    let from_center = at.xy - center;
    let diagonal = dot(size, size);
    // steps: lens
    var place = at.xy;
    if p.lens != 0.0 || p.fringes != 0.0 { place = center + bent; }
    var c = light(place, size);
    if p.fringes > 0.0 {
        let red = light(place + fringe, size);
        let blue = light(place - fringe, size);
        c = vec4f(red.r, c.g, blue.b, max(c.a, max(red.a, blue.a)));
    }
    if p.grain > 0.0 && c.a > 0.0 { c = grained(c, vec2u(at.xy)); }
    return work(c);
}
