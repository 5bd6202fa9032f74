import type { AudioSegment } from './sound-plan'
import type { SoundStage } from './sound-stage'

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
