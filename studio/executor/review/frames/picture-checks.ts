/*
 * Turns measures of drawn frames into findings about still stretches, empty frames, flashes and
 * muddy crossfades. The checks share no state and walk the same kind of list, which has to be
 * sorted by frame but may have gaps. `runsOf` joins neighbouring measures for the first two
 * checks, and `splitAt` cuts a still run where something starts. Flashes and fades compare a
 * measure with those around it, by frame number as well as by place in the list.
 */
import type { VideoKind } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { lastOf } from '@/base/known-entries'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { FrameSpan } from '../../perception/layer-motion'
import type { ReviewFinding } from '../../records'
import { isShortForm, stillLimits } from '../motion/timing-problems'
import { tellTime } from '../wording'
import type { FrameMeasure } from './frame-measures'

export interface StillContext {
  fps: number
  kind?: VideoKind
  lastFrame: number
  /** Where a layer enters, accents, draws or counts, or a sound starts. */
  activity: readonly FrameSpan[]
}

/** Grey levels a frame. */
const STILL_CHANGE = 0.05
const EMPTY_FRAMES_FAIL = 3
/** Of the full range of grey. */
export const FLASH_CHANGE = 0.2
/** A flash of a frame or two of footage is over by then. */
const FLASH_SECONDS = 0.1
const FLASHES_A_SECOND_MAX = 3
/** Light that changes more slowly doesn't flash more often than that. */
export const LONGEST_PULSE_SECONDS = 1 / (2 * FLASHES_A_SECOND_MAX)
const CROSSFADE_SECONDS = 1.2
const CROSSFADE_LUMA_DELTA = 60
/** A picture with less spread shows one plain colour, more or less. */
const FLAT_SPREAD = 8
/** The share of contrast that is left in the middle of a muddy crossfade. */
const GREY_DIP = 0.75

/** Stretches in which the whole picture stands still and nothing starts. */
export function stillRunFindings(
  measures: readonly FrameMeasure[],
  { fps, kind, lastFrame, activity }: StillContext,
): ReviewFinding[] {
  const { deadAir, finalHold } = stillLimits(kind)
  const severity = isShortForm(kind) ? 'fail' : 'warn'
  const starts = activity.map(([start]) => Math.round(start))
  // A measure without a known change counts as not still, so it ends a run rather than stretching
  // it.
  const isStill = ({ frame, change }: FrameMeasure) =>
    change !== undefined &&
    change < STILL_CHANGE &&
    !activity.some(([start, end]) => frame >= start && frame < end)
  // Splitting matters though active frames are already left out: a span may lie between two
  // measured frames or cover no whole one. The hold before it and the hold after it are then
  // judged apart.
  return runsOf(measures, isStill).flatMap(([first, last]) =>
    splitAt(first, last, starts).flatMap(([frame, toFrame]): ReviewFinding[] => {
      const length = toFrame - frame + 1
      const isFinal = toFrame >= lastFrame
      // A hold of exactly the limit passes: at 30 fps and 3 s, 90 frames do and 91 don't. Only the
      // piece that reaches the last frame gets the limit for endings.
      if (length <= (isFinal ? finalHold : deadAir) * fps) return []
      const about = { category: 'motion', severity, frame, toFrame } as const
      const duration = tellTime(length, fps)
      if (isFinal) {
        const message = `the end holds still for ${duration} (an end card lands in 1.5–${finalHold} s): end the video sooner, or land its last element later`
        return [{ ...about, code: 'long_final_hold', message }]
      }
      const message = `nothing happens for ${duration} (${kind ? `${kind} ` : ''}limit ${deadAir} s; still is under ${STILL_CHANGE} grey levels of change a frame, with no layer entering, accenting, drawing or counting and no sound starting): a hold after something lands is good, past that land the next element, give the beat one accent on the music, or cut to the next beat sooner`
      return [{ ...about, code: 'dead_air', message }]
    }),
  )
}

