struct Grid {
    axes: vec4f,
    offset: vec2f,
    origin: vec2i,
    taps: vec2u,
    shift: vec2i,
}
@group(0) @binding(0) var<uniform> p: Grid;
@group(0) @binding(1) var src: texture_2d<f32>;

@fragment fn grid(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2i(at.xy);
    if p.taps.x == 0u {
        return work(textureLoad(src, clamp(i + p.shift, vec2i(0), vec2i(textureDimensions(src)) - 1), 0));
    }
    let pixel = vec2f(i + p.origin) + 0.5;
    let center = p.axes.xy * pixel.x + p.axes.zw * pixel.y + p.offset;
    if all(p.taps == vec2u(1u)) { return work(sample_pixel(src, center)); }
    var sum = vec4f(0.0);
    for (var y = 0u; y < p.taps.y; y++) {
        for (var x = 0u; x < p.taps.x; x++) {
            let d = (vec2f(f32(x), f32(y)) + 0.5) / vec2f(p.taps) - 0.5;
            sum += sample_pixel(src, center + p.axes.xy * d.x + p.axes.zw * d.y);
        }
    }
    return work(sum / f32(p.taps.x * p.taps.y));
}
