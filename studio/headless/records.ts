import type { ChildProcess } from 'node:child_process'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { SafeArea, ToolEffect, VideoKind } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { z } from 'zod'
import type { Point, Size } from '@/base/geometry'
import type { ImportedFontRecord, Project } from '@/document/records'
import type { CheckSummary, RebuildReceiptData, ReviewFinding, ToolResult, Waiver } from '@/executor/records'
import type { ExportComposition, RenderSettings } from '@/media/records'
import type { MediaMetadata, SourceRange, TranscriptEnvelope, TranscriptWord } from '@/storage/records'
import type { MatteManifest, ResultPlace, VisionReading } from '@/storage/workspace/vision-format'

/** What went wrong, as the engine's exit codes name it. */
export type FailureCode =
  | 'usage'
  | 'not_found'
  | 'invalid_input'
  | 'script_failed'
  | 'invalid_project'
  | 'engine_failed'
  | 'service_unavailable'
  | 'checks_failed'

export interface EngineRefusal {
  ok: false
  code: FailureCode
  /** A whole sentence for the person. */
  message: string
  issues?: unknown[]
}

/** A file as the library would record it. */
export interface ProbedFile {
  mimeType: string
  metadata: MediaMetadata
  /** What of it will look different. */
  notes?: string[]
}

declare global {
  interface Window {
    quobrix: HarnessApi
  }
}

/**
 * `window.quobrix` of the harness page. All that goes in and out is plain data. What the caller can mend is answered as
 * a refusal; only faults are thrown.
 */
export interface HarnessApi {
  ready: true

  createProject(settings: NewProject): Project
  /** The whole document, migrated and repaired as a load would. */
  normalizeProject(project: Project): Project
  commitProject(input: ProjectInput): Promise<{ project: Project } | EngineRefusal>
  checkProject(input: ProjectInput): Promise<{ valid: boolean; [finding: string]: unknown } | EngineRefusal>
  editProject(input: ProjectInput & { ops: SentEdit[] }): Promise<EditAnswer | EngineRefusal>
  applyEdits(input: ProjectInput & { ops: SentEdit[] }): Promise<EditAnswer | EngineRefusal>
  describeSchema(topic: SchemaTopic): Promise<object | EngineRefusal>

  editShader(
    input: ProjectInput & { operations: unknown[]; summary?: string },
  ): Promise<ReceiptAnswer | EngineRefusal>
  /** Null stops the graphic from reading that input. */
  setGraphicInputs(
    input: ProjectInput & { itemId: string } & Partial<
        Record<'matte' | 'track' | 'words' | 'beats', string | null>
      >,
  ): Promise<ReceiptAnswer | EngineRefusal>
  /** Null gives the shapes their own fill again. */
  setHtmlPaint(
    input: ProjectInput & { itemIds: string[]; graphicItemId: string | null },
  ): Promise<ReceiptAnswer | EngineRefusal>
  editorTool(
    input: ProjectInput & {
      tool: string
      args: object
      sequence?: string
      landmarks?: LandmarkFile[]
      workspaceFiles?: WorkspaceFile[]
    },
  ): Promise<ToolAnswer | EngineRefusal>
  placeAudio(input: ProjectInput & { args: object }): Promise<ToolAnswer | EngineRefusal>
  fitMusic(input: ProjectInput & { args: object }): Promise<ToolAnswer | EngineRefusal>
  makeMusic(input: {
    args: object
  }): Promise<{ summary: string; files: MadeFile[]; data: { music: unknown } } | EngineRefusal>
  runScript(
    input: ProjectInput & {
      source: string
      safeArea?: SafeArea
      kind?: VideoKind
      recipe?: { name: string; values?: object }
    },
  ): Promise<
    | {
        project: Project
        itemIds: Record<string, string>
        recipeId?: string
        leftOut?: string[]
        motion?: string[]
        layout?: string[]
      }
    | EngineRefusal
  >
  regenerateRecipe(
    input: ProjectInput & { recipeId: string; values?: object; kind?: VideoKind; source?: string },
  ): Promise<RebuildAnswer | EngineRefusal>

