import { sourceSecondAt } from './segment-time'
import type { AudioSegment } from './sound-plan'
import type { SoundStage } from './sound-stage'
import { nearlyOne, type TimedPiece } from './timed-pieces'

/** A stretch of top-level frames that plays the timeline of a compound clip at one speed. */
interface Passage {
  stage: SoundStage
  from: number
  to: number
  /** The inner frame that plays at a top-level one, and the other way round. */
  innerAt(frame: number): number
  outerAt(innerFrame: number): number
  /** Inner frames that pass in a top-level one; below 0 it plays backward. */
  pace: number
}

/**
 * What a compound clip with speed or time-remap keys sounds like: `whole` is the plan of its timeline alone, in frames
 * of that one, and `outer` what the clip and those around it do to the sound.
 */
export function playInPieces(
  whole: readonly AudioSegment[],
  pieces: readonly TimedPiece[],
  outer: readonly SoundStage[],
  rates: { fps: number; innerFps: number },
): AudioSegment[] {
  return pieces
    .map((piece) => passageOf(piece, rates.innerFps))
    .flatMap((passage) => whole.flatMap((segment) => playSegment(segment, passage, outer, rates) ?? []))
}

function passageOf(piece: TimedPiece, innerFps: number): Passage {
  const { stage, startFrame, endFrame, source, speed, isReversed } = piece
  const entry = (isReversed ? source.end : source.start) * innerFps
  const pace = (((isReversed ? -speed : speed) * stage.pace) / stage.fps) * innerFps
  return {
    stage,
    from: startFrame,
    to: endFrame,
    innerAt: (frame) => entry + (frame - stage.startFrame) * pace,
    outerAt: (innerFrame) => stage.startFrame + (innerFrame - entry) / pace,
    pace,
  }
}

function playSegment(
  segment: AudioSegment,
  passage: Passage,
  outer: readonly SoundStage[],
  { fps, innerFps }: { fps: number; innerFps: number },
): AudioSegment | null {
  const { stage, pace, innerAt, outerAt } = passage
  const [startFrame, endFrame] = heardIn(passage, segment.startFrame, segment.endFrame)
  if (startFrame >= endFrame) return null
  const speed = nearlyOne((segment.speed * Math.abs(pace) * fps) / innerFps)
  const isReversed = segment.isReversed !== pace < 0
  const entry = sourceSecondAt(segment, innerAt(stage.startFrame), innerFps)
  const played = ((passage.to - stage.startFrame) / fps) * speed
  const place = (inner: SoundStage) => ({
    ...inner,
    startFrame: outerAt(inner.startFrame),
    pace: inner.pace * pace,
  })
  return {
    ...segment,
    startFrame,
    endFrame,
    entryFrame: stage.startFrame,
    source: isReversed ? { start: entry - played, end: entry } : { start: entry, end: entry + played },
    speed,
    isReversed,
    fades: [stage, ...segment.fades.map(place)],
    stages: [...segment.stages.map(place), ...outer],
  }
}

/** The top-level frames of a passage in which these inner ones play; none where the first isn't before the second. */
function heardIn({ from, to, outerAt }: Passage, start: number, end: number): [number, number] {
  const [first, last] = [outerAt(start), outerAt(end)]
  return [Math.max(from, Math.min(first, last)), Math.min(to, Math.max(first, last))]
}
