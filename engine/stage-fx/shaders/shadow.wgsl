struct Params {
    color: vec4f,
    offset: vec2f,
    mode: u32,  // how the shadow blends with t3, the picture behind the layer; 0: not at all
    only: u32,
    knockout: u32,  // no shadow under the layer
    gain: f32,
}

// The colour of the shadow where there is something behind it.
fn on_backdrop(i: vec2i) -> vec3f {
    if P.mode == 0u { return P.color.rgb; }
    let k = fx_load3(i, EDGE_CLAMP);
    if k.a <= 0.0 { return P.color.rgb; }
    return mix(P.color.rgb, design_blend(P.mode, k.rgb / k.a, P.color.rgb), min(k.a, 1.0));
}

// t1 is the soft silhouette before it is moved, and t2 the picture that casts the shadow.
@fragment fn shadow(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    var s = fx_at1(fx_center(pos) - P.offset, EDGE_TRANSPARENT).a * P.color.a;
    if P.knockout == 1u { s *= 1.0 - fx_sat(fx_load2(i, EDGE_TRANSPARENT).a * P.gain); }
    let fallen = fx_premul(on_backdrop(i), s);
    if P.only == 1u { return work(fallen); }
    let c = fx_load0(i, EDGE_TRANSPARENT);
    return work(c + fallen * (1.0 - c.a));
}
