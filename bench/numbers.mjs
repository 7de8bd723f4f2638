// Makes recordings whose pictures contain their own numbers, and reads the numbers again from a display. The sound is
// played by a virtual sound card.
import { execFileSync, spawn } from 'node:child_process'
import { readFileSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const bits = 16 // the upper two are the recording's index
const rate = 30

// Encodes like a camera: with seconds between keyframes, and pictures that refer to later ones.
export async function numbered(path, recording, seconds) {
  const cells = `-f rawvideo -pix_fmt gray -video_size ${bits}x2 -framerate ${rate} -i -`
  const ground = `-f lavfi -i gradients=size=1920x1080:rate=${rate}:duration=${seconds}:speed=0.01:n=6:seed=${recording + 3}`
  const filter = `[0]noise=alls=24:allf=t[grain];[1]scale=960:120:flags=neighbor[cells];[grain][cells]overlay=480:480:shortest=1,format=yuv420p`
  const code = `-c:v libx264 -preset veryfast -b:v 12M -g 250 -bf 3 -movflags +faststart`
  const maker = spawn(
    'ffmpeg',
    [...`-v error ${ground} ${cells} -filter_complex`.split(' '), filter, ...code.split(' '), path],
    {
      stdio: ['pipe', 'inherit', 'inherit'],
    },
  )
  for (let number = 0; number < seconds * rate; number++) {
    const value = number | (recording << 14)
    const row = on => Array.from({ length: bits }, (_, bit) => (((value >> bit) & 1) === on ? 235 : 16))
    if (!maker.stdin.write(Buffer.from([...row(1), ...row(0)])))
      await new Promise(done => maker.stdin.once('drain', done))
  }
  maker.stdin.end()
  await new Promise(done => maker.once('exit', done))
  return path
}
// Returns where the cells are on the screen when the picture is shown at this place.
export const cellsIn = ({ x, y, width, height }) => ({
  x: Math.round(x + width / 4),
  y: Math.round(y + (height * 4) / 9),
  width: Math.round(width / 4) * 2,
  height: Math.round(height / 18) * 2,
})

// The pitch of a tone that rises steadily, so that it reveals the time.
const pitch = second => 500 + 200 * second
export function rising(path, seconds) {
  const tone = `aevalsrc='0.3*sin(2*PI*(500*t+100*t*t))':s=48000:d=${seconds}`
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tone, path])
  return path
}

// Records what is seen, sixty times a second, and heard, until the returned function is called. Times are in ms.
export function watch({ folder, display, place: { x, y, width, height }, server }) {
  const [times, cells, heard, samples] = ['times', 'cells', 'heard', 'samples'].map(name => join(folder, name))
  const record = (options, filter, ends) => {
    const args = `-v fatal -y -copyts ${options} ${filter} ${ends}`.split(' ')
    const recorder = spawn('ffmpeg', args, {
      stdio: ['pipe', 'inherit', 'inherit'],
      env: { ...process.env, PULSE_SERVER: server },
    })
    return () => {
      recorder.stdin.write('q')
      return new Promise(done => recorder.once('exit', done))
    }
  }
  const stops = [
    record(
      `-f x11grab -draw_mouse 0 -framerate 60 -video_size ${width}x${height} -i ${display}+${x},${y}`,
      `-vf format=gray,scale=${bits * 4}:4:flags=area,signalstats,metadata=print:file=${times}`,
      `-fps_mode passthrough -enc_time_base -1 -pix_fmt gray -f rawvideo ${cells}`,
    ),
    record(
      '-f pulse -i silent.monitor -ac 1',
      `-af asetnsamples=n=480,astats=metadata=1:reset=1,ametadata=print:file=${heard}`,
      `-f s16le ${samples}`,
    ),
  ]
  return async function stop() {
    await Promise.all(stops.map(stop => stop()))
    const timesIn = (file, unit) =>
      [...readFileSync(file, 'utf8').matchAll(/pts:(\d+)/g)].map(([, time]) => (1000 * time) / unit)
    const shown = readCells(timesIn(times, 1e6), readFileSync(cells))
    const tone = readTone(timesIn(heard, 48000), readFileSync(samples))
    for (const file of [times, cells, heard, samples]) rmSync(file)
    return { shown, tone }
  }
}

// Returns null for numbers that can't be read because two pictures are blended.
function readCells(times, cells) {
  const width = bits * 4
  return times.slice(0, Math.floor(cells.length / (width * 4))).map((time, at) => {
    let value = 0
    let isClear = true
    for (let bit = 0; bit < bits; bit++) {
      const [up, low] = [0, 3].map(row => cells[(at * 4 + row) * width + bit * 4 + 1])
      if (Math.abs(up - low) < 100) isClear = false
      if (up > low) value |= 1 << bit
    }
    return { time, recording: isClear ? value >> 14 : null, number: isClear ? value & 0x3fff : null }
  })
}

// The samples are evenly spaced, but the times that the recorder gives them aren't.
function readTone(times, bytes) {
  const starts = times.map((time, at) => time - at * 10).sort((a, b) => a - b)
  const start = starts[starts.length >> 1]
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length >> 1)
  const heard = []
  const length = 1920
  for (let from = 0; from + length <= samples.length; from += 480) {
    const rises = []
    for (let at = from + 1; at < from + length; at++)
      if (samples[at - 1] < 0 && samples[at] >= 0) rises.push(at - samples[at] / (samples[at] - samples[at - 1]))
    const isLoud = samples.subarray(from, from + length).some(value => value > 2000)
    if (!isLoud || rises.length < 10) continue
    const [first, last] = [rises[0], rises.at(-1)]
    const second = ((48000 * (rises.length - 1)) / (last - first) - pitch(0)) / (pitch(1) - pitch(0))
    heard.push({ time: start + (first + last) / 2 / 48, second })
  }
  return heard
}

// Returns the processor time, in seconds, that a program and everything it started have used.
export function worked(pid) {
  const stat = id => {
    try {
      return readFileSync(`/proc/${id}/stat`, 'utf8').split(') ')[1].split(' ')
    } catch {
      return null // it has just ended
    }
  }
  const all = readdirSync('/proc').filter(name => /^\d+$/.test(name))
  const parents = new Map(all.map(id => [id, stat(id)?.[1]]))
  const isIts = id => id === `${pid}` || (parents.has(id) && isIts(parents.get(id)))
  return all
    .filter(isIts)
    .reduce((sum, id) => sum + (Number(stat(id)?.[11] ?? 0) + Number(stat(id)?.[12] ?? 0)) / 100, 0)
}
// Waits until the program has done nothing for three seconds, but at most a minute.
export async function atRest(pid) {
  for (let quiet = 0, left = 60; quiet < 3 && left > 0; --left) {
    const before = worked(pid)
    await sleep(1000)
    quiet = worked(pid) - before < 0.1 ? quiet + 1 : 0
  }
}
