/*
 * Holds the arithmetic and the rules for transitions between two neighbouring clips of a track. A
 * duration is split around the cut, and the parts decide both which frames are covered and how
 * much spare source each clip must supply. Clips may meet at the cut or, in old projects, overlap;
 * an overlap brings its own frames and needs no spare source. Validation after an edit builds on
 * the same checks used for adding, first looking for a replacement clip, then shortening, and
 * giving up last. Everything is worked out from the arguments, so callers pass current clips and
 * store the result themselves.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { clampUnit } from '@/base/clamp'
import { groupBy } from '@/base/group-by'
import { lookUp } from '@/base/known-entries'
import type { TimelineItem, Transition } from '../records'
import { TRANSITION_FIELDS } from '../records/transitions'
import type { FieldReaders } from '../values/field-readers'
import { itemEnd } from './item-rules'
import { clampTrimToSource } from './source-window'

type Placed = Pick<TimelineItem, 'from' | 'durationInFrames'>

/** Where a transition is drawn: from `startFrame` up to, not including, `endFrame`. */
export interface TransitionWindow {
  transition: Transition
  leftClip: TimelineItem
  rightClip: TimelineItem
  /**
   * The start of the right clip where the clips meet, but the end of the left clip where they
   * overlap.
   */
  cutPoint: number
  startFrame: number
  endFrame: number
  durationInFrames: number
  /**
   * Frames before the cut, and below those after it. For overlapping clips each starts as the
   * whole overlap, so the two don't add up to the duration there.
   */
  leftPortion: number
  rightPortion: number
}

/** A stretch that a transition covers, in frames of its clip; `end` lies behind it. */
export interface TransitionSpan {
  start: number
  end: number
  transition: Transition
  role: 'incoming' | 'outgoing'
}

/**
 * The handles are filled in only once track, position, type and length have passed; an earlier
 * refusal carries just its reason.
 */
export interface TransitionCheck {
  canAdd: boolean
  reason?: string
  leftHandle?: number
  rightHandle?: number
}

/**
 * Each transition that goes in comes out in exactly one of the three lists. A broken record keeps
 * the original clip ids, even if a replacement was tried.
 */
export interface TransitionValidation {
  valid: Transition[]
  repaired: { original: Transition; repaired: Transition; action: string }[]
  broken: { transitionId: string; leftClipId: string; rightClipId: string; reason: string }[]
}

/** Frames before and after the cut; an odd frame falls after it. */
export function splitTransitionDuration(frames: number, alignment = 0.5): { before: number; after: number } {
  const before = Math.floor(frames * clampUnit(alignment))
  // Subtracting instead of rounding twice keeps the sum exact: 10 frames at 0.25 give 2 and 8.
  return { before, after: frames - before }
}

export function clipsMeetAtCut(leftEnd: number, rightStart: number): boolean {
  // One frame of gap or overlap still counts as meeting, so a left end of 50 goes with a right
  // start of 49, 50 or 51.
  return Math.abs(leftEnd - rightStart) <= 1
}

/** Old projects hold a transition's clips overlapped on their track. */
function clipsOverlapAtCut(leftEnd: number, rightStart: number): boolean {
  // Also true for an overlap of one frame, which counts as meeting; code that treats the two cases
  // differently has to ask `clipsMeetAtCut` first.
  return leftEnd > rightStart
}

/** Shares a clip that is too short for both of its transitions. */
export function fitTransitionPortions(
  clipLength: number,
  incoming: number,
  outgoing: number,
): { incomingPortion: number; outgoingPortion: number } {
  const length = wholeFrames(clipLength)
  const wantedIn = wholeFrames(incoming)
  const wantedOut = wholeFrames(outgoing)
  const wanted = wantedIn + wantedOut
  // Also catches the case where nothing is wanted, which would otherwise divide by zero below.
  if (wanted <= length) return { incomingPortion: wantedIn, outgoingPortion: wantedOut }

  // Both shares are rounded down so that they can't exceed the clip: 7 and 6 wanted of 10 frames
  // give 5 and 4.
  let incomingPortion = Math.floor((wantedIn * length) / wanted)
  let outgoingPortion = Math.floor((wantedOut * length) / wanted)
  // Rounding down two shares loses at most one whole frame. It goes to the side that lacks more,
  // and to the incoming one on a tie, so 5 and 4 become 6 and 4.
  while (incomingPortion + outgoingPortion < length) {
    if (wantedIn - incomingPortion >= wantedOut - outgoingPortion) incomingPortion++
    else outgoingPortion++
  }
  return { incomingPortion, outgoingPortion }
}