  composeTranscript(input: {
    mediaId: string
    words: TranscriptWord[]
    engine: string
    model?: string
    language?: string
    sourceRange?: SourceRange
  }): Promise<{ transcript: TranscriptEnvelope; wordCount: number; segmentCount: number } | EngineRefusal>
  addCaptions(
    input: ProjectInput & { itemIds: string[]; recipeId?: string; trackId?: string },
  ): Promise<{ project: Project; updatedClipCount: number; captionIds: string[] } | EngineRefusal>
  cleanSpeech(
    input: ProjectInput & {
      itemIds: string[]
      pauses?: { minSilenceMs: number; paddingMs: number }
      fillers?: 'conservative' | 'balanced' | 'aggressive'
    },
  ): Promise<
    | {
        project: Project
        removed: { fillers: number; pauses: number }
        /** Length of the timeline. */
        seconds: { before: number; after: number }
        itemIds: string[]
      }
    | EngineRefusal
  >
  describeVoices(input: object): Promise<object | EngineRefusal>

  projectSnapshot(
    input: ProjectInput & FrameChoice & { offset?: number; limit?: number },
  ): Promise<{ text: string; layerCount: number; listed: number; nextOffset: number | null } | EngineRefusal>
  frameImage(
    input: ProjectInput & FrameChoice & { width?: number; height?: number },
  ): Promise<PictureAnswer | EngineRefusal>
  soloRender(
    input: ProjectInput & FrameChoice & { itemIds: string[]; padding?: number },
  ): Promise<(PictureAnswer & { frame: number; renderedItemIds: string[]; crop: CropRect }) | EngineRefusal>
  filmstrip(
    input: ProjectInput & {
      frames?: number[]
      range?: { fromFrame?: number; toFrame?: number }
      count?: number
      /** px. */
      cellSize?: number
    },
  ): Promise<(PictureAnswer & { frames: number[]; columns: number; rows: number }) | EngineRefusal>
  layoutReport(
    input: ProjectInput & { frame?: number; safeArea?: SafeArea; contrast?: boolean; probes?: boolean },
  ): Promise<object | EngineRefusal>
  dumpLayout(input: ProjectInput & FrameChoice): Promise<object | EngineRefusal>
  /** Exactly one of the two references. */
  compareReference(
    input: ProjectInput &
      FrameChoice & { itemIds?: string[]; referenceUrl?: string; referenceItemId?: string },
  ): Promise<object | EngineRefusal>
  /** For tests and benchmarks, which probe its pixels. */
  grabFrame(
    input: ProjectInput &
      FrameChoice & {
        width?: number
        height?: number
        format?: string
        quality?: number
        probes?: PixelProbe[]
      },
  ): Promise<{
    ok: true
    frame: number
    atSeconds: number
    width: number
    height: number
    format: string
    fileSize: number
    fileName: string
    pixels: ProbedPixels
    warnings: RenderWarning[]
  }>
  verifyProject(
    input: ProjectInput &
      Partial<FileEvidence> & { brief: VideoBrief; safeArea?: SafeArea; waivers?: Waiver[] },
  ): Promise<CheckSummary | EngineRefusal>

  renderProject(request: RenderRequest): Promise<RenderSummary>
  /** The stored mattes, fills and depth maps that pictures of the project need. */
  subjectMatteKeys(project: Project): ResultPlace[]
  /** The link of a file that was made in the page, or nothing. */
  downloadUrl(fileName: string): string | undefined
  /** Clicks that link again; false once it has expired. */
  redownload(fileName: string): boolean

  hasLostGpu(): boolean
  /** Answers once the GPU has done its work so far, with a line on how far a render or check is. */
  awaitProgress(): Promise<string | null>

  probeMedia(request: {
    url: string
    fileName: string
    mimeType?: string
  }): Promise<ProbedFile | EngineRefusal>
  checkFontFile(request: {
    /** A data address. */
    url: string
    fileName: string
    fonts: ImportedFontRecord[]
  }): Promise<{ ok: true; font: ImportedFontRecord } | { ok: false; message: string }>
}

