// A forest at night: the example that agents read first, also used by tests.
export const example = `{"format":1, "id":"5f0c1d2e3b4a49688776655443322110", "nodes":[
 {"id":"forest", "kind":"frame", "w":600, "h":840, "fills":[{"kind":"solid", "color":"#10352aff"}], "nodes":[
  {"id":"moon", "kind":"shape", "shape":"ellipse", "x":144, "y":134, "w":312, "h":312,
   "fills":[{"kind":"radial", "from":[0.5, 0.5], "to":[1, 0.5], "stops":[[0, "#ffe1d6ff"], [1, "#ffc2aeff"]]}],
   "strokes":[{"kind":"solid", "color":"#ffd9cbff", "width":10, "align":"inside"}],
   "effects":[{"kind":"drop_shadow", "color":"#ffc2ae73", "blur":64}],
   "motion":{"tracks":{"TRANSLATION_Y":[{"time":200, "value":300, "ease":"EASE_OUT"}, {"time":1800, "value":0}]}}},
  {"id":"hill", "kind":"group", "y":520, "pivot":[300, 160], "nodes":[
   {"id":"edge", "kind":"shape", "shape":"path", "mask":"alpha", "w":600, "h":320,
    "path":"M 0 60 Q 300 -60 600 60 L 600 320 L 0 320 Z", "fills":[{"kind":"solid"}]},
   {"id":"grass", "kind":"shape", "shape":"rect", "w":600, "h":320, "fills":[{"kind":"solid", "color":"#2e7a54ff"}]}]},
  {"id":"title", "kind":"text", "x":32, "y":664, "w":460, "h":144, "text":"여름밤 숲",
   "style":{"font.family":"Pretendard", "font.size":96, "text.box":"fixed"}, "fills":[{"kind":"solid", "color":"#f3e6d0ff"}],
   "ranges":[{"start":4, "end":5, "style":{"fill.color":"#ffc2aeff"}}],
   "motion":{"presets":[{"style":"TextStagger", "start":900, "duration":800}]}}]}]}`
