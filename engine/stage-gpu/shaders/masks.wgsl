struct Params {
    step: vec2i,  // along the axis of the pass
    op: u32,
    radius: i32,
    value: f32,
    alpha: u32,  // the coverage is in alpha instead of red
    invert: u32,
    initial: u32,  // there was no mask before
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;
@group(0) @binding(2) var other: texture_2d<f32>;
@group(0) @binding(3) var four: texture_2d<f32>;
@group(0) @binding(4) var sixteen: texture_2d<f32>;
@group(0) @binding(5) var<storage, read> cdf: array<f32>;

fn read_mask(i: vec2i) -> f32 {
    if any(i < vec2i(0)) || any(i >= vec2i(textureDimensions(src))) { return 0.0; }
    let c = textureLoad(src, i, 0);
    return saturate(select(c.r, c.a, p.alpha != 0u));
}

fn rounded(v: f32) -> vec4f {
    return work(vec4f(saturate(v)));
}

@fragment fn reduce_mask(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2i(at.xy) * (p.step * 3 + 1);
    let sum = (read_mask(i) + read_mask(i + p.step)) + (read_mask(i + p.step * 2) + read_mask(i + p.step * 3));
    return rounded(sum * 0.25);
}

// Wide blurs read masks that are reduced along the axis, but the weights are still centred on the full-size
// texel.
@fragment fn feather_mask(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2i(at.xy);
    var r = p.radius;
    if p.op == 4u {
        let widths = textureLoad(other, i, 0);
        let f = saturate(select(widths.g, widths.r, p.step.x != 0));
        r = min(r, i32(floor(0.37 * p.value * f + 0.5)));
    }
    if r == 0 { return rounded(read_mask(i)); }
    var stride = 1;
    if r > 12 { stride = 4; }
    if r > 48 { stride = 16; }

    let size = vec2i(textureDimensions(src));
    let along = p.step.x * i.x + p.step.y * i.y;
    let across = i - p.step * along;
    let start = along - 3 * r;
    let end = along + 3 * r + 1;
    let stop = min(end, p.step.x * size.x + p.step.y * size.y);
    let row = 3 * r * r - r;
    var sum = 0.0;
    for (var x = max(0, start) / stride * stride; x < stop; x += stride) {
        let low = max(x, start) - start;
        let high = min(x + stride, end) - start;
        let place = across + p.step * (x / stride);
        var sample: f32;
        if stride == 1 {
            sample = read_mask(place);
        } else if stride == 4 {
            sample = textureLoad(four, place, 0).r;
        } else {
            sample = textureLoad(sixteen, place, 0).r;
        }
        sum += (cdf[row + high] - cdf[row + low]) * sample;
    }
    return rounded(sum);
}

@fragment fn combine_mask(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2i(at.xy);
    let a = read_mask(i);
    let m = select(a, 1.0 - a, p.invert != 0u) * p.value;
    var t = textureLoad(other, i, 0).r;
    if p.initial != 0u { t = select(0.0, 1.0, p.op == 1u || p.op == 2u || p.op == 4u); }
    switch p.op {
        case 0u: { return rounded(t + m - t * m); }
        case 1u: { return rounded(t * (1.0 - m)); }
        case 2u: { return rounded(t * m); }
        case 3u: { return rounded(max(t, m)); }
        case 4u: { return rounded(min(t, m)); }
        default: { return rounded(t * (1.0 - m) + m * (1.0 - t)); }
    }
}

@fragment fn apply_mask(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2i(at.xy);
    return work(textureLoad(other, i, 0) * read_mask(i));
}
