struct Params {
    amount: f32,
    threshold: f32,
}

@fragment fn unsharp_mask(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let s = c.rgb / c.a;
    let b = fx_load1(i, EDGE_TRANSPARENT);
    let d = s - select(s, b.rgb / b.a, b.a > 0.0);
    if max(max(abs(d.r), abs(d.g)), abs(d.b)) <= P.threshold { return work(c); }
    return work(vec4f(max(s + P.amount * d, vec3f(0.0)) * c.a, c.a));
}
