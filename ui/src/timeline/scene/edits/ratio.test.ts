import { expect, test } from 'vitest'
import { withLogo } from '../../../brand/logo'
import { transformAt } from '../../../frames/player/transform'
import { blank } from '../opening'
import type { Clip, Edit, Scene } from '../scene'
import { apart, type Places, type Rect } from './apart'
import { split, trim } from './cut'
import { settled } from './length'
import { newClip } from './media'
import { placeClips } from './place'
import { cropOf, setCrop, setFit, setSize, visibleRect } from './part'
import { reshape, sizeFor, type Filling } from './ratio'
import { remove } from './remove'
import { reorder } from './reorder'
import { ramps, setSpeed } from './speed'

const film = { width: 1920, height: 1080 }
const photo = { width: 800, height: 800 }
const clip = (id: string, params = {}, more: Partial<Clip> = {}): Clip => ({
  ...newClip('ui-component', 'words', id, 0, 90),
  id,
  params,
  ...more,
})
const media = (id: string, more: Partial<Clip> = {}) =>
  clip(id, { media_id: id }, { kind: 'media', module_id: 'media', ...more })

// Imitates how modules lay out text: it is as wide as necessary and breaks at the edge of the picture. `at` is its
// place in the picture, from 0 to 1.
function places(scene: Scene): Places {
  const { width, height } = scene
  const unit = Math.min(width, height) / 100
  return new Map(
    scene.tracks.flatMap((clip): [string, Rect][] => {
      if (clip.look) return [[clip.id, visibleRect(clip, scene, photo)]]
      const { x, y, scaleX, widthPct, heightPct } = transformAt(clip, 45)
      let box = [(width * widthPct) / 100, (height * heightPct) / 100] as const
      let middle = [width / 2, height / 2] as const
      if (clip.params.size) {
        const [wide, high] = clip.params.size as [number, number]
        const [across, down] = clip.params.at as [number, number]
        const fits = Math.min(wide * unit, width - 12 * unit)
        box = [fits, (high * unit * wide * unit) / fits]
        middle = [
          6 * unit + fits / 2 + (width - 12 * unit - fits) * across,
          6 * unit + box[1] / 2 + (height - 12 * unit - box[1]) * down,
        ]
      }
      const [cx, cy] = [0, 1].map(side => {
        const all = side ? height : width
        return all / 2 + (side ? y : x) + (middle[side]! - all / 2) * scaleX
      }) as [number, number]
      const [half, tall] = [(box[0] * scaleX) / 2, (box[1] * scaleX) / 2]
      return [[clip.id, { left: cx - half, right: cx + half, top: cy - tall, bottom: cy + tall }]]
    }),
  )
}
const into = (scene: Scene, ratio: string, filling?: Filling) => {
  const next = reshape(sizeFor(ratio, scene)!, clip => (clip.id === 'film' ? film : photo), filling)(scene)
  return apart(scene, places(scene), next, places(next))
}

const wide = withLogo(
  {
    ...blank('넓은 영상'),
    total_frames: 90,
    tracks: [
      media('film', { layer: 1 }),
      clip('title', { size: [120, 14], at: [0, 0.12] }),
      clip('story', { size: [60, 30], at: [0, 0.6] }),
      media('portrait', { locked: true, transform: { x: 440, y: 80, scaleX: 0.5, scaleY: 0.5 } }),
      clip('card', { size: [50, 16], at: [0, 1] }),
      clip('on card', { size: [40, 8], at: [0.04, 0.95] }),
      clip('later', { size: [160, 40], at: [0.5, 0.5] }, { start_frame: 90, end_frame: 180 }),
    ],
  },
  { media_id: 'logo', width: 100, height: 100 },
  'right-top',
)

