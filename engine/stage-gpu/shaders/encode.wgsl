// Converts the working picture to 8-bit sRGB.
struct Params {
    premul: f32,
    dither: f32,  // in steps of the target
    seed: u32,
    gamma: u32,  // the working space is sRGB-encoded already
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;

@fragment fn encode(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2u(at.xy);
    let c = textureLoad(src, i, 0);
    if c.a <= 0.0 { return vec4f(0.0); }
    var v = saturate(c.rgb / c.a);
    if p.gamma == 0u { v = srgb_encode(v); }
    let scale = select(1.0, c.a, p.premul > 0.0);
    // The same value for all channels, so that neutral colours stay neutral.
    let d = (noise(i.x ^ pcg(i.y ^ pcg(p.seed ^ 0x64697468u))) - 0.5) * p.dither / 255.0;
    return vec4f(clamp(v * scale + d, vec3f(0.0), vec3f(scale)), c.a);
}
