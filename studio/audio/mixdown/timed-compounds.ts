import { sourceSecondAt } from '../playback/segment-sound'
import type { AudioSegment, DuckingVoice, SoundPlan } from './sound-plan'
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
  whole: SoundPlan,
  pieces: readonly TimedPiece[],
  outer: readonly SoundStage[],
  rates: { fps: number; innerFps: number },
): SoundPlan {
  const passages = pieces.map((piece) => passageOf(piece, rates.innerFps))
  return {
    segments: passages.flatMap((passage) =>
      whole.segments.flatMap((segment) => playSegment(segment, passage, outer, rates) ?? []),
    ),
    voices: whole.voices.flatMap((voice) => placeVoice(voice, passages, rates) ?? []),
  }
}

function passageOf({ stage, from, to, source, speed, isReversed }: TimedPiece, innerFps: number): Passage {
  const end = stage.startFrame + stage.to / stage.pace
  const entry = (isReversed ? source.end : source.start) * innerFps
  const pace = (((isReversed ? -speed : speed) * stage.pace) / stage.fps) * innerFps
  return {
    stage,
    from: end - (to - from) / stage.pace,
    to: end,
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
  const inner = segment.stages.map((innerStage) => ({
    ...innerStage,
    startFrame: outerAt(innerStage.startFrame),
    pace: innerStage.pace * pace,
  }))
  return {
    ...segment,
    startFrame,
    endFrame,
    source: isReversed ? { start: entry - played, end: entry } : { start: entry, end: entry + played },
    speed,
    isReversed,
    stages: [stage, ...inner, ...outer],
  }
}

/** A voice lowers the others from its first moment to its last, whatever way its clip goes between them. */
function placeVoice(
  { span, path }: DuckingVoice,
  passages: readonly Passage[],
  { fps, innerFps }: { fps: number; innerFps: number },
): DuckingVoice | null {
  const place = (start: number, end: number): [number, number] | null => {
    const heard = passages.map((passage) => heardIn(passage, start, end)).filter(([from, to]) => from < to)
    return heard.length > 0
      ? [Math.min(...heard.map(([from]) => from)), Math.max(...heard.map(([, to]) => to))]
      : null
  }
  const heard = place(span.startFrame, span.endFrame)
  if (!heard) return null
  const [startFrame, endFrame] = heard
  return {
    path,
    span: {
      ...span,
      startFrame,
      endFrame,
      attackFrames: (span.attackFrames / innerFps) * fps,
      releaseFrames: (span.releaseFrames / innerFps) * fps,
      ...(span.spans && {
        spans: span.spans.map(([start, end]) => place(start, end)).filter((range) => range !== null),
      }),
    },
  }
}

/** The top-level frames of a passage in which these inner ones play; none where the first isn't before the second. */
function heardIn({ from, to, outerAt }: Passage, start: number, end: number): [number, number] {
  const [first, last] = [outerAt(start), outerAt(end)]
  return [Math.max(from, Math.min(first, last)), Math.min(to, Math.max(first, last))]
}
