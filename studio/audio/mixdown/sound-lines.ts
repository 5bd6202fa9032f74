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
  readonly sources: AudioSegment[]
  readonly pieces: AudioSegment[]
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
    const { trackId } = lastOf(segment.path)
    const open = (openLines.get(trackId) ?? []).filter(
      ({ pieces }) => lastOf(pieces).endFrame >= segment.startFrame - SLACK_FRAMES,
    )
    const before = open.filter(({ pieces }) => areInOnePlace(segment, firstOf(pieces)))
    const following = before.filter((line) => follows(segment, line))
    let line = following.find(({ sources }) => continuedSource(segment, sources, fps)) ?? following[0]
    if (line) {
      addPiece(segment, line.pieces)
      addSource(segment, line.sources, fps)
      openLines.set(trackId, open)
    } else {
      line = { sources: sourcesOfNewLine(segment, before, fps), pieces: [segment] }
      lines.push(line)
      openLines.set(trackId, [...open, line])
    }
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

/** They play the same medium on the same track. */
function areInOnePlace(a: AudioSegment, b: AudioSegment): boolean {
  return (
    (a.mediaId ?? a.src) === (b.mediaId ?? b.src) &&
    a.path.length === b.path.length &&
    a.path.every(({ trackId }, depth) => trackId === b.path[depth]!.trackId)
  )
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
  if (last.stages !== segment.stages) pieces.push(segment)
  else if (last.endFrame < segment.endFrame) pieces.splice(-1, 1, { ...last, endFrame: segment.endFrame })
}

function addSource(segment: AudioSegment, sources: AudioSegment[], fps: number): void {
  const continued = continuedSource(segment, sources, fps)
  if (continued) sources[sources.lastIndexOf(continued)] = { ...continued, endFrame: segment.endFrame }
  else sources.push(segment)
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

/** After what sounded in its place until now. */
function sourcesOfNewLine(segment: AudioSegment, before: readonly OpenLine[], fps: number): AudioSegment[] {
  if (before.length === 0) return [segment]
  const sources = before
    .flatMap((line) => line.sources.slice(-SOUNDING_AT_ONCE))
    .map((source) => ({ ...source, endFrame: Math.min(source.endFrame, segment.startFrame) }))
    .sort((a, b) => a.startFrame - b.startFrame)
  addSource(segment, sources, fps)
  return sources
}
