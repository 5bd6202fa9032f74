import { hashBytes } from '@quobrix/agent-core/hash-bytes'
import { CanvasPool, downscaleForThumbnail } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ProjectDocument } from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { ExportComposition } from '@/media/records'
import type { CameraRecord } from '@/scene3d/records'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import { PreviewCaptureStore } from '../preview/preview-capture-store'
import { editorViewCamera } from './editor-view'
import { frameSettings } from './frame-context'
import { isCanvasLoss } from './lost-canvas'
import { createCompositionRenderer, type RenderOptions, type RenderOrchestrator } from './orchestrator'

const FULL_HD: Size = { width: 1920, height: 1080 }
const COVER_QUALITY = 0.85

const log = createLogger('Stills')

export interface OffscreenRenderOptions
  extends Pick<RenderOptions, 'getLiveItemSnapshot' | 'strictMedia' | 'force3dRoute' | 'getViewCamera'> {
  /** Of the composition's own size; a `renderSize` takes its place. */
  renderScale?: number
  renderSize?: Size
  /** For pictures of things that the project does not hold: a font that they lack is no news. */
  quietFonts?: boolean
  /** Those that will be drawn, where they are known: their media open side by side. */
  frames?: readonly number[]
  /** Ends the wait for media. */
  signal?: AbortSignal
}

export interface StillRequest {
  composition: ExportComposition
  frame: number
  width?: number
  height?: number
  quality?: number
  format?: string
  signal?: AbortSignal
}

export interface DigestRequest extends OffscreenRenderOptions {
  composition: ExportComposition
  frames: readonly number[]
  /** Frames whose picture is wanted as well. */
  pngFrames?: readonly number[]
  mode?: RenderOptions['mode']
  beforeFrame?(frame: number): void | Promise<void>
  /** A camera to look at 3D layers through. */
  view?: CameraRecord
  /** Takes the pictures instead of the answer. */
  onPng?(frame: number, png: Blob): void | Promise<void>
}

/** Drawn at the composition's size, then scaled. */
export function renderStillImage({
  composition,
  frame,
  width = 320,
  height = 180,
  quality = 0.85,
  format = 'image/jpeg',
  signal,
}: StillRequest): Promise<Blob> {
  const draw = async (orchestrator: RenderOrchestrator, canvas: OffscreenCanvas) => {
    await orchestrator.renderFrame(frame)
    const scaled = downscaleForThumbnail(canvas, width, height, composition.colorSpace)
    const still = await scaled.convertToBlob({ type: format, quality })
    await orchestrator.confirmFrame()
    return still
  }
  return withOffscreenRenderer(composition, 'export', draw, { frames: [frame], signal })
}

/** The SHA-256 of the pixels of each frame, in hexadecimal digits. */
export function renderFrameDigests({
  composition,
  frames,
  pngFrames = [],
  mode = 'export',
  beforeFrame,
  onPng,
  view,
  ...options
}: DigestRequest): Promise<{ sha256: string[]; png: Map<number, Blob> }> {
  return withOffscreenRenderer(
    composition,
    mode,
    async (orchestrator, canvas, context) => {
      const sha256: string[] = []
      const png = new Map<number, Blob>()
      for (const frame of frames) {
        await beforeFrame?.(frame)
        await orchestrator.renderFrame(frame)
        sha256.push(await hashBytes(context.getImageData(0, 0, canvas.width, canvas.height).data))
        const picture = pngFrames.includes(frame) ? await canvas.convertToBlob({ type: 'image/png' }) : null
        await orchestrator.confirmFrame()
        if (!picture) continue
        if (onPng) await onPng(frame, picture)
        else png.set(frame, picture)
      }
      return { sha256, png }
    },
    { ...options, frames, getViewCamera: () => view },
  )
}

type DrawOffscreen<Result> = (
  orchestrator: RenderOrchestrator,
  canvas: OffscreenCanvas,
  context: OffscreenCanvasRenderingContext2D,
) => Promise<Result>

/** A renderer with fonts and media loaded, which ends with `draw`; once more from the start if its canvas is lost. */
export async function withOffscreenRenderer<Result>(
  composition: ExportComposition,
  mode: RenderOptions['mode'],
  draw: DrawOffscreen<Result>,
  options: OffscreenRenderOptions = {},
): Promise<Result> {
  try {
    return await drawOffscreen(composition, mode, draw, options)
  } catch (error) {
    if (!isCanvasLoss(error)) throw error
    log.warn('The canvas of a picture was lost, so it is drawn again', { error })
    return drawOffscreen(composition, mode, draw, options)
  }
}

async function drawOffscreen<Result>(
  composition: ExportComposition,
  mode: RenderOptions['mode'],
  draw: DrawOffscreen<Result>,
  { renderScale = 1, renderSize, quietFonts, frames, signal, ...options }: OffscreenRenderOptions,
): Promise<Result> {
  await registerCompositionFonts(composition, { quiet: quietFonts })
  const { width, height } = renderSize ?? scaledSize(composition, renderScale)
  const settings = await frameSettings(composition.colorSpace)
  const pool = new CanvasPool(width, height, { initial: 0, context: settings })
  const { canvas, ctx: context } = pool.acquire()
  context.imageSmoothingQuality = 'high'
  const orchestrator = await createCompositionRenderer(composition, canvas, context, { ...options, mode })
  try {
    await orchestrator.preload({ signal, priorityFrames: frames, priorityWindowFrames: 1, opensLate: true })
    const result = await draw(orchestrator, canvas, context)
    // The next picture is drawn on it, unless it is the answer.
    if (result !== canvas) pool.release(canvas)
    return result
  } finally {
    pool.dispose()
    try {
      orchestrator.dispose()
    } catch (error) {
      log.warn('Failed to dispose an offscreen renderer', { error })
    }
  }
}

/** The picture that the preview shows, else the frame at the playhead; undefined for an empty timeline. */
export async function drawCover(
  { rootTimeline, compositions, markers, currentFrame, isRootTimelineLive }: ProjectDocument,
  width: number,
  height: number,
  signal?: AbortSignal,
): Promise<Blob | undefined> {
  const { items, tracks, transitions, keyframes } = rootTimeline
  const metadata = CurrentProjectStore.getState().currentProject?.metadata
  if (items.length === 0 || !metadata) return undefined
  const isFilmShown = isRootTimelineLive && !tracks.some(({ guide }) => guide) && !editorViewCamera()
  const shown = isFilmShown ? await PreviewCaptureStore.getState().captureCanvasSource?.() : null
  signal?.throwIfAborted()
  if (shown) {
    const cover = downscaleForThumbnail(shown, width, height, metadata.colorSpace)
    return cover.convertToBlob({ type: 'image/jpeg', quality: COVER_QUALITY })
  }
  // Cut to the one frame, it opens no other media.
  const composition = convertTimelineToComposition({
    ...metadata,
    items,
    tracks,
    transitions,
    keyframes,
    markers,
    compositions,
    loudness: undefined,
    inPoint: currentFrame,
    outPoint: currentFrame + 1,
  })
  const request = { composition, frame: 0, width, height, quality: COVER_QUALITY, signal }
  const cover = await renderStillImage(request)
  // Drawn while the film was left, it may lack media.
  signal?.throwIfAborted()
  return cover
}

function scaledSize({ width, height }: Size, scale: number): Size {
  const size = width > 0 && height > 0 ? { width, height } : FULL_HD
  return {
    width: Math.max(1, Math.round(size.width * scale)),
    height: Math.max(1, Math.round(size.height * scale)),
  }
}
