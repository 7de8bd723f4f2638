// a: amplitude (px), b: density, c: speed, d: sheen of the crests, color_a: their colour
fn effect(p: vec2f) -> vec4f {
  let uv = (p - ctx_origin()) / ctx_size();
  let side = min(min(uv.x, 1.0 - uv.x), min(uv.y, 1.0 - uv.y));
  // nothing at the border
  let fade = smoothstep(0.0, 0.16, side);
  let q = uv * P.b;
  let turn = ctx_time() * P.c * 0.5;
  let phase = q.x + 0.6 * sin(q.y + turn) - turn;
  let slope = vec2f(cos(phase), 0.6 * cos(phase) * cos(q.y + turn));
  let base = src_clamp(p + slope * P.a * fade);
  let crest = pow(max(cos(phase), 0.0), 12.0) * P.d;
  let shine = crest * min(abs(P.a) / 32.0, 1.0) * fade;
  let rgb = mix(base.rgb, P.color_a.rgb * base.a, clamp(shine, 0.0, 1.0));
  return vec4f(rgb, base.a);
}