test.each(['9:16', '1:1', '16:9', '4:5', '1080x1440'])('in %s all words and pictures are inside and apart', ratio => {
  const next = into(wide, ratio)
  const at = places(next)
  const seen = next.tracks.filter(clip => clip.id !== 'film' && !clip.params.ground)
  for (const one of seen) {
    const { left, top, right, bottom } = at.get(one.id)!
    expect(Math.min(left, top, next.width - right, next.height - bottom), `${one.id} lies inside`).toBeGreaterThan(10)
    for (const other of seen) {
      if (one === other || one.end_frame <= other.start_frame || other.end_frame <= one.start_frame) continue
      if ([one, other].every(({ id }) => id.endsWith('card'))) continue
      const rect = at.get(other.id)!
      const across = Math.min(right, rect.right) - Math.max(left, rect.left)
      const down = Math.min(bottom, rect.bottom) - Math.max(top, rect.top)
      expect(Math.min(across, down), `${one.id} lies beside ${other.id}`).toBeLessThanOrEqual(1)
    }
  }
  const [card, on] = [at.get('card')!, at.get('on card')!]
  expect(on.left >= card.left - 8 && on.right <= card.right + 8 && on.bottom <= card.bottom + 8).toBe(true)
  if (ratio === '16:9')
    expect(next.tracks).toEqual(wide.tracks.map(clip => (clip.id === 'film' ? expect.anything() : clip)))
})

test.each(['9:16', '1:1', '4:5'])('a cropped picture keeps what is seen of it beside the words in %s', ratio => {
  const words = clip('words', { size: [70, 24], at: [0, 0.5] })
  const scene = { ...blank(''), total_frames: 90, tracks: [media('half', { look: { cropL: 52 } }), words] }
  const next = into(scene, ratio)
  const [picture, text] = ['half', 'words'].map(id => places(next).get(id)!) as [Rect, Rect]
  expect(Math.min(picture.left, picture.top, next.width - picture.right, next.height - picture.bottom)).toBeGreaterThan(
    -1,
  )
  const across = Math.min(picture.right, text.right) - Math.max(picture.left, text.left)
  const down = Math.min(picture.bottom, text.bottom) - Math.max(picture.top, text.top)
  expect(Math.min(across, down)).toBeLessThanOrEqual(1)
  const form = ({ left, right, top, bottom }: Rect) => (right - left) / (bottom - top)
  expect(form(picture)).toBeCloseTo(form(places(scene).get('half')!), 2)
})

test('a crop takes its part of the picture, not of the empty room beside it', () => {
  const scene = { ...blank(''), tracks: [media('square')] }
  const next = setCrop(['square'], 'cropL', 20, () => photo)(scene)
  const [before, after] = [scene, next].map(({ tracks }) => visibleRect(tracks[0]!, film, photo)) as [Rect, Rect]
  expect(after).toEqual({ ...before, left: expect.closeTo(before.left + 0.2 * film.height) })
  expect(cropOf('cropL', next.tracks[0]!, film, photo)).toBeCloseTo(20)
})

test('where a picture lies elsewhere in its box, the same part of it stays cropped', () => {
  const slide = { width: 2100, height: 1400 }
  const sizeOf = () => slide
  const scene = ['cropL', 'cropR', 'cropT', 'cropB'].reduce<Scene>(
    (scene, side) => setCrop(['slide'], side as 'cropL', 2, sizeOf)(scene),
    { ...blank(''), tracks: [media('slide')] },
  )
  const to = { width: 1440, height: 1080 }
  const edits = { copy: reshape(to, sizeOf), size: setSize(to, sizeOf), fit: setFit(['slide'], 'cover', sizeOf) }
  for (const [name, edit] of Object.entries(edits)) {
    const next = edit(scene)
    const [clip] = next.tracks as [Clip]
    for (const side of ['cropL', 'cropT'] as const) expect(cropOf(side, clip, next, slide), name).toBeCloseTo(2)
    const { left, right } = visibleRect(clip, next, slide)
    expect(right - left, name).toBeCloseTo(next.width * 0.96)
  }
})

