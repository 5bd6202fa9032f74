/*
 * Prepares a timeline for the motion checks and answers their questions about single layers.
 * `readMotionTimeline` picks the layers that are judged, notes the edges that need no entrance or
 * exit, and offers a cached lookup of what is drawn at a frame. The other functions tell
 * backgrounds, footage and self-moving layers apart, mostly by the box of a layer in the middle of
 * its time. Compositions are opened as views of their own, with a pace that converts between their
 * frames and those outside.
 */
import { boundsOfPoints, type Size } from '@/base/geometry'
import { groupMembership, isGroupController, itemEnd } from '@/document/core/item-rules'
import { matteSourceIds } from '@/document/core/matte-sources'
import { visibleTracks } from '@/document/core/tracks'
import type { Composition, ItemKeyframes, TimelineItem } from '@/document/records'
import { layerQuad } from '@/render/frame/layer-bounds'
import { type DrawnLayer, drawnLayersAt, hasPicture, viewOfComposition } from '../../perception/drawn-layers'
import { evaluateFrame } from '../../perception/frame-evaluation'
import { fillsCanvas } from '../../perception/layer-edges'
import type { LayerEdges, ReviewTimeline } from '../../records'
import { keyPairsOf, motionTracksOf } from './key-moves'
import type { MotionCheckOptions, MotionTimeline } from './records'

/** Edges this near to each other belong together; frames. */
export const EDGE_JOIN_FRAMES = 3

/**
 * Leaves room for rounding: on a canvas 1920 px wide, 1882 px are enough.
 */
const SPANNED_SHARE = 0.98

export function readMotionTimeline(
  view: ReviewTimeline,
  { endFrame, nested = false }: MotionCheckOptions = {},
): MotionTimeline {
  const { items, tracks } = view
  // Frame 0 is as good as another here, as only the lookups by id are taken from it.
  const { itemById, keyframesOf } = evaluateFrame(view, 0)
  const guideTrackIds = new Set(tracks.filter((track) => track.guide).map((track) => track.id))
  const shownTrackIds = new Set(visibleTracks(tracks).map((track) => track.id))
  const mattes = matteSourceIds(items)
  const groupMemberIds = groupMembership(items)
  const pictures = items.filter(
    (item) =>
      (hasPicture(item) || isGroupController(item)) &&
      !item.hidden &&
      shownTrackIds.has(item.trackId) &&
      !guideTrackIds.has(item.trackId) &&
      !mattes.has(item.id) &&
      !groupMemberIds.has(item.id),
  )
  // Without pictures the end is 0, not the negative infinity that `Math.max` gives for an empty
  // list.
  const end = endFrame ?? Math.max(0, ...pictures.map(itemEnd))
  const joined = joinedEdges(view)
  // What surrounds a nested composition brings in its first frame and takes away its last, so
  // layers that touch these need no entrance or exit of their own.
  for (const item of nested ? pictures : []) {
    if (item.from === 0) joined.add(`start:${item.id}`)
    if (itemEnd(item) >= end) joined.add(`end:${item.id}`)
  }
  const layersByFrame = new Map<number, DrawnLayer[]>()
  // The cache lives as long as the returned timeline, so the view must not change while the checks
  // run.
  const layersAt = (frame: number) => {
    const layers = layersByFrame.get(frame) ?? drawnLayersAt(view, frame)
    layersByFrame.set(frame, layers)
    return layers
  }
  return {
    view,
    itemById,
    keyframesOf,
    guideTrackIds,
    groupMemberIds,
    pictures,
    joined,
    layersAt,
    endFrame: end,
  }
}

/** What a compound clip plays, as a timeline of its own. */
export function nestedView(item: TimelineItem, view: ReviewTimeline): ReviewTimeline | undefined {
  const composition: Composition | undefined =
    item.type === 'composition' ? view.compositionById.get(item.compositionId) : undefined
  return composition && viewOfComposition(item, composition, view)
}

/** Frames of the composition for each frame of the timeline that plays it. */
export function nestedPace(
  { speed = 1 }: TimelineItem,
  inner: ReviewTimeline,
  outer: ReviewTimeline,
): number {
  // At speed 2, a composition of 24 fps inside a timeline of 30 fps moves on 1.6 of its frames for
  // each outer one.
  return (speed * inner.fps) / outer.fps
}

