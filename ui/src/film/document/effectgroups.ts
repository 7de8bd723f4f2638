// Groups effects by purpose for lists. They can also be found by their English names.
const groups: [name: string, kinds: RegExp][] = [
  ['흐림', /blur/],
  ['빛과 그림자', /glow|shadow|light|bevel/],
  ['색과 질감', /contrast|adjust|sharpen|unsharp|noise|texture|mosaic/],
  ['일렁임과 유리', /^(wave|liquid)/],
  ['재질', /^material/],
  ['마스크', /^path_mask/],
  ['입자', /^sim/],
  ['점과 선', /^cloud/],
]
export const groupNames = groups.map(([name]) => name)
export const groupOf = (kind: string) => groups.find(([, kinds]) => kinds.test(kind))?.[0] ?? '그 밖에'
export const englishName = (kind: string) => kind.replaceAll('_', ' ')