test.each(['9:16', '1:1', '4:5'])('the halves of a split screen lie apart and in the middle of %s', ratio => {
  for (const [scale, crop] of [
    [0.5, 0],
    [1, 0],
    [1, 20],
  ] as const) {
    const look = { cropL: crop, cropR: crop }
    const half = (x: number) => media(`${x}`, { look, transform: { x, scaleX: scale, scaleY: scale } })
    const next = into({ ...blank(''), total_frames: 90, tracks: [half(-520), half(520)] }, ratio)
    const [one, two] = ['-520', '520'].map(id => places(next).get(id)!) as [Rect, Rect]
    expect(Math.max(two.left - one.right, two.top - one.bottom)).toBeGreaterThan(0)
    const [left, right] = [Math.min(one.left, two.left), Math.max(one.right, two.right)]
    expect(left + right).toBeCloseTo(next.width, 0)
    expect(Math.abs(one.top + two.bottom - next.height)).toBeLessThan(next.height * 0.07) // apps cover more below
  }
})

test('films cover the picture as long as half of them is seen, else they lie on a blurred ground, which goes again', () => {
  const fits = (scene: Scene) =>
    scene.tracks
      .filter(({ kind, label }) => kind === 'media' && label.startsWith('film'))
      .map(({ params }) => params.fit)
  const tall = into(wide, '9:16')
  expect([fits(tall), fits(into(wide, '1:1')), fits(into(tall, '16:9'))]).toEqual([
    ['cover', 'contain'],
    ['cover'],
    ['cover'],
  ])
  expect([fits(into(wide, '9:16', 'cover')), fits(into(wide, '9:16', 'fit'))]).toEqual([['cover'], ['contain']])
  expect([tall, into(tall, '4:5', 'blur')].map(({ tracks }) => tracks[0]!.layer)).toEqual([0, 0])
})

test.each(['9:16', '16:9', '1:1', '4:5'])(
  'what filled an upright picture still just does in %s, with the same subject',
  ratio => {
    const scale = { scaleX: 3.17, scaleY: 3.17 } // of a film that was enlarged by hand
    const keys = [0, 90].map((frame): Clip['keyframes'][0] => ({ frame, prop: 'x', value: frame ? -1100 : 900 }))
    const fill = { media_id: 'film', fit: 'cover' }
    const clips = [
      media('by hand', { transform: { ...scale, x: 700 } }),
      media('keyed', { transform: scale, keyframes: keys }),
      media('chosen', { transform: { x: -800 }, params: { ...fill, whole: true } }),
      media('middle', { params: fill }),
    ]
    const tall = { ...blank('', 1080, 1920), tracks: clips }
    const ids = clips.map(({ id }) => id)
    const edit = ratio === '9:16' ? setFit(ids, 'cover', () => film) : reshape(sizeFor(ratio, tall)!, () => film)
    const next = edit(tall)
    const seen = (scene: Scene, clip: Clip, frame: number) => {
      const whole = { ...clip, params: { ...clip.params, whole: true } }
      const { left, right, top, bottom } = visibleRect(whole, scene, film, frame)
      const [width, height] = [right - left, bottom - top]
      return { at: (scene.width / 2 - left) / width, part: scene.width / width, tall: scene.height / height }
    }
    expect(next.tracks).toHaveLength(clips.length)
    for (const [index, clip] of clips.entries())
      for (const frame of [0, 90]) {
        const [old, now] = [seen(tall, clip, frame), seen(next, next.tracks[index]!, frame)]
        expect(next.tracks[index]!.params.fit).toBe('cover')
        expect(Math.max(now.part, now.tall), clip.id).toBeCloseTo(1, 2)
        const nearest = Math.min(1 - now.part / 2, Math.max(now.part / 2, old.at))
        expect(now.at, clip.id).toBeCloseTo(nearest, 2)
      }
  },
)

