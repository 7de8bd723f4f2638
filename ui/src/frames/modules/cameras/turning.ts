// Cameras that look from an angle or turn.
import { number } from '../module'
import { camera, degrees, depth, pace, seconds, zoom } from './camera'

export const turning = [
  camera({
    id: 'cam-orbit',
    title: '돌아보기',
    description: '화면을 옆으로 돌아가며 봅니다',
    visual_trigger: '제품이나 화면을 입체로 보여 줄 때',
    tags: ['rotate', 'around'],
    fields: [degrees('angle', '도는 각도', 20), degrees('rise', '내려다보는 각도', 4), zoom(100), pace(), depth(40)],
    pose: `
const most = { rx: -params.rise, ry: params.angle, zoom: params.zoom / 100 };
return { ...most, ry: params.angle * (1 - 2 * pace(progress)), depth: params.depth / 100, cover: host.cover(most) };`,
  }),
  camera({
    id: 'cam-angle',
    title: '비스듬히',
    description: '화면을 기울여 비스듬히 봅니다',
    visual_trigger: '앱 화면, 카드, 낯선 느낌',
    tags: ['tilt', 'dutch'],
    fields: [
      degrees('rx', '앞뒤로', 12),
      degrees('ry', '옆으로', -22),
      degrees('rz', '기울기', 5),
      zoom(100),
      seconds('time', '기우는 시간', 0.8),
    ],
    pose: `
const k = both(part(t, 0, params.time));
const pose = { rx: params.rx * k, ry: params.ry * k, rz: params.rz * k, zoom: 1 + (params.zoom / 100 - 1) * k };
return { ...pose, cover: host.cover(pose) };`,
  }),
  camera({
    id: 'cam-hero',
    title: '올려다보기',
    description: '아래에서 올려다보며 다가가 크고 당당해 보입니다',
    visual_trigger: '주인공, 새 제품, 큰 건물',
    tags: ['low', 'angle'],
    fields: [degrees('angle', '올려다보는 각도', 24), zoom(112), pace('끝에 천천히'), depth(40)],
    pose: `
const k = pace(progress), most = { rx: params.angle, y: unit * 3, zoom: 1 };
return { rx: params.angle * (1 - k * 0.65), y: unit * 3 * (1 - k), zoom: (params.zoom / 100) ** k, depth: params.depth / 100, cover: host.cover(most) };`,
  }),
  camera({
    id: 'cam-aerial',
    title: '내려다보기',
    description: '높은 곳에서 돌며 내려옵니다',
    visual_trigger: '지도, 책상 위, 넓은 곳의 첫 장면',
    tags: ['drone', 'top', 'view'],
    fields: [
      degrees('angle', '내려다보는 각도', 26),
      degrees('turn', '도는 각도', 6),
      zoom(116),
      pace('끝에 천천히'),
      depth(40),
    ],
    pose: `
const k = pace(progress), most = { rx: -params.angle, rz: params.turn, zoom: 1 };
return { rx: -params.angle * (1 - k), rz: params.turn * (1 - k), zoom: (params.zoom / 100) ** k, depth: params.depth / 100, cover: host.cover(most) };`,
  }),
  camera({
    id: 'cam-fpv',
    title: '날아가기',
    description: '작은 드론처럼 몸을 기울이며 앞으로 날아갑니다',
    visual_trigger: '빠른 소개, 넓은 풍경, 신나는 음악',
    tags: ['drone', 'fly'],
    fields: [zoom(136), degrees('bank', '몸 기울기', 7), number('speed', '빠르기', 100, [10, 400], '%'), depth(60)],
    pose: `
const way = t * params.speed / 100 * 1.9, bank = params.bank;
const pose = { x: -Math.sin(way) * unit * 5, y: Math.sin(way * 0.7 + 1) * unit * 3, rz: Math.cos(way) * bank, ry: Math.sin(way) * bank * 0.8, rx: Math.cos(way * 0.7 + 1) * bank * 0.4 };
const most = { x: unit * 5, y: unit * 3, rz: bank, ry: bank * 0.8, rx: bank * 0.4 };
return { ...pose, zoom: (params.zoom / 100) ** progress, depth: params.depth / 100, motion: 0.4, cover: host.cover(most) };`,
  }),
  camera({
    id: 'cam-roll-cut',
    title: '굴려 넘기기',
    description: '화면을 굴리는 사이에 다음 장면으로 넘어갑니다. 자른 곳에 가운데를 맞추세요',
    visual_trigger: '박자가 빠른 장면 사이',
    tags: ['spin', 'rotate'],
    fields: [degrees('angle', '구르는 각도', 32, 90)],
    pose: `
const away = 1 - Math.abs(2 * progress - 1), side = progress < 0.5 ? 1 : -1;
const pose = { rz: params.angle * away ** 3 * side, zoom: 1 + away ** 3 * 0.1 };
return { ...pose, blur: away ** 6 * unit * 0.6, cover: host.cover(pose) };`,
  }),
]
