/*
 * Turns the animation calls of a plan into keyframes and behaviours on a scene's layers. The calls
 * run one by one against a shared run object, and their handlers append keys to its lists or
 * replace a layer's item. A refused call has its keys taken out again and becomes an issue, so the
 * other calls still run. Two passes over the whole run follow, one for off-centre anchors and one
 * for path keys, and then duplicate keys are collapsed. That order matters, because both passes
 * need the keys of all the calls.
 */
import { endsOf, firstOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { Placed, TextChange, TextItem } from '@/document/records'
import { restyleText } from '@/document/values/text-spans'
import type { PlanIssue } from '../records'
import {
  type AnimationRun,
  addKey,
  PlanRefusal,
  refuseCall,
  type SceneMotion,
  sceneTime,
  valueAt,
} from './animation-run'
import type { CallOf, PlanCall } from './call-schema'
import { cameraFlight, dollyZoom, orbitCamera, rackFocus, turntable } from './camera-calls'
import { callout, clickTarget, markBox } from './demonstration-calls'
import { checkConflicts, checkPathKeys, collapseDuplicates } from './key-conflicts'
import {
  addBehaviour,
  animateColor,
  animateFontAxis,
  countNumber,
  layerOf,
  setKeyframes,
} from './keyframe-calls'
import { accent, drawOn, fadeNode, popNode, slideNode, typeNode, zoomIn } from './look-calls'
import { moveAlong } from './path-calls'
import { applyPreset } from './preset-calls'

/**
 * Mapping over every recipe makes a recipe without a handler a type error, and gives each handler
 * the call type of its own recipe.
 */
type Handlers = { [Recipe in PlanCall['recipe']]: (run: AnimationRun, call: CallOf<Recipe>) => void }

/**
 * Seconds between two texts of a text call that gives no spacing of its own.
 */
const DEFAULT_STEP_SECONDS = 1

const HANDLERS: Handlers = {
  fadeIn: fadeNode,
  fadeOut: fadeNode,
  slideIn: slideNode,
  slideOut: slideNode,
  pop: popNode,
  drawOn,
  typewriter: typeNode,
  highlight: markBox,
  underline: markBox,
  click: clickTarget,
  callout,
  zoom: zoomIn,
  fontAxis: animateFontAxis,
  color: animateColor,
  keyframes: setKeyframes,
  count: countNumber,
  /** They become drivers once all layers have their ids. */
  expression() {},
  along: moveAlong,
  text: changeWords,
  preset: applyPreset,
  accent,
  behaviour: addBehaviour,
  cameraFlight,
  orbit: orbitCamera,
  rackFocus,
  dollyZoom,
  turntable,
}

/** Runs every call; one that cannot be honoured leaves no keys and one issue. */
export function runAnimationCalls(
  calls: readonly PlanCall[],
  scene: Omit<AnimationRun, keyof SceneMotion | 'issues' | 'origins'>,
): SceneMotion & { issues: PlanIssue[] } {
  // The lists start empty for each run. Rolling back a call assigns new arrays to them, so read
  // them from run each time rather than keeping a reference.
  const run: AnimationRun = {
    ...scene,
    keyframes: [],
    vectorKeyframes: [],
    discreteKeyframes: [],
    behaviours: [],
    issues: [],
    origins: new Map(),
  }
  // A click aims at where its target has gone by then, whichever call moves it.
  const isClick = ([, { recipe }]: [number, PlanCall]) => recipe === 'click'
  // The index is taken before the sort, so an issue still points at the call's place in the plan.
  // With a click at 0 and a slide at 1, the slide runs first, yet a refused click is reported at
  // /animations/0. The sort is stable, so calls of the same group keep their order.
  const inOrder = [...calls.entries()].sort((a, b) => Number(isClick(a)) - Number(isClick(b)))
  for (const [index, call] of inOrder) {
    // Keys are told apart by object identity, so two equal keys from different calls still count
    // as two.
    const known = new Set([...run.keyframes, ...run.vectorKeyframes, ...run.discreteKeyframes])
    collectRefusal(run, `/animations/${index}`, () => {
      try {
        // TypeScript cannot see that the handler found under call.recipe takes exactly this call,
        // hence the cast.
        const handler = HANDLERS[call.recipe] as (run: AnimationRun, call: PlanCall) => void
        handler(run, call)
        const added = [...run.keyframes, ...run.vectorKeyframes, ...run.discreteKeyframes].filter(
          (key) => !known.has(key),
        )
        const origin = { index, call: describeCall(call) }
        // Remembers which call made each key. An origin that is already recorded stays.
        for (const key of added) if (!run.origins.has(key)) run.origins.set(key, origin)
        // This runs inside the try, so when the check throws, the keys just added are dropped as
        // well.
        checkConflicts(run, added, origin)
      } catch (error) {
        run.keyframes = run.keyframes.filter((key) => known.has(key))
        run.vectorKeyframes = run.vectorKeyframes.filter((key) => known.has(key))
        run.discreteKeyframes = run.discreteKeyframes.filter((key) => known.has(key))
        throw error
      }
    })
  }
  // Each pass has its own collectRefusal, so a refusal in the first does not skip the second. The
  // anchor pass comes first so that the path check also sees the position keys it adds.
  collectRefusal(run, '/animations', () => compensateAnchors(run))
  collectRefusal(run, '/animations', () => checkPathKeys(run))
  const { discreteKeyframes, behaviours, issues } = run
  return {
    keyframes: collapseDuplicates(run, run.keyframes),
    vectorKeyframes: collapseDuplicates(run, run.vectorKeyframes),
    discreteKeyframes,
    behaviours,
    issues,
  }
}

/**
 * Only a PlanRefusal becomes an issue. Other errors are thrown on and end the whole run, so a
 * programming mistake is not reported as a problem of the plan.
 */
function collectRefusal(run: AnimationRun, pointer: string, work: () => void): void {
  try {
    work()
  } catch (error) {
    if (!(error instanceof PlanRefusal)) throw error
    run.issues.push({ pointer, message: error.message })
  }
}

/**
 * Names the call for the origin of its keys, such as “anim.preset motion:drift” for a preset and
 * “anim.pop” for a plain recipe.
 */
function describeCall(call: PlanCall): string {
  if (call.recipe === 'preset') return `anim.preset ${call.preset}`
  if (call.recipe === 'accent') return `anim.accent ${call.accent}`
  return `anim.${call.recipe}`
}

/** A layer that grows about another point than its centre moves its centre along. */
function compensateAnchors(run: AnimationRun): void {
  for (const { node, item } of run.layers) {
    const { x = 0, y = 0, width = 0, height = 0, anchorX, anchorY } = item.transform ?? {}
    // The anchor's distance from the centre as a share of the size. An anchor at 50 on a width of
    // 200 gives 50 / 200 - 0.5 = -0.25. A width of zero counts as centred, which avoids dividing
    // by zero.
    const across = anchorX === undefined || width === 0 ? 0 : anchorX / width - 0.5
    const down = anchorY === undefined || height === 0 ? 0 : anchorY / height - 0.5
    if (across === 0 && down === 0) continue
    const keys = run.keyframes.filter(({ itemId }) => itemId === item.id)
    const sizes = keys.filter(({ property }) => property === 'width' || property === 'height')
    if (sizes.length === 0) continue
    // The keys added below would clash with position keys that the layer already has, so such a
    // layer is refused instead.
    if (keys.some(({ property }) => property === 'x' || property === 'y')) {
      refuseCall(
        `anim.keyframes “${node}” cannot scale about a non-centre anchor while it also has position keys; nest the node in a group: animate position on the group and scale the node about its anchor.`,
      )
    }
    // Width and height keys often share a frame; the set makes one correction for both.
    const frames = [...new Set(sizes.map(({ frame }) => frame))].sort((a, b) => a - b)
    for (const frame of frames) {
      const there = sizes.filter((key) => key.frame === frame)
      // The position key copies the easing of the size key, width before height, so that the
      // centre travels in step with the growth.
      const { easing, easingConfig } = there.find(({ property }) => property === 'width') ?? firstOf(there)
      const timing = { frame, easing, ...(easingConfig && { easingConfig }) }
      const grown = {
        width: valueAt(run, item, 'width', frame),
        height: valueAt(run, item, 'height', frame),
      }
      // With the share of -0.25 from above, growing from 200 to 400 moves x by (200 - 400) * -0.25
      // = 50, which holds the anchor still.
      if (across !== 0)
        addKey(run, item, { property: 'x', value: x + (width - grown.width) * across, ...timing })
      if (down !== 0)
        addKey(run, item, { property: 'y', value: y + (height - grown.height) * down, ...timing })
    }
  }
}

/** Shows one text after another on one layer. */
function changeWords(run: AnimationRun, call: CallOf<'text'>): void {
  const layer = layerOf(run, call)
  const item = layer.item as Placed<TextItem>
  const { label, from, durationInFrames, textChanges = [] } = item
  const { fps } = run.canvas
  if (item.textCounter) {
    refuseCall(`“${label}” counts a number, which shows in place of any words; anim.text changes words.`)
  }
  if (textChanges.some(({ source }) => source)) {
    refuseCall(`“${label}” decodes its words; anim.text would change them too.`)
  }
  // A step is at least one frame long, however small the spacing asked for.
  const step = Math.max(1 / fps, call.each ?? DEFAULT_STEP_SECONDS)
  // Without a start time the first change comes one step after the layer starts, since the layer
  // shows its own text until then.
  const first = call.at ?? from / fps + step
  const frames: number[] = []
  for (const at of call.texts.keys()) {
    // Frames count from the start of the layer. At 30 fps, a layer from frame 60 with a step of
    // 0.5 seconds changes at 15, 30 and 45. A frame that rounding puts level with the one before
    // moves on by one, so the list strictly rises.
    const frame = secondsToFrames(first + at * step, fps) - from
    frames.push(Math.max(frame, (frames.at(-1) ?? frame - 1) + 1))
  }
  const [start, end] = endsOf(frames)
  // Frame 0 belongs to the layer's own text, and the last change needs at least one frame to show.
  // As the frames rise, checking both ends is enough.
  if (start < 1 || end >= durationInFrames) {
    const spoken = (frame: number) => sceneTime(from + frame, fps)
    refuseCall(
      `anim.text changes “${label}” from ${spoken(start)} to ${spoken(end)}, outside it (after ${spoken(0)}, to ${spoken(durationInFrames - 1)}).`,
    )
  }
  // Earlier text calls have left their changes on the item, so this also finds clashes between
  // calls. The ids below are made from the frame and rely on it.
  if (textChanges.some(({ frame }) => frames.includes(frame))) {
    refuseCall(`Two anim.text calls change “${label}” at the same time; give them different times.`)
  }
  // Every change is styled from the layer's own words, not from the change before it.
  const { text, textSpans, spanLayout } = item
  const words = { text, ...(textSpans && { textSpans, spanLayout }) }
  const changes = frames.map(
    (frame, at): TextChange => ({ id: `t${frame}`, frame, ...restyleText(words, call.texts[at]!) }),
  )
  // The item is replaced, not changed in place, and later calls find the new one through the
  // layer.
  layer.item = { ...item, textChanges: [...textChanges, ...changes].sort((a, b) => a.frame - b.frame) }
}
