// Measures how well picture and sound are synchronised, by recording the window's display and a virtual sound card with
// the same clock.
import { execFileSync, spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

export async function startCard(folder) {
  const card = spawn(
    'pulseaudio',
    [
      '-n',
      '--daemonize=no',
      '--exit-idle-time=-1',
      '--load=module-null-sink sink_name=silent',
      `--load=module-native-protocol-unix socket=${folder}/sound auth-anonymous=1`,
    ],
    { stdio: 'ignore', env: { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder } },
  )
  await sleep(1000)
  return { server: `unix:${folder}/sound`, stop: () => card.kill() }
}

// The film flashes at `x` and `y`, each time together with a click. Returns the ms between the two for every flash.
export function pictureAfterSound({ folder, display, x, y, server, seconds }) {
  const [seen, heard] = ['seen', 'heard'].map(name => join(folder, name))
  execFileSync(
    'ffmpeg',
    [
      '-v',
      'fatal',
      '-y',
      '-copyts',
      '-t',
      String(seconds),
      '-f',
      'x11grab',
      '-framerate',
      '60',
      '-video_size',
      '16x16',
      '-i',
      `${display}+${x},${y}`,
      '-t',
      String(seconds),
      '-f',
      'pulse',
      '-i',
      'silent.monitor',
      '-map',
      '0:v',
      '-vf',
      `signalstats,metadata=print:key=lavfi.signalstats.YAVG:file=${seen}`,
      '-fps_mode',
      'passthrough',
      '-f',
      'null',
      '-',
      '-map',
      '1:a',
      '-af',
      `asetnsamples=n=96,astats=metadata=1:reset=1,ametadata=print:key=lavfi.astats.Overall.Peak_level:file=${heard}`,
      '-f',
      'null',
      '-',
    ],
    { env: { ...process.env, PULSE_SERVER: server } },
  )
  const rows = (file, unit) =>
    [...readFileSync(file, 'utf8').matchAll(/pts:(\d+)[^\n]*\n[^=]*=(\S+)/g)].map(([, time, value]) => [
      time / unit,
      Number(value),
    ])
  // Returns the times at which a value rises above its limit.
  const rises = (rows, limit) =>
    rows.filter(([, value], at) => at && value > limit && !(rows[at - 1][1] > limit)).map(([time]) => time)
  // The samples of the sound are evenly spaced, but the times that the recorder gives them aren't.
  const sounds = rows(heard, 48000),
    length = 96 / 48000
  const starts = sounds.map(([time], at) => time - at * length).sort((a, b) => a - b)
  const start = starts[starts.length >> 1]
  const clicks = rises(
    sounds.map(([, value], at) => [start + at * length, value]),
    -20,
  )
  return rises(rows(seen, 1e6), 100)
    .filter(flash => flash > start + 0.1)
    .map(
      flash =>
        1000 *
        (flash - clicks.reduce((best, click) => (Math.abs(click - flash) < Math.abs(best - flash) ? click : best), 0)),
    )
}

// Returns how many pictures per second the display shows. At `x` and `y`, each is lighter or darker than the one
// before.
export function picturesShown({ folder, display, x, y, seconds }) {
  const file = join(folder, 'greys')
  const grab = `-f x11grab -framerate 60 -video_size 16x16 -t ${seconds}`.split(' ')
  const tell = `signalstats,metadata=print:key=lavfi.signalstats.YAVG:file=${file}`
  const ends = ['-vf', tell, '-fps_mode', 'passthrough', '-f', 'null', '-']
  execFileSync('ffmpeg', ['-v', 'fatal', '-y', ...grab, '-i', `${display}+${x},${y}`, ...ends])
  const greys = [...readFileSync(file, 'utf8').matchAll(/YAVG=(\S+)/g)].map(([, grey]) => Number(grey))
  return greys.filter((grey, at) => at && Math.abs(grey - greys[at - 1]) > 15).length / seconds
}
