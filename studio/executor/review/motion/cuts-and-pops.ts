/*
 * Finds places where layers change abruptly and words each as a finding with advice. Cuts and pops
 * are judged over the whole timeline: one pass sorts layers by the frame at which they start or
 * end bare, frames where both happen become hard cuts, and what is left becomes pops. Opacity
 * snaps and text reflow are judged for one layer at a time from its keyframes. Times in findings
 * are frames of the timeline, whereas keys count from the start of their layer.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { tellTime } from '../wording'
import { coveredAtExit, hasEdgeMotion } from './edge-motion'
import { flickerPresetRanges } from './flicker-ranges'
import { changeBetween, keyPairsOf, motionTracksOf } from './key-moves'
import { isBackground, isFootage } from './motion-timeline'
import type { LayerEdge, MotionFinding, MotionTimeline } from './records'

/** Ids that one finding names. */
export const NAMED_LAYERS_MAX = 5

/**
 * A change over 6 frames or more passes as a fade, which is also what the message recommends.
 */
const SNAP_FRAMES = 6
/**
 * Opacity runs from 0 to 1 here, so a jump from 0.8 to 1 is let through and one from 0 to 1 is
 * not.
 */
const SNAP_MIN_CHANGE = 0.3
/** Of the longer side of the canvas: who moves as far is brought on by the move. */
const SNAP_TRAVEL_SHARE = 0.1

/**
 * Changing one of these alters where lines break or how they are spaced, whereas a scale of the
 * finished layer leaves the layout alone.
 */
const REFLOWING_PROPERTIES = new Set([
  ...[
    'fontSize',
    'textStyleScale',
    'lineHeight',
    'paragraphSpacing',
    'textIndent',
    'textPadding',
    'width',
    'height',
  ],
])

const POP_ADVICE = {
  start:
    'Bring it on over 10–18 frames (fade with scale, slide or blur, easing out), or start it with a transition.',
  end: 'Take it off over 6–12 frames easing in, overlapping what comes next, or end it with a transition.',
}

/** Layers that replace each other hard, and those that come or go from one frame to the next. */
export function findCutsAndPops(timeline: MotionTimeline): MotionFinding[] {
  const { pictures, joined, endFrame, view } = timeline
  const starts = new Map<number, number>()
  const appearing = new Map<number, TimelineItem[]>()
  const vanishing = new Map<number, TimelineItem[]>()
  for (const item of pictures) {
    // Such a layer is left out on both sides: it is not reported, and its start doesn't turn
    // another layer's exit into a cut.
    if (mayCut(item, timeline)) continue
    const end = itemEnd(item)
    // Layers with an entrance of their own count too, since a bare exit at the same frame still
    // reads as a cut. Those joined by a transition don't.
    if (!joined.has(`start:${item.id}`)) starts.set(item.from, (starts.get(item.from) ?? 0) + 1)
    if (item.from > 0 && !hasEdgeMotion(item, 'start', timeline)) addTo(appearing, item.from, item)
    // What lasts to the end of the video needs no exit. The test for a cover comes last because it
    // may have to measure layers, and the cheaper answers often settle it.
    if (end < endFrame && !hasEdgeMotion(item, 'end', timeline) && !coveredAtExit(item, timeline)) {
      addTo(vanishing, end, item)
    }
  }
  // Walks a copy of the entries, so that deleting from the map within the loop is harmless.
  const cuts = [...vanishing].flatMap(([frame, leaving]): MotionFinding[] => {
    const count = starts.get(frame)
    if (!count) return []
    // The frame is taken out of both maps so that its layers aren't reported again as pops. If two
    // layers vanish at frame 90 and three start there, one hard_cut is all that comes of it.
    appearing.delete(frame)
    vanishing.delete(frame)
    const left = `${counted(leaving.length, 'layer')} vanish${leaving.length === 1 ? 'es' : ''}`
    const entered = `${counted(count, 'layer')} start${count === 1 ? 's' : ''}`
    const message = `at ${tellTime(frame, view.fps)} ${left} as ${entered}, with no transition or exit: the beats cut into each other. Build the beats with beats() and a transition, or give the leaving layers an exit that overlaps the next entrance.`
    return [{ code: 'hard_cut', message, frame }]
  })
  // Has to follow the cuts, which have removed their frames from both maps by now.
  const pops = (['start', 'end'] as const).flatMap((edge) =>
    [...(edge === 'start' ? appearing : vanishing)].flatMap(([frame, layers]) =>
      popFindings(layers, edge, frame, view.fps),
    ),
  )
  return [...cuts, ...pops]
}

