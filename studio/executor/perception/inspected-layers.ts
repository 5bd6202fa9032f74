/*
 * Turns the drawn layers of one frame into flat records of edges and flags that can be compared
 * with each other. Text is measured once per layer, because the present bounds and the resting
 * bounds are both built from the same fit. A resting place comes from evaluating the view again at
 * another frame, where the layer stands still. Optional keys are added only when they apply, so a
 * missing key means no.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { boundsOfPoints, edgesOf, type Quad, type Rect } from '@/base/geometry'
import { hasAny, pictureTraits } from '@/document/core/picture-traits'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { layerQuad } from '@/render/frame/layer-bounds'
import { shapeOutlinePaths } from '@/render/shapes/operated-outline'
import { pointAtProgress, sampleVertices } from '@/render/shapes/path-sampling'
import type { InspectedLayer, LayerEdges, ReviewTimeline } from '../records'
import { plainFillOf } from './backdrops'
import { colourAlpha } from './css-colour'
import { type DrawnLayer, placeInQuad } from './drawn-layers'
import { evaluateFrame } from './frame-evaluation'
import { isMovingAt, isRevealing, stillFrameOf } from './layer-motion'
import { measureTextFit, type TextFit } from './text-fit'

/**
 * The comparison is strict: an opacity of exactly 0.3 isn't faint yet.
 */
const FAINT_OPACITY = 0.3
/**
 * Applied to the layer's opacity and to the alpha of its fill, so a value a rounding error below 1
 * still passes.
 */
const OPAQUE = 0.999
const MAX_NAME_LENGTH = 60
/** px of a layer that is as good as a line. */
const LINE_THICKNESS = 12
/** px of a line that are measured as one. */
const LINE_PIECE = 8

/** The drawn layers of a frame with all that the layout rules ask of them. */
export function inspectLayers(
  layers: readonly DrawnLayer[],
  view: ReviewTimeline,
  frame: number,
): InspectedLayer[] {
  const { canvas } = evaluateFrame(view, frame)
  // Holds ids of the timeline's own clips, so a nested layer is looked up by the first entry of
  // its path instead of its own id.
  const changing = clipsInTransitionAt(view, frame)
  const fits = new Map(layers.map((layer) => [layer, measureTextFit(layer, canvas)]))
  const restOf = restFinder(view, frame)
  return layers.map((layer): InspectedLayer => {
    const { item, transform, quad, keyframes, relativeFrame, nested, projected, z } = layer
    const { id, type, from, durationInFrames } = item
    const fit = fits.get(layer)
    const bounds = placeOf(quad, fit)
    const rest = restOf(layer, fit)
    const mark = markOf(layer, bounds, view.fps)
    return {
      id,
      type,
      name: nameOf(item),
      bounds: toEdges(bounds),
      from,
      durationInFrames,
      z,
      opacity: transform.opacity,
      scope: nested?.path.join('/') ?? '',
      ...(fit && { text: fit.text }),
      ...(rest && { rest: toEdges(rest) }),
      ...(isOpaque(layer) && { opaque: true }),
      ...(item.ui && { ui: true }),
      ...(mark && { mark }),
      ...(isRevealing(keyframes, relativeFrame, view.fps) && { revealing: true }),
      ...(transform.opacity < FAINT_OPACITY && { faint: true }),
      ...(changing.has(nested?.path[0] ?? id) && { transitioning: true }),
      ...(projected && { projected }),
    }
  })
}

/** Both clips of every transition that a frame lies in. */
function clipsInTransitionAt(view: ReviewTimeline, frame: number): Set<string> {
  // The end is exclusive: a window from 40 to 50 holds frame 49 but not 50.
  const windows = buildTransitionWindows(view.transitions, evaluateFrame(view, frame).itemById)
  return new Set(
    windows
      .filter(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame)
      .flatMap(({ leftClip, rightClip }) => [leftClip.id, rightClip.id]),
  )
}