test('a zoom into a film aims at the same detail on a blurred background', () => {
  const key = (prop: 'scale' | 'x' | 'y', frame: number, value: number) => ({ prop, frame, value })
  const still = [key('scale', 0, 1), key('x', 0, 0), key('y', 0, 0)]
  const near = [key('scale', 60, 3), key('x', 60, -1260), key('y', 60, -1060)]
  const scene = { ...blank(''), tracks: [media('film', { keyframes: [...still, ...near] })] }
  const next = reshape({ width: 1080, height: 1920 }, () => film, 'blur')(scene)
  const detail = ({ width, height, tracks }: Scene, frame: number) => {
    const zoomed = tracks.find(({ params }) => !params.ground)!
    const { left, right, top, bottom } = visibleRect(zoomed, { width, height }, film, frame)
    return [(width / 2 - left) / (right - left), (height / 2 - top) / (bottom - top)].map(part => part.toFixed(2))
  }
  for (const frame of [0, 60]) expect(detail(next, frame)).toEqual(detail(scene, frame))
})

test('a logo that is seen whole still is', () => {
  const tall = { ...blank('', 1080, 1920), tracks: [media('logo')] }
  const next = reshape({ width: 1920, height: 1080 }, () => photo)(tall)
  expect(next.tracks.map(clip => visibleRect(clip, next, photo))).toEqual([
    { left: 420, right: 1500, top: 0, bottom: 1080 },
  ])
})

test('a blurred ground plays what its film plays, whatever is done to that', () => {
  const part = (id: string, start_frame: number, end_frame: number) =>
    media(id, { start_frame, end_frame, source_offset: 1, source_span: (end_frame - start_frame) / wide.fps })
  const two = { ...wide, tracks: [part('a', 0, 120), part('b', 120, 300)] }
  const tall = reshape({ width: 1080, height: 1920 }, () => ({ width: 1920, height: 1080 }), 'blur')(two)
  const edits: Edit[] = [
    setSpeed(['a'], { speed: 0.5 }),
    setSpeed(['b'], { reverse: true }),
    setSpeed(['a'], { ramp: ramps.hero!.points }),
    trim('a', { edge: 'end', by: -40, ripple: true }, () => 20),
    trim('b', { edge: 'start', by: 30 }, () => 20),
    split(['b'], 200),
    reorder(['b'], 0),
    remove(['a'], { ripple: true }),
    placeClips([part('new', 60, 90)], 'overwrite'),
  ]
  const plays = ({ start_frame, end_frame, source_offset, source_span, params }: Clip) =>
    JSON.stringify([start_frame, end_frame, source_offset, source_span, params.speed, params.reverse, params.ramp])
  for (const edit of edits) {
    const { tracks } = settled(tall, edit(tall))
    const [grounds, films] = [true, false].map(is =>
      tracks
        .filter(({ id, params }) => id !== 'new' && !!params.ground === is)
        .map(plays)
        .sort(),
    )
    expect(grounds).toEqual(films)
  }
})

test('only forms that films can have', () => {
  const sizes = ['9:16', '4:5', '1080x1441', '0:1', '99:1', '16', '9x9'].map(ratio => sizeFor(ratio, film))
  expect(sizes.map(size => size && `${size.width} ${size.height}`)).toEqual([
    '1080 1920',
    '1080 1350',
    '1080 1442',
    null,
    null,
    null,
    null,
  ])
})

test('a shape that reaches from edge to edge still does', () => {
  const shape = (width: number, height: number) => clip('shape', { width, height }, { module_id: 'basic-shape' })
  const tall = { ...blank('', 1080, 1920), tracks: [shape(100, 177.8), shape(100, 2), shape(40, 40)] }
  const { tracks } = reshape({ width: 1920, height: 1080 }, () => undefined)(tall)
  expect(tracks.map(({ params }) => [params.width, params.height])).toEqual([
    [177.8, 100],
    [177.8, 2],
    [40, 40],
  ])
})