/** Frames that show one plain colour. */
export function emptyRunFindings(measures: readonly FrameMeasure[], lastFrame: number): ReviewFinding[] {
  const isPlain = ({ spread }: FrameMeasure) => spread < 0.5
  return runsOf(measures, isPlain).map(([first, last]) => {
    // The run starts at a measure, so one is found. Its light names the whole run, even if later
    // frames differ.
    const { luma } = measures.find(({ frame }) => frame === first)!
    return emptyRunFinding(
      first,
      last,
      luma < 16 ? 'black' : luma > 239 ? 'white' : 'a plain colour',
      lastFrame,
    )
  })
}

function emptyRunFinding(first: number, last: number, look: string, lastFrame: number): ReviewFinding {
  const length = last - first + 1
  const place = { frame: first, ...(length > 1 && { toFrame: last }) }
  // The order decides between overlapping cases: a video that is black throughout is told as a
  // black end, not as an empty opening. An end on white or a colour falls through to the cases
  // below.
  if (last >= lastFrame && look === 'black') {
    const message = `the video ends on ${counted(length, 'frame')} of black: something runs past the picture (often a sound), or the last beat ends early`
    return { category: 'technical', code: 'black_end', severity: 'fail', message, ...place }
  }
  if (first === 0) {
    const message = `the video opens on ${look} until frame ${last + 1}: frame 0 is the poster, so show the hook on it`
    return { category: 'pacing', code: 'empty_first_frame', severity: 'fail', message, ...place }
  }
  const message = `${counted(length, 'frame')} of ${look} with nothing on it between beats: overlap the next entrance with the exit, or use a transition`
  const severity = length >= EMPTY_FRAMES_FAIL ? 'fail' : 'warn'
  return { category: 'pacing', code: 'empty_frames', severity, message, ...place }
}

/** Pictures that brighten or darken as a whole for a frame or two. */
export function flashFindings(measures: readonly FrameMeasure[], fps: number): ReviewFinding[] {
  const about = { category: 'colour', severity: 'fail' } as const
  const percent = Math.round(100 * FLASH_CHANGE)
  const flashFrames = lengthInFrames(FLASH_SECONDS, fps)
  // Counts frames strictly shorter than the pulse: a sixth of a second is 5 frames at 30 fps,
  // which gives 4, so light that turns every 5 frames passes.
  const pulseFrames = Math.ceil(LONGEST_PULSE_SECONDS * fps) - 1
  const findings = measures.flatMap(({ frame }, index) => {
    const way = flashAt(measures, index, flashFrames)
    if (way === 0) return []
    const message =
      way < 0
        ? `a full-frame dip (the whole picture darkens by ${percent} % or more for a frame or two and comes back, often a transition smearing one dark shape across the frame): use a transition that keeps the picture readable (a push, a crossfade) or a cut`
        : `a full-frame flash (the whole picture brightens by ${percent} % or more and falls back): use a cut, a push or a crossfade between beats`
    return [{ ...about, code: 'flash', message, frame }]
  })
  // A second pass with the longer limit, as strobing may hold each phase for more than a flash.
  // Rises and falls count alike, since both are nonzero.
  const frames = measures
    .filter((_, index) => flashAt(measures, index, pulseFrames))
    .map(({ frame }) => frame)
  for (const frame of frames) {
    // The window runs from this frame up to, but not including, the one a second later. The first
    // window with too many ends the search, so strobing is told once.
    const count = frames.filter((other) => other >= frame && other < frame + fps).length
    if (count <= FLASHES_A_SECOND_MAX) continue
    const message = `${count} flashes within a second, past the WCAG limit of ${FLASHES_A_SECOND_MAX}`
    return [...findings, { ...about, code: 'flashing', message, frame }]
  }
  return findings
}