/** The drawn stretches of all transitions whose clips still meet, in order of their start. */
export function buildTransitionWindows(
  transitions: readonly Transition[],
  itemById: ReadonlyMap<string, TimelineItem>,
): TransitionWindow[] {
  const windows: (TransitionWindow & { overlapped: boolean })[] = []
  // These maps hold the same objects as `windows`, so the fitting below changes the list too. If
  // several transitions share a side of a clip, the last one wins.
  const incomingOf = new Map<string, TransitionWindow>()
  const outgoingOf = new Map<string, TransitionWindow>()

  for (const transition of transitions) {
    const leftClip = itemById.get(transition.leftClipId)
    const rightClip = itemById.get(transition.rightClipId)
    if (!leftClip || !rightClip) continue
    const leftEnd = itemEnd(leftClip)
    const meets = clipsMeetAtCut(leftEnd, rightClip.from)
    // A transition across a gap is left out of the drawing without any report.
    if (!meets && !clipsOverlapAtCut(leftEnd, rightClip.from)) continue
    const overlap = leftEnd - rightClip.from
    const portions = meets
      ? splitTransitionDuration(transition.durationInFrames, transition.alignment)
      : { before: overlap, after: overlap }
    // Start, end and duration are provisional for clips that meet; they are worked out after the
    // portions have been fitted.
    const window = {
      transition,
      leftClip,
      rightClip,
      cutPoint: meets ? rightClip.from : leftEnd,
      startFrame: rightClip.from,
      endFrame: leftEnd,
      durationInFrames: 1,
      leftPortion: portions.before,
      rightPortion: portions.after,
      overlapped: !meets,
    }
    windows.push(window)
    outgoingOf.set(leftClip.id, window)
    incomingOf.set(rightClip.id, window)
  }

  // Only a clip with a transition at both ends needs sharing. Its head belongs to the right
  // portion of the incoming transition, its tail to the left portion of the outgoing one.
  for (const [clipId, incoming] of incomingOf) {
    const outgoing = outgoingOf.get(clipId)
    if (!outgoing) continue
    const clipLength = incoming.rightClip.durationInFrames
    const fitted = fitTransitionPortions(clipLength, incoming.rightPortion, outgoing.leftPortion)
    incoming.rightPortion = fitted.incomingPortion
    outgoing.leftPortion = fitted.outgoingPortion
  }

  return windows
    .map(({ overlapped, ...window }) => {
      // Overlapping clips keep their overlap as the window whatever the fitting did to the
      // portions. For clips that meet, a cut at 40 with portions 10 and 4 gives 30 to 44.
      const startFrame = overlapped ? window.startFrame : window.cutPoint - window.leftPortion
      const endFrame = overlapped ? window.endFrame : window.cutPoint + window.rightPortion
      return { ...window, startFrame, endFrame, durationInFrames: Math.max(1, endFrame - startFrame) }
    })
    .sort(
      (a, b) =>
        a.startFrame - b.startFrame ||
        a.cutPoint - b.cutPoint ||
        a.transition.id.localeCompare(b.transition.id),
    )
}

/** What its transitions cover of a clip: the head first, then the tail. */
export function transitionSpansForClip(
  clipId: string,
  clip: Placed,
  transitions: readonly Transition[],
): TransitionSpan[] {
  const length = clip.durationInFrames
  // Taking the last match agrees with `buildTransitionWindows`, where a later transition replaces
  // an earlier one in the map.
  const incoming = transitions.findLast((transition) => transition.rightClipId === clipId)
  const outgoing = transitions.findLast((transition) => transition.leftClipId === clipId)
  // The cut of the incoming transition is this clip's start, so only the part after it falls on
  // this clip; for the outgoing one it is the part before.
  let head = incoming ? splitTransitionDuration(incoming.durationInFrames, incoming.alignment).after : 0
  let tail = outgoing ? splitTransitionDuration(outgoing.durationInFrames, outgoing.alignment).before : 0
  if (incoming && outgoing) {
    const fitted = fitTransitionPortions(length, head, tail)
    head = fitted.incomingPortion
    tail = fitted.outgoingPortion
  }
  const spans: TransitionSpan[] = []
  if (incoming && head > 0) {
    // A lone transition isn't fitted above, so its span is cut to the clip here, as is the tail
    // below.
    spans.push({ start: 0, end: Math.min(head, length), transition: incoming, role: 'incoming' })
  }
  if (outgoing && tail > 0) {
    spans.push({ start: Math.max(0, length - tail), end: length, transition: outgoing, role: 'outgoing' })
  }
  return spans
}

