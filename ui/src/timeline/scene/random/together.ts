// What stood together before an edit still does: titles, captions, sounds and effects with their pictures, and captions with
// what is said. This knows nothing of how time is opened and closed.
import type { Clip, Scene } from '../scene'
import { joined, type Stretch } from '../stretches'
import { lane, lanesIn, told, type Done } from './done'

const length = ({ start_frame, end_frame }: Clip) => end_frame - start_frame
const meets = (a: Clip, b: Clip) => a.start_frame < b.end_frame && b.start_frame < a.end_frame
const isWithin = (clip: Clip, { start_frame, end_frame }: Clip) =>
  start_frame <= clip.start_frame && clip.end_frame <= end_frame
const isSound = ({ kind }: Clip) => kind === 'audio'
const isCaption = ({ module_id }: Clip) => module_id === 'caption'
const isCard = (clip: Clip) =>
  ['media', 'ui-component', 'anim-plugin', 'three-3d'].includes(clip.kind) &&
  !isCaption(clip) &&
  !clip.params.ground &&
  !clip.params.brand_logo

function cardsOf({ tracks }: Scene): Clip[] {
  const all = tracks.filter(isCard)
  const end = Math.max(...all.map(({ end_frame }) => end_frame))
  const above = (clip: Clip) => all.filter(card => card.layer > clip.layer && isWithin(card, clip))
  const covered = (cards: readonly Clip[]) =>
    joined(cards.map(({ start_frame, end_frame }): Stretch => [start_frame, end_frame])).reduce(
      (sum, [from, to]) => sum + to - from,
      0,
    )
  // A background that lies under several cards carries nothing.
  const isGround = (clip: Clip) =>
    clip.kind !== 'media' && 2 * length(clip) > end && above(clip).length > 1 && 2 * covered(above(clip)) > length(clip)
  return all.every(isGround) ? all : all.filter(clip => !isGround(clip))
}
// Returns the clips that carry the film: the lowest lane with films or pictures, or else with cards, and whatever is seen
// where it has nothing.
function carrying(cards: readonly Clip[]): Clip[] {
  const films = cards.filter(({ kind }) => kind === 'media')
  const lowest = Math.min(...(films.length ? films : cards).map(({ layer }) => layer))
  const main = cards.filter(({ layer }) => layer === lowest)
  const others = cards.filter(card => card.layer !== lowest && !main.some(one => meets(one, card)))
  return [...main, ...others.filter(card => !cards.some(one => one.layer < card.layer && meets(one, card)))]
}