/** Of a project as it is stored, whatever its version. The engine adds the other fields where it has them. */
export interface ProjectInput {
  project: Project
  media?: MediaEntry[]
  scenes?: SceneFiles[]
  fontFiles?: FontFile[]
  /** As stored: animation's rules read it. */
  savedPresets?: unknown
  /** With fills and depth maps, by `storedResultId`. */
  subjectMattes?: Record<string, ServedMatte>
}

/** The first frame when neither is given. */
export interface FrameChoice {
  frame?: number
  atSeconds?: number
}

export type NewProject = Pick<Project, 'name'> &
  Partial<Pick<Project, 'id' | 'description'>> &
  Partial<Omit<Project['metadata'], 'scene3d' | 'loudness'>>

/** The first field given decides; without any the answer is the overview. */
export interface SchemaTopic {
  captions?: true
  type?: string
  property?: string
  tool?: string
}

/** One edit operation on its way to the page; ids may be references to earlier answers. */
export type SentEdit = { op: string; callerId?: string } & Record<string, unknown>

export interface EditAnswer {
  ok: true
  project: Project
  applied: number
  results: { ok: boolean; detail: unknown }[]
}

export interface ReceiptAnswer {
  project: Project
  receipt: object
}

/** By its names from the folder of the workspace on. */
export interface WorkspaceFile {
  path: string[]
  base64: string
}

export interface ToolAnswer extends Omit<ToolResult, 'data'> {
  /** Of an edit. */
  project?: Project
  details: string[]
  receipt?: unknown
  files?: MadeFile[]
  /** What the tool left in the workspace. */
  written?: WorkspaceFile[]
}

interface RebuildAnswer extends Omit<RebuildReceiptData, 'recipeId'> {
  project: Project
}

/** `png` is a data address. */
export interface PictureAnswer {
  png?: string
  warnings: RenderWarning[]
  [fact: string]: unknown
}

export interface CropRect extends Size {
  left: number
  top: number
}

export interface RenderWarning {
  /** In capitals, such as `FONT_MISSING`. */
  code: string
  message: string
  details?: Record<string, unknown>
}

/** Workspace media as the page reads it. */
export interface MediaEntry {
  mediaId: string
  url: string
  metadata?: MediaMetadata
  transcript?: TranscriptEnvelope
}

/** An embedded font as a data address. */
export interface FontFile {
  sha256: string
  url: string
}

/** A stored revision of a code-layer scene; its assets are fetched by their addresses. */
export interface SceneFiles {
  projectId: string
  revision: string
  source: GraphicScene
  assets: { name: string; mimeType: string; url: string }[]
}

/** Faces or hands that were read in a medium. */
export interface LandmarkFile {
  mediaId: string
  key: string
  file: VisionReading
}

/** A stored matte; the page fetches its packed chunks from these addresses, in order. */
export interface ServedMatte {
  manifest: MatteManifest
  chunks: string[]
}

/** A file on its way into the library. */
export interface StagedMedia {
  id: string
  /** The new media folder. */
  dir: string
  /** The copied file. */
  target: string
  /** The source's own name. */
  fileName: string
  fileSize: number
  fileLastModified: number
  mimeType: string
}

/** A file that was made in the page. */
export interface MadeFile {
  mediaId: string
  fileName: string
  /** Absent when a service has kept the file. */
  base64?: string
  metadata: MediaMetadata
}

/** The page fills in the bit rate of the studio's own exports where none is given. */
export type EngineRenderSettings = Omit<RenderSettings, 'videoBitrate' | 'subtitleMode' | 'colorSpace'> &
  Partial<Pick<RenderSettings, 'videoBitrate' | 'subtitleMode' | 'colorSpace'>> & {
    /** Goes into the composition. */
    loudness?: ExportComposition['loudness']
  }

export interface RenderRequest extends ProjectInput {
  settings: EngineRenderSettings
  /** True unless given; the points count only when it is false. */
  renderWholeProject?: boolean
  /** Frames at the rate of the settings. */
  inPoint?: number | null
  outPoint?: number | null
  /** Media that can't be read fail the render instead of being named. */
  strict?: boolean
}

