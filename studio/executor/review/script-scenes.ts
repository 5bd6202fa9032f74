/*
 * Tells a script, in short lines of text, what is wrong with the layers it has just made. One path
 * judges motion from the scene itself, before any timeline holds it; the other judges layout on a
 * timeline that already contains the layers. For layout, a set of frames is chosen, each frame is
 * reviewed, and findings that repeat are merged into one problem. Renders are optional: their
 * measures refine the same layout check, and without them a closing line says what stayed
 * unmeasured.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import type { SafeArea, VideoKind } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { createLogger } from '@/base/logger'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import type { Canvas, TimelineItem } from '@/document/records'
import { sceneTimeline } from '../edits/scene/script-compositions'
import type { RenderFrame } from '../perception/backdrops'
import { stillFrameOf } from '../perception/layer-motion'
import type { LayoutFinding, ReviewTimeline, SceneComposition, ScriptScene } from '../records'
import { layoutFrameAt } from './frame-layers'
import { reviewLayout } from './frame-layout'
import { motionSpans, pickEvenly, pictureEnd, type SampledFrame, sampleReviewFrames } from './frame-sampling'
import { isJudgedAt, type MeasuredFrames, measureFrames } from './measured-frames'
import { motionLines } from './motion/motion-notes'
import { timelineMotionFindings } from './motion/video-motion'
import { firstLines, quoteLabel } from './wording'

/**
 * The view must already hold the new layers, as they are looked up in it by id.
 */
export interface NewLayerContext {
  view: ReviewTimeline
  safeArea?: SafeArea
}

interface Problem {
  /** The first frame that it was met at. */
  frame: number
  issue: LayoutFinding
  /**
   * In the order they were met: the first is named in the line, the others are only counted.
   */
  ids: string[]
}

const HELD_SAMPLE_SECONDS = 2
const HELD_FRAMES_MAX = 6
const NOTE_LINES_MAX = 12
/** Renders are costly: a receipt must not keep the agent waiting. */
const RENDER_BUDGET = { contrastFrames: 4, visibilityRenders: 16 }

const log = createLogger('LayoutNotes')

/** The motion problems of what a script has made, one line each; on an empty timeline it is judged as a whole video. */
export function checkScriptScene(
  scene: ScriptScene,
  canvas: Canvas,
  timelineEndFrame: number,
  kind?: VideoKind,
): string[] {
  const view = sceneTimeline(scene, canvas)
  // A scene can end before or after the timeline it joins, so the later end counts; without items
  // the timeline's own end remains.
  const endFrame = Math.max(timelineEndFrame, ...view.items.map(itemEnd))
  const findings = runAtOnce(
    timelineMotionFindings(view, { endFrame, kind, wholeVideo: timelineEndFrame === 0 }),
  )
  const compositions = allCompositionsOf(scene)
  // Nested layers are included, so that a finding inside a composition can be named by its label
  // too.
  const layers = [scene, ...compositions.map((composition) => composition.scene)].flatMap(
    (entry) => entry.layers,
  )
  const labels = new Map(layers.map(({ item }) => [item.id, item.label]))
  const nameOf = (id: string) => {
    const label = labels.get(id)
    return label ? `${id} ${quoteLabel(label)}` : id
  }
  // A composition is told by the node that the script gave it, and by its name only when no such
  // composition is in the scene.
  return motionLines(findings, nameOf, ({ id, name }) => {
    return compositions.find(({ compositionId }) => compositionId === id)?.node ?? name
  })
}

/** The layout problems of layers that were just made, one line each; nothing is rendered here. */
export function checkNewLayers(
  itemIds: readonly string[],
  context: NewLayerContext,
  measures: MeasuredFrames = { frames: new Map(), shown: new Set(), unmeasured: itemIds.length },
): string[] {
  const problems = collectProblems(itemIds, context, measures)
  const nameOf = layerNames(context.view)
  // Three layers with one problem give a single line, such as "at frame 30: a and 2 more",
  // followed by the code and the message.
  const lines = problems.map(({ frame, issue, ids }) => {
    const others = ids.length > 1 ? ` and ${ids.length - 1} more` : ''
    return `at frame ${frame}: ${nameOf(ids[0]!)}${others} ${issue.code}: ${issue.message}`
  })
  // The unmeasured line is added after the cap, so a long list of problems can't push it out.
  return [
    ...firstLines(lines, NOTE_LINES_MAX),
    ...(measures.unmeasured > 0 ? [tellUnmeasured(measures.unmeasured)] : []),
  ]
}

/** The same with what small renders tell. It never fails: what can't be rendered stays unmeasured. */
export async function measureNewLayers(
  itemIds: readonly string[],
  context: NewLayerContext,
  renderFrame: RenderFrame,
): Promise<string[]> {
  try {
    const frames = checkFrames(itemIds, context.view)
    // The layout check works out its frames again from the same arguments and looks up the
    // measures by frame number, so both must keep using the same choice of frames.
    const measures = await measureFrames(itemIds, frames, context.view, renderFrame, RENDER_BUDGET)
    return checkNewLayers(itemIds, context, measures)
  } catch (error) {
    log.warn('The layout check on a script could not run', { error })
    return []
  }
}