/** The timeline frames that a transition between two clips would cover. */
export function transitionSpan(
  left: Placed,
  right: Pick<TimelineItem, 'from'>,
  frames: number,
  alignment?: number,
): { leftFrame: number; rightFrame: number } {
  const leftEnd = left.from + left.durationInFrames
  // An overlap sets the span by itself and `frames` is ignored. Otherwise the duration is laid
  // around the right clip's start: 10 frames at a cut at 50 give 45 to 55. A gap isn't refused
  // here.
  if (!clipsMeetAtCut(leftEnd, right.from) && clipsOverlapAtCut(leftEnd, right.from)) {
    return { leftFrame: right.from, rightFrame: leftEnd }
  }
  const { before, after } = splitTransitionDuration(frames, alignment)
  return { leftFrame: right.from - before, rightFrame: right.from + after }
}

/** Whether a transition covers this frame of the clip: no key and no cut goes there. */
export function frameInTransition(
  frame: number,
  clip: Placed & Pick<TimelineItem, 'id'>,
  transitions: readonly Transition[],
): boolean {
  return transitionBlockedRange(frame, clip.id, clip, transitions) !== undefined
}

export function transitionBlockedRange(
  frame: number,
  itemId: string,
  item: Placed,
  transitions: readonly Transition[],
): { start: number; end: number } | undefined {
  // Frames count from the clip's start. The end is excluded, so a key may stand on the first frame
  // behind the span.
  const span = transitionSpansForClip(itemId, item, transitions).find(
    ({ start, end }) => frame >= start && frame < end,
  )
  return span && { start: span.start, end: span.end }
}

export function isTransitionCapable(item: Pick<TimelineItem, 'type'>): boolean {
  return (
    item.type === 'video' || item.type === 'image' || item.type === 'composition' || item.type === 'graphic'
  )
}

/** The reason is a sentence to show. */
export function canAddTransition(
  left: TimelineItem,
  right: TimelineItem,
  frames: number,
  alignment: number | undefined,
  fps: number,
): TransitionCheck {
  const refuse = (reason: string): TransitionCheck => ({ canAdd: false, reason })
  if (left.trackId !== right.trackId) return refuse('Clips must be on the same track')
  const leftEnd = itemEnd(left)
  const meets = clipsMeetAtCut(leftEnd, right.from)
  // The overlap test alone would also accept a right clip that lies wholly before the left one.
  const isInOrder = left.from <= right.from
  if (!isInOrder || !(meets || clipsOverlapAtCut(leftEnd, right.from))) {
    return refuse('Clips must meet at the cut')
  }
  if (!isTransitionCapable(left) || !isTransitionCapable(right)) {
    return refuse('Transitions require video, image, graphic or composition clips')
  }
  const longest = longestBesideClips(left, right)
  if (frames > longest) {
    return refuse(`Transition too long. Max: ${longest} frames (shorter clip duration - 1)`)
  }
  // Handles are spare source beyond the trimmed edge; a still gives infinity, which passes both
  // comparisons below.
  const leftHandle = sourceHandle(left, 'end', fps)
  const rightHandle = sourceHandle(right, 'start', fps)
  const { before, after } = splitTransitionDuration(frames, alignment)
  const missing: string[] = []
  // The needs cross over: the left clip has to play on for the frames after the cut, and the right
  // clip has to start early for those before it. Overlapping clips already show both pictures.
  if (meets && leftHandle < after) {
    missing.push(`left clip needs ${after} tail-handle frames but only has ${leftHandle}`)
  }
  if (meets && rightHandle < before) {
    missing.push(`right clip needs ${before} head-handle frames but only has ${rightHandle}`)
  }
  if (missing.length === 0) return { canAdd: true, leftHandle, rightHandle }
  const reason = `Insufficient handle for transition: ${missing.join('; ')}`
  return { canAdd: false, reason, leftHandle, rightHandle }
}

/** Whole frames; below 1 nothing fits. Clips that overlap need no handles. */
export function maxTransitionDuration(
  left: TimelineItem,
  right: TimelineItem,
  alignment: number | undefined,
  fps: number,
): number {
  const longest = longestBesideClips(left, right)
  // Clips with a gap take this way out too, so the result doesn't mean that a transition is
  // allowed; `canAddTransition` still has to agree.
  if (!clipsMeetAtCut(itemEnd(left), right.from)) return longest
  const tail = sourceHandle(left, 'end', fps)
  const head = sourceHandle(right, 'start', fps)
  let fitting = 0
  let tooLong = longest + 1
  // Halves the range between a length known to fit and one taken as too long. This works because
  // neither part shrinks as the duration grows. With 6 spare frames each, clips of 50 and 30 and
  // alignment 0.5, it tries 15, 7, 11, 13 and 12, and ends at 12.
  while (tooLong - fitting > 1) {
    const frames = Math.floor((fitting + tooLong) / 2)
    const { before, after } = splitTransitionDuration(frames, alignment)
    if (before <= head && after <= tail) fitting = frames
    else tooLong = frames
  }
  return fitting
}

