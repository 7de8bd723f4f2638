struct Params {
    mode: u32,  // 0: mean, 1: add, 2: screen
}

// t0 is the picture blurred along x, and t1 along y.
@fragment fn cross_blur(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let h = fx_load0(i, EDGE_TRANSPARENT);
    let v = fx_load1(i, EDGE_TRANSPARENT);
    switch P.mode {
        case 1u: { return work(vec4f(h.rgb + v.rgb, h.a + v.a - h.a * v.a)); }
        case 2u: { return work(h + v - h * v); }
        default: { return work((h + v) * 0.5); }
    }
}
