// Makes the levels of the glow: halves a picture, or blurs it along one axis.
struct Params {
    size: vec2f,  // of the target
    axis: vec2f,  // zero: halve the picture
    threshold: f32,  // below 0: keep everything
    sigma: f32,
    taps: f32,
    knee: f32,
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;

fn highlight(i: vec2i) -> vec4f {
    let c = textureLoad(src, i, 0).rgb;
    if p.threshold < 0.0 { return vec4f(c, 0.0); }
    // steps: highlight
    return vec4f(result, 0.0);
}

fn halve(at: vec2f) -> vec4f {
    let size = vec2f(textureDimensions(src));
    let q = clamp(at * size / p.size - 0.5, vec2f(0.0), size - 1.0);
    let a = vec2i(floor(q));
    let b = min(a + 1, vec2i(size) - 1);
    let f = fract(q);
    return mix(mix(highlight(a), highlight(vec2i(b.x, a.y)), f.x),
               mix(highlight(vec2i(a.x, b.y)), highlight(b), f.x), f.y);
}

@fragment fn bloom(@builtin(position) at: vec4f) -> @location(0) vec4f {
    if all(p.axis == vec2f(0.0)) { return work(halve(at.xy)); }
    let i = vec2i(at.xy);
    let last = vec2i(textureDimensions(src)) - 1;
    var total = textureLoad(src, i, 0);
    var norm = 1.0;
    for (var k = 1.0; k <= p.taps; k += 1.0) {
        let offset = vec2i(k * p.axis);
        let weight = exp(-0.5 * k * k / (p.sigma * p.sigma));
        total += weight * (textureLoad(src, min(i + offset, last), 0) +
                           textureLoad(src, max(i - offset, vec2i(0)), 0));
        norm += 2.0 * weight;
    }
    return work(total / norm);
}
