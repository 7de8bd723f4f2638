// The answers of agents about videos, as detailed as real ones, for each question about each kind of video.
const answers = (asked, reply) => ({ program: 'claude', asked, steps: [{ reply }] })
const scene = (id, name, from, to, layout, transition_in, headline, metric_value = '') => ({
  id,
  name,
  start_frame: from,
  end_frame: to,
  start_sec: from / 60,
  layout,
  transition_in,
  easing: 'spring(stiffness: 380, damping: 26)',
  camera_action: '카드 쪽으로 천천히 다가간다',
  badge_text: '새 기능',
  headline,
  subtext: '버튼 하나면 끝나요',
  metric_value,
  effect_notes: '카드가 102%까지 커졌다가 제자리로 돌아오고, 그림자가 한 박자 늦게 따라온다.',
})
const layer = (layer_name, element_kind, z_index) => ({
  layer_name,
  element_kind,
  z_index,
  bounds_and_anchor: 'x 50% · y 46% · 너비 72%',
  enter_motion: 'translate3d(0, 32px, 0) -> translate3d(0, 0, 0)',
  active_micro_motion: '1초에 2px씩 떠오른다',
  exit_motion: 'opacity 1 -> 0',
  physics_preset_id: 'soft_spring',
  keyframe_recipe: '0f: 0.92, 14f: 1.02, 22f: 1.00',
})