/** A light picture and a dark one that melt into each other. */
export function greyCrossfadeFindings(measures: readonly FrameMeasure[], fps: number): ReviewFinding[] {
  const findings: ReviewFinding[] = []
  for (let first = 0; first < measures.length - 2; first++) {
    const last = endOfFade(measures, first, secondsToFrames(CROSSFADE_SECONDS, fps))
    const [start, end] = [measures[first]!, measures[last]!]
    const isFlat = Math.min(start.spread, end.spread) < FLAT_SPREAD
    // One step is a cut, not a fade. A flat end means a fade from or to a plain picture, where low
    // contrast says nothing. From such starts the search moves on by one measure.
    if (last - first < 2 || isFlat || Math.abs(start.luma - end.luma) < CROSSFADE_LUMA_DELTA) continue
    const middle = measures[Math.round((first + last) / 2)]!
    // Measured against the end with less contrast: between spreads of 50 and 60 a middle of 37.5
    // or less is muddy.
    if (middle.spread <= GREY_DIP * Math.min(start.spread, end.spread)) {
      const way = start.luma > end.luma ? 'light to dark' : 'dark to light'
      const frames = counted(end.frame - start.frame, 'frame')
      const message = `the whole picture crossfades from ${way} in ${frames}, through a muddy mid-grey: use a push or a wipe, or cut on the beat`
      const place = { frame: start.frame, toFrame: end.frame }
      findings.push({ category: 'colour', code: 'grey_crossfade', severity: 'warn', message, ...place })
    }
    // Goes on after the fade, so that its own later frames aren't tried as starts and told again.
    first = last
  }
  return findings
}

/** 1 for a flash that begins with this frame and lasts so many at most, −1 for a dip. */
function flashAt(measures: readonly FrameMeasure[], index: number, maxFrames: number): -1 | 0 | 1 {
  const [before, at] = [measures[index - 1], measures[index]!]
  // Across a gap the light may have changed slowly, so a step counts only between adjacent frames.
  if (!before || at.frame - before.frame > 1) return 0
  const step = at.luma - before.luma
  if (Math.abs(step) < FLASH_CHANGE * 255) return 0
  const way = step > 0 ? 1 : -1
  // The light has to come back by as much as a step needs to count, 51 levels, though not to where
  // it was: 100, 230, 170 is a flash. Gaps in the list are why frame numbers are compared too.
  const isOver = measures
    .slice(index + 1, index + 1 + maxFrames)
    .some(({ frame, luma }) => frame - at.frame <= maxFrames && (at.luma - luma) * way >= FLASH_CHANGE * 255)
  return isOver ? way : 0
}

/** The last measure up to which the light changes one way, each frame a little. */
function endOfFade(measures: readonly FrameMeasure[], first: number, maxFrames: number): number {
  const start = measures[first]!
  let last = first
  for (let next = first + 1; next < measures.length; next++) {
    const [before, at] = [measures[next - 1]!, measures[next]!]
    // The first step sets the direction; without one the fade ends where it starts. A frame that
    // keeps the same light ends it as well.
    const way = Math.sign(measures[first + 1]!.luma - start.luma)
    const isFading = way !== 0 && (at.luma - before.luma) * way > 0
    if (!isFading || at.frame - start.frame > maxFrames) break
    last = next
  }
  return last
}

/** First and last frame of neighbouring measures that pass. */
function runsOf(measures: readonly FrameMeasure[], passes: (measure: FrameMeasure) => boolean): FrameSpan[] {
  const runs: FrameSpan[] = []
  let isOpen = false
  for (const measure of measures) {
    const isIn = passes(measure)
    // Neighbours in the list count as joined, whatever lies between them: with measures at frames
    // 0, 5 and 10 that pass, the run is 0–10.
    if (isIn && isOpen) lastOf(runs)[1] = measure.frame
    else if (isIn) runs.push([measure.frame, measure.frame])
    isOpen = isIn
  }
  return runs
}

function splitAt(first: number, last: number, events: readonly number[]): FrameSpan[] {
  // An event on the first frame has nothing before it to split off, and a duplicate would make a
  // span that ends before it starts. 100–220 with events at 100, 160 and 160 gives 100–159 and
  // 160–220.
  const starts = [...new Set(events)].filter((frame) => frame > first && frame <= last).sort((a, b) => a - b)
  return [first, ...starts].map((start, index) => [start, index < starts.length ? starts[index]! - 1 : last])
}
