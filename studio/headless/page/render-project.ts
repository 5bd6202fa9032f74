/*
 * Renders a project to a file and answers with a summary of it. The project and the settings are
 * loaded side by side, and the composition is built from both. The checks then run while the
 * export is already under way, and a check that fails aborts it. Warnings from repairs, codecs,
 * checks, left-out layers and loudness end up in one list.
 */
import { createLogger } from '@/base/logger'
import { withItems } from '@/document/load/storage-form'
import { renewVoices } from '@/executor/edits/finishing/voiced-ranges'
import { loudnessShortage } from '@/executor/review/mix/mix-findings'
import { requestCachedDevice } from '@/gpu/device'
import { toldLeftOut } from '@/media/export/played-timelines'
import { renderExport, startExportWorker } from '@/media/export/render-export'
import type { ExportComposition, RenderSettings } from '@/media/records'
import { cleanFileName } from '@/storage/workspace/paths'
import { timelineRange } from '../lib/timeline-range'
import type { EngineRenderSettings, RenderRequest, RenderSummary, RenderWarning } from '../records'
import { compositionFindings } from './composition-findings'
import { offerDownload } from './downloads'
import { type LoadedProject, loadHarnessProject } from './load-project'
import { leftOutWarnings } from './picture'
import { checkGpu, checkSound, readyFonts, refuseSilence } from './preflight'
import { noteRendered } from './progress'
import { compositionOf, renderDataOf } from './render-data'
import { resolveRenderSettings } from './render-settings'
import { RequestError } from './request-error'
import { prefetchScenes } from './scene-resources'
import { drawOnSteadyGpu } from './steady-gpu'

const log = createLogger('HarnessRender')

/**
 * The loudness may miss its target by this much either way: for a target of -14, a result of -15
 * passes and -15.5 gives a warning.
 */
const LOUDNESS_SLACK_LU = 1

/** Worker and GPU take a while to start. */
export function getReadyToRender({ mode }: Pick<EngineRenderSettings, 'mode'>): void {
  startExportWorker()
  // Not awaited, so the project loads meanwhile; `checkGpu` asks again and deals with a missing
  // device.
  if (mode === 'video') void requestCachedDevice()
}

/** Leaves the file behind a download link. */
export async function renderProject(
  request: RenderRequest,
  onProgress: (percent: number) => void = noteRendered,
): Promise<RenderSummary> {
  // Comes before the worker is started, so a refused request sets nothing going.
  if (!request.project.timeline) throw new RequestError('Project has no timeline to render')
  getReadyToRender(request.settings)
  prefetchScenes(request.scenes)
  const [loaded, { settings, warnings: codecWarnings }] = await Promise.all([
    loadHarnessProject(request),
    resolveRenderSettings(request.settings),
  ])
  const { strict = false } = request
  const composition = await renderedComposition(loaded, request, settings)
  const isVideo = settings.mode === 'video'
  // Not awaited yet, so that the export can start at once. Sound alone skips fonts and GPU but
  // fails without anything to hear, where a silent video fails only when `strict` is set.
  const checking = Promise.all([
    compositionFindings(composition),
    isVideo ? readyFonts(composition, loaded.fonts) : [],
    isVideo ? checkGpu(composition) : [],
    isVideo ? checkSound(composition, strict) : refuseSilence(composition, strict),
  ])
  const refused = new AbortController()
  // Besides stopping the export, this handler keeps a failed check from counting as an unhandled
  // rejection before `checking` is awaited below.
  checking.catch(() => refused.abort())
  // Either signal ends the export: the one from whoever runs it, or the one that a failed check
  // sets off.
  const render = (signal: AbortSignal) =>
    renderExport({
      clientSettings: encoderSettings(settings, composition, strict),
      exportMode: settings.mode,
      composition,
      signal: AbortSignal.any([signal, refused.signal]),
      onProgress,
    })
  const rendering = isVideo ? drawOnSteadyGpu(render) : render(refused.signal)
  // What a check refuses tells more than how the render ended.
  rendering.catch(() => {})
  const checks = await checking
  const { result, renderPath, fallbackReason } = await rendering
  const warnings: RenderWarning[] = [...repairWarnings(loaded), ...codecWarnings, ...checks.flat()]
  const { blob, mimeType, duration: durationSeconds, leftOut, reachedLufs } = result
  warnings.push(...leftOutWarnings(leftOut, composition))
  warnings.push(...loudnessWarnings(composition.loudness?.integratedLufs, reachedLufs))
  const fileName = `${cleanFileName(loaded.project.name, 'render')}.${settings.container}`
  offerDownload(fileName, blob)
  log.info('Headless render complete', { fileName, fileSize: blob.size, renderPath, fallbackReason })
  return {
    fileName,
    mimeType,
    fileSize: blob.size,
    durationSeconds,
    effectiveSettings: settings,
    leftOut: toldLeftOut(leftOut),
    reachedLufs,
    warnings,
  }
}

