import { expect, test } from 'vitest'
import { newClip } from '../scene/edits/media'
import { blank } from '../scene/opening'
import type { Clip, Scene } from '../scene/scene'
import { cameraWork, fitCameras } from './cameras'

const film = (start: number, end: number) => newClip('media', 'media-video', '', start, end)
const camera = (start: number, end: number) => newClip('camera', 'cam-orbit', '', start, end)
const scene = (...tracks: Clip[]): Scene => ({ ...blank(''), tracks })
const cameras = ({ tracks }: Scene) =>
  tracks.filter(({ kind }) => kind === 'camera').map(({ start_frame, end_frame }) => [start_frame, end_frame])

test.each([
  ['its shot', [camera(10, 80)], [[0, 100]]],
  ['both shots', [camera(90, 120)], [[0, 200]]],
  ['what another one leaves', [camera(10, 40), camera(50, 90)], [[0, 50], [50, 100]]], // prettier-ignore
])('a camera fits %s', (_, before, after) =>
  expect(cameras(fitCameras([])(scene(film(0, 100), film(100, 200), ...before)))).toEqual(after),
)

test('each shot gets a camera in place of those that were there', () => {
  const modules = [{ id: 'cam-push-in', title: '', default_params: {} }] as never
  const made = cameraWork([], modules)(scene(film(0, 100), film(100, 200), camera(0, 150)))
  expect(cameras(made)).toEqual([[0, 100], [100, 200]]) // prettier-ignore
})
