// Cameras that move closer or further away.
import { number, percent, toggle } from '../module'
import { camera, depth, pace, point, seconds, zoom } from './camera'

export const closer = [
  camera({
    id: 'cam-push-in',
    title: '밀어 들어가기',
    description: '한곳으로 천천히 다가갑니다',
    visual_trigger: '중요한 말이 나올 때, 마음을 모을 때',
    tags: ['zoom', 'dolly'],
    fields: [zoom(116), ...point, pace(), depth()],
    pose: `return { ...toward((params.zoom / 100) ** pace(progress)), depth: params.depth / 100 };`,
  }),
  camera({
    id: 'cam-pull-out',
    title: '뒤로 빠지기',
    description: '가까이에서 물러나며 전체를 보여 줍니다',
    visual_trigger: '어디인지 밝힐 때, 끝맺을 때',
    tags: ['zoom', 'dolly'],
    fields: [zoom(124), ...point, pace('끝에 천천히'), depth()],
    pose: `return { ...toward((params.zoom / 100) ** (1 - pace(progress))), depth: params.depth / 100 };`,
  }),
  camera({
    id: 'cam-punch-in',
    title: '툭 다가서기',
    description: '한순간에 가까워졌다가 그대로 머무릅니다',
    visual_trigger: '박자에 맞춘 강조, 웃긴 대목',
    tags: ['zoom', 'jump'],
    fields: [
      zoom(122),
      ...point,
      seconds('at', '다가설 때', 0),
      seconds('time', '걸리는 시간', 0.16),
      toggle('returns', '끝에 돌아오기', true),
    ],
    pose: `
const left = 1 - part(t, params.at, params.time), there = 1 + 2.2 * -(left ** 3) + 1.2 * left * left;
const k = there * (params.returns ? 1 - part(t, length - params.time, params.time) ** 2 : 1);
return { ...toward((params.zoom / 100) ** k), motion: 0.5 };`,
  }),
  camera({
    id: 'cam-crash-zoom',
    title: '돌진',
    description: '점점 빠르게 달려들어 부딪히듯 멈추고 흔들립니다',
    visual_trigger: '놀람, 반전, 큰 소리',
    tags: ['fast'],
    fields: [
      zoom(190),
      ...point,
      seconds('at', '달려들 때', 0.2),
      seconds('time', '걸리는 시간', 0.45),
      percent('shake', '멈출 때 흔들림', 50),
    ],
    pose: `
const k = part(t, params.at, params.time), since = t - params.at - params.time;
const hit = since < 0 ? 0 : Math.exp(-since * 7) * params.shake / 100 * unit * 3;
const pose = toward((params.zoom / 100) ** (k * k * k));
pose.x += Math.sin(since * 61) * hit;
pose.y += Math.cos(since * 47) * hit;
return { ...pose, blur: k < 1 ? k ** 6 * unit * 0.5 : 0, motion: 0.8, cover: host.cover(pose) };`,
  }),
  camera({
    id: 'cam-ken-burns',
    title: '사진 훑기',
    description: '한곳에서 다른 곳으로 고르게 옮겨 가며 크기도 바뀝니다',
    visual_trigger: '움직이지 않는 사진, 옛이야기',
    tags: ['photo', 'pan', 'zoom'],
    fields: [
      number('fromZoom', '처음 크기', 112, [100, 400], '%'),
      percent('fromX', '처음 가로', 35),
      percent('fromY', '처음 세로', 45),
      number('toZoom', '끝 크기', 130, [100, 400], '%'),
      percent('toX', '끝 가로', 65),
      percent('toY', '끝 세로', 55),
      pace('고르게'),
    ],
    pose: `
const from = look(params.fromX, params.fromY, params.fromZoom / 100), to = look(params.toX, params.toY, params.toZoom / 100);
return mix(from, to, pace(progress));`,
  }),
  camera({
    id: 'cam-target',
    title: '한곳 보기',
    description: '고른 곳을 가운데 놓고 다가갔다가 돌아옵니다',
    visual_trigger: '버튼이나 얼굴, 지도의 한 점을 짚을 때',
    tags: ['focus', 'look', 'at'],
    fields: [
      zoom(170),
      ...point,
      seconds('at', '다가설 때', 0.3),
      seconds('time', '걸리는 시간', 0.8),
      toggle('returns', '끝에 돌아오기', true),
    ],
    pose: `
const there = both(part(t, params.at, params.time)), gone = params.returns ? both(part(t, length - params.time, params.time)) : 0;
return { ...mix(look(50, 50, 1), look(params.x, params.y, params.zoom / 100), there * (1 - gone)), motion: 0.3 };`,
  }),
]