/** Only layers of the timeline itself are followed to where they rest. */
function restFinder(
  view: ReviewTimeline,
  frame: number,
): (layer: DrawnLayer, fit: TextFit | undefined) => Rect | undefined {
  return ({ item, keyframes, relativeFrame, nested, projected }, fit) => {
    // A layer that isn't moving gets no rest, as its bounds already tell where it stands.
    if (nested || projected || !isMovingAt(keyframes, relativeFrame)) return undefined
    // The still frame counts from the layer's start, so item.from is added for the timeline. A
    // layer from 30 that lasts 100 frames and moves during its first 20 rests at (20 + 100) / 2 =
    // 60, which is timeline frame 90.
    const resting = stillFrameOf(keyframes, item.durationInFrames)
    if (resting === undefined || item.from + resting === frame) return undefined
    const { transformOf, canvas } = evaluateFrame(view, item.from + resting)
    const quad = layerQuad(item, transformOf(item), canvas)
    return placeOf(quad, fit)
  }
}

function placeOf(quad: Quad, fit: TextFit | undefined): Rect {
  // Text with words is narrowed to its lines, since its box may be far larger; a text without
  // words falls back to the whole box.
  return fit && fit.text.words > 0 ? fit.linesIn(quad) : boundsOfPoints(quad)
}

function nameOf(item: TimelineItem): string {
  // Whitespace is collapsed before the cut, so line breaks and indents don't use up the 60
  // characters.
  const words = item.type === 'text' ? item.text.replaceAll(/\s+/g, ' ') : item.label
  return cutText(words, MAX_NAME_LENGTH)
}

/** Whether nothing behind its box can be seen. */
export function isOpaque({ item, transform, matte }: DrawnLayer): boolean {
  const isWhole = !matte && !hasAny(pictureTraits(item), ['cuts', 'bends', 'blends'])
  // The remainder is taken as an absolute value, so turns to either side count alike: 90.3 leaves
  // 0.3 and passes, 45 doesn't.
  const isUpright = Math.abs(transform.rotation % 90) < 0.5 && !transform.skew
  if (!isWhole || !isUpright || transform.opacity < OPAQUE) return false
  // Video needs no fill to cover its box, so it is answered before the fill is asked for, but
  // after the checks that hold for each type.
  if (item.type === 'video') return true
  const fill = plainFillOf(item)
  if (fill === undefined || colourAlpha(fill) < OPAQUE) return false
  return item.type === 'controller' || item.shapeType === 'rectangle'
}

/** A bent line leaves most of its box empty. */
function markOf(layer: DrawnLayer, bounds: Rect, fps: number): LayerEdges[] | undefined {
  const { item, transform, quad, relativeFrame } = layer
  if (item.type !== 'shape') return undefined
  const { fillEnabled = true, fillColor, strokeEnabled, pathClosed, shapeType } = item
  // A missing fillEnabled counts as filled, while the stroke must be switched on explicitly.
  const isOutline = strokeEnabled === true && (!fillEnabled || colourAlpha(fillColor) === 0)
  const isOpenPath = shapeType === 'path' && pathClosed === false
  if (!isOutline && !isOpenPath) {
    // A filled shape is a mark only when it is thin: 300 by 12 is one, 300 by 13 isn't. The
    // transform's own size is used because the bounds of a turned line would be large both ways.
    return Math.min(transform.width, transform.height) <= LINE_THICKNESS ? [toEdges(bounds)] : undefined
  }
  const pieces = shapeOutlinePaths(item, transform, relativeFrame / fps).flatMap(({ vertices, closed }) => {
    const { points, totalLength } = sampleVertices(vertices, 1, 1, closed)
    // Rounding up keeps a piece at 8 px or less: an outline of 100 px gets 13 pieces between 14
    // ends.
    const count = points.length > 0 ? Math.ceil(totalLength / LINE_PIECE) : 0
    const ends = Array.from({ length: count + 1 }, (_, at) =>
      placeInQuad(pointAtProgress(points, at / count), transform, quad),
    )
    // Each piece gets its own small box, so the empty middle of an outline isn't counted as part
    // of the mark.
    return edgesOf(ends, false).map((piece) => toEdges(boundsOfPoints(piece)))
  })
  // When no outline comes out, the whole bounds stand in, so a mark is never an empty list.
  return pieces.length > 0 ? pieces : [toEdges(bounds)]
}

function toEdges({ x, y, width, height }: Rect): LayerEdges {
  return { left: x, top: y, width, height }
}
