// Defines everything that can be done to a design. Gestures of users, batches of agents and the help share this table.
import { max_nodes, max_number, node_kinds, type Form, type Node, type Pair, type Row } from './schema'

type Patch<T> = {
  [K in keyof T]?:
    (T[K] extends readonly unknown[] | undefined ? T[K] : T[K] extends object | undefined ? Patch<T[K]> : T[K]) | null
}
type AnyProps = Patch<{ [K in Node as K['kind']]: Omit<K, 'id' | 'kind' | 'nodes'> }[Node['kind']]>
interface Unnamed {
  id?: string
  nodes?: readonly NewNode[]
}
export type NewNode = { [N in Node as N['kind']]: Omit<N, 'id' | 'nodes'> & Unnamed }[Node['kind']]

export interface Operations {
  add: { node: NewNode; parent?: string | null; index?: number }
  set: { ids: readonly string[]; props: AnyProps }
  remove: { ids: readonly string[] }
  ungroup: { ids: readonly string[] }
  move: { ids: readonly string[]; parent?: string | null; index?: number }
  duplicate: { ids: readonly string[]; by?: Pair }
  group: { ids: readonly string[]; kind?: 'group' | 'frame'; id?: string; name?: string }
  resize: { id: string; w?: number; h?: number }
  align: { ids: readonly string[]; axis: 'x' | 'y'; mode: 'min' | 'center' | 'max' | 'distribute' }
}
export type Op = keyof Operations
export type Command = { [K in Op]: { op: K } & Operations[K] }[Op]

const need = (label: string, form: Form): Row => ({ label, form })
const free = (label: string, form: Form, start?: unknown): Row => ({ label, form, default: start })
const id: Form = { is: 'id' }
const ids = need('노드 ID들', { is: 'list', of: id, min: 1, max: max_nodes })
const index = free('놓일 자리. 0이 맨 아래, 없으면 맨 위', { is: 'number', min: 0, max: max_nodes, whole: true })
const length = free('새 크기. 없으면 그대로', { is: 'number', min: 0, max: max_number, unit: 'px' })
const px: Form = { is: 'number', min: -max_number, max: max_number, unit: 'px' }
const parent = (label: string) => free(label, { is: 'maybe', of: id })

export const operations: {
  readonly [K in Op]: { label: string; about: string; members: { readonly [M in keyof Operations[K]]-?: Row } }
} = {
  add: {
    label: '추가',
    about: '노드를 그 안의 노드까지 넣는다. 없는 id는 새로 준다',
    members: {
      node: need('노드', { is: 'kinds', by: 'kind', of: node_kinds }),
      parent: parent('프레임이나 그룹. 없으면 캔버스'),
      index,
    },
  },
  set: {
    label: '속성 변경',
    about: '준 칸만 바꾼다. null은 기본값, 목록은 통째로 바꾼다. 글을 바꾸면 ranges가 따라간다',
    members: { ids, props: need('노드의 칸과 값. id, kind, nodes는 빼고', { is: 'props' }) },
  },
  remove: { label: '삭제', about: '그 안의 노드까지 지운다', members: { ids } },
  ungroup: { label: '그룹 해제', about: '프레임이나 그룹을 없애고 내용을 그 자리에 둔다', members: { ids } },
  move: {
    label: '이동',
    about: '캔버스에서 보이는 자리를 지키며 부모나 순서를 바꾼다',
    members: { ids, parent: parent('새 부모. null은 캔버스, 없으면 첫 노드의 부모'), index },
  },
  duplicate: {
    label: '복제',
    about: '바로 위에 사본을 놓는다',
    members: { ids, by: free('옮길 거리 [x, y]', { is: 'tuple', of: [px, px] }, [0, 0]) },
  },
  group: {
    label: '그룹',
    about: '맨 위 노드 자리에서 그룹이나 프레임으로 묶는다',
    members: {
      ids,
      kind: free('종류', { is: 'choice', of: ['group', 'frame'] }, 'group'),
      id: free('새 ID', id),
      name: free('이름', { is: 'text', max: 200 }, ''),
    },
  },
  resize: {
    label: '크기 변경',
    about: '왼쪽 위를 두고 크기를 바꾼다. 그룹은 내용이 함께 커진다',
    members: { id: need('노드 ID', id), w: length, h: length },
  },
  align: {
    label: '정렬',
    about: '같은 부모의 노드를 상자에 맞춰 정렬하거나 같은 간격으로 놓는다',
    members: {
      ids,
      axis: need('축', { is: 'choice', of: ['x', 'y'] }),
      mode: need('방법', { is: 'choice', of: ['min', 'center', 'max', 'distribute'] }),
    },
  },
}
