/*
 * Renders timelines that are handed over directly and reports digests, whole pictures or single
 * pixels. The three entry points share `prepareTimeline`, which fills the stores, resolves media
 * and fonts and settles the list of frames, and they then draw through `drawOnSteadyGpu`. Where a
 * caller asks for it, the videos of a frame are decoded before the frame is drawn, and the decoder
 * is disposed of at the end, even after an error. The stores belong to the page, so a timeline
 * prepared later replaces what an earlier one put there.
 */
import { CompositionsStore } from '@/document/core/compositions-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Composition } from '@/document/records'
import { resolveTrackMedia } from '@/media/frames/item-sources'
import { disposeDecoderPrewarm, previewDecodeStats, requestActiveFrame } from '@/media/frames/preview-decodes'
import { visibleVideosAt } from '@/media/frames/source-times'
import type { ExportComposition } from '@/media/records'
import type { RenderOrchestrator } from '@/render/frame/orchestrator'
import { renderFrameDigests, withOffscreenRenderer } from '@/render/frame/stills'
import { type AxisView, axisViewCamera } from '@/scene3d/math/views'
import { loadEmbeddedFontFiles, registerMedia } from '../page/load-project'
import { dataAddressOf, readPixels } from '../page/pixels'
import { checkGpu, readyFonts } from '../page/preflight'
import { compositionOf } from '../page/render-data'
import { prefetchScenes } from '../page/scene-resources'
import { drawOnSteadyGpu } from '../page/steady-gpu'
import type { PixelProbe, ProbedPixels, ProjectInput, RenderWarning } from '../records'
import { bundleRoundTripView } from './bundle-round-trip'
import { pixelsOf } from './picture-measures'

/** One timeline given directly, not as a project. */
export type TimelineInput = Partial<ExportComposition> &
  Omit<ProjectInput, 'project'> & {
    /**
     * Required even when `items` is given, as the composition is built from both.
     */
    tracks: ExportComposition['tracks']
    items?: ExportComposition['tracks'][number]['items']
    /** All frames when absent. */
    frames?: number[]
    inPoint?: number | null
    outPoint?: number | null
    /** Reads the input as it comes back from a project bundle. */
    bundleRoundTrip?: boolean
    previewMedia?: 'editor'
    /** Those that the timeline may play. */
    compositions?: Composition[]
  }

/**
 * Settings for drawing; `prepareTimeline` does not pick them out but passes them along with the
 * rest of the input.
 */
interface FrameHashOptions {
  pngFrames?: number[]
  rendererMode?: 'export' | 'preview'
  liveItems?: ExportComposition['tracks'][number]['items']
  workerPreseek?: boolean
  codeLayerPngFrames?: number[]
  emitPng?: boolean
  renderScale?: number
  renderSize?: { width: number; height: number }
  force3dRoute?: boolean
  view?: unknown
}

/**
 * What is left to draw once media and fonts are resolved, with the warnings that came up on the
 * way.
 */
interface PreparedTimeline {
  composition: ExportComposition
  frames: number[]
  warnings: RenderWarning[]
}

declare global {
  interface Window {
    /** Takes each picture as soon as it is made. */
    __quobrixFrame?(picture: { frame: number; png: string }): unknown
  }
}

/** The digest of each frame of a timeline that is no project, and the pictures asked for. */
export async function renderFrameHashes(input: TimelineInput & FrameHashOptions) {
  const { pngFrames, rendererMode, renderScale, renderSize, liveItems, workerPreseek, emitPng } = input
  const { force3dRoute, view } = input
  const { composition, frames, warnings } = await prepareTimeline(input)
  // Without live items the map is empty, and each lookup answers undefined.
  const liveItemById = new Map(liveItems?.map((item) => [item.id, item]))
  // Both are needed: with `emitPng` but no function on the window, the pictures are gathered in
  // `png` as usual.
  const callback = emitPng ? window.__quobrixFrame : undefined
  const png: Record<number, string> = {}
  try {
    const { sha256 } = await drawOnSteadyGpu(() =>
      renderFrameDigests({
        composition,
        frames,
        pngFrames,
        renderScale,
        renderSize,
        mode: rendererMode,
        force3dRoute,
        view: view ? axisViewCamera(view as AxisView, undefined, composition) : undefined,
        getLiveItemSnapshot: (itemId) => liveItemById.get(itemId),
        // The decoding is awaited, so the pictures have been asked for and answered before the
        // frame is drawn.
        async beforeFrame(frame) {
          if (workerPreseek) await prewarmVideos(composition, frame)
        },
        async onPng(frame, picture) {
          const address = await dataAddressOf(picture)
          // A picture that was handed over is not kept as well, so `png` stays empty then and long
          // runs need not hold every picture. Waiting for the callback lets a slow receiver hold
          // back the rendering.
          if (callback) await callback({ frame, png: address })
          else png[frame] = address
        },
      }),
    )
    // Copied before the `finally` block disposes of the decoder, so the answer keeps the numbers
    // of this run. Without `workerPreseek` nothing is spread and the answer has no `decoder`.
    const decoder = workerPreseek && { decoder: { ...previewDecodeStats } }
    return { frames, sha256, png, warnings, ...decoder }
  } finally {
    if (workerPreseek) disposeDecoderPrewarm()
  }
}

