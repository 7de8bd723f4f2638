// Written by `app-driver --page-types`: a test compares it with the program's commands.
export interface AccountAddArgs {
  provider: string
  label: string
  model?: string | null
}
export interface AccountArgs {
  id: string
}
export interface AccountUpdateArgs {
  id: string
  label?: string | null
  model?: string | null
  usedFirst?: boolean | null
  paused?: boolean | null
  clearLimit?: boolean | null
}
export interface AccountsListArgs {
  refresh?: boolean | null
}
export interface AccountsReply {
  accounts: Array<CliAccount>
  clis: CliPrograms
  selection: RuntimeModelSelection
  effort_preferences: Array<RuntimeModelSelection>
}
export interface AddressArgs {
  url: string
}
export interface AgentSession {
  id: string
  provider: string
  account_id: string
  surface?: 'app' | 'stage' | 'design' | 'html'
  model?: string
  read_only?: boolean
  effort?: string
}
export interface AttachArgs {
  events: Channel
  frames: Channel
}
export interface AudioArgs {
  revision: number
  start: number
  solo?: string | null
}
export interface Backdrop {
  radius: number
  rect: [number, number, number, number]
  ramp?: Ramp | null
  glass?: Glass | null
}
export interface BeginFilmArgs {
  outputPath: string
  fps: number
  width: number
  height: number
  audioJobId?: string | null
}
export interface Bitmap {
  id: number
  width: number
  height: number
  data?: string | null
  tile?: Tile | null
}
export interface BuiltinEffect {
  key: string
  kind: string
  source: string
  title: string
  about: string
  tags: Array<string>
  seconds: number
  hit: number
}
export interface CallLogEntry {
  id: number
  tool: string
  summary: string
  ok: boolean
  duration_ms: number
  at: number
}
export interface CaptureArgs {
  seq: number
  pair?: boolean
  error?: string | null
}
export interface CatalogAxis {
  tag: string
  name?: string | null
  min: number
  max: number
  default: number
  hidden: boolean
}
export interface CatalogInstance {
  name: string
  coordinates: Record<string, number>
  postscriptName?: string | null
}
export interface Channel {
  channel: number
}
export interface ChatListArgs {
  surface?: 'app' | 'stage' | 'design' | 'html' | null
}
export interface ChatRow {
  id: string
  title: string
  updated_at: number
  surface: string
}
export interface ChatSendArgs {
  req: SendRequest
}
export interface ChatToolArgs {
  name: string
  args: unknown
  readOnly?: boolean | null
}
export interface ChatToolReply {
  text: string
  images: Array<string>
}
export interface CliAccount {
  id: string
  provider: string
  label: string
  is_system: boolean
  profile_dir: string
  model: string
  used_first: boolean
  paused: boolean
  logged_in: boolean
  email: string
  plan: string
  remaining_pct: number | null
  limit_reached: boolean
  status_note: string
  updated_at: number
}
export interface CliPrograms {
  claude: string | null
  gemini: string | null
  codex: string | null
}
export interface CodexModel {
  id: string
  label: string
  default: boolean
  efforts: Array<string>
}
export interface CollectArgs {
  keep: Array<string>
  dryRun?: boolean
}
export interface CollectedAssets {
  removed: Array<string>
  freedBytes: number
  kept: number
}
export interface Component {
  name: string
  html: string
  css: string
  script: string
  video?: string | null
  width: number
  height: number
  fps: FpsParts
  frames: number
  motion_blur?: MotionBlur
  mode?: 'static' | 'animated' | 'linked'
  events?: Array<ComponentEvent>
}
export interface ComponentEvent {
  id: string
  anchor: string
  name: string
  time: number
  point?: [number, number] | null
}
export interface ConfigureArgs {
  config: ViewerConfig
}
export interface ControlEntry {
  id: string
  sample: unknown
  matrix: [number, number, number, number, number, number]
  plane?: ControlPlane | null
  points: Array<[number, number]>
  pickable: boolean
}
export interface ControlPlane {
  local: [number, number, number, number, number, number]
  projection: [[number, number, number], [number, number, number], [number, number, number]]
  world: [number, number, number, number, number, number]
}
export interface ControlsArgs {
  revision: number
  frame: number
}
export interface DesignFileInfo {
  name: string
  size: number
  modifiedMs: number
  hasThumbnail: boolean
}
export interface DesignFileMeta {
  name: string
  hash: string
  size: number
  modifiedMs: number
}
export interface DesignName {
  name: string
}
export interface DurationArgs {
  path: string
}
export interface EditorMediaEntry {
  id: string
  project_id: string
  kind: string
  name: string
  path: string
  duration: number
  width: number
  height: number
  fps: number
  has_audio: boolean
  missing: boolean
  url: string
  strip_url: string
}
export interface EditorSpeechArgs {
  id: string
  hearWords: boolean
}
export interface Effect {
  id: string
  opacity: number
  blur: number
  shadow?: Shadow | null
  additional?: Array<Shadow>
  inner?: Array<Shadow>
  gain?: number | null
  invert?: number | null
  grid?: [number, number, number, number, number, number] | null
  noise?: Array<Grain>
  texture?: Scatter | null
  backdrop?: Backdrop | null
  ramp?: Ramp | null
}
export interface ExportArgs {
  folder: string
  args: unknown
}
export interface FilmSessionArgs {
  sessionId: string
}
export interface FontBytesArgs {
  font: string
  faceOnly?: boolean
}
export interface FontCatalogEntry {
  id: string
  family: string
  localizedFamily?: string | null
  style: string
  weight: number
  italic: boolean
  slant: string
  stretch: number
  axes: Array<CatalogAxis>
  instances: Array<CatalogInstance>
  path: string
  index: number
  postscriptName?: string | null
  color: boolean
}
export interface FontListArgs {
  refresh?: boolean
}
export interface FontPlanArgs {
  baseRevision: number
  fonts: Array<FontSourceArg>
}
export interface FontSourceArg {
  key: string
  fontId?: string | null
  bundled?: string | null
  style?: string | null
}
export interface FpsParts {
  num: number
  den: number
}
export interface FrameArgs {
  revision: number
  frame: number
}
export interface Glass {
  depth: number
  refraction: number
  dispersion: number
  angle: number
  intensity: number
  splay: number
}
export interface Gradient {
  kind: string
  focus?: [number, number] | null
  matrix: [number, number, number, number, number, number]
  stops: Array<unknown>
}
export interface Grain {
  size: [number, number]
  seed: number
  kind: string
  color: [number, number, number, number]
  other: [number, number, number, number]
  opacity: number
  density: number
  blend: string
}
export interface HtmlIdArgs {
  id: string
}
export interface HtmlPathArgs {
  path: string
}
export interface HtmlRenderArgs {
  id: string
  source: Component
  progress: Channel
}
export interface HtmlVideoArgs {
  path: string
  seconds: number
}
export interface Item {
  effect?: Effect | null
  scopes?: Array<unknown>
  ellipse: boolean
  matrix: [number, number, number, number, number, number]
  size: [number, number]
  color: [number, number, number, number]
  parts?: Array<Part>
}
export interface LabFrame {
  bytes: number
  height: number | null
  width: number | null
}
export interface LabFrameArgs {
  frame: number
  scale: number
  finalQuality: boolean
}
export interface LabReportArgs {
  report: unknown
}
export interface MadeSound {
  sound: SoundEntry
  reused: boolean
}
export interface McpStatus {
  running: boolean
  port: number
  http_url: string
  stdio_script: string
  frontend_connected: boolean
  active_job_id: string
  current_frame: number
  view_mode: string
  tool_count: number
  recent_calls: Array<CallLogEntry>
}
export interface McpSyncArgs {
  payload: unknown
}
export interface MediaArgs {
  media: string
}
export interface MediaImportArgs {
  projectId: string
  paths: Array<string>
}
export interface MediaItemArgs {
  id: string
}
export interface MediaProjectArgs {
  projectId: string
}
export interface MediaRelinkArgs {
  id: string
  path: string
}
export interface MotionBlur {
  enabled: boolean
  samples: number
  angle: number
}
export interface MusicMood {
  id: string
  title: string
  about: string
  tags: Array<string>
  bpm: number
}
export interface OutputArgs {
  action: string
  jobId?: number | null
  name?: string | null
}
export interface Packet {
  session?: string
  p3?: boolean
  tile?: number
  zooming?: boolean
  metrics?: boolean
  profile_pan?: boolean
  transient?: boolean
  regions?: Array<[number, number, number, number]>
  images?: Array<Bitmap>
  base?: number | null
  width: number
  height: number
  view: [number, number, number, number, number, number]
  background: [number, number, number, number]
  count: number
  changes: Array<unknown>
}
export interface Part {
  gradient?: Gradient | null
  pattern?: Pattern | null
  path: string
  color: [number, number, number, number]
  evenodd?: boolean
}
export interface ParticleArgs {
  kind: string
}
export interface Pattern {
  id: number
  matrix: [number, number, number, number, number, number]
  repeat: boolean
  opacity: number
}
export interface PickArgs {
  x: number
  y: number
  frame: number
}
export interface PickResult {
  frame: number
  x: number
  y: number
  layer: string | null
  parents: Array<string>
  method: string
  approximate: boolean
}
export interface PlayArgs {
  bounds?: [number, number] | null
}
export interface PrefetchArgs {
  session: string
  token: number
  direction: [number, number]
  direct: boolean
}
export interface PresentArgs {
  session: string
  token: number
}
export interface PreviewArgs {
  revision: number
  frame: number
  commands: Array<unknown>
  interactive?: boolean | null
  transforms?: Array<PreviewTransform> | null
}
export interface PreviewFrameArgs {
  packet: Packet
  display?: [number, number, number, number, number, number] | null
}
export interface PreviewTransform {
  id: string
  matrix: [number, number, number, number, number, number]
}
export interface PushFramesArgs {
  sessionId: string
  framesBase64: Array<string>
}
export interface PutAsset {
  hash: string
  mime: string
  width: number | null
  height: number | null
  path: string
  file: string
  size: number
  existed: boolean
}
export interface PutFontArgs {
  baseRevision: number
  fontId?: string | null
  bundled?: string | null
}
export interface Ramp {
  radius: number
  start: [number, number]
  end: [number, number]
}
export interface ReleaseArgs {
  session: string
}
export interface RpcReplyArgs {
  reqId: string
  ok: boolean
  data?: unknown | null
  error?: string | null
}
export interface RuntimeModelSelection {
  provider: string
  model: string
  effort: string
}
export interface SaveTextArgs {
  path: string
  contents: string
}
export interface Scatter {
  size: [number, number]
  seed: number
  radius: number
  clip: boolean
}
export interface SeekArgs {
  seconds: number
  scrubbing: boolean
  seq: number
}
export interface SendRequest {
  chat_id?: string | null
  run_id: string
  prompt: string
  session?: AgentSession | null
  selection?: RuntimeModelSelection | null
  images?: Array<string>
  live_cursor?: boolean
  history?: string
  read_only?: boolean
  system: string
  surface?: 'app' | 'stage' | 'design' | 'html'
}
export interface Shadow {
  offset: [number, number]
  color: [number, number, number, number]
  radius: number
  spread: number
  behind: boolean
  blend?: string | null
}
export interface SnapshotArgs {
  rect: [number, number, number, number]
}
export interface SoundAsk {
  kind: string
  text: string
  seconds?: number | null
  title?: string
  voice?: string
  speed?: number | null
  fresh?: boolean
}
export interface SoundCloud {
  login: boolean
  on: boolean
}
export interface SoundEntry {
  key: string
  kind: string
  source: string
  title: string
  about: string
  tags: Array<string>
  path: string
  seconds: number
  hit: number
  uses: number
  created_at: number
}
export interface SoundList {
  sfx: Array<BuiltinEffect>
  moods: Array<MusicMood>
  saved: Array<SoundEntry>
  eleven: boolean
  cloud: SoundCloud
}
export interface SoundRecipe {
  trigger_id: string
  sound_key: string
  gain: number
  offset_ms?: number
  kept?: number
  removed?: number
  pinned?: boolean
}
export interface SoundVoice {
  about?: unknown | null
  id: string
  lang: string
  name: unknown
  source: string
}
export interface SpeechTranscript {
  pauses: Array<[number, number]>
  seconds: number
  words: Array<SpeechWord>
}
export interface SpeechWord {
  end: number
  start: number
  text: string
}
export interface StageDocumentArgs {
  name: string
  args: unknown
}
export interface StageSampleArgs {
  revision: number
  target: string
  seconds: number
}
export interface StageSpeechArgs {
  revision: number
  media: string
  start: number
  duration: number
}
export interface TemplateArgs {
  templateId: string
}
export interface Tile {
  items: Array<Item>
  views: Array<[number, number, number, number, number, number]>
}
export interface TileArgs {
  media: string
  tile: number
}
export interface TrashEntry {
  id: string
  name: string
  deletedMs: number
  size: number
}
export interface VideoToolsStatus {
  ffmpeg: string | null
  ffmpeg_sidecar: boolean
  yt_dlp: string | null
  whisper: string | null
  claude_cli: string | null
  gemini_cli: string | null
  codex_cli: string | null
  model: boolean
  model_path: string
  api_key: boolean
  embed: boolean
  textvec: boolean
}
export interface ViewerConfig {
  source: 'document' | 'pattern'
  transport: 'invoke' | 'channel' | 'protocol' | 'jpeg'
  projectWidth: number
  projectHeight: number
  draftScale: number
  playFinal: boolean
  freeRun: boolean
  maxInflight: number
  jpegQuality: number
}
export interface ViewerInfo {
  projectWidth: number
  projectHeight: number
  fpsNum: number
  fpsDen: number
  frameCount: number
  revision: number | null
  grid: [number, number] | null
  gpu: string
  backend: string
  config: ViewerConfig
}
export interface WaveformArgs {
  revision: number
  layer?: string | null
}

