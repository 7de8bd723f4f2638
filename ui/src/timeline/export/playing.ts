// Runs in an exported HTML file, as its text: so it names nothing but what it is given.
import type { Mount } from '../../frames/player/protocol'
import type { AudioClip } from '../scene/soundplan'

export interface Film {
  page: string // the frame's
  mount: Mount
  sounds: AudioClip[]
  files: Record<string, string> // what they are heard from and nothing shows, as data
}

// A press plays and pauses; at its end the film begins anew.
export function playFilm({ page, mount, sounds, files }: Film) {
  const frame = document.createElement('iframe'),
    button = document.querySelector('button')!,
    { width, height, fps, total_frames, background_color } = mount.scene,
    { port1: port, port2 } = new MessageChannel()
  const fit = () => {
    frame.style.transform = `translate(-50%, -50%) scale(${Math.min(innerWidth / width, innerHeight / height)})`
  }
  Object.assign(frame.style, { width: `${width}px`, height: `${height}px`, background: background_color })
  addEventListener('resize', fit)
  fit()

  const waiting = new Map<number, () => void>()
  let asked = 0
  port.onmessage = ({ data }) => {
    waiting.get(data.id)?.()
    waiting.delete(data.id)
  }
  const ask = (question: object) =>
    new Promise<void>(done => {
      waiting.set(++asked, done)
      port.postMessage({ ...question, id: asked })
    })

  let audio: AudioContext | undefined
  let heard: AudioBufferSourceNode[] = []
  const buffers = new Map<string, AudioBuffer>()
  async function load(context: AudioContext) {
    for (const id of new Set(sounds.map(clip => clip.media_id))) {
      const bytes = await (await fetch(files[id] ?? mount.media[id]!.url)).arrayBuffer()
      await context.decodeAudioData(bytes).then(
        buffer => buffers.set(id, buffer),
        () => {}, // the film goes on without it
      )
    }
  }
  function backwards(buffer: AudioBuffer, context: AudioContext) {
    const turned = context.createBuffer(buffer.numberOfChannels, buffer.length, buffer.sampleRate)
    for (let channel = 0; channel < buffer.numberOfChannels; channel++)
      turned.copyToChannel(buffer.getChannelData(channel).slice().reverse(), channel)
    return turned
  }
  function sound(context: AudioContext, from: number) {
    const begun = context.currentTime
    for (const clip of sounds) {
      const buffer = buffers.get(clip.media_id),
        length = clip.source_len / clip.speed,
        late = Math.max(0, from - clip.at)
      if (!buffer || late >= length) continue
      const source = context.createBufferSource(),
        volume = context.createGain(),
        start = begun + Math.max(0, clip.at - from)
      source.buffer = clip.reverse ? backwards(buffer, context) : buffer
      source.playbackRate.value = clip.speed
      volume.gain.value = clip.volume * (clip.gain[0]?.[1] ?? 1)
      for (const [time, factor] of clip.gain)
        volume.gain.linearRampToValueAtTime(clip.volume * factor, Math.max(begun, begun + clip.at + time - from))
      source.connect(volume).connect(context.destination)
      const offset = clip.reverse ? buffer.duration - clip.source_in - clip.source_len : clip.source_in
      source.start(start, Math.max(0, offset + late * clip.speed), (length - late) * clip.speed)
      heard.push(source)
    }
  }

  let at = 0, // seconds
    playing = false
  async function stand() {
    const frame = Math.floor(at * fps)
    await ask({ draw: { frame, speed: 0 } })
    void ask({ ready: { frame } })
  }
  async function play() {
    playing = true
    if (!audio) await load((audio = new AudioContext()))
    await audio.resume()
    const from = at,
      begun = audio.currentTime
    sound(audio, from)
    while (playing) {
      at = from + audio.currentTime - begun
      if (at * fps >= total_frames) {
        pause()
        at = 0
        break
      }
      await ask({ draw: { frame: at * fps, speed: 1 } })
      await new Promise(requestAnimationFrame)
    }
    await stand()
  }
  function pause() {
    playing = false
    for (const source of heard) source.stop()
    heard = []
  }
  button.onclick = () => (playing ? pause() : void play())

  const open = async () => {
    frame.contentWindow!.postMessage('html-port', '*', [port2])
    await ask({ mount })
    await stand()
    document.documentElement.dataset.ready = ''
  }
  // Made here, for in a large file one that stood before this script would have loaded long ago.
  frame.onload = () => void open()
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.srcdoc = page
  document.body.prepend(frame)
}