/** Judges the transitions that touch the given clips as they are after an edit; all others stay valid. */
export function validateTransitions(
  itemIds: readonly string[],
  items: readonly TimelineItem[],
  transitions: readonly Transition[],
  removedIds: readonly string[] = [],
  fps: number,
): TransitionValidation {
  // Removed ids count as touched, so their transitions are judged even when no other clip was
  // edited.
  const touched = new Set([...itemIds, ...removedIds])
  const isTouched = ({ leftClipId, rightClipId }: Transition) =>
    touched.has(leftClipId) || touched.has(rightClipId)
  const outcome: TransitionValidation = { valid: [], repaired: [], broken: [] }
  if (!transitions.some(isTouched)) return { ...outcome, valid: [...transitions] }

  const itemById = new Map(items.map((item) => [item.id, item]))
  // Makes the result the same whether or not the given items still contain the removed clips.
  for (const id of removedIds) itemById.delete(id)
  // Sorted by start, so that the neighbour in a track's list is the next clip in time that can
  // carry a transition.
  const clips = [...itemById.values()].filter(isTransitionCapable).sort((a, b) => a.from - b.from)
  const clipsByTrack = groupBy(clips, ({ trackId }) => trackId)
  const stays = ({ leftClipId, rightClipId }: Transition) =>
    itemById.has(leftClipId) && itemById.has(rightClipId)
  // Cuts already taken, gathered from the whole list, so that a reassigned transition also gives
  // way to one further down.
  const joinedCuts = new Set(transitions.filter(stays).map(cutKey))

  for (const transition of transitions) {
    if (!isTouched(transition)) {
      outcome.valid.push(transition)
      continue
    }
    const actions: string[] = []
    let repaired = transition
    if (!stays(transition)) {
      const reassigned = reassignMissingClip(transition, itemById, clipsByTrack)
      if (!reassigned || joinedCuts.has(cutKey(reassigned.transition))) {
        outcome.broken.push(brokenRecord(transition, 'A clip of this transition is gone'))
        continue
      }
      repaired = reassigned.transition
      // Keeps later transitions off this cut as well. If 'b' goes and 'a' and 'c' then meet, the
      // one from 'a' to 'b' becomes 'a' to 'c', and the one from 'b' to 'c' is dropped.
      joinedCuts.add(cutKey(repaired))
      actions.push(`Clip reassigned: ${reassigned.side} clip replaced with adjacent clip`)
    }
    // Both ids are in the map by now: either the clips stayed, or the replacement was picked from
    // it.
    const left = lookUp(itemById, repaired.leftClipId)
    const right = lookUp(itemById, repaired.rightClipId)
    // Follows only if both clips went to the same track; if they were parted, the check below
    // refuses.
    if (left.trackId === right.trackId && left.trackId !== repaired.trackId) {
      repaired = { ...repaired, trackId: left.trackId }
      actions.push('Moved to the track of its clips')
    }
    let check = canAddTransition(left, right, repaired.durationInFrames, repaired.alignment, fps)
    const longest = check.canAdd ? 0 : maxTransitionDuration(left, right, repaired.alignment, fps)
    // The lower bound matters: a duration of 0 needs no handles and would pass the check.
    // Shortening can't cure a gap or a wrong type, so the second check refuses those again.
    if (longest >= 1 && longest < repaired.durationInFrames) {
      const shorter = { ...repaired, durationInFrames: longest }
      check = canAddTransition(left, right, longest, shorter.alignment, fps)
      actions.push(`Shortened from ${repaired.durationInFrames} to ${longest} frames`)
      repaired = shorter
    }
    if (!check.canAdd) outcome.broken.push(brokenRecord(transition, check.reason ?? ''))
    else if (actions.length === 0) outcome.valid.push(transition)
    else outcome.repaired.push({ original: transition, repaired, action: actions.join('; ') })
  }
  return outcome
}

export function shaderTransitionLacksShader(
  transition: Pick<Transition, 'presentation' | 'shaderId'>,
): boolean {
  return transition.presentation === 'shader' && !transition.shaderId
}