/** The first jump of a layer's opacity that is too quick for a fade, unless a preset flashes there on purpose. */
export function findOpacitySnap(item: TimelineItem, { keyframesOf, view }: MotionTimeline): MotionFinding[] {
  const keyframes = keyframesOf(item.id)
  const tracks = motionTracksOf(keyframes)
  const opacity = tracks.find(({ property }) => property === 'opacity')
  // On a canvas of 1920 by 1080 this is 192 px.
  const farEnough = SNAP_TRAVEL_SHARE * Math.max(view.width, view.height)
  // Takes the part of a move that falls to the length of the opacity change, as if the move were
  // even. A move of 600 px over 10 frames gives a change of 5 frames 300 px, which is far enough
  // on that canvas; over 30 frames it gives 100 px, which is not.
  const travels = (from: number, to: number) =>
    tracks
      .filter(({ property }) => ['x', 'y', 'position'].includes(property))
      .flatMap(keyPairsOf)
      .filter(([start, end]) => start.frame < to && end.frame > from)
      .some(([start, end]) => {
        const change = changeBetween(start, end) ?? 0
        const distance = typeof change === 'number' ? Math.abs(change) : Math.hypot(change.x, change.y)
        return (distance * (to - from)) / (end.frame - start.frame) >= farEnough
      })
  const meant = keyframes ? flickerPresetRanges([item], [keyframes]) : []
  // Preset ranges are in frames of the timeline, so the layer's start is added to its keys. The
  // whole change has to lie within one range.
  const isMeant = (from: number, to: number) =>
    meant.some(({ fromFrame, toFrame }) => fromFrame <= item.from + from && item.from + to <= toFrame)
  const snap = (opacity ? keyPairsOf(opacity) : []).find(([from, to]) => {
    const change = changeBetween(from, to)
    const isQuick = to.frame - from.frame < SNAP_FRAMES
    // The size counts in both directions, so a sudden drop is found as well. A change that is null
    // becomes 0 and is no snap.
    const isSnap = isQuick && Math.abs(Number(change)) >= SNAP_MIN_CHANGE
    return isSnap && !travels(from.frame, to.frame) && !isMeant(from.frame, to.frame)
  })
  if (!snap) return []
  const [from, to] = snap
  const frame = item.from + from.frame
  const message = `opacity goes from ${from.value} to ${to.value} in ${counted(to.frame - from.frame, 'frame')} at ${tellTime(frame, view.fps)}: it flickers. Fade over 6 frames or more, or move it on with scale or position.`
  return [{ code: 'opacity_snap', message, itemId: item.id, frame }]
}

export function findTextReflow(item: TimelineItem, { keyframesOf }: MotionTimeline): MotionFinding[] {
  if (item.type !== 'text') return []
  // Keys that hold the same value throughout don't lay the text out again, so at least one pair
  // has to differ.
  const keyed = motionTracksOf(keyframesOf(item.id))
    .filter(({ property }) => REFLOWING_PROPERTIES.has(property))
    .filter((track) => keyPairsOf(track).some(([from, to]) => from.value !== to.value))
    .map(({ property }) => property)
  if (keyed.length === 0) return []
  const message = `${keyed.join(', ')} ${keyed.length === 1 ? 'is' : 'are'} keyed on text, which re-lays its words every frame and jitters. Key layerScale (scale in a script) instead.`
  return [{ code: 'text_reflow', message, itemId: item.id }]
}

/** Shots, captions, surfaces, and scenes that bring their own entrance. */
function mayCut(item: TimelineItem, { view }: MotionTimeline): boolean {
  const { type, textRole } = item
  if (['subtitle', 'graphic', 'lottie'].includes(type) || textRole === 'caption') return true
  return isFootage(item, view) || isBackground(item, view)
}

function popFindings(
  layers: readonly TimelineItem[],
  edge: LayerEdge,
  frame: number,
  fps: number,
): MotionFinding[] {
  const code = edge === 'start' ? 'pops_in' : 'pops_out'
  const [one, many, missing] =
    edge === 'start' ? ['appears', 'appear', 'entrance'] : ['disappears', 'disappear', 'exit']
  const rest = `at ${tellTime(frame, fps)} with no ${missing}. ${POP_ADVICE[edge]}`
  // Up to five layers get a finding each, with their id attached. Seven at the same frame give a
  // single finding without itemId, which names the first five.
  if (layers.length <= NAMED_LAYERS_MAX) {
    return layers.map(({ id }) => ({ code, message: `${one} ${rest}`, itemId: id, frame }))
  }
  const named = layers.slice(0, NAMED_LAYERS_MAX).map(({ id }) => id)
  return [{ code, message: `${layers.length} layers (${named.join(', ')}, …) ${many} ${rest}`, frame }]
}

function addTo(lists: Map<number, TimelineItem[]>, frame: number, item: TimelineItem): void {
  const known = lists.get(frame)
  if (known) known.push(item)
  else lists.set(frame, [item])
}
