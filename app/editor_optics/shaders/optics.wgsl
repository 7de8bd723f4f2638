// Finishes captured pictures, whose channels are in the order blue, green, red and alpha. Each entry point
// uses only the textures that it names.
struct Optics {
    threshold: f32, // below 0: everything glows
    sigma: f32,
    bloom: f32,
    lens: f32,
    fringe: f32,
    overscan: f32,
    grain: f32,
    dither: f32,
    seed: u32,
    samples: f32,
    across: f32,
    down: f32,
}
@group(0) @binding(0) var<uniform> p: Optics;
@group(0) @binding(1) var first: texture_2d<f32>;
@group(0) @binding(2) var second: texture_2d<f32>;
@group(0) @binding(3) var level1: texture_2d<f32>;
@group(0) @binding(4) var level2: texture_2d<f32>;
@group(0) @binding(5) var level3: texture_2d<f32>;

fn light(c: vec3f) -> vec3f {
    return select(pow((c + 0.055) / 1.055, vec3f(2.4)), c / 12.92, c <= vec3f(0.04045));
}
fn code(light: vec3f) -> vec3f {
    let c = clamp(light, vec3f(0.0), vec3f(1.0));
    return select(1.055 * pow(c, vec3f(1.0 / 2.4)) - 0.055, 12.92 * c, c <= vec3f(0.0031308));
}
fn captured(at: vec2i) -> vec4f {
    let c = textureLoad(first, at, 0);
    return vec4f(light(c.bgr), c.a) * p.samples; // always 1 here, but each entry point must use the block
}

@fragment fn begin_frame(@builtin(position) at: vec4f) -> @location(0) vec4f {
    return captured(vec2i(at.xy));
}
@fragment fn add_moment(@builtin(position) at: vec4f) -> @location(0) vec4f {
    return captured(vec2i(at.xy)) + textureLoad(second, vec2i(at.xy), 0);
}

// Blends the four nearest texels. Their centres are at whole numbers.
fn near(source: texture_2d<f32>, at: vec2f) -> vec4f {
    let last = vec2f(textureDimensions(source)) - 1.0;
    let place = clamp(at, vec2f(0.0), last);
    let a = vec2i(place);
    let b = min(a + 1, vec2i(last));
    let way = place - vec2f(a);
    let above = mix(textureLoad(source, a, 0), textureLoad(source, vec2i(b.x, a.y), 0), way.x);
    let below = mix(textureLoad(source, vec2i(a.x, b.y), 0), textureLoad(source, b, 0), way.x);
    return mix(above, below, way.y);
}
fn part_of(source: texture_2d<f32>, uv: vec2f) -> vec4f {
    return near(source, uv * vec2f(textureDimensions(source)) - 0.5);
}

// ---- Glow

fn glowing(source: vec2f) -> vec3f {
    let c = near(first, source).rgb / p.samples;
    if p.threshold < 0.0 { return c; }
    let peak = max(c.r, max(c.g, c.b));
    if peak <= 0.000001 { return vec3f(0.0); }
    let knee = max(0.5 * p.threshold, 0.00001);
    let soft = clamp(peak - p.threshold + knee, 0.0, 2.0 * knee);
    return c * max(peak - p.threshold, soft * soft / (4.0 * knee)) / peak;
}
@fragment fn shrink_glow(@builtin(position) at: vec4f) -> @location(0) vec4f {
    // `across` and `down` are the size of the target.
    let middle = at.xy / vec2f(p.across, p.down) * vec2f(textureDimensions(first)) - 0.5;
    let sum = glowing(middle + vec2f(-0.5, -0.5)) + glowing(middle + vec2f(0.5, -0.5)) +
        glowing(middle + vec2f(-0.5, 0.5)) + glowing(middle + vec2f(0.5, 0.5));
    return vec4f(sum / 4.0, 1.0);
}
@fragment fn blur_glow(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let last = vec2i(textureDimensions(first)) - 1;
    let here = vec2i(at.xy);
    let step = vec2i(i32(p.across), i32(p.down));
    var sum = textureLoad(first, here, 0).rgb;
    var weights = 1.0;
    for (var k = 1; k <= 6; k++) {
        let weight = exp(-f32(k * k) * 0.5 / (p.sigma * p.sigma));
        let before = textureLoad(first, max(here - k * step, vec2i(0)), 0).rgb;
        sum += weight * (before + textureLoad(first, min(here + k * step, last), 0).rgb);
        weights += 2.0 * weight;
    }
    return vec4f(sum / weights, 1.0);
}

// ---- The picture

fn shine(uv: vec2f) -> vec3f {
    if p.bloom <= 0.0 { return vec3f(0.0); }
    let sum = part_of(second, uv) + 0.65 * part_of(level1, uv) + 0.42 * part_of(level2, uv) + 0.25 * part_of(level3, uv);
    return sum.rgb * p.bloom / 2.32;
}
fn seen(uv: vec2f) -> vec3f {
    return part_of(first, uv).rgb / p.samples + shine(uv);
}
fn scatter(at: vec2u, channel: u32) -> f32 {
    var h = pcg(p.seed ^ 0x9e3779b9u ^ (at.x * 0x85ebca6bu));
    h = pcg(h ^ (at.y * 0xc2b2ae35u));
    return f32(pcg(h ^ (channel * 0x27d4eb2du)) >> 8u) / 16777216.0;
}
fn triangle(at: vec2u, channel: u32) -> f32 {
    return scatter(at, 2u * channel) + scatter(at, 2u * channel + 1u) - 1.0;
}

@fragment fn finish_frame(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let size = vec2f(textureDimensions(first));
    let way = at.xy / size - 0.5;
    var c = vec3f(0.0);
    if p.lens == 0.0 && p.fringe == 0.0 {
        c = textureLoad(first, vec2i(at.xy), 0).rgb / p.samples + shine(at.xy / size);
    } else {
        let from_middle = way * size * 2.0 / max(length(size), 1.0);
        let away = dot(from_middle, from_middle);
        c = seen(0.5 + way * (1.0 + p.lens * away) * p.overscan);
        if p.fringe > 0.0 {
            c.r = seen(0.5 + way * (1.0 + (p.lens + p.fringe) * away) * p.overscan).r;
            c.b = seen(0.5 + way * (1.0 + (p.lens - p.fringe) * away) * p.overscan).b;
        }
    }
    let place = vec2u(at.xy);
    var shown = code(c);
    if p.grain > 0.0 {
        let luma = code(vec3f(dot(clamp(c, vec3f(0.0), vec3f(1.0)), vec3f(0.2126, 0.7152, 0.0722)))).r;
        let weight = smoothstep(0.0, 0.08, luma) * (0.2 + 3.2 * luma * (1.0 - luma));
        let own = vec3f(triangle(place, 1u), triangle(place, 2u), triangle(place, 3u));
        let noise = 0.75 * triangle(place, 0u) + 0.25 * own;
        shown = clamp(shown + noise * p.grain * 0.045 * weight, vec3f(0.0), vec3f(1.0));
    }
    let dither = vec3f(triangle(place, 4u), triangle(place, 5u), triangle(place, 6u)) * 0.5 * p.dither;
    return vec4f(floor(clamp(shown * 255.0 + dither, vec3f(0.0), vec3f(255.0)) + 0.5).bgr / 255.0, 1.0);
}