export const records = {
  food: {
    dish: '돼지고기 김치찌개',
    summary: '신김치와 돼지 앞다리살을 먼저 볶아 국물 맛을 낸 찌개.',
    servings: '2인분',
    total_minutes: 35,
    difficulty: '쉬움',
    ingredients: [
      { group: '주재료', name: '신김치', amount: '반 포기', note: '한입 크기로 썬다' },
      { group: '주재료', name: '돼지 앞다리살', amount: '300g', note: '목살로 바꿔도 된다' },
      { group: '주재료', name: '두부', amount: '반 모', note: '' },
      { group: '양념', name: '고춧가루', amount: '1큰술', note: '' },
      { group: '양념', name: '국간장', amount: '1큰술', note: '' },
      { group: '토핑', name: '대파', amount: '적당량', note: '어슷하게 썬다' },
    ],
    steps: [
      { start: 0.2, end: 2.5, text: '김치와 돼지고기를 들기름에 볶는다.', tip: '중불에서 5분' },
      { start: 2.5, end: 4.5, text: '물을 붓고 십 분 더 끓인다.', tip: '' },
      { start: 4.5, end: 6, text: '두부와 대파를 넣고 불을 끈다.', tip: '두부는 마지막에 넣어야 부서지지 않는다' },
    ],
    tools: ['냄비', '나무 주걱'],
    tips: ['김칫국물을 반 컵 넣으면 간이 맞는다.'],
    substitutions: [{ from: '국간장', to: '참치액' }],
  },
  tech: {
    summary: '무선 이어폰 두 대를 같은 곡으로 비교한다.',
    kind: '비교',
    products: ['2', '2 Pro'].map((name, at) => ({
      brand: '소리샘',
      name: `버드 ${name}`,
      model: `SB-20${at}`,
      kind: '이어폰',
      released: '2026년 3월',
      price: `${129 + at * 70},000원`,
      specs: [
        { name: '배터리', value: `${6 + at}시간` },
        { name: '무게', value: '4.8g' },
      ],
      pros: ['귀가 편하다'],
      cons: ['케이스가 미끄럽다'],
      verdict: '오래 끼고 일하는 사람에게 맞는다.',
      verified: at === 0,
      sources: at === 0 ? ['https://example.com/bud2'] : [],
      start: at * 3,
    })),
    comparisons: [{ point: '소음 차단', result: 'Pro가 지하철에서 더 조용하다.' }],
    tips: ['앱에서 이어팁 검사를 먼저 한다.'],
  },
  skill: {
    slug: 'sqlite-busy-timeout',
    title: 'SQLite 잠금 오류 해결',
    tech_stack: 'sqlite',
    summary: '동시에 쓰는 앱에서 생기는 잠금 오류를 없앤다.',
    primary_trigger: '여러 스레드가 쓰는 앱에서 "database is locked"가 난다. 쓰기를 한 트랜잭션으로 묶어 해결한다.',
    synthetic_queries: ['sqlite database is locked 해결', 'BEGIN IMMEDIATE when to use'],
    static_check_cmd: 'cargo check',
    verification_checklist: ['쓰기마다 BEGIN IMMEDIATE로 시작한다.', '트랜잭션 안에서 네트워크를 기다리지 않는다.'],
    chunks: [
      {
        role: 'core_rule',
        title: '쓰기는 바로 잠근다',
        trigger: '읽고 나서 쓴다',
        content_md: '```sql\nBEGIN IMMEDIATE;\n```',
        start: 1,
      },
      {
        role: 'anti_pattern',
        title: '재시도만 늘리기',
        trigger: '시간 제한을 늘려도 난다',
        content_md: '시간을 늘리지 마라.',
        start: 4,
      },
    ],
  },
  motion: {
    slug: 'app-launch',
    title: '앱 출시 쇼츠',
    aspect_ratio: '9:16',
    fps: 60,
    total_frames: 360,
    visual_style: '어두운 바탕에 떠 있는 유리 카드',
    camera_rig: '카드마다 한 번씩 다가간다',
    palette: { background: '#0B0D12', surface: '#1A1E27', primary_text: '#F5F7FA', accent: '#4F8CFF' },
    scenes: [
      scene('scene-1', '첫 문장', 0, 110, 'hook_badge', 'spring_overshoot', '회의록, 아직 손으로 쓰세요?'),
      scene('scene-2', '숫자', 110, 240, 'metric_counter', 'blur_scale_in', '정리 시간이 줄어요', '-82%'),
      scene('scene-3', '마무리', 240, 360, 'cta_outro', 'stagger_slide_up', '오늘 시작해 보세요'),
    ],
  },
  cine: {
    reference_title: '일정 앱 소개 시퀀스',
    executive_overview: '격자 위의 카드가 한 장씩 이어지며 다음 화면이 되는 시퀀스.',
    canvas_spec: {
      aspect_ratio: '16:9',
      resolution_target: '1920x1080',
      target_fps: 60,
      duration_sec: 6,
      total_frames_60fps: 360,
      pacing_tempo: '컷 사이 2초',
      avg_cut_interval_sec: 2,
      grid_and_safe_area: '12단 격자, 바깥 여백 6%',
    },
    motion_physics: [
      {
        preset_id: 'soft_spring',
        name: '부드러운 안착',
        motion_family: 'spring_overshoot',
        css_cubic_bezier: 'cubic-bezier(0.2, 1.2, 0.3, 1)',
        spring_config: 'spring(stiffness: 380, damping: 28, mass: 0.9)',
        duration_ms: 420,
        stagger_delay_ms: 60,
        overshoot_pct: 2.5,
        motion_blur: '없음',
        usage_target: '카드와 버튼',
      },
    ],
    transition_catalog: [
      {
        id: 'card_morph',
        transition_type: '카드가 다음 화면이 된다',
        timestamps_sec: [2, 4.1],
        duration_ms: 520,
        easing_curve: 'cubic-bezier(0.2, 1.2, 0.3, 1)',
        visual_mechanic: '카드의 네 모서리가 화면 끝까지 늘어난다.',
        code_implementation_formula: 'interpolate(frame, [120, 151], [0.28, 1])',
      },
    ],
    shots_timeline: [0, 2, 4].map((from, at) => ({
      shot_id: `shot_0${at + 1}`,
      start_sec: from,
      end_sec: from + 2,
      start_frame_60fps: from * 60,
      end_frame_60fps: (from + 2) * 60,
      scene_role: ['도입', '기능', '마무리'][at],
      composition_and_grid: '가운데 카드 한 장',
      camera_transform_from_to: 'scale(1.00 -> 1.04)',
      on_screen_copy_structure: '제목 한 줄, 설명 한 줄',
      layers: [layer('격자', 'grid_guide', 0), layer('카드', 'floating_card', 1), layer('커서', 'cursor', 2)],
      transition_out_type: '카드가 다음 화면이 된다',
      transition_out_ms: 520,
      audio_sync_cue: '낮은 북소리에 맞춘다',
    })),
  },
}

