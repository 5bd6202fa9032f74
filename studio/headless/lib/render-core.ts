/*
 * Turns a render request into a finished file in two stages. prepareJob validates the request,
 * loads the project and gathers settings, frame range, media, scenes, fonts and path without
 * needing a page. renderJob takes that job, refuses it or collects warnings, hands the input to
 * the page as JSON and saves the download under the extension of the container that the page
 * reports. plannedOutput uses the same settings and range code to tell beforehand where the file
 * will lie and how large it may get.
 */
import { mkdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, extname, resolve } from 'node:path'
import {
  containerOfCodec,
  EXPORT_CONTAINERS,
  isSoundContainer,
  type VideoCodec,
} from '@quobrix/agent-core/export-formats'
import { deliveryLoudness, LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { Project } from '@/document/records'
import { usesGpuEffects } from '@/effects/catalogue'
import { sizeWithin } from '@/media/export/render-settings'
import type { LoudnessTarget } from '@/media/records'
import type {
  EngineRenderSettings,
  FontFile,
  MediaEntry,
  Page,
  RenderRequest,
  RenderSummary,
  RenderWarning,
  SceneFiles,
} from '../records'
import { CliError } from './cli-error'
import { RENDER_OPTIONS, type RenderRequestFields, renderRequestSchema, validate } from './contract'
import { renderToDownload } from './download'
import { engineFailure } from './engine-cli'
import { resolveProjectMedia, resolveProjectScenes } from './engine-input'
import { writeFailure } from './file-failures'
import { HttpError } from './http-security'
import { temporarySibling } from './lifecycle-store'
import { renderInput } from './option-values'
import { storedTimelines } from './project-media'
import { timelineRange } from './timeline-range'
import { markUnfinished, settleUnfinished } from './unfinished-files'
import { projectMattes } from './vision-results'
import {
  INLINE_PROJECT,
  loadProject,
  type MediaUrlOf,
  type ProjectOnDisk,
  readProjectFontFiles,
} from './workspace'

/** Frames at the rate of the settings. */
export interface RenderRange {
  /**
   * False when the request gives no start, end or duration; both points are absent then.
   */
  hasRange: boolean
  inPoint?: number
  /**
   * The first frame after the range. Absent when only a start is given, which means up to the end
   * of the film.
   */
  outPoint?: number
}

export interface PreparedRenderJob extends ProjectOnDisk, RenderRange {
  workspace: string
  settings: EngineRenderSettings
  media: MediaEntry[]
  /** Media without a source file. */
  missing: string[]
  /**
   * The counts come from resolveProjectMedia, together with `media` and `missing`.
   */
  mediaResolved: number
  mediaTotal: number
  scenes: SceneFiles[]
  /** As asked for; the file takes the extension of the container that the encoder used. */
  outPath: string
  strict: boolean
  fontFiles: FontFile[]
  /**
   * Kept for renderRequestOf, because mattes are looked up only once there is a page.
   */
  mediaUrlOf: MediaUrlOf
}

/**
 * Carries the ids as a list, so that a caller needn't take them out of the message. The code is
 * the same as that of the warning which replaces this error when missing media are allowed.
 */
class MissingMediaError extends Error {
  override name = 'MissingMediaError'
  readonly code = 'MISSING_MEDIA'
  constructor(readonly mediaIds: readonly string[]) {
    super(`Referenced media source(s) not found on disk: ${mediaIds.join(', ')}`)
  }
}

class HardwareGpuRequiredError extends HttpError {
  override name = 'HardwareGpuRequiredError'
  constructor() {
    super(
      422,
      'HARDWARE_GPU_REQUIRED',
      'This project uses GPU effects, but the active WebGPU adapter is software-only. Run on a native Linux host with NVIDIA Vulkan support or render natively.',
    )
  }
}

/**
 * Names a request may use, with the encoder's names for them. Keys are in lower case, since
 * buildSettings lowers the name before the lookup.
 */
const CODECS: ReadonlyMap<string, VideoCodec> = new Map([
  ['h264', 'avc'],
  ['avc', 'avc'],
  ['h265', 'hevc'],
  ['hevc', 'hevc'],
  ['vp9', 'vp9'],
  ['vp8', 'vp8'],
  ['av1', 'av1'],
])

const AUDIO_BITRATE = 192_000
/** With the best quality, and the noise that takes an encoder beyond its rate. */
const MOST_BYTES_A_PIXEL = 0.05
/** A second, without compression. */
const MOST_SOUND_BYTES = 200_000
/**
 * Only for a target given as a number; the named targets bring a whole LoudnessTarget of their
 * own.
 */
const TRUE_PEAK_DBTP = -1

/** Works out all that the page needs for a render; `request` may hold option names of the command line. */
export async function prepareJob(
  workspace: string,
  request: Readonly<Record<string, unknown>>,
  mediaUrlOf: MediaUrlOf,
): Promise<PreparedRenderJob> {
  // renderInput has to come first, as the schema knows fields and not option names. From here on
  // only `fields` is read, never the raw request.
  const fields = validate(renderRequestSchema, renderInput(request))
  const { project, projectJsonPath } = loadJobProject(workspace, fields)
  // Without a target, loudnessSettings gives an empty object, so the settings have no `loudness`
  // key at all.
  const settings = { ...buildSettings(project, fields), ...loudnessSettings(project, fields) }
  const range = computeRange(fields, settings.fps)
  // The range counts frames of the output, the timeline those of the project. At 50 fps from a
  // project of 25, frame 50 of the output is frame 25 of the timeline; without this step, media of
  // the wrong stretch would be collected.
  const { start, end } = timelineRange(range, settings.fps, project.metadata?.fps ?? settings.fps)
  // Without a range the media of the whole project are wanted.
  const frames = range.hasRange ? { inFrame: start, outFrame: end } : undefined
  // A run of other characters becomes one underscore: "My Film: Final!" gives "My_Film_Final_".
  // Slashes go too, so the name can't add folders to the path.
  const name = String(project.name || 'quobrix-studio-export').replace(/[^A-Za-z0-9_.-]+/g, '_')
  // Missing media don't fail here; they are listed in the job, and renderJob decides about them. A
  // relative `out` is resolved against the working directory.
  return {
    project,
    projectJsonPath,
    workspace,
    settings,
    ...range,
    ...resolveProjectMedia(workspace, project, mediaUrlOf, frames),
    scenes: resolveProjectScenes(workspace, project, mediaUrlOf),
    outPath: resolve(fields.out ?? `headless/output/${name}.${settings.container}`),
    strict: fields.strict === true,
    fontFiles: readProjectFontFiles(project, { projectJsonPath, workspace }),
    mediaUrlOf,
  }
}

/**
 * Where the file will lie, unless the encoder needs another container, and how many bytes it won't exceed; fails for
 * what can't be rendered.
 */
export function plannedOutput(request: { projectObject: Project; out: string }): {
  film: string
  mostBytes: number
} {
  const { projectObject: project, out } = request
  // The request may hold more than its type says, such as `inSec` or `duration`, and these narrow
  // the range below.
  const fields = validate(renderRequestSchema, renderInput(request))
  const { container, resolution, fps } = buildSettings(project, fields)
  // Without an end the film's own length counts, turned from seconds into frames of the output.
  const { inPoint = 0, outPoint = filmSeconds(project) * fps } = computeRange(fields, fps)
  const pictureBytes = resolution.width * resolution.height * MOST_BYTES_A_PIXEL
  // Picture and sound are added up for each frame. At 640 by 360 and 25 fps that is 11,520 + 8,000
  // = 19,520 bytes, so ten seconds stay within 4,880,000.
  const mostBytes = (outPoint - inPoint) * (pictureBytes + MOST_SOUND_BYTES / fps)
  return { film: outputPathForContainer(resolve(out), container), mostBytes }
}

function filmSeconds(project: Project): number {
  // The first timeline alone sets the length; compositions are left out.
  const items = storedTimelines(project)[0]?.items ?? []
  // The latest end counts rather than the sum, since items may overlap or leave gaps. Without
  // items the film has no length.
  const frames = items.reduce((end, item) => Math.max(end, item.from + item.durationInFrames), 0)
  // Items are placed in frames of the project, so its rate is the divisor here and not that of the
  // request.
  return frames / (project.metadata?.fps ?? 30)
}

/** The document itself when it is given, else the project that is named. */
function loadJobProject(
  workspace: string,
  { project, projectObject }: Pick<RenderRequestFields, 'project' | 'projectObject'>,
): ProjectOnDisk {
  // A given document wins over a name, and INLINE_PROJECT takes the place of the path to its file.
  if (projectObject) return { project: projectObject as unknown as Project, projectJsonPath: INLINE_PROJECT }
  if (!project) throw new Error('Job missing "project"')
  return loadProject(workspace, project)
}

/**
 * For rate and size the request comes first, then the project's metadata, then a default. Codec
 * and container complete each other: either one alone decides the other, and with neither the
 * result is avc in mp4.
 */
export function buildSettings({ metadata }: Project, request: RenderRequestFields): EngineRenderSettings {
  const { quality = 'high', captions, deterministic } = request
  // A container asked for outright beats the file name: film.webm with container mp4 becomes mp4.
  const chosenContainer = request.container ?? containerNamedBy(request)
  // A sound container is enough to drop the picture, so talk.wav needs no `audioOnly`.
  const audioOnly = request.audioOnly || (chosenContainer && isSoundContainer(chosenContainer))
  const { codec: codecName = chosenContainer === 'webm' ? 'vp9' : 'h264' } = request
  const fps = request.fps ?? metadata?.fps ?? 30
  const canvas = { width: metadata?.width ?? 1920, height: metadata?.height ?? 1080 }
  // An exact resolution beats `maxSize`, which only fits the canvas into a limit.
  const resolution = request.resolution
    ? parseResolution(request.resolution)
    : request.maxSize
      ? sizeWithin(canvas, request.maxSize)
      : canvas
  // Put as a negation so that NaN is refused too. The check comes after the fallbacks because a
  // project's own rate may also be out of range.
  if (!(fps >= 1 && fps <= 240))
    throw new CliError('invalid_input', 'Effective fps must be between 1 and 240')
  if (![resolution.width, resolution.height].every(isSide)) {
    throw new CliError(
      'invalid_input',
      'Effective resolution dimensions must be integers between 16 and 16384',
    )
  }
  const common = { quality, resolution, fps, audioBitrate: AUDIO_BITRATE }
  if (audioOnly) {
    const container = chosenContainer ?? 'mp3'
    const { audioCodec } = EXPORT_CONTAINERS[container]
    // The requested codec isn't consulted for sound; the settings carry avc all the same.
    return { mode: 'audio', codec: 'avc', audioCodec, container, ...common }
  }
  const codec = CODECS.get(codecName.toLowerCase())
  if (!codec) throw new CliError('invalid_input', `Unknown codec "${codecName}" (use h264|h265|vp9|vp8|av1)`)
  const container = chosenContainer ?? containerOfCodec(codec)
  // The sound codec follows from the container: webm brings opus, mp4 brings aac.
  const { audioCodec } = EXPORT_CONTAINERS[container]
  // Keys are added only for options that were given. The captions value "off" is a text like the
  // others and is passed on.
  const picture = { ...(captions && { subtitleMode: captions }), ...(deterministic && { deterministic }) }
  return { mode: 'video', codec, audioCodec, container, ...common, ...picture }
}

/** The kind of file that its name promises; none for a film's name when only the sound is wanted. */
function containerNamedBy({ out = '', audioOnly }: RenderRequestFields): RenderRequestFields['container'] {
  const extension = extname(out).slice(1).toLowerCase()
  // A missing or unknown extension finds nothing, and the codec then picks the container.
  const named = RENDER_OPTIONS.containers.find((container) => container === extension)
  // With `audioOnly`, film.mp4 names no container, so buildSettings falls back to mp3 and the file
  // ends up as film.mp3.
  return audioOnly && named && !isSoundContainer(named) ? undefined : named
}

function parseResolution(text: string): { width: number; height: number } {
  // The whole text has to match; otherwise both sides stay undefined and the error below follows.
  // The limits are checked later by buildSettings.
  const [width, height] = /^(\d+)x(\d+)$/.exec(text)?.slice(1).map(Number) ?? []
  if (width === undefined || height === undefined) {
    throw new CliError('invalid_input', `Invalid resolution "${text}" (expected WxH, e.g. 1920x1080)`)
  }
  return { width, height }
}

/**
 * Both limits are allowed, and so are odd lengths.
 */
function isSide(length: number): boolean {
  return Number.isInteger(length) && length >= 16 && length <= 16_384
}

/** The target that the request names, else the project's own, else that of the kind of video; "off" has none. */
function loudnessSettings(
  { metadata }: Project,
  { lufs, kind }: RenderRequestFields,
): { loudness?: LoudnessTarget } {
  // "off" isn't nullish, so it stops the search and keeps the project's target from applying. The
  // kind counts only when neither of the others is set.
  const chosen = lufs ?? metadata?.loudness ?? (kind && deliveryLoudness(undefined, kind))
  if (typeof chosen === 'number') {
    return { loudness: { integratedLufs: chosen, truePeakDbtp: TRUE_PEAK_DBTP } }
  }
  return chosen === 'social' || chosen === 'web' ? { loudness: LOUDNESS_TARGETS[chosen] } : {}
}

/** However short the range is, it holds a frame. */
export function computeRange(
  { inSec, outSec, duration }: Pick<RenderRequestFields, 'inSec' | 'outSec' | 'duration'>,
  fps: number,
): RenderRange {
  if (inSec === undefined && outSec === undefined && duration === undefined) return { hasRange: false }
  const start = inSec ?? 0
  // `outSec` wins over `duration`. From second 1 for 2 seconds at 30 fps, the range is frames 30
  // to 90.
  const end = outSec ?? (duration === undefined ? undefined : start + duration)
  const inPoint = secondsToFrames(start, fps)
  if (end === undefined) return { hasRange: true, inPoint }
  // Seconds 1 to 1.01 at 30 fps would round to an empty range; the lower bound makes it frames 30
  // to 31.
  return { hasRange: true, inPoint, outPoint: Math.max(inPoint + 1, secondsToFrames(end, fps)) }
}

/** Renders in the page and saves the file under the path of the job. */
export async function renderJob(
  page: Page,
  job: PreparedRenderJob,
  {
    onWarn = console.warn,
    allowMissingMedia = false,
    softwareGpu = false,
    setProgressLabel,
  }: {
    /**
     * Gets one finished line for each warning, after the file has been saved.
     */
    onWarn?(line: string): void
    allowMissingMedia?: boolean
    softwareGpu?: boolean
    /**
     * Told the name that was asked for, since the container is not yet certain at that point.
     */
    setProgressLabel?(label: string): void
  } = {},
): Promise<RenderSummary & { outputPath: string }> {
  // Both refusals come before the page is used, so a refused job costs no rendering.
  assertHardwareGpuForJob(job, softwareGpu)
  if (job.missing.length > 0 && !allowMissingMedia) throw new MissingMediaError(job.missing)
  const preparation = preparationWarnings(job)
  const request = await renderRequestOf(page, job)
  setProgressLabel?.(basename(job.outPath))

  const { summary, download } = await renderToDownload(page, async () => {
    // The input travels as one JSON text. Fields that are undefined, such as the points of a whole
    // film, drop out on the way.
    const answer = await page.evaluate(
      (input) => window.quobrix.renderProject(JSON.parse(input)),
      JSON.stringify(request),
    )
    // The page may answer with a failure instead of rejecting, so it is thrown here and never
    // taken for a summary.
    const failure = engineFailure(answer)
    if (failure) throw failure
    return answer
  })
  const container = summary.effectiveSettings?.container
  // Without the real container the extension would be a guess, so nothing is saved.
  if (!container) throw new Error('Render summary omitted effectiveSettings.container')
  const outputPath = outputPathForContainer(job.outPath, container)
  await saveWhole(outputPath, (file) => download.saveAs(file))

  const warnings = [...preparation, ...(summary.warnings ?? [])]
  for (const warning of warnings) {
    onWarn(`  WARNING [${warning.code ?? 'UNKNOWN'}]: ${warningMessage(warning)}`)
  }
  // The order matters: the saved name and the joined warnings have to replace those in the page's
  // summary.
  return { ...summary, fileName: basename(outputPath), outputPath, warnings }
}

async function renderRequestOf(page: Page, job: PreparedRenderJob): Promise<RenderRequest> {
  const { project, settings, media, scenes, hasRange, inPoint, outPoint, strict, fontFiles } = job
  return {
    project,
    settings,
    media,
    scenes,
    renderWholeProject: !hasRange,
    inPoint,
    outPoint,
    strict,
    fontFiles,
    ...(await projectMattes(page, project, job.workspace, job.mediaUrlOf)),
  }
}

function preparationWarnings({ media, missing }: PreparedRenderJob): RenderWarning[] {
  const warnings: RenderWarning[] = []
  if (missing.length > 0) {
    warnings.push({
      code: 'MISSING_MEDIA',
      message: `${missing.length} media source(s) not found on disk: ${missing.join(', ')}`,
      details: { mediaIds: missing },
    })
  }
  // Only an explicit false counts; media without metadata, or without this field, bring no
  // warning.
  const silent = media.flatMap(({ mediaId, metadata }) =>
    metadata?.audioCodecSupported === false
      ? [{ mediaId, fileName: metadata.fileName, audioCodec: metadata.audioCodec ?? metadata.codec }]
      : [],
  )
  if (silent.length > 0) {
    const list = silent.map(({ mediaId, fileName, audioCodec }) => `${fileName || mediaId} (${audioCodec})`)
    warnings.push({
      code: 'UNSUPPORTED_AUDIO',
      message: `Audio may be silent (codec not decodable headlessly): ${list.join(', ')}`,
      details: { media: silent },
    })
  }
  return warnings
}

/** Software draws the effects too, only slowly: a refusal has to be asked for. */
export function assertHardwareGpuForJob(job: Pick<PreparedRenderJob, 'project'>, softwareGpu: boolean): void {
  if (softwareGpu && projectUsesGpuEffects(job.project)) throw new HardwareGpuRequiredError()
}

function projectUsesGpuEffects(project: Project): boolean {
  // storedTimelines includes the compositions, so an effect in a nested one is found too.
  return storedTimelines(project).some(({ items }) => items.some((item) => usesGpuEffects(item)))
}

/** The file's extension always names what it really is. */
export function outputPathForContainer(path: string, container: string): string {
  // extname looks only at the last part of the path: out.1/promo becomes out.1/promo.webm, and
  // .hidden becomes .hidden.webm.
  return `${path.slice(0, path.length - extname(path).length)}.${container}`
}

/** The page may also answer plain texts. */
function warningMessage(warning: RenderWarning | string): string {
  return typeof warning === 'string' ? warning : warning.message
}

/**
 * Writes beside the target and renames at the end, so a download that fails midway never leaves
 * half a film under the final name. An older file there stays until the rename replaces it.
 */
async function saveWhole(file: string, save: (temporary: string) => Promise<void>): Promise<void> {
  mkdirSync(dirname(file), { recursive: true })
  const temporary = temporarySibling(file)
  // Marked before the first byte and settled after the removal, so the mark covers the whole time
  // in which the temporary file can exist.
  markUnfinished(temporary)
  try {
    await save(temporary)
    renameSync(temporary, file)
  } catch (error) {
    throw writeFailure(error, file)
  } finally {
    // After a successful rename nothing is left to remove, and `force` keeps that from being an
    // error.
    rmSync(temporary, { force: true })
    settleUnfinished(temporary)
  }
}