export function* parted({ before, after, trades, named: wanted }: Done): Generator<string> {
  const { tracks } = before
  // What a template has put into a section doesn't follow one of its clips to another.
  const isMade = tracks.some(({ screen_id }) => screen_id)
  if (!wanted || before.fps !== after.fps || (trades && isMade)) return
  const now = new Map(after.tracks.map(clip => [clip.id, clip]))
  const goesWith = (clip: Clip, other: Clip) => {
    const [a, b] = [now.get(clip.id), now.get(other.id)]
    if (!a || !b) return !a === !b
    // Its beginning or its end may have been cut off.
    const isSame = (edge: 'start_frame' | 'end_frame') => a[edge] - clip[edge] === b[edge] - other[edge]
    return isSame('start_frame') || isSame('end_frame')
  }
  const isWhole = (clip: Clip) => !now.has(clip.id) || length(now.get(clip.id)!) === length(clip)
  const end = Math.max(...tracks.map(clip => (isSound(clip) ? 0 : clip.end_frame)))
  // Music lies under most of the film, perhaps in pieces.
  const pieceOf = (clip: Clip) => `${lane(clip)} ${clip.params.media_id}`
  const lengths = new Map<string, number>()
  for (const clip of tracks.filter(isSound))
    lengths.set(
      pieceOf(clip),
      (lengths.get(pieceOf(clip)) ?? 0) + Math.max(0, Math.min(end, clip.end_frame) - clip.start_frame),
    )
  const isMusic = (clip: Clip) =>
    isSound(clip) &&
    !clip.link_id &&
    (clip.sound
      ? clip.sound.role === 'bgm'
      : clip.params.media_id === 'song' || 3 * lengths.get(pieceOf(clip))! > 2 * end)
  const heardUnder = (clip: Clip) => (isCaption(clip) ? tracks.filter(one => isSound(one) && meets(one, clip)) : [])
  const maySpeak = ({ sound, muted }: Clip) => !muted && (sound?.role ?? 'voice') === 'voice'
  const saidUnder = (clip: Clip) =>
    heardUnder(clip).filter(one => (clip.params.speech ? clip.params.speech === one.params.media_id : maySpeak(one)))
  // An edit may do anything with the clips that it is about, and their captions.
  const isNamed = (clip: Clip) => wanted.has(clip.id) || heardUnder(clip).some(({ id }) => wanted.has(id))
  const held = new Set(tracks.flatMap(({ locked, link_id }) => (locked && link_id ? link_id : [])))
  const isHeld = ({ locked, link_id }: Clip) => !!locked || (!!link_id && held.has(link_id))
  const free = tracks.filter(clip => !isNamed(clip) && !isHeld(clip) && !clip.params.ground)

  // Clips that aren't part of the story take along what follows in their own lane, and what is linked to that.
  const cards = cardsOf(before)
  const story = carrying(cards)
  const lanes = new Set(
    tracks.flatMap(clip =>
      wanted.has(clip.id) && (trades || !story.includes(clip)) ? [lane(clip), lane(now.get(clip.id) ?? clip)] : [],
    ),
  )
  const links = new Set(tracks.flatMap(clip => (clip.link_id && lanes.has(lane(clip)) ? clip.link_id : [])))
  const isApart = (clip: Clip, picture: Clip) =>
    lanes.has(lane(clip)) ||
    heardUnder(clip).some(one => lanes.has(lane(one))) ||
    (!!clip.link_id &&
      (links.has(clip.link_id) || tracks.some(one => one.link_id === clip.link_id && !isWithin(one, picture))))
  // A voice waits until the one before it has ended, with a pause of up to half a second.
  const waits = ({ id }: Clip) => {
    const is = now.get(id)
    const isShort = (pause: number) => pause >= 0 && pause <= Math.round(after.fps / 2)
    return !!is && isSound(is) && after.tracks.some(one => isSound(one) && isShort(is.start_frame - one.end_frame))
  }
  const place = (clip: Clip) => (now.has(clip.id) ? `is at ${now.get(clip.id)!.start_frame} now` : 'has gone')
  const isSaid = (clip: Clip) => !!clip.params.speech || heardUnder(clip).length > 0
  // A sound that was split goes with the picture that most of it is over.
  const isPiece = (clip: Clip) =>
    isSound(clip) &&
    tracks.some(
      one =>
        one !== clip &&
        pieceOf(one) === pieceOf(clip) &&
        (one.start_frame === clip.end_frame || one.end_frame === clip.start_frame),
    )
  for (const clip of free.filter(clip => !isMusic(clip) && !isSaid(clip) && !waits(clip) && !isPiece(clip))) {
    // If it was over several pictures, it may go with any of them.
    const under = cards.filter(card => (isSound(clip) || card.layer < clip.layer) && isWithin(clip, card))
    const picture = under.find(one => story.includes(one) && free.includes(one) && isWhole(one))
    if (picture && !isApart(clip, picture) && !under.some(one => wanted.has(one.id) || goesWith(clip, one)))
      yield `${told(clip)} ${place(clip)}, but ${told(picture)}, with which it was seen, ${place(picture)}`
  }
  const isLinked = ({ link_id, params }: Clip) =>
    !!link_id && tracks.some(one => one.link_id === link_id && one.params.media_id !== params.media_id)
  for (const caption of free) {
    const [voice, other] = saidUnder(caption)
    if (
      !voice ||
      other ||
      isMusic(voice) ||
      caption.link_id ||
      isLinked(voice) ||
      !free.includes(voice) ||
      !now.has(voice.id) ||
      !isWhole(voice) ||
      !isWithin(caption, voice)
    )
      continue
    if (!goesWith(caption, voice) && !lanes.has(lane(caption)))
      yield `${told(caption)} ${place(caption)}, but ${told(voice)}, which says it, ${place(voice)}`
  }

  for (const [name, clips] of lanesIn(before)) {
    if (lanes.has(name)) continue
    // What belongs to sounds can't always stay beside each other, and what is locked may be in the way.
    const own = clips.filter(clip => free.includes(clip) && !(isSound(clip) && clip.link_id) && !isSaid(clip))
    const left = own.flatMap(({ id }) => now.get(id) ?? [])
    const hasRoom = left.every((clip, at) => left.slice(at + 1).every(one => !meets(one, clip)))
    const isFree = !clips.some(clip => isHeld(clip) || (clip.link_id && clip.kind !== 'media'))
    if (new Set(left.map(lane)).size > 1 && hasRoom && isFree && !trades && !isMade)
      yield `the clips of ${name} are in several lanes now`
  }
}
