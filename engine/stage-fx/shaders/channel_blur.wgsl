struct Params {
    none: vec4f,
}

// The colour of a single channel. If that channel's picture is nearly transparent here, uses the alpha
// channel's picture instead.
fn straight(c: vec4f, channel: u32, base: vec3f) -> f32 {
    return (c[channel] + base[channel] / 1024.0) / (c.a + 1.0 / 1024.0);
}

// One picture for each channel: red, green, blue, alpha.
@fragment fn channel_blur(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let a = fx_load3(i, EDGE_TRANSPARENT);
    if a.a <= 0.0 { return vec4f(0.0); }
    let base = a.rgb / a.a;
    let rgb = vec3f(straight(fx_load0(i, EDGE_TRANSPARENT), 0u, base),
                    straight(fx_load1(i, EDGE_TRANSPARENT), 1u, base),
                    straight(fx_load2(i, EDGE_TRANSPARENT), 2u, base));
    return work(vec4f(max(rgb, vec3f(0.0)) * a.a, a.a));
}
