/*
 * Finds a way to turn one layer, or one run of 3D layers, into pixels in plain memory, and hands
 * back a reader that draws when asked. pixelReaderOf tries the ways in order, from plain drawing
 * over soft, smeared and flat layers to the GPU as the last resort. What stands still is kept in
 * stillLayers along with its look, and is read from there while the look stays the same. The ways
 * that yield half floats end in lightOf, which trims them to the covered part and converts them
 * through shared tables.
 */
import { halfFloatTable } from '@/assets/half-float'
import { context2D } from '@/base/canvas-pool'
import { clampUnit } from '@/base/clamp'
import { srgbToLinear } from '@/base/color'
import type { Rect } from '@/base/geometry'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { TimelineItem } from '@/document/records'
import { isBody } from '@/scene3d/extrusion/solid-notices'
import { sceneNeedsPass } from '@/scene3d/run/scene-runs'
import { buildItemDrawRequest } from '../layers/draw-request'
import { partAround } from '../layers/frame-part'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import { layerTraits } from '../layers/layer-traits'
import { renderScene3dRun, viewOfScene3dRun } from '../layers/scene-run'
import { drawsSoftly } from '../layers/soft-layers'
import type { LayerPixels, LayerStack, RenderContext } from '../records'
import { blurredPixels } from './blurred-pixels'
import { composeAsLight } from './compose-frame'
import { stepLook } from './frame-look'
import type { FrameStep, LayerStep } from './frame-steps'
import { BRIGHTEST, softLightWord } from './light-mixing'
import { DRAWN_ALONE, isMixable, withLayerAlone } from './memory-frame'
import { touchedPart } from './touched-part'

type SceneStep = Extract<FrameStep, { type: 'scene3d' }>

export interface PixelReader {
  isOnGpu: boolean
  /** Draws a layer by itself into plain memory; null where the GPU failed. */
  read(): Promise<LayerPixels | null>
}

/** How the pixels of a layer are had; null for one that mixes with those below it, or that the GPU had better mix. */
export async function pixelReaderOf(
  step: FrameStep,
  stack: LayerStack,
  /** Tells its pixels from others of the same layer. */
  purpose = '',
): Promise<PixelReader | null> {
  if (!standsAlone(step, stack)) return null
  const { stillLayers, canvasSettings: frame } = stack.rctx
  const { look, part } = await viewOf(step, stack)
  // A run goes by the ids of its members, such as "a,b", so it gets a new slot when a layer joins
  // or leaves it.
  const id = step.type === 'scene3d' ? step.run.members.map(({ id }) => id).join() : step.item.id
  const slot = `${purpose}${id}`
  const known = stillLayers?.get(slot)
  // The slot alone is not enough: it may hold pixels of an earlier look. A look of null marks a
  // moving layer and is never served from here.
  if (look !== null && known?.look === look) return { isOnGpu: false, read: async () => known }
  const reader = (draw: () => Promise<Omit<LayerPixels, 'look'> | null>, isOnGpu = false): PixelReader => ({
    isOnGpu,
    async read() {
      const drawn = await draw()
      // A failed drawing stays null and is not kept, so the next read tries again.
      const pixels = drawn && { look, ...drawn }
      if (pixels && look !== null) stillLayers?.set(slot, pixels)
      return pixels
    },
  })
  const { width, height } = frame
  const drawnPart = part ?? { x: 0, y: 0, width, height }
  if (step.type === 'item') {
    // Without arguments it asks for a layer with no special trait; each trait named is one that
    // the chosen way of drawing can cope with.
    const isPlainBut = (...seenTo: PictureTrait[]): boolean => isMixable(step, stack, seenTo)
    if (isPlainBut()) return reader(() => drawnPixels(step, drawnPart, stack))
    if (isPlainBut('surrounds')) return reader(() => softPixels(step, drawnPart, stack))
    if (isPlainBut('smears') && !drawsSoftly(step.item)) {
      // While the layer stands still there is no smear to draw, and the plain way takes over.
      return reader(async () => (await smearedPixels(step, stack)) ?? drawnPixels(step, drawnPart, stack))
    }
  }
  if (step.type === 'item' && isMedium(step.item) && isMixable(step, stack, ['cuts', 'bends'])) {
    return reader(() => (drawsSoftly(step.item) ? softPixels : drawnPixels)(step, drawnPart, stack))
  }
  if (step.type === 'scene3d' && isFlatRun(step, stack)) return reader(() => planePixels(step, stack))
  // A moving layer whose extent is unknown gets no reader. With a look its pixels can be kept, and
  // with a part there is less to read back, so either is enough.
  return look === null && !part ? null : reader(() => gpuPixels(step, part, stack), true)
}

/** All that it does to the layers below is to cover them. */
function standsAlone(step: FrameStep, { rctx }: LayerStack): step is LayerStep | SceneStep {
  // A 3D run is let through without a look at the traits of its members.
  if (step.type === 'scene3d') return true
  if (step.type !== 'item' || step.readsBelow || step.collapsedLayers) return false
  return !layerTraits(step.item, rctx).has('blends')
}