/** The file itself waits behind a download link of this name. */
export interface RenderSummary {
  fileName: string
  mimeType: string
  fileSize: number
  durationSeconds: number
  effectiveSettings: EngineRenderSettings
  leftOut: { itemId: string; reason: string }[]
  /** Of a mastered sound, in LUFS; null for silence. */
  reachedLufs?: number | null
  warnings: RenderWarning[]
}

export interface VideoBrief {
  durationSeconds?: number
  kind?: VideoKind
  colors?: string[]
}

/** What was measured on a delivered file. */
export interface FileEvidence {
  /** Absent without a picture, as the next two; `dataUrl` is a PNG. */
  fileFrames?: { frame: number; dataUrl: string }[]
  /** Bits a second. */
  fileBitrate?: number
  /** `seconds` of pictures. */
  fileVideo?: { codec: string; width: number; height: number; fps: number; seconds: number }
  /** LUFS that were measured, and those that the film is to have; absent without either. */
  fileLoudness?: { measured: number; target: number }
  fileFindings: FileFinding[]
  mixFindings: FileFinding[]
}

export type FileFinding = Omit<ReviewFinding, 'category' | 'itemId'> & { category?: string }

export interface PixelProbe extends Point {
  name: string
}

export type ProbedPixels = Record<string, [r: number, g: number, b: number, a: number]>

/** A broad action of the command line that becomes one call of an agent's tool. */
export interface EngineVerb {
  name: string
  title: string
  effect: ToolEffect
  summary: string
  details: string
  fields: Readonly<Record<string, z.ZodType>>
  /** Why a field has no flag. */
  appOnly: Readonly<Record<string, string>>
  cli: VerbCommand | { none: string }
  /** Fails with a `VerbError` when the fields don't make one form. */
  call(args: VerbArgs): { tool: ToolName; args: object }
}

interface VerbCommand {
  /** Fields, or the project file, that are given as words without a flag. */
  args: readonly string[]
  optionalArgs?: boolean
  /** Flags that are no fields, with their help. */
  options?: Readonly<Record<string, string>>
}

/** Values that a verb's schemas have checked; fields left out are absent. */
export type VerbArgs = Readonly<Record<string, unknown>>

export type KillableProcess = Pick<ChildProcess, 'kill'> & Partial<Pick<ChildProcess, 'stdio' | 'unref'>>

/** What the engine uses of a browser. Hidden windows of the desktop app offer the same. */
export interface Browser {
  newContext(): Promise<BrowserContext>
  isConnected(): boolean
  /** To be killed when it doesn't close. */
  process(): KillableProcess | undefined
  close(): Promise<void>
}

export interface BrowserContext {
  newPage(): Promise<Page>
  close(): Promise<void>
  /** Missing where requests can't be answered without a server. */
  route?(url: string, answer: (route: Route) => Promise<void>): Promise<unknown>
}

export interface Page {
  on<Event extends keyof PageEvents>(event: Event, listener: (detail: PageEvents[Event]) => void): unknown
  off<Event extends keyof PageEvents>(event: Event, listener: (detail: PageEvents[Event]) => void): unknown
  goto(url: string, options: { waitUntil: 'load'; timeout: number }): Promise<unknown>
  waitForFunction(test: () => boolean, argument: undefined, options: { timeout: number }): Promise<unknown>
  /** Runs the function in the page; it sees nothing but its argument. */
  evaluate<Argument, Result>(
    run: (argument: Argument) => Result | Promise<Result>,
    argument: Argument,
  ): Promise<Result>
}

interface PageEvents {
  pageerror: { message: string }
  console: { type(): string; text(): string }
  download: Download
}

export interface Download {
  url(): string
  saveAs(file: string): Promise<void>
}

export interface Route {
  request(): { url(): string; headers(): Record<string, string> }
  fulfill(answer: { status: number; headers: Record<string, string>; body?: Buffer | string }): Promise<void>
}