export interface Commands {
  agent_chat_attach: { args: { dataUrl: string }; reply: string }
  agent_chat_delete: { args: { id: string }; reply: unknown }
  agent_chat_list: { args: ChatListArgs; reply: Array<ChatRow> }
  agent_chat_load: { args: { id: string }; reply: unknown }
  agent_chat_save: { args: { id: string; title: string; body: unknown }; reply: unknown }
  agent_chat_send: { args: ChatSendArgs; reply: unknown }
  agent_chat_stop: { args: { runId: string }; reply: unknown }
  agent_chat_tool: { args: ChatToolArgs; reply: ChatToolReply }
  agent_window: { args: { action: string }; reply: boolean }
  app_quit_ready: { args: {}; reply: unknown }
  cli_account_add: { args: AccountAddArgs; reply: CliAccount }
  cli_account_login: { args: AccountArgs; reply: unknown }
  cli_account_remove: { args: AccountArgs; reply: AccountsReply }
  cli_account_update: { args: AccountUpdateArgs; reply: AccountsReply }
  cli_accounts_list: { args: AccountsListArgs; reply: AccountsReply }
  cli_codex_models: { args: AccountArgs; reply: Array<CodexModel> }
  cli_runtime_set_selection: { args: RuntimeModelSelection; reply: AccountsReply }
  design_asset_get: { args: { hash: string }; reply: ArrayBuffer }
  design_asset_put: { args: ArrayBuffer; reply: PutAsset }
  design_assets_gc: { args: CollectArgs; reply: CollectedAssets }
  design_export_save: { args: ArrayBuffer; reply: boolean }
  design_files_delete: { args: DesignName; reply: TrashEntry }
  design_files_duplicate: { args: { name: string; newName?: string | null }; reply: DesignFileInfo }
  design_files_list: { args: {}; reply: Array<DesignFileInfo> }
  design_files_read: { args: DesignName; reply: ArrayBuffer }
  design_files_rename: { args: { from: string; to: string }; reply: DesignFileInfo }
  design_files_write: { args: ArrayBuffer; reply: DesignFileMeta }
  design_font_bytes: { args: FontBytesArgs; reply: ArrayBuffer }
  design_fonts_list: { args: FontListArgs; reply: Array<FontCatalogEntry> }
  design_preview_frame: { args: PreviewFrameArgs; reply: ArrayBuffer }
  design_preview_prefetch: { args: PrefetchArgs; reply: boolean }
  design_preview_present: { args: PresentArgs; reply: number }
  design_preview_release: { args: ReleaseArgs; reply: unknown }
  design_stage_font_plan: { args: FontPlanArgs; reply: unknown }
  design_stage_put_asset: { args: ArrayBuffer; reply: unknown }
  design_stage_put_font: { args: PutFontArgs; reply: unknown }
  design_stage_send: { args: ArrayBuffer; reply: unknown }
  design_thumbnail_read: { args: DesignName; reply: ArrayBuffer }
  design_thumbnail_write: { args: ArrayBuffer; reply: unknown }
  design_trash_empty: { args: {}; reply: number }
  design_trash_list: { args: {}; reply: Array<TrashEntry> }
  design_trash_restore: { args: { id: string; newName?: string | null }; reply: DesignFileInfo }
  editor_mcp_clear_logs: { args: {}; reply: unknown }
  editor_mcp_rpc_reply: { args: RpcReplyArgs; reply: unknown }
  editor_mcp_status: { args: {}; reply: McpStatus }
  editor_mcp_sync_state: { args: McpSyncArgs; reply: unknown }
  editor_media_import: { args: MediaImportArgs; reply: Array<EditorMediaEntry> }
  editor_media_list: { args: MediaProjectArgs; reply: Array<EditorMediaEntry> }
  editor_media_origin: { args: {}; reply: string }
  editor_media_peaks: { args: MediaItemArgs; reply: ArrayBuffer }
  editor_media_relink: { args: MediaRelinkArgs; reply: EditorMediaEntry }
  editor_media_remove: { args: MediaItemArgs; reply: unknown }
  editor_speech: { args: EditorSpeechArgs; reply: unknown }
  foundry_mp4_abort: { args: FilmSessionArgs; reply: unknown }
  foundry_mp4_begin: { args: BeginFilmArgs; reply: string }
  foundry_mp4_finish: { args: FilmSessionArgs; reply: string }
  foundry_mp4_push_frames: { args: PushFramesArgs; reply: unknown }
  open_external: { args: AddressArgs; reply: unknown }
  save_text: { args: SaveTextArgs; reply: unknown }
  sound_bytes: { args: { key: string }; reply: ArrayBuffer }
  sound_cloud_set: { args: { on: boolean }; reply: unknown }
  sound_forget: { args: { triggerId: string; soundKey: string }; reply: unknown }
  sound_get: { args: { key: string; count: boolean }; reply: SoundEntry }
  sound_import: { args: { paths: Array<string>; kind: string }; reply: Array<SoundEntry> }
  sound_key_clear: { args: {}; reply: unknown }
  sound_key_save: { args: { key: string }; reply: unknown }
  sound_learn: { args: { items: Array<SoundRecipe> }; reply: unknown }
  sound_list: { args: {}; reply: SoundList }
  sound_make: { args: { ask: SoundAsk }; reply: MadeSound }
  sound_recipes: { args: {}; reply: Array<SoundRecipe> }
  sound_remove: { args: { key: string }; reply: unknown }
  sound_rename: { args: { key: string; title: string }; reply: unknown }
  sound_voices: { args: {}; reply: Array<SoundVoice> }
  stage_ack: { args: {}; reply: unknown }
  stage_attach: { args: AttachArgs; reply: ViewerInfo }
  stage_audio: { args: AudioArgs; reply: ArrayBuffer }
  stage_audio_duration: { args: DurationArgs; reply: number | null }
  stage_clock: { args: {}; reply: number }
  stage_configure: { args: ConfigureArgs; reply: ViewerInfo }
  stage_controls: { args: ControlsArgs; reply: Array<ControlEntry> }
  stage_default_font: { args: {}; reply: string }
  stage_document: { args: StageDocumentArgs; reply: unknown }
  stage_editor_snapshot: { args: SnapshotArgs; reply: string }
  stage_export: { args: ExportArgs; reply: unknown }
  stage_html_cancel: { args: HtmlIdArgs; reply: unknown }
  stage_html_capture: { args: CaptureArgs; reply: unknown }
  stage_html_first_visible: { args: HtmlPathArgs; reply: number | null }
  stage_html_job: { args: {}; reply: unknown }
  stage_html_particles: { args: ParticleArgs; reply: ArrayBuffer }
  stage_html_render: { args: HtmlRenderArgs; reply: string }
  stage_html_source: { args: HtmlIdArgs; reply: unknown }
  stage_html_video: { args: HtmlVideoArgs; reply: ArrayBuffer }
  stage_import_batch: { args: ArrayBuffer; reply: unknown }
  stage_lab_demo: { args: {}; reply: string }
  stage_lab_png: { args: LabFrameArgs; reply: LabFrame }
  stage_lab_report: { args: LabReportArgs; reply: string }
  stage_media_info: { args: MediaArgs; reply: unknown }
  stage_media_thumbnail: { args: TileArgs; reply: ArrayBuffer }
  stage_output: { args: OutputArgs; reply: unknown }
  stage_pause: { args: {}; reply: unknown }
  stage_pick: { args: PickArgs; reply: PickResult }
  stage_play: { args: PlayArgs; reply: unknown }
  stage_preview_effect: { args: PreviewArgs; reply: ArrayBuffer }
  stage_rgb_histogram: { args: FrameArgs; reply: unknown }
  stage_sample: { args: StageSampleArgs; reply: unknown }
  stage_scene_thumbnail: { args: FrameArgs; reply: ArrayBuffer }
  stage_seek: { args: SeekArgs; reply: unknown }
  stage_speech: { args: StageSpeechArgs; reply: SpeechTranscript }
  stage_take_frame: { args: {}; reply: ArrayBuffer }
  stage_waveform: { args: WaveformArgs; reply: ArrayBuffer }
  template_soundtrack_path: { args: TemplateArgs; reply: string }
  video_model_download: { args: {}; reply: unknown }
  video_tools_status: { args: {}; reply: VideoToolsStatus }
}