/** A layer's upright box on the canvas. */
export function layerBoxAt(item: TimelineItem, frame: number, view: ReviewTimeline): LayerEdges {
  const transform = evaluateFrame(view, frame).transformOf(item)
  const { x, y, width, height } = boundsOfPoints(layerQuad(item, transform, view))
  return { left: x, top: y, width, height }
}

/** px across, which turns and scale changes are measured on. */
export function layerSizeOf(item: TimelineItem, view: ReviewTimeline): number {
  // Measured at the layer's first frame. The cap at the longer side of the canvas keeps a huge
  // layer from making small turns look like large moves.
  const { width, height } = evaluateFrame(view, item.from).transformOf(item)
  return Math.min(Math.max(width, height), Math.max(view.width, view.height))
}

/** A plain surface behind everything. Footage and photos are what a film shows, however large. */
export function isBackground(item: TimelineItem, view: ReviewTimeline): boolean {
  // A group counts only with a fill colour of its own, while a shape of any kind goes on to the
  // test of its size.
  if (item.type !== 'shape' && !(item.type === 'controller' && item.groupStyle?.fillColor)) return false
  return fillsCanvas(layerBoxAt(item, middleOf(item), view), view)
}

export function isStillBackground(item: TimelineItem, { view, keyframesOf }: MotionTimeline): boolean {
  if (!isBackground(item, view)) return false
  const keyframes = keyframesOf(item.id)
  return (
    !movesByItself(item, keyframes) && !motionTracksOf(keyframes).some((track) => keyPairsOf(track).length)
  )
}

/** What plays, or is driven without keys. */
export function movesByItself(item: TimelineItem, keyframes: ItemKeyframes | undefined): boolean {
  return ['video', 'lottie', 'graphic', 'model'].includes(item.type) || isDriven(item, keyframes)
}

export function isDriven(item: TimelineItem, keyframes: ItemKeyframes | undefined): boolean {
  const { motionModifiers = [], motionLayers = [] } = item
  const { behaviours = [], expressions = [] } = keyframes ?? {}
  // Those that are switched off do not count.
  return [...motionModifiers, ...motionLayers, ...behaviours, ...expressions].some(({ enabled }) => enabled)
}

/** Shots and photos: a film cuts from one to the next. */
export function isFootage(item: TimelineItem, view: ReviewTimeline, depth = 0): boolean {
  if (item.type === 'video') return true
  if (item.type === 'image') return spansCanvas(layerBoxAt(item, middleOf(item), view), view)
  // The limit ends the search when compositions contain each other: they are opened at depths 0 to
  // 3, and one at depth 4 counts as no footage.
  const inner = depth < 4 && nestedView(item, view)
  return inner ? inner.items.some((layer) => !layer.hidden && isFootage(layer, inner, depth + 1)) : false
}

/** What fills the frame, of which a slow push is the camera's. */
export function isScene(item: TimelineItem, view: ReviewTimeline): boolean {
  return isFootage(item, view) || fillsCanvas(layerBoxAt(item, middleOf(item), view), view)
}

/**
 * Halfway through, a layer is usually past its entrance and not yet in its exit. One from 30 with
 * 90 frames is looked at in frame 75.
 */
function middleOf({ from, durationInFrames }: TimelineItem): number {
  return from + Math.floor(durationInFrames / 2)
}

/**
 * One side is enough, so a photo with bars above and below still counts as spanning the canvas.
 */
function spansCanvas({ width, height }: LayerEdges, canvas: Size): boolean {
  return width >= SPANNED_SHARE * canvas.width || height >= SPANNED_SHARE * canvas.height
}

/** Where a transition or the next piece of the same layer takes over. */
function joinedEdges({ transitions, items }: ReviewTimeline): Set<string> {
  const joined = new Set(
    transitions.flatMap(({ leftClipId, rightClipId }) => [`end:${leftClipId}`, `start:${rightClipId}`]),
  )
  const pieces = items.filter((item) => item.originId !== undefined)
  // Keyed by start and origin, so the piece that follows is found in one lookup: a piece of `o`
  // that ends at 60 looks for `60:o`.
  const pieceAt = new Map(pieces.map((item) => [`${item.from}:${item.originId}`, item]))
  for (const left of pieces) {
    const right = pieceAt.get(`${itemEnd(left)}:${left.originId}`)
    if (right) joined.add(`end:${left.id}`).add(`start:${right.id}`)
  }
  return joined
}
