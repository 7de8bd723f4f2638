struct Params {
    block: vec2i,   // texels per block
    origin: vec2i,  // where the first block begins
}

// Averages the texels of a block. Blocks at the right and lower edge have fewer.
@fragment fn average(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let first = fx_pixel(pos) * P.block - H.src[0].xy;
    let end = min(first + P.block, H.src[0].zw);
    var total = vec4f(0.0);
    for (var y = first.y; y < end.y; y++) {
        for (var x = first.x; x < end.x; x++) {
            total += textureLoad(t0, vec2i(x, y), 0);
        }
    }
    let count = end - first;
    return work(total / f32(count.x * count.y));
}

@fragment fn expand_blocks(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    return work(fx_load0((fx_pixel(pos) - P.origin) / P.block, EDGE_TRANSPARENT));
}
