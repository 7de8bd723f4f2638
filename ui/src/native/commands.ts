// Written by `app-driver --page-types`: a test compares it with the program's commands.
export interface AddressArgs {
  url: string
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
export interface CallLogEntry {
  id: number
  tool: string
  summary: string
  ok: boolean
  duration_ms: number
  at: number
}
export interface Channel {
  channel: number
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
export interface ExportArgs {
  folder: string
  args: unknown
}
export interface FrameArgs {
  revision: number
  frame: number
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
export interface OutputArgs {
  action: string
  jobId?: number | null
  name?: string | null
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
export interface PreviewArgs {
  revision: number
  frame: number
  commands: Array<unknown>
  interactive?: boolean | null
  transforms?: Array<PreviewTransform> | null
}
export interface PreviewTransform {
  id: string
  matrix: [number, number, number, number, number, number]
}
export interface RpcReplyArgs {
  reqId: string
  ok: boolean
  data?: unknown | null
  error?: string | null
}
export interface SaveTextArgs {
  path: string
  contents: string
}
export interface SeekArgs {
  seconds: number
  scrubbing: boolean
  seq: number
}
export interface SnapshotArgs {
  rect: [number, number, number, number]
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
export interface TemplateArgs {
  templateId: string
}
export interface TileArgs {
  media: string
  tile: number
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
  app_quit_ready: { args: {}; reply: unknown }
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
  open_external: { args: AddressArgs; reply: unknown }
  save_text: { args: SaveTextArgs; reply: unknown }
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
  stage_take_frame: { args: {}; reply: ArrayBuffer }
  stage_waveform: { args: WaveformArgs; reply: ArrayBuffer }
  template_soundtrack_path: { args: TemplateArgs; reply: string }
}
