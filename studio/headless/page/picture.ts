import { context2D, placeOf } from '@/base/canvas-pool'
import { isSeeThrough } from '@/base/color'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { withLabels } from '@/media/export/played-timelines'
import type { ExportComposition, LeftOutItem } from '@/media/records'
import type { RenderOrchestrator } from '@/render/frame/orchestrator'
import { type OffscreenRenderOptions, withOffscreenRenderer } from '@/render/frame/stills'
import type { FrameChoice, ProjectInput, RenderWarning } from '../records'
import { type LoadedProject, loadHarnessProject } from './load-project'
import { checkGpu, readyFonts } from './preflight'
import { compositionOf, type RenderData, renderDataOf } from './render-data'
import { RequestError } from './request-error'
import { prefetchScenes } from './scene-resources'
import { drawOnSteadyGpu } from './steady-gpu'

/** Pixels of a side, as for renders. */
const LONGEST_SIDE = 16_384

export interface PreparedPicture {
  loaded: LoadedProject
  view: RenderData
  composition: ExportComposition
  warnings: RenderWarning[]
}

type Timing = Pick<ExportComposition, 'fps' | 'durationInFrames'>

/** The project of a request, ready to draw; `change` answers what the picture is to show otherwise. */
export async function preparePicture(
  input: ProjectInput,
  change: (view: RenderData) => Partial<RenderData> = () => ({}),
): Promise<PreparedPicture> {
  prefetchScenes(input.scenes)
  const loaded = await loadHarnessProject(input)
  const stored = renderDataOf(loaded.project)
  const view = { ...stored, ...change(stored) }
  const composition = compositionOf(view)
  const { width, height } = composition
  if (Math.max(width, height) > LONGEST_SIDE) {
    throw new RequestError(`A picture of ${width} × ${height} is too large to draw.`)
  }
  const warnings = await readyFonts(composition, loaded.fonts)
  await checkGpu(composition)
  return { loaded, view, composition, warnings }
}

/** The frame that is asked for, the first one without any, kept inside the timeline. */
export function chosenFrame(choice: FrameChoice, composition: Timing): number {
  return Math.max(0, Math.min(wantedFrame(choice, composition), composition.durationInFrames - 1))
}

export function wantedFrame({ frame, atSeconds }: FrameChoice, { fps }: Timing): number {
  return frame ?? secondsToFrames(atSeconds ?? 0, fps)
}

/** An agent takes a black picture for a fault of its film. */
export function pastEndWarnings(
  frames: readonly number[],
  { durationInFrames }: Timing,
): { code: string; message: string }[] {
  const missing = frames.filter((frame) => frame >= durationInFrames)
  if (missing.length === 0) return []
  const message =
    durationInFrames > 0
      ? `The film ends at frame ${durationInFrames - 1}: there is nothing to see at ${missing.join(', ')}.`
      : 'The film is empty.'
  return [{ code: 'FRAME_PAST_END', message }]
}

/**
 * As an export draws them, with a warning for each layer that lacks something; all starts again when the GPU goes away
 * meanwhile.
 */
export function drawFrames<Result>(
  { composition, warnings }: Pick<PreparedPicture, 'composition' | 'warnings'>,
  draw: (
    orchestrator: RenderOrchestrator,
    canvas: OffscreenCanvas,
    context: OffscreenCanvasRenderingContext2D,
  ) => Promise<Result>,
  options?: OffscreenRenderOptions,
): Promise<Result> {
  const drawAll: typeof draw = async (orchestrator, canvas, context) => {
    const result = await draw(orchestrator, canvas, context)
    const told = new Set(warnings.map(({ message }) => message))
    const lacks = leftOutWarnings(orchestrator.getLeftOut(), composition)
    warnings.push(...lacks.filter(({ message }) => !told.has(message)))
    return result
  }
  return drawOnSteadyGpu(() => withOffscreenRenderer(composition, 'export', drawAll, options))
}

export function leftOutWarnings(
  leftOut: readonly LeftOutItem[],
  composition: ExportComposition,
): RenderWarning[] {
  return withLabels(leftOut, composition).map(({ itemId, label, reason }) => ({
    code: 'LEFT_OUT',
    message: `${label || itemId}: ${reason.message}`,
    details: { itemId },
  }))
}

/** A drawn frame as the film shows it: black where nothing is drawn, unless the canvas is to stay transparent. */
export function filmFrame(
  frame: OffscreenCanvas,
  { backgroundColor, colorSpace }: Pick<ExportComposition, 'backgroundColor' | 'colorSpace'>,
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(frame.width, frame.height)
  const alpha = isSeeThrough(backgroundColor)
  context2D(canvas, { colorSpace, alpha, ...placeOf(frame) }).drawImage(frame, 0, 0)
  return canvas
}