/** Its look, null for a layer that moves, and all that it covers, null where that may be most of the frame. */
async function viewOf(
  step: LayerStep | SceneStep,
  stack: LayerStack,
): Promise<{ look: string | null; part: Rect | null }> {
  if (step.type === 'item') return { look: await stepLook(step, stack), part: touchedPart([step], stack) }
  const view = await viewOfScene3dRun(step.run, stack)
  const bounds = view?.bounds
  return { look: view?.look ?? null, part: bounds ? partAround(bounds, stack.rctx.canvasSettings) : null }
}

/** Of a layer that its way alone blurs; null while it stands still. */
function smearedPixels(step: LayerStep, stack: LayerStack): Promise<Omit<LayerPixels, 'look'> | null> {
  const { item, transform, renderFrame } = resolveLayerRenderRequest(step.item, step.trackOrder, stack)
  return blurredPixels(buildItemDrawRequest(item, transform, renderFrame, stack.rctx))
}

function drawnPixels(step: LayerStep, part: Rect, stack: LayerStack): Promise<Omit<LayerPixels, 'look'>> {
  const { canvasSettings, uploadPool } = stack.rctx
  const { colorSpace } = canvasSettings
  // The context is copied, so the switch to canvases of the upload pool holds for this drawing
  // alone.
  const inMemory = { ...stack, rctx: { ...stack.rctx, canvasPool: uploadPool, staysInMemory: true } }
  return withLayerAlone(step, inMemory, (context, opacity) => {
    const { data } = context.getImageData(part.x, part.y, part.width, part.height, { colorSpace })
    // One word spans the four bytes of a pixel. The words cover just the part, row after row
    // without gaps.
    return { part, opacity, words: new Uint32Array(data.buffer) }
  })
}

/** Sharp layers that only stand in space, without light on them: the processor draws them as planes. */
function isFlatRun({ run, trackOrder }: SceneStep, stack: LayerStack): boolean {
  const { frame, rctx, activeMasks, adjustmentLayers } = stack
  const scene = rctx.scene3d?.at(frame)
  if (!rctx.scene3d || !scene || sceneNeedsPass(rctx.scene3d.settings)) return false
  // A lower track order lies nearer the top: a mask at 1 rules out a run at 2, one at 3 does not.
  const isBelow = (above: { trackOrder: number }) => above.trackOrder < trackOrder
  return (
    scene.lights().length === 0 &&
    !scene.depthOfField() &&
    !activeMasks.some(isBelow) &&
    !adjustmentLayers.some(isBelow) &&
    run.members.every((item) => isPlane(item, rctx))
  )
}

function isMedium({ type }: TimelineItem): boolean {
  return type === 'image' || type === 'video'
}

function isPlane(item: TimelineItem, rctx: RenderContext): boolean {
  const { type } = item
  // Text and shapes have to be sharp to count as planes, while images and videos pass without that
  // test.
  const isSharp = isMedium(item) || ((type === 'text' || type === 'shape') && !drawsSoftly(item))
  return isSharp && !isBody(item) && hasOnly(layerTraits(item, rctx), [...DRAWN_ALONE, 'moves'])
}

async function planePixels(
  { run }: SceneStep,
  { rctx, ...stack }: LayerStack,
): Promise<Omit<LayerPixels, 'look'> | null> {
  const { canvasSettings, uploadPool } = rctx
  const { width, height, colorSpace } = canvasSettings
  // Fixes the route for this drawing on a copy; the scene of the caller keeps its own.
  const scene3d = rctx.scene3d && { ...rctx.scene3d, route: 'classic' as const }
  const inMemory = { ...stack, rctx: { ...rctx, scene3d, canvasPool: uploadPool, staysInMemory: true } }
  const drawn = await renderScene3dRun(run, inMemory, false)
  if (!drawn?.source) return null
  const { data } = context2D(drawn.source).getImageData(0, 0, width, height, { colorSpace })
  // The canvases go back only after their pixels were copied out, as the pool may lend them again
  // at once.
  for (const canvas of drawn.poolCanvases) uploadPool.release(canvas)
  return { part: { x: 0, y: 0, width, height }, opacity: 1, words: new Uint32Array(data.buffer) }
}

/** Half floats keep the soft edges smooth. */
function softPixels(step: LayerStep, part: Rect, stack: LayerStack): Promise<Omit<LayerPixels, 'look'>> {
  const { canvasSettings, softPool } = stack.rctx
  const { colorSpace } = canvasSettings
  const inMemory = {
    ...stack,
    rctx: { ...stack.rctx, canvasPool: softPool, styledLayers: undefined, staysInMemory: true },
  }
  return withLayerAlone(step, inMemory, (context, opacity) => {
    const { data } = context.getImageData(part.x, part.y, part.width, part.height, {
      colorSpace,
      pixelFormat: 'rgba-float16',
    })
    // Rows from a canvas are packed tightly, hence four numbers a pixel as the stride. Its colours
    // are in straight alpha, which the last argument tells lightOf.
    return { opacity, ...lightOf(new Uint16Array(data.buffer), part.width * 4, part, true) }
  })
}

