/*
 * Finds transitions that will not show as meant, and says what happens instead. Three independent
 * checks look at the clips on either side, at the transition's own fields, and at whether this
 * page has a way to draw it. They change nothing and return findings with a fixed kind for
 * programs and a message for people. The clip and drawing checks give at most one finding or null,
 * while the field check can give several.
 */
import type { TimelineItem, Transition } from '@/document/records'
import {
  CANVAS_TRANSITIONS,
  resolveTransitionRoute,
  TRANSITION_DIRECTIONS,
} from '@/gpu/transitions/draw-transition'
import { transitionShaders } from '@/gpu/transitions/shader-catalogue'
import { shaderTransitions } from '@/gpu/transitions/shader-transitions'

export interface TransitionFinding {
  transitionId: string
  kind:
    | 'clip_not_found'
    | 'cross_track'
    | 'not_adjacent'
    | 'missing_presentation'
    | 'invalid_direction'
    | 'unsupported_presentation'
  message: string
}

type ItemsById = ReadonlyMap<string, TimelineItem>

/**
 * The checks run in order and stop at the first hit, because tracks and gaps mean nothing until
 * both clips are found.
 */
export function checkTransitionClips(transition: Transition, itemById: ItemsById): TransitionFinding | null {
  const { id, leftClipId, rightClipId } = transition
  const finding = (kind: TransitionFinding['kind'], message: string) => ({
    transitionId: id,
    kind,
    message: `Transition "${id}" ${message}`,
  })
  const left = itemById.get(leftClipId)
  const right = itemById.get(rightClipId)
  if (!left || !right) {
    // Both sides are gathered, so two missing clips are named in one message.
    const missing = [!left && `leftClipId "${leftClipId}"`, !right && `rightClipId "${rightClipId}"`]
    const names = missing.filter(Boolean).join(' and ')
    return finding('clip_not_found', `references ${names} which does not exist — it will never render`)
  }
  if (left.trackId !== right.trackId) {
    const tracks = `("${left.trackId}" vs "${right.trackId}")`
    return finding('cross_track', `spans clips on different tracks ${tracks} — it will never render`)
  }
  const end = left.from + left.durationInFrames
  const gap = right.from - end
  // A gap of one frame is still accepted. If the left clip ends at 90, a right clip at 91 passes
  // and one at 92 is reported as 2 frames apart. Overlapping clips give a negative gap and pass as
  // well.
  if (gap <= 1) return null
  return finding(
    'not_adjacent',
    `clips are ${gap} frames apart (left ends at ${end}, right starts at ${right.from}) — clips must touch within 1 frame or the transition never renders`,
  )
}

export function checkTransitionPresentation({
  id,
  presentation,
  direction,
}: Partial<Transition> & Pick<Transition, 'id'>): TransitionFinding[] {
  const findings: TransitionFinding[] = []
  if (!presentation) {
    const message = `Transition "${id}" has no \`presentation\` — it renders as a hard cut instead of a transition`
    findings.push({ transitionId: id, kind: 'missing_presentation', message })
  }
  // Widened to plain strings, because the direction in a project file may be a value outside the
  // known list.
  const directions: readonly string[] = TRANSITION_DIRECTIONS
  // A transition without a direction is fine and gives no finding.
  if (direction && !directions.includes(direction)) {
    const message = `Transition "${id}" has unknown direction "${direction}" — the window renders BLACK; valid: ${directions.join(', ')}`
    findings.push({ transitionId: id, kind: 'invalid_direction', message })
  }
  return findings
}

/** Whether anything on this page draws the transition. */
export function checkTransitionDrawable(
  transition: Transition,
  gpuAvailable: boolean,
): TransitionFinding | null {
  const { id, presentation } = transition
  // A presentation counts as drawable by the GPU if either of the two collections holds it.
  const hasGpuTransition = (key: string) => transitionShaders.has(key) || shaderTransitions.has(key)
  const gpu = { gpuAvailable, hasGpuTransition }
  // A missing presentation is left to checkTransitionPresentation, so it isn't reported twice. The
  // route is asked with the same rules that drawing uses, and only the result "cut" means that
  // nothing draws it.
  if (!presentation || resolveTransitionRoute(presentation, gpu, transition) !== 'cut') return null
  return {
    transitionId: id,
    kind: 'unsupported_presentation',
    message: `Transition "${id}" ${whyNotDrawable(presentation, gpuAvailable)}`,
  }
}

function whyNotDrawable(presentation: string, gpuAvailable: boolean): string {
  // Shader transitions come first because an export refuses them, whereas other undrawable
  // presentations fall back to a hard cut.
  if (presentation === 'shader') {
    return gpuAvailable
      ? 'draws with a shader this project does not have as a transition shader; an export refuses it.'
      : 'draws with a shader, which needs a GPU; an export refuses it (gpu_required).'
  }
  if (gpuAvailable) {
    return `uses presentation "${presentation}", which has no implementation here — it renders as a HARD CUT, not a transition`
  }
  // "none" is left out, as it would be no help as a replacement.
  const drawable = CANVAS_TRANSITIONS.filter((id) => id !== 'none').join(', ')
  return `uses presentation "${presentation}", which has no Canvas2D implementation here — it renders as a HARD CUT, not a transition. Presets drawable without a GPU: ${drawable}`
}
