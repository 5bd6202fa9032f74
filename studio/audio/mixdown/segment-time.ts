import { MIX_RATE } from './mix-format'
import type { AudioSegment } from './sound-plan'
import type { SoundStage } from './sound-stage'

/** Frames become samples a little early rather than one late by a rounding. */
const EARLY_SAMPLES = 1e-6
/** Pieces of one sound that lie between two samples all go to the same side. */
const ROUNDING = 1e-4

/** The second of the source that a segment plays at a top-level frame. */
export function sourceSecondAt(
  { entryFrame, source, speed, isReversed }: AudioSegment,
  frame: number,
  fps: number,
): number {
  const seconds = ((frame - entryFrame) / fps) * speed
  return isReversed ? source.end - seconds : source.start + seconds
}

/** The other way round; the frame may lie outside the segment. */
export function frameOfSource(
  { entryFrame, source, speed, isReversed }: AudioSegment,
  second: number,
  fps: number,
): number {
  const seconds = isReversed ? source.end - second : second - source.start
  return entryFrame + (seconds / speed) * fps
}

export function stageFrameAt(stage: SoundStage, frame: number): number {
  return (frame - stage.startFrame) * stage.pace
}

/** How much higher a source sounds, and how much faster it then plays at that pitch: 1 needs no stretching. */
export function pitchAndTempoOf({ speed, pitchShiftSemitones }: AudioSegment): {
  pitch: number
  tempo: number
} {
  const pitch = 2 ** (pitchShiftSemitones / 12)
  return { pitch, tempo: speed / pitch }
}

export function frameToSample(frame: number, fps: number): number {
  return Math.floor((frame * MIX_RATE) / fps + EARLY_SAMPLES)
}

/** Backward the seconds of the source are counted down from the file's start, so that both ways go up. */
export function playedSecondAt(segment: AudioSegment, sample: number, fps: number): number {
  const second = sourceSecondAt(segment, (sample * fps) / MIX_RATE, fps)
  return segment.isReversed ? -second : second
}

/** Where a sound is read from in steps of its samples; in steps of one it begins on one. */
export function playedPosition(playedSecond: number, rate: number, step: number): number {
  const position = playedSecond * rate
  return step === 1 ? Math.round(position - ROUNDING) : position
}
