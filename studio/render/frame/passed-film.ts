import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import type { Size } from '@/base/geometry'
import type { LaidClips } from '@/gpu/transitions/canvas/laid-clips'
import { bt709Planes } from '@/media/export/bt709-frame'
import { frameOfPlanes } from '@/media/frames/film-planes'
import type { FilmTaker } from '@/media/records'
import { resolveLayerRenderRequest } from '../layers/layer-task'
import type { LayerPixels, LayerStack } from '../records'
import type { FrameToCompose } from './compose-frame'
import { lendCutFilm } from './film-cover'
import { drawFrost, type Frost, type FrostReader, frostReaderOf, paneOf } from './film-frost'
import { drawJoined, type JoinedClips, joinClips, laidClipsIn } from './joined-clips'
import { type PixelReader, pixelReaderOf } from './layer-pixels'
import { changedPlanes, closeFilm, drawOver, fillsPart, isUpperFilm, type LentFilm } from './lent-film'
import { fillsFrame } from './memory-frame'
import { isFullyOccludingItem } from './occlusion'
import { openClips, type StackedStep } from './opened-clips'

const BLACK = [0, 0, 0] as const

/** A layer of a frame with the ways in which its planes may take it. */
interface PassedLayer extends StackedStep {
  /** As it lies in a transition. */
  clips?: LaidClips
  isFilm?: boolean
  pixels?: PixelReader | FrostReader | null
}

type LentLayer = LentFilm | JoinedClips | PixelReader | FrostReader | null

/**
 * Hands over a frame without a canvas: as the film's file has it where nothing changes it, else drawn on planes, with
 * its films scaled, graded and joined by transitions. Layers above them change only the pixels that they lie on. False
 * for a frame that needs more.
 */
export async function passFilm(frame: FrameToCompose, taker: FilmTaker): Promise<boolean> {
  const size = sizeOf(frame.stack)
  const planned = await planFrame(frame)
  if (!planned) return false
  const lent = await Promise.all(planned.map(lendLayer))
  const [lowest, ...above] = lent
  const film = lowest && 'film' in lowest && fillsPart(lowest, { x: 0, y: 0, ...size }) ? lowest : null
  if (film?.film && film.isWhole && lent.length === 1 && film.effects.length === 0 && taker.fits(film.film)) {
    taker.take(film.film)
    return true
  }
  try {
    if (!hasEvenSides(size)) return false
    const layers = await startLayers(film ? above : lent)
    if (!layers) return false
    const planes = film ? await changedPlanes(film) : bt709Planes(frame.background ?? BLACK, size)
    for (const take of layers) {
      const layer = await take()
      if (!layer) return false
      if ('upper' in layer) await drawJoined({ planes, ...size }, layer)
      else if ('glass' in layer) drawFrost({ planes, ...size }, layer)
      else await drawOver({ planes, ...size }, layer)
    }
    taker.take(frameOfPlanes(planes, size))
    return true
  } finally {
    for (const layer of lent) closeFilms(layer)
  }
}

/** Null for a frame that holds anything else. */
async function planFrame({ stack, steps, background }: FrameToCompose): Promise<PassedLayer[] | null> {
  const layers = (await openClips(steps, stack)).map(inFrontOfFrost)
  const [lowest] = layers
  const isFilled = lowest !== undefined && (await isFilledBy(lowest))
  if (!isFilled && background?.[3] !== 1) return null
  const canMix = stack.rctx.canvasSettings.colorBlending === 'linear' && hasEvenSides(sizeOf(stack))
  const planned: PassedLayer[] = []
  for (const layer of layers) {
    if (layer === lowest && isFilled && layer.step.type === 'item') planned.push({ ...layer, isFilm: true })
    else {
      const ways = canMix && (await waysOf(layer))
      if (!ways || !blendsWithAllBelow(layer, stack, isFilled ? lowest : undefined)) return null
      planned.push({ ...layer, ...ways })
    }
  }
  return planned
}

/** Inside a compound clip layers blend with those of the clip alone. */
function blendsWithAllBelow(
  { step, stack }: StackedStep,
  outermost: LayerStack,
  filled?: StackedStep,
): boolean {
  const blends = step.type === 'frosted' || (step.type === 'item' && step.blendMode !== 'normal')
  return !blends || stack === outermost || stack === filled?.stack
}

/** A step before it has blurred what lies behind the layer. */
function inFrontOfFrost(layer: StackedStep, at: number, layers: readonly StackedStep[]): StackedStep {
  const { step, stack } = layer
  const isPane = step.type === 'item' && layers[at - 1]?.step.type === 'frosted'
  return isPane ? { stack, step: { ...step, item: paneOf(step.item).pane } } : layer
}

async function isFilledBy({ step, stack }: StackedStep): Promise<boolean> {
  if (step.type !== 'item') return fillsFrame(step, stack)
  const isWhole = step.blendMode === 'normal' && !step.collapsedLayers
  return isWhole && (await isFullyOccludingItem(step.item, step.trackOrder, stack))
}

/** Null for a layer that the GPU had better mix. */
async function waysOf({ step, stack }: StackedStep): Promise<Omit<PassedLayer, keyof StackedStep> | null> {
  if (step.type === 'frosted') {
    const pixels = await frostReaderOf(step, stack)
    return pixels && { pixels }
  }
  if (step.type === 'transition') {
    const clips = laidClipsIn(step, stack)
    return clips && { clips }
  }
  const isFilm = isUpperFilm(step, stack)
  const pixels = await pixelReaderOf(step, stack)
  return isFilm || pixels ? { isFilm, pixels } : null
}

function sizeOf({ rctx }: LayerStack): Size {
  const { width, height } = rctx.canvasSettings
  return { width, height }
}

function hasEvenSides({ width, height }: Size): boolean {
  return width % 2 === 0 && height % 2 === 0
}

async function lendLayer({ step, stack, clips, isFilm, pixels = null }: PassedLayer): Promise<LentLayer> {
  if (step.type === 'transition') return clips ? joinClips(step, clips, stack) : null
  if (!isFilm || step.type !== 'item') return pixels
  return (await lendCutFilm(resolveLayerRenderRequest(step.item, step.trackOrder, stack), stack)) ?? pixels
}

function closeFilms(layer: LentLayer): void {
  if (layer && 'upper' in layer) for (const { layer: clip } of [layer.lowest, layer.upper]) closeFilm(clip)
  else if (layer && 'film' in layer) closeFilm(layer)
}

/**
 * The GPU draws its layers, one after the other, while the processor sees to the film and to the other ones. Null where
 * one is missing.
 */
async function startLayers(
  layers: readonly LentLayer[],
): Promise<(() => Promise<LentFilm | JoinedClips | LayerPixels | Frost | null>)[] | null> {
  if (layers.includes(null)) return null
  let last: Promise<unknown> = Promise.resolve()
  const started = layers.map((layer) => {
    if (!layer || !('read' in layer)) return async () => layer
    if (!layer.isOnGpu) return layer.read
    const drawn = last.then(layer.read)
    last = drawn.catch(() => {}) // whoever takes the layer hears of it
    return () => drawn
  })
  // Until then nothing has reached the GPU.
  if (layers.some((layer) => layer && 'isOnGpu' in layer && layer.isOnGpu)) await yieldToBrowserEventLoop()
  return started
}
