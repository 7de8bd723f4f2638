// The parts of each kind of record, in the order in which people read them, and their names.

export interface Part {
  key: string // empty: members of the record itself
  name?: string
  // text: a paragraph. words: short texts. lines: sentences. values: an object with a row for each member. pairs:
  // objects with two or three texts. cards: objects with a heading and a text, perhaps with a time in the video.
  as: 'text' | 'words' | 'lines' | 'values' | 'pairs' | 'cards'
  of?: Record<string, string> // members and their names; in pairs, the first is on the left
  group?: string // for pairs: the member by which they are grouped
  title?: string[] // for cards: the members that form the heading
  text?: string // for cards: the member with the text
  from?: string // for cards: the members with the time
  to?: string
  parts?: Part[] // for cards: further parts
  folded?: string // for cards: the name of these parts if they are folded
}
export interface Kind {
  key: string
  name: string
  domain: string
  title?: string // the member with the record's title
  parts: Part[]
  mutable?: boolean // people can correct it
}

const times = { from: 'start_sec', to: 'end_sec' }

export const kinds: Kind[] = [
  {
    key: 'recipe',
    name: '레시피',
    domain: 'food',
    title: 'dish',
    parts: [
      { key: 'summary', as: 'text' },
      { key: '', as: 'values', of: { servings: '양', total_minutes: '걸리는 시간(분)', difficulty: '난이도' } },
      { key: 'ingredients', name: '재료', as: 'pairs', group: 'group', of: { name: '', amount: '', note: '' } },
      { key: 'steps', name: '만드는 법', as: 'cards', text: 'text', from: 'start', to: 'end', of: { tip: '요령' } },
      { key: 'tools', name: '도구', as: 'words' },
      { key: 'tips', name: '요령', as: 'lines' },
      { key: 'substitutions', name: '바꿔 쓸 재료', as: 'pairs', of: { from: '', to: '' } },
    ],
  },
  {
    key: 'tech',
    name: '사양',
    domain: 'tech',
    parts: [
      { key: 'summary', as: 'text' },
      { key: '', as: 'values', of: { kind: '영상' } },
      {
        key: 'products',
        name: '제품',
        as: 'cards',
        title: ['brand', 'name'],
        text: 'verdict',
        from: 'start',
        of: { model: '모델', kind: '종류', released: '출시', price: '가격', verified: '공식 자료로 확인' },
        parts: [
          { key: 'specs', as: 'pairs', of: { name: '', value: '' } },
          { key: 'pros', name: '좋은 점', as: 'lines' },
          { key: 'cons', name: '아쉬운 점', as: 'lines' },
          { key: 'sources', name: '자료', as: 'lines' },
        ],
      },
      { key: 'comparisons', name: '비교', as: 'pairs', of: { point: '', result: '' } },
      { key: 'tips', name: '요령', as: 'lines' },
    ],
  },
  {
    key: 'skill',
    name: '스킬',
    domain: 'skill',
    title: 'title',
    parts: [
      { key: 'summary', as: 'text' },
      { key: '', as: 'values', of: { tech_stack: '기술', primary_trigger: '쓸 때', static_check_cmd: '검사 명령' } },
      { key: 'synthetic_queries', name: '이렇게 찾습니다', as: 'words' },
      {
        key: 'chunks',
        name: '조각',
        as: 'cards',
        title: ['title'],
        text: 'content_md',
        from: 'start',
        of: { role: '종류', trigger: '쓸 때' },
      },
      { key: 'verification_checklist', name: '확인할 것', as: 'lines' },
    ],
  },
  {
    key: 'motion',
    name: '짜임',
    domain: 'motion',
    title: 'title',
    mutable: true,
    parts: [
      { key: 'visual_style', as: 'text' },
      {
        key: '',
        as: 'values',
        of: { aspect_ratio: '비율', fps: '초당 프레임', total_frames: '전체 프레임', camera_rig: '카메라' },
      },
      {
        key: 'palette',
        name: '색',
        as: 'values',
        of: { background: '바탕', surface: '카드', primary_text: '글자', accent: '강조' },
      },
      {
        key: 'scenes',
        name: '장면',
        as: 'cards',
        title: ['name'],
        text: 'effect_notes',
        from: 'start_sec',
        of: {
          layout: '배치',
          transition_in: '들어올 때',
          easing: '움직임',
          camera_action: '카메라',
          badge_text: '배지',
          headline: '제목',
          subtext: '설명',
          metric_value: '숫자',
          start_frame: '첫 프레임',
          end_frame: '끝 프레임',
        },
      },
    ],
  },
  {
    key: 'video_analysis',
    name: '설계도',
    domain: 'cine',
    title: 'reference_title',
    mutable: true,
    parts: [
      { key: 'executive_overview', as: 'text' },
      {
        key: 'canvas_spec',
        name: '화면',
        as: 'values',
        of: {
          aspect_ratio: '비율',
          resolution_target: '크기',
          target_fps: '초당 프레임',
          duration_sec: '길이(초)',
          pacing_tempo: '빠르기',
          avg_cut_interval_sec: '컷 간격(초)',
          grid_and_safe_area: '격자와 여백',
        },
      },
      {
        key: 'shots_timeline',
        name: '샷',
        as: 'cards',
        title: ['scene_role'],
        text: 'composition_and_grid',
        ...times,
        of: {
          camera_transform_from_to: '카메라',
          on_screen_copy_structure: '글자',
          transition_out_type: '나갈 때',
          transition_out_ms: '나가는 시간(ms)',
          audio_sync_cue: '소리',
        },
        folded: '레이어',
        parts: [
          {
            key: 'layers',
            as: 'cards',
            title: ['layer_name'],
            of: {
              element_kind: '종류',
              bounds_and_anchor: '자리',
              enter_motion: '들어올 때',
              active_micro_motion: '머물 때',
              exit_motion: '나갈 때',
              keyframe_recipe: '키프레임',
            },
          },
        ],
      },
      {
        key: 'transition_catalog',
        name: '전환',
        as: 'cards',
        title: ['transition_type'],
        text: 'visual_mechanic',
        from: 'timestamps_sec',
        of: { duration_ms: '시간(ms)', easing_curve: '움직임', code_implementation_formula: '식' },
      },
      {
        key: 'motion_physics',
        name: '움직임',
        as: 'cards',
        title: ['name'],
        text: 'usage_target',
        of: {
          motion_family: '종류',
          spring_config: '스프링',
          css_cubic_bezier: '곡선',
          duration_ms: '시간(ms)',
          stagger_delay_ms: '차례 간격(ms)',
          overshoot_pct: '넘침(%)',
          motion_blur: '번짐',
        },
      },
      {
        key: 'camera_rig',
        name: '카메라',
        as: 'values',
        of: {
          rig_behavior: '움직임',
          perspective_px: '원근(px)',
          parallax_layer_multipliers: '층의 빠르기',
          focus_and_zoom_grammar: '초점과 확대',
        },
      },
      {
        key: 'design_system.color_palette',
        name: '색',
        as: 'values',
        of: {
          background_primary: '바탕',
          background_secondary: '둘째 바탕',
          surface_card: '카드',
          border_and_guide: '선',
          text_primary: '글자',
          text_secondary: '둘째 글자',
          accent_primary: '강조',
          accent_glow: '빛',
        },
      },
      {
        key: 'design_system.typography',
        name: '글자',
        as: 'values',
        of: {
          heading_font_family: '제목',
          ui_body_font_family: '본문',
          weight_and_tracking: '굵기와 자간',
          scale_hierarchy_px: '크기(px)',
          kinetic_text_rule: '움직임',
        },
      },
      {
        key: 'design_system.surface_and_lighting',
        name: '면과 빛',
        as: 'values',
        of: {
          background_texture: '바탕',
          card_radius_and_border: '모서리와 선',
          shadow_and_blur_css: '그림자와 흐림',
          lighting_and_depth: '빛과 깊이',
        },
      },
      {
        key: 'ai_reproduction_guide',
        name: '다시 만들기',
        as: 'values',
        of: {
          recommended_stack: '도구',
          component_tree_plan: '짜임',
          timing_and_interpolation_rules: '시간',
          master_clone_prompt: '에이전트에게',
        },
      },
    ],
  },
]

