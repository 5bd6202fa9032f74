import { isSameData } from '@quobrix/agent-core/plain-data'
import { firstOf, lastOf } from '@/base/known-entries'
import { audioEqListsEqual } from '@/document/values/audio-eq'
import { sourceSecondAt } from './segment-time'
import type { AudioSegment } from './sound-plan'
import { heardEffects, keyedMixes, type SoundStage } from './sound-stage'

/**
 * The sound of one medium on one track, for as long as nothing changes what it passes: over cuts, its equalisers and
 * effects go on, and so does a source that nobody has moved.
 */
export interface SoundLine {
  /** In the order in which they begin. Some may have been heard before the line, which its effects then go on from. */
  sources: readonly AudioSegment[]
  /** The clips, one after another, for what each does to the sound besides. */
  pieces: readonly AudioSegment[]
}

interface OpenLine extends SoundLine {
  sources: AudioSegment[]
  pieces: AudioSegment[]
}

/** Frames by which pieces may miss each other and still follow, for what roundings leave. */
const SLACK_FRAMES = 1e-3
/** Seconds of the source by which it may miss itself at a cut. */
const SLACK_SECONDS = 1e-4
const SAME_SPEED = 1e-6
/** Stretches of a clip with speed keys cross over, and begin a little early. */
const SOUNDING_AT_ONCE = 4

export function soundLines(segments: readonly AudioSegment[], fps: number): SoundLine[] {
  const lines: SoundLine[] = []
  const openLines = new Map<string, OpenLine[]>()
  for (const segment of segments.toSorted((a, b) => a.startFrame - b.startFrame)) {
    const place = [segment.mediaId ?? segment.src, ...segment.path.map(({ trackId }) => trackId)].join()
    const open = (openLines.get(place) ?? []).filter(
      ({ pieces }) => lastOf(pieces).endFrame >= segment.startFrame - SLACK_FRAMES,
    )
    const following = open.filter((line) => follows(segment, line))
    let line = following.find(({ sources }) => continuedSource(segment, sources, fps)) ?? following[0]
    if (line) addPiece(segment, line.pieces)
    else {
      line = { sources: heardBefore(segment, open), pieces: [{ ...segment }] }
      lines.push(line)
      open.push(line)
    }
    addSource(segment, line.sources, fps)
    openLines.set(place, open)
  }
  return lines
}

export function lineStart({ pieces }: SoundLine): number {
  return firstOf(pieces).startFrame
}

export function lineEnd({ pieces }: SoundLine): number {
  return lastOf(pieces).endFrame
}

/** Both play the same sound, and the later one nothing else at its frames. */
export function isSameSound(a: AudioSegment, b: AudioSegment, frame: number, fps: number): boolean {
  return (
    a.src === b.src &&
    a.isReversed === b.isReversed &&
    a.pitchShiftSemitones === b.pitchShiftSemitones &&
    Math.abs(a.speed - b.speed) <= SAME_SPEED &&
    a.fades.length === b.fades.length &&
    Math.abs(sourceSecondAt(a, frame, fps) - sourceSecondAt(b, frame, fps)) <= SLACK_SECONDS
  )
}

/** They may have the same effects node, which only takes other parameters. */
export function haveSameEffectTypes(a: SoundStage, b: SoundStage): boolean {
  return isSameData(effectTypes(a), effectTypes(b))
}

function effectTypes(stage: SoundStage) {
  const effects = heardEffects(stage.item)
  return keyedMixes(effects, stage).map((mixAt, index) => [effects[index]!.type, mixAt !== undefined])
}

function follows(segment: AudioSegment, { pieces }: OpenLine): boolean {
  const last = lastOf(pieces)
  if (last.stages === segment.stages) return true
  return (
    Math.abs(last.endFrame - segment.startFrame) <= SLACK_FRAMES &&
    last.stages.length === segment.stages.length &&
    audioEqListsEqual(last.audioEqStages, segment.audioEqStages) &&
    last.stages.every((stage, depth) => haveSameEffects(stage, segment.stages[depth]!))
  )
}

function haveSameEffects(a: SoundStage, b: SoundStage): boolean {
  const [first, second] = [heardEffects(a.item), heardEffects(b.item)]
  if (first.length === 0 && second.length === 0) return true
  const paramsOf = ({ params }: (typeof first)[number]) => params
  return haveSameEffectTypes(a, b) && isSameData(first.map(paramsOf), second.map(paramsOf))
}

/** Stretches at different speeds belong to one clip, and so to one piece. */
function addPiece(segment: AudioSegment, pieces: AudioSegment[]): void {
  const last = lastOf(pieces)
  if (last.stages === segment.stages) last.endFrame = Math.max(last.endFrame, segment.endFrame)
  else pieces.push({ ...segment })
}

function addSource(segment: AudioSegment, sources: AudioSegment[], fps: number): void {
  const continued = continuedSource(segment, sources, fps)
  if (continued) continued.endFrame = segment.endFrame
  else sources.push({ ...segment })
}

function continuedSource(
  segment: AudioSegment,
  sources: readonly AudioSegment[],
  fps: number,
): AudioSegment | undefined {
  return sources
    .slice(-SOUNDING_AT_ONCE)
    .find(
      (source) =>
        Math.abs(source.endFrame - segment.startFrame) <= SLACK_FRAMES &&
        isSameSound(source, segment, segment.startFrame, fps),
    )
}

/** What sounded on the track until now. */
function heardBefore({ startFrame }: AudioSegment, open: readonly OpenLine[]): AudioSegment[] {
  return open
    .flatMap(({ sources }) => sources.slice(-SOUNDING_AT_ONCE))
    .map((source) => ({ ...source, endFrame: Math.min(source.endFrame, startFrame) }))
    .sort((a, b) => a.startFrame - b.startFrame)
}
