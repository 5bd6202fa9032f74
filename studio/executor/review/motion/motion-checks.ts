/*
 * Runs the single motion checks over one timeline and gathers what they find in one sorted list.
 * The view is first read into a `MotionTimeline` that the checks share, then each check becomes a
 * step, with a `yield` after it so that a caller can do other work in between. Findings are handed
 * over only as the return value, once all steps are done and sorted.
 */
import type { ReviewTimeline } from '../../records'
import { findCutsAndPops, findOpacitySnap, findTextReflow } from './cuts-and-pops'
import { isStillBackground, readMotionTimeline } from './motion-timeline'
import type { MotionCheckOptions, MotionFinding } from './records'
import { findUnrest } from './restless-layers'
import { findCrossingMoves, findDrift } from './shared-unrest'
import { findTimingProblems } from './timing-problems'

const MANY_TRACKS_MAX = 12

/** What is wrong with the motion of one timeline, told from its keys alone. Hard cuts come first. Pauses between layers. */
export function* runMotionChecks(
  view: ReviewTimeline,
  options: MotionCheckOptions = {},
): Generator<void, MotionFinding[]> {
  const timeline = readMotionTimeline(view, options)
  const { pictures, guideTrackIds, groupMemberIds } = timeline
  if (pictures.length === 0) return []
  const trackCount = new Set(pictures.map((item) => item.trackId)).size
  const groups = view.items.filter(
    (item) => item.type === 'controller' && !guideTrackIds.has(item.trackId) && !groupMemberIds.has(item.id),
  )
  const movable = pictures.filter((item) => !isStillBackground(item, timeline))
  // A group can be in both lists; the set keeps it from being judged twice.
  const candidates = [...new Set([...groups, ...movable])]
  // The order matters for findings of equal rank and frame, since the sort below keeps it.
  const steps = [
    () => (options.wholeVideo && !options.nested ? findTimingProblems(timeline, options.kind) : []),
    () => findCutsAndPops(timeline),
    ...pictures.map((item) => () => [...findOpacitySnap(item, timeline), ...findTextReflow(item, timeline)]),
    ...candidates.map((item) => () => findUnrest(item, timeline)),
    () => findDrift(candidates, timeline),
    () => findCrossingMoves(candidates, timeline),
  ]
  const found: MotionFinding[] = []
  for (const step of steps) {
    found.push(...step())
    yield
  }
  const findings = [
    ...found,
    ...(trackCount > MANY_TRACKS_MAX ? [{ code: 'many_tracks', message: tellManyTracks(trackCount) }] : []),
  ]
  const rankOf = ({ code }: MotionFinding) => (code === 'hard_cut' ? 0 : 1)
  // Findings without a frame, such as `many_tracks`, sort as if at frame 0.
  return findings.sort((a, b) => rankOf(a) - rankOf(b) || (a.frame ?? 0) - (b.frame ?? 0))
}

function tellManyTracks(count: number): string {
  return `${count} tracks of picture, about one a layer. Build each beat as a precomp (beats()) so a beat takes one track.`
}