const tagNames: Record<string, string> = {
  brands: '브랜드',
  items: '아이템',
  eras: '시대',
  materials: '소재',
  styles: '스타일',
  products: '제품',
  specs: '사양',
  features: '기능',
  topics: '주제',
  dishes: '요리',
  ingredients: '주재료',
  methods: '방법',
  tools: '도구',
  cuisines: '나라',
  transitions: '전환',
  motions: '움직임',
  cameras: '카메라',
  easings: '이징',
  stacks: '기술',
  concepts: '개념',
  errors: '문제',
  patterns: '해결',
  effects: '효과',
  layouts: '짜임',
  places: '장소',
  keywords: '핵심어',
}
// Neutral facts, which have the same form for all kinds of videos.
export const facts: Kind = {
  key: 'dataset',
  name: '정리',
  domain: '',
  title: 'title',
  parts: [
    { key: 'summary', as: 'text' },
    ...Object.entries(tagNames).map(([key, name]): Part => ({ key: `tags.${key}`, name, as: 'words' })),
    { key: 'facts', name: '사실', as: 'cards', title: ['about'], text: 'text' },
  ],
}

// Names for the program's own words. Answers may contain any other word, even "constructor".
const list = (text: string): Record<string, string> => ({
  __proto__: null,
  ...Object.fromEntries(text.split(', ').map(each => each.split(': '))),
})
export const choices: Record<string, Record<string, string>> = {
  role: list('core_rule: 원칙, error_recipe: 오류 풀기, anti_pattern: 하지 말 것'),
  layout: list(
    'hook_badge: 눈길 끄는 배지, glass_card_3d: 떠 있는 유리 카드, metric_counter: 올라가는 숫자, cursor_action: 커서가 누르기, split_compare: 나란히 비교, cta_outro: 마무리',
  ),
  transition_in: list(
    'spring_overshoot: 튀어 오르기, blur_scale_in: 흐리게 커지기, tilt_3d_flip: 기울여 뒤집기, stagger_slide_up: 차례로 오르기, camera_whip_zoom: 빠르게 당기기',
  ),
  motion_family: list(
    'spring_overshoot: 넘쳤다 돌아오는 스프링, critically_damped_spring: 넘치지 않는 스프링, expo_out_snap: 빠르게 붙기, smooth_bezier: 부드러운 곡선, stepped_typewriter: 타자 치듯, linear_drift: 일정하게 흐르기',
  ),
  element_kind: list(
    'background: 바탕, grid_guide: 격자, ui_window: 창, typography: 글자, cursor: 커서, floating_card: 떠 있는 카드, media_pip: 작은 영상, badge_icon: 배지',
  ),
}

export const memberAt = (record: unknown, path: string): unknown =>
  path
    ? path.split('.').reduce<unknown>((at, key) => (at as Record<string, unknown> | undefined | null)?.[key], record)
    : record
export const isEmpty = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (typeof value === 'object' && Object.values(value).every(isEmpty))