/** The frames at which layers are judged: where the video rests or moves, and where they rest themselves. */
function checkFrames(itemIds: readonly string[], view: ReviewTimeline): SampledFrame[] {
  const made = view.items.filter((item) => itemIds.includes(item.id))
  const isInSpan = (frame: number) => made.some((item) => coversFrame(item, frame))
  // Keyed by frame, and the first reason stays: review samples come before rest frames, and those
  // before held ones. The reason matters later, when it decides which codes are judged at that
  // frame.
  const frames = new Map(
    sampleReviewFrames(view)
      .filter(({ frame }) => isInSpan(frame))
      .map((entry) => [entry.frame, entry]),
  )
  const addNew = (frame: number, why: SampledFrame['why']) => {
    if (!frames.has(frame)) frames.set(frame, { frame, why })
  }
  // The rest frame counts from the layer's own start, hence the added offset.
  for (const item of made) addNew(item.from + restOf(item, view), 'rest')
  const held = heldFrames(view).filter((frame) => isInSpan(frame) && !frames.has(frame))
  for (const frame of pickEvenly(held, HELD_FRAMES_MAX)) addNew(frame, 'held')
  return [...frames.values()].sort((a, b) => a.frame - b.frame)
}

/** Each problem once for layers that read as one. */
function collectProblems(
  itemIds: readonly string[],
  { view, safeArea }: NewLayerContext,
  { frames, shown }: MeasuredFrames,
): Problem[] {
  const groupOf = groupsOf(view)
  const problems = new Map<string, Problem>()
  for (const { frame, why } of checkFrames(itemIds, view)) {
    for (const issue of reviewLayout(layoutFrameAt(view, frame, safeArea, frames.get(frame)))) {
      const { code, itemId, otherItemId = '' } = issue
      // One new layer of a pair is enough, so a clash between a new layer and an older one is
      // reported as well.
      const concerned = [itemId, otherItemId].find((id) => itemIds.includes(id))
      // A layer may be invisible at one frame by design; that is a problem only if no measured
      // frame showed it.
      if (!concerned || !isJudgedAt(code, why) || (code === 'invisible' && shown.has(itemId))) continue
      // Words on the same parent share this key when the code and the other layer match, so their
      // ids gather under the frame met first. The map keeps insertion order, which leaves the
      // problems sorted by frame.
      const key = [code, groupOf(itemId), otherItemId].join('|')
      const known = problems.get(key)
      if (!known) problems.set(key, { frame, issue, ids: [itemId] })
      else if (!known.ids.includes(itemId)) known.ids.push(itemId)
    }
  }
  return [...problems.values()]
}

/** Frames inside long stretches without any motion. */
function heldFrames(view: ReviewTimeline): number[] {
  // At least one frame, or the inner loop would never advance.
  const hold = Math.max(1, Math.round(view.fps * HELD_SAMPLE_SECONDS))
  const end = pictureEnd(view)
  const frames: number[] = []
  let still = 0
  // The closing pair at the picture's end lets the stretch after the last motion be sampled. With
  // a hold of 60, motion from 100 to 130 and an end at 300, the samples are 60, 190 and 250.
  for (const [start, moved] of [...motionSpans(view), [end, end] as const]) {
    for (let frame = still + hold; frame < start; frame += hold) frames.push(frame)
    still = moved
  }
  return frames
}

function restOf({ id, durationInFrames }: TimelineItem, { keyframes }: ReviewTimeline): number {
  const container = keyframes.find((entry) => entry.itemId === id)
  // Without a still frame the middle stands in, rounded down: 45 frames give 22.
  return stillFrameOf(container, durationInFrames) ?? Math.floor(durationInFrames / 2)
}

/** Words that hang on one layer read as one. */
function groupsOf({ items }: ReviewTimeline): (id: string) => string {
  // Only text is grouped, and only by its direct parent; other layers stand for themselves.
  const parents = new Map(
    items.flatMap(({ id, type, transformParent }) =>
      type === 'text' && transformParent ? [[id, transformParent.parentItemId] as const] : [],
    ),
  )
  return (id) => parents.get(id) ?? id
}

function layerNames({ items, compositionById }: ReviewTimeline): (id: string) => string {
  const nested = [...compositionById.values()].flatMap((composition) => composition.items)
  // Layers of the timeline come last, so their label wins where a nested layer has the same id.
  const labels = new Map([...nested, ...items].map((item) => [item.id, item.label]))
  return (id) => {
    const label = labels.get(id)
    return label ? `${id} ${quoteLabel(label)}` : id
  }
}

function tellUnmeasured(count: number): string {
  // A count that isn't finite means that the number is unknown, so the sentence goes without one.
  const subject = Number.isFinite(count) ? counted(count, 'new layer') : 'its new layers'
  return `not measured here: whether ${subject} show at all (covered, or the colour of what is behind them); verify_video renders and checks it`
}

/**
 * Flattens the nesting depth first, each composition ahead of those inside its scene.
 */
function allCompositionsOf({ compositions }: ScriptScene): SceneComposition[] {
  return compositions.flatMap((composition) => [composition, ...allCompositionsOf(composition.scene)])
}