const facts = {
  food: {
    dishes: ['김치찌개'],
    ingredients: ['신김치', '돼지고기'],
    methods: ['볶기', '끓이기'],
    tools: ['냄비'],
    cuisines: ['한식'],
  },
  tech: { products: ['버드 2'], brands: ['소리샘'], specs: ['배터리'], features: ['소음 차단'], topics: ['비교'] },
  skill: {
    stacks: ['SQLite'],
    concepts: ['트랜잭션'],
    errors: ['database is locked'],
    tools: ['cargo'],
    patterns: ['즉시 잠금'],
  },
  motion: {
    styles: ['유리 카드'],
    effects: ['카운트업'],
    easings: ['스프링'],
    layouts: ['한 장씩'],
    topics: ['앱 출시'],
  },
  cine: {
    transitions: ['카드 모핑'],
    motions: ['떠오르기'],
    cameras: ['밀어 넣기'],
    easings: ['스프링'],
    styles: ['12단 격자'],
  },
  fashion: { brands: ['들판'], items: ['워크 재킷'], eras: ['1950년대'], materials: ['면 트윌'], styles: ['워크웨어'] },
  other: { topics: ['도시 산책'], places: ['성곽길'], products: [], keywords: ['봄'] },
}
const dataset = tags => ({
  tags,
  title: `${Object.values(tags)[0][0]} 정리`,
  summary: '핵심만 모은 두 문장이다. 순서와 수치가 함께 있다.',
  facts: [
    { about: Object.values(tags)[0][0], text: '먼저 준비하고 나서 시작하면 시간이 절반으로 준다.' },
    { about: Object.values(tags)[1][0] ?? '', text: '작은 차이가 결과를 바꾼다.' },
  ],
  shots: [{ second: 1, on_screen_text: '00:01', visual: '색 막대와 큰 숫자가 가운데에 있다.' }],
})

// Words that only appear in the question about that kind of video.
const questions = {
  food: '레시피로 정리해라',
  tech: '나온 제품과 정보를',
  skill: '클린룸 실행 스킬',
  motion: 'MotionSpec',
  cine: '모션 그래픽 디렉터',
}
const labels = {
  food: '요리',
  tech: 'IT',
  skill: '코딩 · 엔지니어링',
  motion: 'UI 모션 그래픽 · 프로모션 쇼츠',
  cine: '모션 디렉팅 · 영상 연출 역설계',
  fashion: '패션',
  other: '',
}

export const datasets = Object.fromEntries(Object.entries(facts).map(([domain, tags]) => [domain, dataset(tags)]))
const jacket = { brand: '들판', name: '워크 재킷', material: '면 트윌' }
const source = { title: '들판 보관소', url: 'https://field.example/jacket', country: '일본' }
const entry = (kind, name, meaning, more) => ({
  kind,
  name,
  meaning,
  category: kind === 'brand' ? '워크웨어' : '소재',
  sources: [source],
  status: '확인됨',
  ...more,
})
// The products in a fashion video, and the entries of the dictionary for it.
const productAnswers = [
  answers('위 프레임(1초 간격으로 뽑은 화면)', {
    items: [
      { ...jacket, category: '아우터', color: '남색', frame_second: 1, confidence: 0.9, box: [0.1, 0.1, 0.6, 0.9] },
      {
        name: '치노 바지',
        category: '하의',
        color: '베이지',
        frame_second: 2,
        confidence: 0.6,
        box: [0.3, 0.4, 0.7, 1],
      },
    ],
  }),
  answers('찾은 상품이다. 여기서', {
    entries: [
      entry('brand', '들판', '면 트윌로 워크웨어를 만드는 곳.', {
        country: '일본',
        said: ['들판'],
        related: ['면 트윌'],
      }),
      entry('term', '체인스티치', '고리를 이어 박는 봉제.', { said: ['체인 스티치'] }),
    ],
  }),
  answers('사전 항목으로 만들어라', { entries: [entry('term', '면 트윌', '사선 무늬로 짠 면.', { for: '면 트윌' })] }),
  answers('상품 목록이다. 미국', {
    items: [
      {
        ...jacket,
        n: 0,
        model: 'W-01',
        era: '1950년대',
        facts: ['주머니가 셋이다.'],
        sources: [source],
        status: '확인됨',
      },
      { n: 1, name: '치노 바지', status: '확인 필요' },
    ],
  }),
  answers('사진이 한 장씩 있다', { items: [{ n: 0, look: '남색 면 재킷' }, { n: 1 }] }),
]
export const videoAnswers = [
  ...productAnswers,
  // The last kind has no name, so its words appear in every question of this type.
  ...Object.entries(labels)
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([domain, label]) => answers(`${label} 영상 분석 결과와 첨부된`, datasets[domain])),
  ...Object.entries(questions).map(([domain, words]) => answers(words, records[domain])),
  answers('연속 프레임 이미지', {
    frames: Array.from({ length: 60 }, (_, at) => ({
      index: at + 1,
      on_screen_text: `00:0${at}`,
      scene_type: at ? '본문' : '인트로',
      visual: '색 막대와 큰 숫자가 가운데에 있다.',
      motion_delta: '숫자가 하나 커졌다.',
    })),
  }),
  answers('패션 유튜브 영상의 음성 자막이다', {
    moments: [{ start: 0.2, end: 4.5, summary: '면 트윌 워크 재킷을 입어 보인다.', mentioned: ['들판 워크 재킷'] }],
  }),
]
