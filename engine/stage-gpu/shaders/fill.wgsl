// Fills the whole target with a colour or a gradient.
struct Params {
    origin: vec2f,
    axis: vec2f,
    kind: f32,  // 0 solid, 1 linear, 2 radial
    light: f32,  // mix in linear light
    gamma: f32,  // the working space is sRGB-encoded
    pad: f32,
}
struct Stop {
    color: vec4f,
    offset: f32,
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var<storage, read> stops: array<Stop>;

fn lin(x: vec4f) -> vec4f {
    return vec4f(linear(x.rgb) * x.a, x.a);
}

fn premul(x: vec4f) -> vec4f {
    if p.gamma != 0.0 { return vec4f(x.rgb * x.a, x.a); }
    return lin(x);
}

fn mixture(a: vec4f, b: vec4f, t: f32) -> vec4f {
    return a * (1.0 - t) + b * t;
}

fn between(a: vec4f, b: vec4f, f: f32) -> vec4f {
    if p.light != 0.0 {
        let c = mixture(lin(a), lin(b), f);
        if p.gamma == 0.0 || c.a <= 0.0 { return c; }
        return vec4f(srgb_encode(saturate(c.rgb / c.a)) * c.a, c.a);
    }
    let c = mixture(vec4f(a.rgb * a.a, a.a), vec4f(b.rgb * b.a, b.a), f);
    if c.a <= 0.0 { return vec4f(0.0); }
    if p.gamma != 0.0 { return c; }
    return vec4f(linear(saturate(c.rgb / c.a)) * c.a, c.a);
}

// How many stops are at or before t. If several have the same offset, the last colour is used.
fn stops_before(t: f32) -> u32 {
    var low = 0u;
    var high = arrayLength(&stops);
    while low < high {
        let middle = (low + high) / 2u;
        if stops[middle].offset <= t { low = middle + 1u; } else { high = middle; }
    }
    return low;
}

@fragment fn fill(@builtin(position) at: vec4f) -> @location(0) vec4f {
    if p.kind == 0.0 { return work(premul(stops[0].color)); }
    let d = at.xy - p.origin;
    var t = (d.x * p.axis.x + d.y * p.axis.y) / (p.axis.x * p.axis.x + p.axis.y * p.axis.y);
    if p.kind == 2.0 { t = sqrt(d.x * d.x + d.y * d.y) / abs(p.axis.x); }
    let i = stops_before(t);
    if i == 0u { return work(premul(stops[0].color)); }
    if i == arrayLength(&stops) { return work(premul(stops[i - 1u].color)); }
    let a = stops[i - 1u];
    let b = stops[i];
    return work(between(a.color, b.color, (t - a.offset) / (b.offset - a.offset)));
}
