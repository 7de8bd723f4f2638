struct Params {
    start: vec2f,
    end: vec2f,
    start_size: f32,
    end_size: f32,
    // The blur sizes of t0 and t1, and the range of sizes for which this draw is used.
    low: f32,
    high: f32,
    above: f32,
    up_to: f32,
}

@fragment fn mix_levels(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let way = P.end - P.start;
    let all = dot(way, way);
    let part = select(1.0, clamp(dot(fx_center(pos) - P.start, way) / all, 0.0, 1.0), all > 0.0);
    let size = max(P.start_size + (P.end_size - P.start_size) * part, 0.0);
    if size <= P.above || size > P.up_to { discard; }
    let i = fx_pixel(pos);
    let a = fx_load0(i, EDGE_TRANSPARENT);
    let b = fx_load1(i, EDGE_TRANSPARENT);
    return work(a + (b - a) * select(0.0, (size - P.low) / (P.high - P.low), P.high > P.low));
}
