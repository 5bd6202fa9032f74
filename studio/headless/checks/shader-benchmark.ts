/*
 * Measures library shaders on this GPU: each is admitted, and those that are ready are drawn on
 * test scenes, timed, and compared with what they were drawn on or with a reference picture.
 * benchmarkShaderLibrary prepares one device and two pipelines and passes them around as a Bench,
 * while checkEntry does the work for one shader. The shaders must be registered before they can be
 * looked up by id, and the registration is emptied at the end. After the device is lost, a further
 * entry gets no further than its admission report.
 */
import { decodeBase64 } from '@/base/base64'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { EffectValues } from '@/document/records'
import { effectParamsAtScale } from '@/document/values/effect-params'
import { EffectsPipeline } from '@/effects/pipeline'
import type { CompiledShader, LibraryShader, ShaderReport } from '@/gpu/records'
import { getCustomShader, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { loadShaderLibrary, shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { TransitionPipeline } from '@/gpu/transitions/transition-pipeline'
import { shaderTransitionValues } from '@/gpu/transitions/transition-values'
import {
  copyOf,
  deviationOf,
  differenceOf,
  encodePicture,
  lightOf,
  pixelsOf,
  psnrOf,
  resized,
} from './picture-measures'
import { watchedDevice } from './shader-checks'
import { drawTestScene } from './test-scene'

interface LibraryBenchmark extends Size {
  /** All when left out. */
  ids?: string[]
  /** To time; 0 for none. */
  frames: number
  /**
   * The light figures, change and adapterPsnr are measured at the thumbnail's size, not at width
   * and height.
   */
  thumbWidth: number
  thumbHeight: number
  /** Seconds. */
  time: number
  /** Pictures by shader id, to compare with. */
  references?: Record<string, string>
}

interface ShaderCheck
  extends Pick<LibraryShader, 'id' | 'name' | 'kind' | 'category'>,
    Pick<ShaderReport, 'state' | 'code' | 'message' | 'warnings' | 'predictedMs'> {
  frameMs?: { median: number; slowest: number }
  /** Luminance of the thumbnail, 0 to 1. */
  mean?: number
  deviation?: number
  /** Mean difference from what the shader drew on, 0 to 1; of a transition from the nearer side. */
  change?: number
  /** How much a transition's first and last frame are like its sides, 0 to 1. */
  ends?: [number, number]
  thumbnail?: string
  png?: string
  /** Decibels against the reference. */
  adapterPsnr?: number
}

interface Benchmark {
  checks: ShaderCheck[]
  lost: string | null
  loadMs: number
  /**
   * One entry for each of SCALES, in that order.
   */
  shapes: Record<string, { scale: number; sigmaX: number; sigmaY: number }[]>
  /** How much the picture stays as it is with the shader turned down, 0 to 1. */
  passThrough: Record<string, number>
}

interface Bench {
  request: LibraryBenchmark
  device: GPUDevice
  effects: EffectsPipeline
  transitions: TransitionPipeline
}

const FPS = 30
const WARM_UP_FRAMES = 5
/**
 * Thumbnails, ends and passThrough are drawn at this size whatever the request asks for. The
 * request's own width and height serve admission and timing.
 */
const COMPARED: Size = { width: 640, height: 360 }
const SCALES = [0.5, 1, 2]
const SHAPE_SIZE: Size = { width: 960, height: 540 }
/** Settings with which a shader blurs the whole picture alike. */
const BLUR_SETTINGS: Record<string, EffectValues> = {
  'focus-band': { centerX: 0.5, centerY: -4, band: 0, strength: 24 },
}
/**
 * These are laid over the entry's preview values, so only the settings to turn down are named and
 * the others keep their preview value.
 */
const NEUTRAL_SETTINGS: Record<string, EffectValues> = {
  'silver-print': { amount: 0, lift: 0 },
  'low-sun': { haze: 0 },
  'drift-blur': { strength: 0 },
  'focus-band': { strength: 0 },
  'summer-road': { strength: 0 },
}

/** Admits, draws, times and compares every shader that comes with the app. */
export async function benchmarkShaderLibrary(request: LibraryBenchmark): Promise<Benchmark> {
  const { device, loss } = await watchedDevice()
  const startedAt = performance.now()
  const library = await loadShaderLibrary()
  const loadMs = performance.now() - startedAt
  // Without ids the chain gives undefined and every entry stays. An empty list gives false for
  // each, so none does. The order is the library's, not that of ids.
  const entries = library.filter(({ id }) => request.ids?.includes(id) ?? true)
  // Each shader is registered under the entry's own id, which checkEntry and measureBlur use to
  // look it up.
  syncCustomShaders(entries.map((entry) => shaderFromLibraryEntry(entry, entry.id)))
  const effects = await EffectsPipeline.create()
  const transitions = TransitionPipeline.create(device)
  if (!effects || !transitions) throw new Error('No WebGPU device')
  effects.setShaderMode('export')
  transitions.setShaderMode('export')
  const bench = { request, device, effects, transitions }
  const answer: Benchmark = { checks: [], lost: null, loadMs, shapes: {}, passThrough: {} }
  try {
    for (const entry of entries) {
      // The loss is passed as a function because the device can go away during the awaits in
      // checkEntry, and a value taken here would not show it.
      const check = await checkEntry(bench, entry, () => loss.text !== null)
      answer.checks.push(check)
      if (check.state !== 'ready' || loss.text) continue
      const { id } = entry
      if (BLUR_SETTINGS[id]) answer.shapes[id] = SCALES.map((scale) => measureBlur(bench, entry, scale))
      if (NEUTRAL_SETTINGS[id]) {
        const source = drawTestScene(COMPARED)
        const drawn = drawEffect(bench, entry, source, NEUTRAL_SETTINGS[id])
        // A mean difference of 0.004 gives 0.996, and an untouched picture gives 1.
        answer.passThrough[id] = 1 - differenceOf(pixelsOf(source), pixelsOf(drawn))
      }
    }
  } finally {
    effects.destroy()
    transitions.destroy()
    syncCustomShaders([])
  }
  return { ...answer, lost: loss.text }
}

async function checkEntry(bench: Bench, entry: LibraryShader, isLost: () => boolean): Promise<ShaderCheck> {
  const { request, device } = bench
  const { id, name, kind, category, preview } = entry
  const shader = getCustomShader(id)!
  const admission = ShaderAdmission.forDevice(device)
  const report = await admission.admit(shader, request.width, request.height, 'export')
  const { state, code, message, warnings, predictedMs } = report
  const check: ShaderCheck = { id, name, kind, category, state, code, message, warnings, predictedMs }
  // A shader that may not draw returns here with its report alone, so every measured field stays
  // undefined.
  if (state !== 'ready' || isLost()) return check
  await admission.prepareEnvelope(shader, preview as EffectValues)

  // On a software adapter no frames are timed and frameMs stays undefined, but the pictures are
  // still drawn and compared.
  const frames = admission.software ? 0 : request.frames
  const [before, after] = [drawTestScene(COMPARED), drawTestScene(COMPARED, 'night')]
  // An effect uses only the first side and ignores the progress.
  const drawAt = (progress: number, sides: readonly [OffscreenCanvas, OffscreenCanvas]) =>
    kind === 'transition'
      ? drawTransition(bench, shader, entry, sides, progress)
      : drawEffect(bench, entry, sides[0])
  if (frames > 0) {
    const sides = [drawTestScene(request), drawTestScene(request, 'night')] as const
    check.frameMs = await timeFrames(device, frames, () => drawAt(0.5, sides))
  }
  const thumb = { width: request.thumbWidth, height: request.thumbHeight }
  const picture = resized(drawAt(0.5, [before, after]), thumb)
  const sources = kind === 'transition' ? [before, after] : [before]
  const pixels = pixelsOf(picture)
  Object.assign(check, lightOf(pixels))
  // The nearer side decides: a transition that differs by 0.3 from one side and by 0.02 from the
  // other at half progress has a change of 0.02, so one that hardly moves away from a side is
  // noticed.
  check.change = Math.min(...sources.map((source) => differenceOf(pixelsOf(resized(source, thumb)), pixels)))
  if (kind === 'transition') {
    // A transition should show only its first side at progress 0 and only its second at 1. This is
    // measured at full COMPARED size, not on thumbnails.
    const likeness = (progress: number, side: OffscreenCanvas) =>
      1 - differenceOf(pixelsOf(side), pixelsOf(drawAt(progress, [before, after])))
    check.ends = [likeness(0, before), likeness(1, after)]
  }
  check.thumbnail = await encodePicture(picture, 'image/webp')
  // PNG keeps the pixels exactly, so this text can serve as a reference for a later run.
  check.png = await encodePicture(picture, 'image/png')
  const reference = request.references?.[id]
  if (reference) {
    const known = await createImageBitmap(new Blob([decodeBase64(reference)]))
    // The reference is brought to the thumbnail's size first, since both pixel arrays must have
    // the same length to be compared.
    check.adapterPsnr = psnrOf(pixelsOf(resized(known, thumb)), pixels)
  }
  return check
}

function drawEffect(
  { effects, request }: Bench,
  { id, name, preview }: LibraryShader,
  source: OffscreenCanvas,
  settings: EffectValues = {},
): OffscreenCanvas {
  const params = { ...(preview as EffectValues), ...settings }
  const effect = { id: `fx-${id}`, type: `shader-${id}`, name, enabled: true, params } as const
  // If the pipeline returns nothing, the source stands in for the result, and the shader shows up
  // with a change of 0 instead of an exception.
  return copyOf(effects.applyEffectsToCanvas(source, [{ ...effect, timeSeconds: request.time }]) ?? source)
}

function drawTransition(
  { transitions, request }: Bench,
  shader: CompiledShader,
  { preview }: LibraryShader,
  [before, after]: readonly [OffscreenCanvas, OffscreenCanvas],
  progress: number,
): OffscreenCanvas {
  // The request's time alone sets the frame, so a time of 1 is frame 30 at every progress.
  const frame = Math.round(request.time * FPS)
  const values = shaderTransitionValues(shader, preview, { frame, fps: FPS, transitionStart: 0, scale: 1 })
  const { width, height } = before
  const drawn = transitions.render(shader.id, before, after, progress, width, height, undefined, values)
  // When nothing is drawn the first side stands in, which leaves the first of the ends at 1 and
  // lowers the second.
  return copyOf(drawn ?? before)
}

/**
 * Waits for the GPU after each draw, so a time covers the work itself and not just its submission,
 * and frames never overlap. It needs at least one frame, because with 0 there is no median to
 * take; checkEntry asks for that before it calls.
 */
export async function timeFrames(
  device: GPUDevice,
  frames: number,
  draw: () => void,
): Promise<{ median: number; slowest: number }> {
  const times: number[] = []
  // Negative frames warm up and are not recorded: with 2 frames the loop runs from -5 to 1 and
  // keeps the times of 0 and 1.
  for (let frame = -WARM_UP_FRAMES; frame < frames; frame++) {
    const startedAt = performance.now()
    draw()
    await device.queue.onSubmittedWorkDone()
    if (frame >= 0) times.push(performance.now() - startedAt)
  }
  times.sort((a, b) => a - b)
  // With an even number of frames this is the upper of the two middle times: of 4 and 6 ms it
  // reports 6.
  return { median: times[Math.floor(frames / 2)]!, slowest: lastOf(times) }
}

/** How far a line spreads along each axis, in pixels of the unscaled frame: the same at every scale. */
function measureBlur(
  bench: Bench,
  entry: LibraryShader,
  scale: number,
): { scale: number; sigmaX: number; sigmaY: number } {
  const width = Math.round(SHAPE_SIZE.width * scale)
  const height = Math.round(SHAPE_SIZE.height * scale)
  // The settings are scaled along with the frame, so the blur should cover the same share of the
  // picture at every scale.
  const settings = effectParamsAtScale(getCustomShader(entry.id)!, BLUR_SETTINGS[entry.id]!, scale)
  // Draws a white line on black through the middle, upright to measure across and lying to measure
  // down, and takes the deviation of the brightness at right angles to it.
  const spread = (isAcross: boolean) => {
    const line = new OffscreenCanvas(width, height)
    const context = context2D(line)
    context.fillRect(0, 0, width, height)
    context.fillStyle = '#ffffff'
    // The line grows with the frame, to 2, 4 and 8 pixels, so that its own width adds the same at
    // every scale once the result is divided.
    const thickness = 4 * scale
    if (isAcross) context.fillRect((width - thickness) / 2, 0, thickness, height)
    else context.fillRect(0, (height - thickness) / 2, width, thickness)
    const pixels = pixelsOf(drawEffect(bench, entry, line, settings))
    const count = isAcross ? width : height
    // The profile runs along the middle row or column, far from the ends of the line. It reads the
    // green byte, which for a white line on black is as good as any channel.
    const profile = Array.from({ length: count }, (_, at) => {
      const [x, y] = isAcross ? [at, Math.floor(height / 2)] : [Math.floor(width / 2), at]
      return pixels[(y * width + x) * 4 + 1]!
    })
    // Back to pixels of the unscaled frame: 12 measured at scale 0.5 and 48 at scale 2 both become
    // 24.
    return deviationOf(profile) / scale
  }
  return { scale, sigmaX: spread(true), sigmaY: spread(false) }
}
