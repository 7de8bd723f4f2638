// Draws one layer onto the canvas: places, filters and blends it. The function `blend` is appended.
struct Params {
    axes: vec4f,  // source pixels per canvas pixel, to the right (xy) and down (zw)
    offset: vec2f,  // where the canvas's corner is in the source
    opacity: f32,
    mode: u32,
    encoding: u32,
    nx: f32,  // samples per pixel
    ny: f32,
    first: f32,  // 1: the backdrop is the background; 2: an exact copy
    origin: vec2u,  // of the target on the canvas
    seed: u32,
    preserve: u32,  // the result keeps the backdrop's alpha
    frame: vec2u,
    strength: f32,
    corner: u32,  // where this canvas is on the one that noise is counted on; 16 bits each
    bg: vec4f,
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;
@group(0) @binding(2) var dst: texture_2d<f32>;

fn encoding() -> u32 {
    return p.encoding;
}

fn canvas_index(at: vec4f) -> vec2u {
    return vec2u(at.xy) + p.origin;
}

fn noise_index(index: vec2u) -> vec2u {
    return index + vec2u(p.corner & 0xffff, p.corner >> 16);
}

fn backdrop(index: vec2u) -> vec4f {
    if p.first != 0.0 { return p.bg; }
    return textureLoad(dst, index, 0);
}

// For layers that are only moved, neither turned nor scaled.
@fragment fn translate(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let index = canvas_index(at);
    if p.first == 2.0 { return work(textureLoad(src, index, 0)); }
    let q = vec2f(index) + 0.5 + p.offset;
    let cover = saturate(min(q, vec2f(textureDimensions(src)) - q) + 0.5);
    let i = vec2i(floor(q - 0.5));
    let f = q - 0.5 - floor(q - 0.5);
    var c = fetch(i);
    if f.x > 0.0 { c = mixture(c, fetch(i + vec2i(1, 0)), f.x); }
    if f.y > 0.0 {
        var below = fetch(i + vec2i(0, 1));
        if f.x > 0.0 { below = mixture(below, fetch(i + vec2i(1, 1)), f.x); }
        c = mixture(c, below, f.y);
    }
    return work(blend(c * cover.x * cover.y * p.opacity, backdrop(index), noise_index(index)));
}

// How much of a pixel's footprint is on the near side of an edge at t. The footprint's density has the shape
// of a trapezoid.
fn below_edge(t: vec2f, major: vec2f, minor: vec2f) -> vec2f {
    let z = max((major + minor) * 0.5 - abs(t), vec2f(0.0));
    let tail = select(z - minor * 0.5, z * z / (2.0 * max(minor, vec2f(1e-20))), z < minor) /
               max(major, vec2f(1e-20));
    return select(1.0 - tail, tail, t < vec2f(0.0));
}

fn inside(q: vec2f, size: vec2f) -> bool {
    return all(q >= vec2f(0.0)) && all(q < size);
}

fn coverage(center: vec2f, size: vec2f, edge: vec2f, dx: vec2f, dy: vec2f) -> f32 {
    let major = max(abs(dx), abs(dy));
    let minor = min(abs(dx), abs(dy));
    let halfspan = (major + minor) * 0.5;
    if all(edge >= halfspan) { return 1.0; }
    if all(edge < halfspan) {
        var hits = 0.0;
        for (var y = 0; y < 16; y++) {
            for (var x = 0; x < 16; x++) {
                let q = center + dx * ((f32(x) - 7.5) / 16.0) + dy * ((f32(y) - 7.5) / 16.0);
                if inside(q, size) { hits += 1.0; }
            }
        }
        return hits / 256.0;
    }
    let parts = saturate(below_edge(center, major, minor) - below_edge(center - size, major, minor));
    return parts.x * parts.y;
}

fn filtered(pixel: vec2f) -> vec4f {
    let dx = p.axes.xy;
    let dy = p.axes.zw;
    let size = vec2f(textureDimensions(src));
    let center = dx * pixel.x + dy * pixel.y + p.offset;
    let edge = min(center, size - center);
    if any(edge <= (abs(dx) + abs(dy)) * -0.5) { return vec4f(0.0); }
    if p.nx == 1.0 && p.ny == 1.0 {
        return bilinear(center - 0.5) * coverage(center, size, edge, dx, dy);
    }
    let sheared = abs(dx.x * dy.x + dx.y * dy.y) > 1e-5 * length(dx) * length(dy);
    var sum = vec4f(0.0);
    for (var y = 0.0; y < p.ny; y += 1.0) {
        for (var x = 0.0; x < p.nx; x += 1.0) {
            let q = center + dx * ((x + 0.5) / p.nx - 0.5) + dy * ((y + 0.5) / p.ny - 0.5);
            if sheared || inside(q, size) { sum += bilinear(q - 0.5); }
        }
    }
    let color = sum / (p.nx * p.ny);
    if sheared { return color * coverage(center, size, edge, dx, dy); }
    return color;
}

@fragment fn compose(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let index = canvas_index(at);
    return work(blend(filtered(vec2f(index) + 0.5) * p.opacity, backdrop(index), noise_index(index)));
}
