// Cameras that move from place to place, and a handheld one.
import { choice, lines, number, percent } from '../module'
import { camera, depth, pace, seconds, zoom } from './camera'

const ways = choice('way', '쪽', ['오른쪽', '왼쪽', '위', '아래'])
const sides = `const [sideX, sideY] = { 오른쪽: [1, 0], 왼쪽: [-1, 0], 위: [0, -1], 아래: [0, 1] }[params.way] ?? [1, 0];`

export const travelling = [
  camera({
    id: 'cam-pan-tilt',
    title: '둘러보기',
    description: '한쪽 끝에서 다른 쪽 끝까지 고개를 돌려 봅니다',
    visual_trigger: '넓은 사진, 길게 늘어선 것',
    fields: [ways, zoom(125), pace(), depth(20)],
    pose: `
${sides}
const zoom = params.zoom / 100, k = (1 - 2 * pace(progress)) * (zoom - 1) / 2;
return { x: sideX * k * host.width, y: sideY * k * host.height, zoom, depth: params.depth / 100 };`,
  }),
  camera({
    id: 'cam-whip-pan',
    title: '휙 넘기기',
    description: '고개를 휙 돌리는 사이에 다음 장면으로 넘어갑니다. 자른 곳에 가운데를 맞추세요',
    visual_trigger: '장소나 때가 바뀔 때',
    tags: ['swish', 'fast'],
    fields: [ways, percent('distance', '움직이는 거리', 22, 50)],
    pose: `
${sides}
const away = (1 - Math.abs(2 * progress - 1)) ** 3 * params.distance / 100 * (progress < 0.5 ? -1 : 1);
const pose = { x: sideX * away * host.width, y: sideY * away * host.height };
return { ...pose, motion: 1, cover: host.cover(pose) };`,
  }),
  camera({
    id: 'cam-robo',
    title: '기계 팔',
    description: '정한 곳들을 차례로 빠르고 또렷하게 옮겨 다닙니다',
    visual_trigger: '설명서, 표나 화면의 여러 곳을 짚을 때',
    tags: ['robot', 'arm'],
    fields: [
      {
        ...lines('shots', '보는 곳', '50, 50, 100\n30, 40, 170\n70, 60, 170\n50, 50, 100'),
        description: '한 줄에 하나: 가로, 세로, 크기 %',
      },
      seconds('time', '옮기는 시간', 0.5),
    ],
    pose: `
const all = shots(), stay = length / Math.max(1, all.length), at = Math.min(all.length - 1, Math.floor(t / stay));
if (at < 0) return {};
return { ...mix(all[Math.max(0, at - 1)], all[at], both(part(t, at * stay, Math.min(params.time, stay)))), motion: 0.4 };`,
  }),
  camera({
    id: 'cam-multicam',
    title: '여러 대로',
    description: '여러 대로 찍은 듯 보는 곳이 툭툭 바뀝니다',
    visual_trigger: '한 사람이 길게 말할 때',
    tags: ['angle', 'switch'],
    fields: [
      {
        ...lines('shots', '보는 곳', '50, 50, 100\n50, 40, 135\n42, 42, 165'),
        description: '한 줄에 하나: 가로, 세로, 크기 %',
      },
      seconds('every', '바뀌는 사이', 1.6),
      percent('drift', '그사이 다가가기', 3, 20),
    ],
    pose: `
const all = shots(), every = Math.max(0.1, params.every), at = Math.floor(t / every + 1e-6);
if (!all.length) return {};
const shot = all[at % all.length], more = 1 + params.drift / 100 * (t / every - at);
return { x: shot.x * more, y: shot.y * more, zoom: shot.zoom * more };`,
  }),
  camera({
    id: 'cam-handheld',
    title: '손에 들기',
    description: '손으로 들고 찍은 듯 살짝 흔들립니다',
    visual_trigger: '현장감, 일상, 인터뷰',
    tags: ['shake', 'shaky', 'wobble'],
    fields: [
      percent('amount', '흔들림', 40, 200),
      number('speed', '빠르기', 100, [10, 400], '%'),
      number('roll', '기울기', 0.8, [0, 10, 0.1], '°'),
      depth(),
    ],
    pose: `
const time = t * params.speed / 100, amount = params.amount / 100, roll = params.roll * amount;
const most = { x: unit * 2.4 * amount, y: unit * 2 * amount, rz: roll };
return { x: wobble(time, 1) * most.x, y: wobble(time, 5) * most.y, rz: wobble(time * 0.8, 9) * roll, depth: params.depth / 100, motion: 0.2, cover: host.cover(most) };`,
  }),
]
