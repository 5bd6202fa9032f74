import { hasVisionFramework } from '@/base/desktop-bridge'
import { isAbortError } from '@/base/failures'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { ReframedShot } from '@/executor/core/ports'
import { cutsWithin } from '@/executor/media/shots'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { FramingPath, SubjectSample } from './reframe-framing'
import { groupFaceRuns, readVisionBoxes, type VisionBoxes } from './tracks-people'
import { type ShownRange, shownRangeOf, shownSourceFrames } from './tracks-range'

/** Source frames; `to` is the first one of the next shot. */
export interface FramedShot extends ReframedShot {
  samples: SubjectSample[]
}

/** How the clips of one medium are framed. */
export interface FacePlan {
  cuts: number[]
  shots: FramedShot[]
  samples: SubjectSample[]
  /** The source frames that any of the clips shows. */
  shown: number[]
  /** Made with the first clip. */
  framing?: FramingPath
}

/** Reads for which a face has to be seen, unless the shot is shorter. */
const LEAST_RUN = 6
/** Seconds beside a clip in which a cut still matters. */
const CUT_MARGIN = 0.5

const log = createLogger('Reframe')

/** Whom or what a shot is about. */
export function shotSubject(
  reads: readonly VisionBoxes[],
  sourceFps: number,
): Omit<FramedShot, 'from' | 'to'> {
  const inOrder = reads.toSorted((a, b) => a.frame - b.frame)
  const leastLength = Math.max(1, Math.ceil(Math.min(LEAST_RUN, reads.length / 2)))
  const face = groupFaceRuns(inOrder, sourceFps, leastLength)[0]
  if (face) return { on: 'face', samples: face }
  const salient = inOrder.flatMap(({ frame, salient: box }) => (box ? [{ frame, x: box.x, y: box.y }] : []))
  return salient.length > 0 ? { on: 'salient', samples: salient } : { on: 'centre', samples: [] }
}

/** Source seconds. None where nobody can tell. */
async function cutsWithinRange(
  mediaId: string,
  start: number,
  end: number,
  signal: AbortSignal,
): Promise<number[]> {
  const projectId = MediaLibraryStore.getState().currentProjectId
  if (!projectId) return []
  try {
    return await cutsWithin(projectId, mediaId, start, end, signal)
  } catch (error) {
    if (isAbortError(error)) throw error
    log.warn('Shot changes could not be found; framing the clip as one shot', error)
    return []
  }
}

/** Null where the faces of a clip cannot be read. The clips show the same medium. */
export async function planFaceFraming(
  clips: readonly TimelineItem[],
  signal: AbortSignal,
): Promise<FacePlan | null> {
  if (!hasVisionFramework()) return null
  const { fps } = useTimelineStore.getState()
  const ranges = clips.map((clip) => shownRangeOf(clip, fps))
  const reads: VisionBoxes[] = []
  try {
    for (const range of ranges) reads.push(...(await readVisionBoxes('faces', range, signal)))
  } catch (error) {
    if (isAbortError(error)) throw error
    log.warn('Faces could not be read', error)
    return null
  }
  const { sourceFps } = firstOf(ranges)
  const from = Math.min(...ranges.map(({ fromFrame }) => fromFrame))
  const to = Math.max(...ranges.map(({ toFrame }) => toFrame))
  const cuts = (await cutsOfRanges(ranges, signal)).filter((cut) => cut > from && cut < to)
  const shots = [from, ...cuts].map((start, index): FramedShot => {
    const end = cuts[index] ?? to
    const inside = reads.filter(({ frame }) => frame >= start && frame < end)
    return { from: start, to: end, ...shotSubject(inside, sourceFps) }
  })
  return {
    cuts,
    shots,
    samples: shots.flatMap(({ samples }) => samples),
    shown: clips.flatMap((clip) => shownSourceFrames(clip, fps)),
  }
}

/** Source frames, in rising order. Clips that lie close together are looked at as one. */
export async function cutsOfRanges(ranges: readonly ShownRange[], signal: AbortSignal): Promise<number[]> {
  const { mediaId, sourceFps } = firstOf(ranges)
  const intervals: [number, number][] = []
  for (const { fromFrame, toFrame } of ranges.toSorted((a, b) => a.fromFrame - b.fromFrame)) {
    const start = Math.max(0, fromFrame / sourceFps - CUT_MARGIN)
    const end = toFrame / sourceFps + CUT_MARGIN
    const last = intervals.at(-1)
    if (last && start < last[1]) last[1] = Math.max(last[1], end)
    else intervals.push([start, end])
  }
  const frames = new Set<number>()
  for (const [start, end] of intervals) {
    const cuts = await cutsWithinRange(mediaId, start, end, signal)
    for (const cut of cuts) frames.add(secondsToFrames(cut, sourceFps))
  }
  return [...frames].sort((a, b) => a - b)
}