/** The transition as a load leaves it. */
export function normalizeTransition(transition: Transition): Transition {
  // The cleaned fields are spread last to override the raw ones. Naming `timing` makes the key
  // exist even when the transition lacks it, so its reader still runs.
  const clean = withoutGaps({
    ...transition,
    ...cleanTransitionFields({ ...transition, timing: transition.timing }),
  })
  return shaderTransitionLacksShader(clean) ? { ...clean, presentation: 'dissolve' } : clean
}

/** The patch with clean values; a look without a shader or composition lets go of the old one. */
export function mergeTransitionUpdates(
  transition: Transition,
  patch: Readonly<Partial<Transition>>,
): Partial<Transition> {
  // Cleaning skips most undefined values, but the patch is spread first, so a field that it clears
  // on purpose stays in the result as undefined.
  const updates: Partial<Transition> = { ...patch, ...cleanTransitionFields(patch) }
  const presentation = updates.presentation ?? transition.presentation
  if (presentation !== 'shader' && transition.shaderId !== undefined) {
    // Set to undefined rather than left out, because a missing key would keep the old value when
    // the result is spread over the transition.
    updates.shaderId = undefined
    updates.shaderValues = undefined
  }
  if (presentation !== 'composition' && transition.compositionId !== undefined) {
    updates.compositionId = undefined
  }
  return updates
}

function cleanTransitionFields(fields: Readonly<Partial<Transition>>): Partial<Transition> {
  const readers: FieldReaders = TRANSITION_FIELDS
  const given = Object.entries(fields).filter(([field, value]) => value !== undefined || field === 'timing')
  // A field without a reader comes out as undefined and, spread last by both callers, covers the
  // raw value.
  return Object.fromEntries(given.map(([field, value]) => [field, readers[field]?.(value)]))
}

function reassignMissingClip(
  transition: Transition,
  itemById: ReadonlyMap<string, TimelineItem>,
  clipsByTrack: ReadonlyMap<string, readonly TimelineItem[]>,
): { transition: Transition; side: 'left' | 'right' } | undefined {
  const left = itemById.get(transition.leftClipId)
  // If both clips are gone there is no place left to look from, and the transition can't be
  // rescued.
  const remaining = left ?? itemById.get(transition.rightClipId)
  if (!remaining) return undefined
  const clips = clipsByTrack.get(remaining.trackId) ?? []
  // Steps right from a remaining left clip and left from a remaining right one. Past either end of
  // the list this is undefined.
  const neighbour = clips[clips.indexOf(remaining) + (left ? 1 : -1)]
  if (!neighbour) return undefined
  const [first, second] = left ? [remaining, neighbour] : [neighbour, remaining]
  // Being next in the list isn't enough: a clip that starts 20 frames after the other ends is a
  // neighbour without a cut.
  if (!clipsMeetAtCut(itemEnd(first), second.from) && !clipsOverlapAtCut(itemEnd(first), second.from)) {
    return undefined
  }
  return {
    transition: { ...transition, leftClipId: first.id, rightClipId: second.id },
    side: left ? 'right' : 'left',
  }
}

function brokenRecord({ id, leftClipId, rightClipId }: Transition, reason: string) {
  return { transitionId: id, leftClipId, rightClipId, reason }
}

function cutKey({ leftClipId, rightClipId }: Transition): string {
  // The line break keeps pairs such as 'a' with 'bc' and 'ab' with 'c' apart, and the order of the
  // ids counts.
  return `${leftClipId}\n${rightClipId}`
}

function longestBesideClips(left: Placed, right: Placed): number {
  // Leaves at least one frame of the shorter clip free: 20 and 12 allow 11, and a clip of one
  // frame allows none.
  return Math.min(left.durationInFrames, right.durationInFrames) - 1
}

/** Frames that the source goes on past this edge; stills go on for ever. */
export function sourceHandle(clip: TimelineItem, edge: 'start' | 'end', fps: number): number {
  // The sign asks for an extension outwards, left at the start and right at the end. No limit
  // comes back as null; a source of 123 frames used up to 120 leaves 3.
  const { maxExtend } = clampTrimToSource(clip, edge, edge === 'start' ? -1 : 1, fps)
  return maxExtend === null ? Number.POSITIVE_INFINITY : Math.max(0, Math.floor(maxExtend))
}

function wholeFrames(frames: number): number {
  // The `|| 0` turns NaN into 0, since `Math.max` would pass it on.
  return Math.max(0, Math.floor(frames) || 0)
}
