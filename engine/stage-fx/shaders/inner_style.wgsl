struct Params {
    color: vec4f,
    offset: vec2f,
    choke: f32,
    mode: u32,
    center: u32,  // from the middle outwards
    over: u32,    // drawn over the layer, even where the layer is half-transparent
    gain: f32,
}

fn blend(l: vec3f, e: vec3f) -> vec3f {
    switch P.mode {
        case 0u: { return e; }
        case 1u: { return l * e; }
        case 2u: { return l + e - l * e; }
        case 3u: { return l + e; }
        default: { return design_blend(P.mode - 100u, l, e); }
    }
}

// t1 is the soft silhouette before it is moved.
@fragment fn inner_style(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let inside = fx_at1(fx_center(pos) - P.offset, EDGE_TRANSPARENT).a;
    let edge = fx_sat((1.0 - inside) / max(1.0 - P.choke, 1.0 / 1024.0));
    let m = select(edge, 1.0 - edge, P.center == 1u) * P.color.a;
    let l = c.rgb / c.a;
    let blended = blend(l, P.color.rgb);
    if P.over == 1u {
        let s = m * fx_sat(c.a * P.gain);
        let laid = fx_premul(mix(P.color.rgb, blended, c.a), s) + c * (1.0 - s);
        return work(max(laid, vec4f(0.0)));
    }
    return work(fx_premul(max(mix(l, blended, m), vec3f(0.0)), c.a));
}
