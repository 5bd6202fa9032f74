import type { PlanIssue } from '../records'
import { compensateAnchors } from './anchor-keys'
import { type AnimationRun, PlanRefusal, type SceneMotion } from './animation-run'
import type { CallOf, PlanCall } from './call-schema'
import { cameraFlight, dollyZoom, orbitCamera, rackFocus, turntable } from './camera-calls'
import { callout, clickTarget, markBox } from './demonstration-calls'
import { checkConflicts, checkPathKeys, collapseDuplicates } from './key-conflicts'
import { addBehaviour, animateColor, animateFontAxis, countNumber, setKeyframes } from './keyframe-calls'
import { accent, drawOn, fade, pop, slide, typewriter, zoomIn } from './look-calls'
import { moveAlong } from './path-calls'
import { applyPreset } from './preset-calls'
import { changeWords } from './word-calls'

type Handlers = { [Recipe in PlanCall['recipe']]: (run: AnimationRun, call: CallOf<Recipe>) => void }

const HANDLERS: Handlers = {
  fadeIn: fade,
  fadeOut: fade,
  slideIn: slide,
  slideOut: slide,
  pop,
  drawOn,
  typewriter,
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
  const inOrder = [...calls.entries()].sort((a, b) => Number(isClick(a)) - Number(isClick(b)))
  for (const [index, call] of inOrder) {
    const known = new Set([...run.keyframes, ...run.vectorKeyframes, ...run.discreteKeyframes])
    collectRefusal(run, `/animations/${index}`, () => {
      try {
        const handler = HANDLERS[call.recipe] as (run: AnimationRun, call: PlanCall) => void
        handler(run, call)
        const added = [...run.keyframes, ...run.vectorKeyframes, ...run.discreteKeyframes].filter(
          (key) => !known.has(key),
        )
        const origin = { index, call: describeCall(call) }
        for (const key of added) if (!run.origins.has(key)) run.origins.set(key, origin)
        checkConflicts(run, added, origin)
      } catch (error) {
        run.keyframes = run.keyframes.filter((key) => known.has(key))
        run.vectorKeyframes = run.vectorKeyframes.filter((key) => known.has(key))
        run.discreteKeyframes = run.discreteKeyframes.filter((key) => known.has(key))
        throw error
      }
    })
  }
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

function collectRefusal(run: AnimationRun, pointer: string, work: () => void): void {
  try {
    work()
  } catch (error) {
    if (!(error instanceof PlanRefusal)) throw error
    run.issues.push({ pointer, message: error.message })
  }
}

function describeCall(call: PlanCall): string {
  if (call.recipe === 'preset') return `anim.preset ${call.preset}`
  if (call.recipe === 'accent') return `anim.accent ${call.accent}`
  return `anim.${call.recipe}`
}