async function gpuPixels(
  step: FrameStep,
  part: Rect | null,
  stack: LayerStack,
): Promise<Omit<LayerPixels, 'look'> | null> {
  if (!(await stack.rctx.effectsPipeline())) return null
  const isScene = step.type === 'scene3d'
  const alone = { ...stack, rctx: { ...stack.rctx, ...(isScene && part && { scenePart: part }) } }
  const composition = await composeAsLight({ stack: alone, steps: [step] }, part)
  if (!composition) return null
  const { width, height } = stack.rctx.canvasSettings
  const whole = part ?? { x: 0, y: 0, width, height }
  try {
    // lightOf copies what it needs into arrays of its own while the callback runs, so nothing
    // refers to the mapped halves afterwards.
    const drawn = await composition.readLight((halves, stride) => ({
      opacity: 1,
      ...lightOf(halves, stride, whole),
    }))
    // What the GPU refused to draw is blank.
    await stack.rctx.gpu.confirmFrames()
    // Comes after the confirmation, so that an error thrown there keeps the pixels from being
    // returned and stored.
    return drawn
  } finally {
    composition.release()
  }
}

/** What the layer covers of the part, from premultiplied light or from straight colour. */
function lightOf(
  halves: Uint16Array,
  stride: number,
  part: Rect,
  isColor = false,
): Pick<LayerPixels, 'part' | 'words' | 'light'> {
  const { x, y, width, height } = coveredPart(halves, stride, part)
  const words = new Uint32Array(width * height)
  const light = new Uint16Array(width * height * 4)
  const { units, colors } = lightTables()
  // One index walks the source by its stride and the other the smaller result. The source starts
  // at the corner of the part, so the part's own place in the frame is not added here.
  for (let row = 0, pixel = 0; row < height; row++) {
    for (let column = 0, at = (y + row) * stride + x * 4; column < width; column++, at += 4, pixel++) {
      // New arrays are filled with zeros, so an empty pixel needs no writing.
      if ((halves[at]! | halves[at + 1]! | halves[at + 2]! | halves[at + 3]!) === 0) continue
      const alpha = units[halves[at + 3]!]!
      for (let channel = 0; channel < 3; channel++) {
        const half = halves[at + channel]!
        // Straight colour is made linear and then multiplied by its alpha: white at an alpha of
        // 32,768 gives 32,768. Light that is premultiplied already is only converted.
        light[pixel * 4 + channel] = isColor ? (colors[half]! * alpha) / BRIGHTEST : units[half]!
      }
      light[pixel * 4 + 3] = alpha
      // Must follow the writing of all four channels, as the word is made from the array.
      words[pixel] = softLightWord(light, pixel * 4, column, row)
    }
  }
  // Leads the trimmed box back to the frame: 20 inside a part that starts at 100 becomes 120.
  return { part: { x: part.x + x, y: part.y + y, width, height }, words, light }
}

/** Its sides and corners lie on even pixels. */
function coveredPart(halves: Uint16Array, stride: number, { width, height }: Rect): Rect {
  // Starts inside out, so the first row with content sets every side. A bottom still at 0 means
  // that nothing was found.
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0; y < height; y++) {
    const start = y * stride
    let first = 0
    // Counts single channels, four to a pixel: channel 13 belongs to pixel 3, hence the shifts by
    // two below.
    while (first < width * 4 && halves[start + first] === 0) first++
    if (first === width * 4) continue
    let last = width * 4 - 1
    // Needs no lower bound, as the search from the left has already met a value that is not zero.
    while (halves[start + last] === 0) last--
    left = Math.min(left, first >> 2)
    right = Math.max(right, (last >> 2) + 1)
    top = Math.min(top, y)
    bottom = y + 1
  }
  if (bottom === 0) return { x: 0, y: 0, width: 0, height: 0 }
  // Rounds outwards: a span of 5 to 9 becomes 4 to 10, with a width of 6.
  const [x, y] = [left - (left % 2), top - (top % 2)]
  return { x, y, width: right + (right % 2) - x, height: bottom + (bottom % 2) - y }
}

let tables: Record<'units' | 'colors', Uint16Array> | undefined

/** What every bit pattern stands for as light and as a colour in sRGB, where 65,535 is white. */
export function lightTables() {
  const tableOf = (lightAt: (value: number) => number) =>
    Uint16Array.from(halfFloatTable(), (value) => Math.round(lightAt(clampUnit(value || 0)) * BRIGHTEST))
  tables ??= { units: tableOf((light) => light), colors: tableOf(srgbToLinear) }
  return tables
}
