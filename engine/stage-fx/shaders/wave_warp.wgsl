struct Params {
    axis: vec2f,  // the direction of the wave
    amplitude: f32,
    frequency: f32,
    phase: f32,
    repeat_edge: u32,
}

@fragment fn wave_warp(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_center(pos);
    let away = P.amplitude * fx_sin(dot(p, P.axis) * P.frequency - P.phase);
    let normal = vec2f(-P.axis.y, P.axis.x);
    return work(fx_at0(p - normal * away, select(EDGE_TRANSPARENT, EDGE_CLAMP, P.repeat_edge != 0u)));
}
