struct Params {
    color: vec4f,
    spread: f32,
}

// t1 is the blurred layer.
@fragment fn outer_glow(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    let g = fx_load1(i, EDGE_TRANSPARENT).a;
    let m = clamp(g / max(1.0 - P.spread, 1.0 / 1024.0), 0.0, 1.0) * P.color.a;
    return work(c + vec4f(P.color.rgb * m, m) * (1.0 - c.a));
}
