struct Params {
    amount: f32,
}

// A neighbour's colour, or the texel's own if the neighbour is transparent, which avoids a bright fringe
// along the edge.
fn neighbour(i: vec2i, own: vec3f) -> vec3f {
    let c = fx_load0(i, EDGE_CLAMP);
    return select(own, c.rgb / c.a, c.a > 0.0);
}

@fragment fn sharpen(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_CLAMP);
    if c.a <= 0.0 { return vec4f(0.0); }
    let s = c.rgb / c.a;
    let around = neighbour(i - vec2i(0, 1), s) + neighbour(i + vec2i(0, 1), s) + neighbour(i - vec2i(1, 0), s) +
        neighbour(i + vec2i(1, 0), s);
    return work(vec4f(max(s + P.amount * (4.0 * s - around), vec3f(0.0)) * c.a, c.a));
}