/**
 * Builds the whole film first even when only a part is wanted, because its length shows whether
 * the part starts inside it.
 */
async function renderedComposition(
  { project }: LoadedProject,
  { renderWholeProject = true, ...points }: RenderRequest,
  { fps, loudness }: EngineRenderSettings,
): Promise<ExportComposition> {
  const { items, compositions = [] } = project.timeline
  // Voices inside nested compositions count as well as those on the main timeline.
  const voices = [items, ...compositions.map((composition) => composition.items)].flat()
  const renewVoice = await renewVoices(voices, new AbortController().signal)
  const played = renewVoice ? withItems(project, renewVoice) : project
  // `renderDataOf` drops the loudness stored with the project, so the one from the settings has to
  // be added here to reach the export.
  const data = { ...renderDataOf(played), ...(loudness && { loudness }) }
  const whole = compositionOf(data)
  if (renderWholeProject) return whole
  const { start, end } = timelineRange(points, fps, data.fps)
  const { durationInFrames } = whole
  // A start of 0 passes even for an empty film. With 300 frames at 30 fps and a start at frame
  // 450, the message speaks of 10 s and 15 s.
  if (start > 0 && start >= durationInFrames) {
    const [from, length] = [start, durationInFrames].map((frames) => Number((frames / data.fps).toFixed(2)))
    throw new RequestError(
      `The video is ${length} s long, so nothing of it can be rendered from ${from} s on.`,
    )
  }
  return compositionOf(data, { inPoint: start, outPoint: end })
}

/**
 * The order of the spread counts: the settings may replace `subtitleMode` and `colorSpace`, but
 * not `videoBitrate`, which is 0 when unset, or `strictMedia`. The loudness is taken out, as the
 * composition already carries it.
 */
function encoderSettings(
  { loudness: _, videoBitrate = 0, ...settings }: EngineRenderSettings,
  { colorSpace = 'srgb' }: ExportComposition,
  strictMedia: boolean,
): RenderSettings {
  return {
    subtitleMode: 'burn',
    colorSpace,
    ...settings,
    videoBitrate,
    strictMedia,
  }
}

function loudnessWarnings(target?: number, reached?: number | null): RenderWarning[] {
  // Without a target or a measured loudness there is nothing to compare, so no warning is given.
  if (target === undefined || typeof reached !== 'number') return []
  if (Math.abs(reached - target) <= LOUDNESS_SLACK_LU) return []
  return [
    {
      code: 'LOUDNESS_NOT_REACHED',
      message: loudnessShortage(reached, target),
      details: { targetLufs: target, reachedLufs: reached },
    },
  ]
}

/**
 * Whatever a repair holds besides its code and message moves into `details`.
 */
export function repairWarnings({ repairs }: Pick<LoadedProject, 'repairs'>): RenderWarning[] {
  return repairs.map(({ code, message, ...details }) => ({ code, message, details }))
}