// Of agents, as people read them.
export const toolNames: Record<string, string> = {
  get_editor_status: '영상 요약',
  stage_render: '내보내기 시작',
  stage_render_status: '내보내기 확인',
  stage_render_cancel: '내보내기 취소',
  stage_assets: '자료 목록 읽기',
  stage_import: '자료 들이기',
  stage_annotations: '마커와 색 읽기',
  stage_summary: '영상 요약',
  stage_list: '저장한 영상 목록',
  stage_new: '새 영상',
  stage_open: '영상 열기',
  stage_save: '저장',
  stage_read: '문서 읽기',
  stage_get: '하나 자세히 읽기',
  stage_keys: '키 읽기',
  stage_props: '속성 정의 읽기',
  stage_help: '명령 도움말',
  stage_guide: '제작 안내',
  stage_compose: '장면 만들기',
  stage_cursor: '함께 그리기',
  stage_ui: '편집기 버튼',
  stage_screenshot: '편집기 화면 보기',
  stage_timeline: '타임라인 보기',
  stage_apply: '고치기',
  stage_batch: '여러 가지 고치기',
  stage_undo: '되돌리기',
  stage_redo: '다시 하기',
  stage_check: '점검',
  stage_frame: '프레임 보기',
  design_get_motion_context: '움직임 읽기',
  design_motion: '움직임 고치기',
  design_export_video: 'MP4로 내보내기',
  design_summary: '디자인 요약',
  design_read: '디자인 읽기',
  design_get: '하나 자세히 읽기',
  design_find: '이름으로 찾기',
  design_list: '레이어 목록 읽기',
  design_help: '명령 도움말',
  design_batch: '고치기',
  design_undo: '되돌리기',
  design_redo: '다시 하기',
  design_to_editor: '영상으로 보내기',
  design_cursor: '그리기',
}