/** All pixels of each frame. */
export async function renderFramePixels(
  input: TimelineInput & { rendererMode: 'export' | 'preview' },
): Promise<Uint8ClampedArray[]> {
  const { composition, frames } = await prepareTimeline(input)
  return drawOnSteadyGpu(() =>
    withOffscreenRenderer(composition, input.rendererMode, async (orchestrator, canvas) => {
      // Made inside the drawing callback, so each call of it starts with an empty list.
      const pictures: Uint8ClampedArray[] = []
      for (const frame of frames) {
        await orchestrator.renderFrame(frame)
        // Read right after drawing, as the next frame goes into the same canvas.
        pictures.push(pixelsOf(canvas))
        await orchestrator.confirmFrame()
      }
      return pictures
    }),
  )
}

/** Named pixels of rendered frames, under "<frame>:<name>". */
export async function probeRenderPixels(
  input: TimelineInput & {
    probes: PixelProbe[]
    rendererMode?: 'export' | 'preview'
    readColorSpace?: PredefinedColorSpace
    prewarmVideoFrames?: boolean
  },
) {
  const { probes, rendererMode = 'export', readColorSpace, prewarmVideoFrames } = input
  const { composition, frames, warnings } = await prepareTimeline(input)
  const drawProbed = async (
    orchestrator: RenderOrchestrator,
    _canvas: OffscreenCanvas,
    context: OffscreenCanvasRenderingContext2D,
  ) => {
    const pixels: ProbedPixels = {}
    let prewarmed = 0
    for (const frame of frames) {
      // Adds up the decoded pictures over the frames, so a caller can tell whether the decoding
      // took place.
      if (prewarmVideoFrames) prewarmed += await prewarmVideos(composition, frame)
      await orchestrator.renderFrame(frame)
      // The frame goes into the name because the pixels of all frames end in one object: probe
      // "sky" at frame 12 becomes "12:sky" and does not overwrite "0:sky".
      const named = probes.map((probe) => ({ ...probe, name: `${frame}:${probe.name}` }))
      Object.assign(pixels, readPixels(context, named, readColorSpace))
    }
    return { pixels, prewarmed }
  }
  try {
    const draw = () => withOffscreenRenderer(composition, rendererMode, drawProbed)
    return { frames, warnings, ...(await drawOnSteadyGpu(draw)) }
  } finally {
    if (prewarmVideoFrames) disposeDecoderPrewarm()
  }
}

async function prepareTimeline(given: TimelineInput): Promise<PreparedTimeline> {
  // Comes first, so that everything below works with the input as the bundle gives it back.
  const input = given.bundleRoundTrip ? bundleRoundTripView(given) : given
  const { tracks, compositions = [], shaders = [], media, scenes, fonts, fontFiles, ...settings } = input
  // Without a list of their own, the items are those of the tracks, in track order.
  const { items = tracks.flatMap((track) => track.items), frames, previewMedia } = settings
  // Set even when the input names none: the empty lists then take the place of what the last
  // timeline left.
  CompositionsStore.getState().setCompositions(compositions)
  ShadersStore.getState().setShaders(shaders)
  registerMedia(media ?? [])
  prefetchScenes(scenes)

  // Filled in here because a timeline given directly may lack them; a project's own settings do
  // not come into it.
  const { transitions = [], keyframes = [], fps = 30, width = 1920, height = 1080 } = settings
  const stored = compositionOf({
    ...settings,
    tracks,
    items,
    transitions,
    keyframes,
    compositions,
    shaders,
    fonts,
    fps,
    width,
    height,
  })
  // Proxies stand in for the media just when the input asks for the editor's view.
  const useProxy = previewMedia === 'editor'
  const composition = {
    ...stored,
    tracks: await resolveTrackMedia(stored.tracks, { useProxy, keyframes }),
  }
  // Awaited before `readyFonts`, which takes the result, so the fonts that came with the input are
  // known when the composition's fonts are checked.
  const embedded = await loadEmbeddedFontFiles(fonts, fontFiles)
  const warnings = [...(await readyFonts(composition, embedded)), ...(await checkGpu(composition))]
  const all = Array.from({ length: composition.durationInFrames }, (_, frame) => frame)
  // A duration of 3 gives frames 0, 1 and 2. An empty `frames` list is kept and draws nothing, as
  // only a missing one is replaced.
  return { composition, frames: frames ?? all, warnings }
}

/** Decodes the videos of a frame in the preview's worker; answers how many pictures came. */
async function prewarmVideos(composition: ExportComposition, frame: number): Promise<number> {
  // Takes the resolved composition, so the addresses asked for are those that the renderer gets.
  const { tracks, fps, colorSpace: workingColorSpace, compositionById } = composition
  const videos = visibleVideosAt(tracks, frame, fps, {
    resolveComposition: (id) => compositionById.get(id),
    resolveItemSrc: (item) => item.src ?? null,
  })
  // The videos are requested together, and a single rejected request rejects the whole.
  const pictures = await Promise.all(
    videos.map(({ src, seconds: timestamp }) => requestActiveFrame({ src, timestamp, workingColorSpace })),
  )
  // Requests that came back empty are not counted, and a frame without videos gives 0.
  return pictures.filter(Boolean).length
}
