import { isPieceOf } from '@/document/core/clip-pieces'
import { itemEnd } from '@/document/core/item-rules'
import type { EditorSnapshot, TimelineItem, TrackFollow } from '@/document/records'
import { layersBehind } from '../drivers/dependencies'
import { type FollowScene, hasSamples, standsWhereItStood, trackedPieces } from './track-placements'

/** The layers that an edit changed, in themselves or in what moves them. */
export interface LayerChanges {
  items: ReadonlySet<string>
  keys: ReadonlySet<string>
}

type Subject = Pick<TrackFollow, 'clipId' | 'trackId'>
type Span = readonly [from: number, end: number]

interface SubjectChange {
  /** The clip, or once that is gone the next piece of it; undefined when nothing shows the subject any more. */
  clipId?: string
  /** The stretches of the timeline in which it may stand elsewhere than before. */
  spans: readonly Span[]
}

/** What an edit did to each subject that layers follow; worked out once, however many follow it. */
export function subjectChanges(
  scene: FollowScene,
  before: EditorSnapshot,
  changes: LayerChanges,
): (subject: Subject) => SubjectChange {
  const trackedBefore = before.items.filter(({ motionTracks }) => motionTracks)
  const earlier = new Map(trackedBefore.map((item) => [item.id, item]))
  const isChanged = (id: string) => changes.items.has(id) || changes.keys.has(id)
  const hasMoved = (clip: TimelineItem) => {
    const { id } = clip
    if (layersBehind(id, scene).some(isChanged) || changes.keys.has(id)) return true
    return changes.items.has(id) && !standsWhereItStood(clip, earlier.get(id), scene)
  }
  const known = new Map<string, SubjectChange>()
  return (subject) => {
    const key = `${subject.clipId}/${subject.trackId}`
    const found = known.get(key) ?? changeOf(subject, { scene, trackedBefore, earlier, hasMoved })
    known.set(key, found)
    return found
  }
}

function changeOf(
  { clipId, trackId }: Subject,
  {
    scene: { items },
    trackedBefore,
    earlier,
    hasMoved,
  }: {
    scene: FollowScene
    trackedBefore: readonly TimelineItem[]
    earlier: ReadonlyMap<string, TimelineItem>
    hasMoved(clip: TimelineItem): boolean
  },
): SubjectChange {
  const gone = earlier.get(clipId)
  const clip =
    items.find(({ id }) => id === clipId) ??
    items.find((item) => gone && isPieceOf(item, gone) && hasSamples(item, trackId))
  const pieces = clip ? trackedPieces({ clipId: clip.id, trackId }, items) : []
  if (!clip || !pieces.some((piece) => hasSamples(piece, trackId))) return { spans: [] }
  const ids = new Set(pieces.map(({ id }) => id))
  const moved = new Set(pieces.filter(hasMoved).map(({ id }) => id))
  const left = trackedPieces({ clipId, trackId }, trackedBefore).filter(
    ({ id }) => moved.has(id) || !ids.has(id),
  )
  const spans = [...pieces.filter(({ id }) => moved.has(id)), ...left]
  return { clipId: clip.id, spans: spans.map((piece) => [piece.from, itemEnd(piece)]) }
}
