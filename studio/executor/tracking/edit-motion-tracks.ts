/*
 * Plans and carries out a list of motion-track operations: tracking a subject, letting layers
 * follow a track, blurring faces, and baking or removing follows. The operations are checked
 * first, then `validate` does the slow tracking and keeps what it found, and `commit` checks again
 * and applies everything in one edit. Findings are keyed by the operation objects themselves, so
 * both phases must work on the same array. Nothing is written to the document before `commit`.
 * Operations are applied in their order, which lets an apply use a track that an earlier operation
 * of the same call made.
 */
import type { SourceBox } from '@quobrix/agent-core/fields'
import type { MotionTrackOperation } from '@quobrix/agent-core/operations/footage'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import {
  attachTrackFollow,
  blurFaces,
  endTrackFollow,
  removeMotionTrack,
  storeMotionTrack,
} from '@/animation/follow/track-follow'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { lastOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { isFilmClip } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { FilmClip, MotionTrack, TimelineItem, TrackFollow } from '@/document/records'
import { findClip, findEditableClip, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { executorPorts } from '../core/ports'
import { clipName, editableClip } from '../edits/edit-targets'
import { refusingErrors } from '../edits/refusals'
import type { HandlerContext, ToolPlan } from '../records'
import type { TrackTarget } from './region-trackers'
import { timelineFramesOfTrack } from './track-frames'
import { refusingFailures } from './tracking-jobs'

/**
 * The operations that run a tracker are those whose type is also a kind of track, so a new kind of
 * track joins this union once an operation of that name exists.
 */
type RunOperation = Extract<MotionTrackOperation, { type: MotionTrack['kind'] }>
type ApplyOperation = Extract<MotionTrackOperation, { type: 'apply' }>

/** What was tracked before the commit: one track for a run, the faces of a blur. */
type Findings = ReadonlyMap<MotionTrackOperation, readonly MotionTrack[]>

/**
 * Filled while the operations are applied and read once for the receipt. `frames` holds timeline
 * frames, both ends included, and `lostAtFrame` is set only when the track ends before the range
 * that was asked for.
 */
interface Finished {
  tracked: { kind: string; trackId: string; clipId: string; frames: [number, number]; lostAtFrame?: number }[]
  follows: string[]
  blurred: { clipId: string; layerIds: string[] }[]
}

/**
 * Its keys also decide at run time what counts as a tracking run, see `isRun`, so an entry here
 * does more than word a line.
 */
const SUBJECTS: Record<RunOperation['type'], string> = {
  point: 'a point',
  plane: 'a surface',
  object: 'an object',
  face: 'a face',
  hand: 'a hand',
}

export async function editMotionTracks(
  { callId, args: { operations } }: ToolCall<'edit_motion_tracks'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { assertCurrent } = context
  const lines = checkOperations(operations)
  const summary = `Track motion: ${operations.length} operations`
  // Handed from `validate` to `commit`. While it is empty, a tracking run in the list makes
  // `commit` throw.
  let findings: Findings = new Map()
  return {
    summary,
    details: [
      ...lines,
      'Tracking runs on this device: no upload, no credits. A follow keys the layer on every frame and keeps to its subject through edits of the clip. One Undo step.',
    ],
    async validate() {
      findings = await trackOperations(operations, context)
      // Tracking can take long. This stops a run that is no longer current after its last job, as
      // the check inside the loop comes only before each job.
      assertCurrent()
    },
    commit() {
      // The document may have changed while the trackers ran, so a clip or track that was there
      // for the plan is looked up again before anything is written.
      checkOperations(operations)
      return runAgentEdit(
        callId,
        summary,
        () => {
          const finished: Finished = { tracked: [], follows: [], blurred: [] }
          // The order matters: a run stores its track before a later apply looks for the newest
          // track of that clip.
          for (const operation of operations) {
            refusingErrors(() => applyOperation(operation, findings, finished))
          }
          return finished
        },
        (finished) => describeFinished(finished) || summary,
      )
    },
  }
}

/** Refuses, or answers a line for each operation. */
function checkOperations(operations: readonly MotionTrackOperation[]): string[] {
  // Each operation is checked with only those before it, so an apply placed ahead of the run that
  // makes its track is refused.
  return operations.map((operation, index) => checkOperation(operation, operations.slice(0, index)))
}

function checkOperation(operation: MotionTrackOperation, before: readonly MotionTrackOperation[]): string {
  switch (operation.type) {
    case 'apply':
      return checkFollow(operation, before)
    case 'blur_faces': {
      filmClip(operation.itemId)
      // An empty list counts like none at all and reads as every face.
      const count = operation.trackIds?.length
      return `Blur ${count ? `${count} of the faces` : 'every face'} of ${clipName(operation.itemId)}`
    }
    case 'bake':
      if (!editableClip(operation.itemId).trackFollow) {
        refuseInvalid(`${clipName(operation.itemId)} follows no track.`)
      }
      return `Turn the follow of ${clipName(operation.itemId)} into plain keyframes`
    case 'remove':
      // A track id takes precedence over an item id given with it. The two remove different
      // things: a track whose followers keep their keys, or a follow together with its keys.
      if (operation.trackId !== undefined) {
        trackOwner(operation.trackId)
        return `Remove track ${operation.trackId}; its followers keep their keys`
      }
      if (operation.itemId === undefined) {
        return refuseInvalid('Give trackId to remove a track, or itemId to end the follow of a layer.')
      }
      if (!editableClip(operation.itemId).trackFollow) {
        refuseInvalid(`${clipName(operation.itemId)} follows no track.`)
      }
      return `End the follow of ${clipName(operation.itemId)} and drop its keys`
    default: {
      const clip = filmClip(operation.itemId)
      // Called only for its refusals; the region itself is worked out again when the tracking
      // starts.
      regionOf(operation, clip)
      return `Track ${SUBJECTS[operation.type]} of ${clipName(clip.id)}`
    }
  }
}

/**
 * A named track must exist already. With a clip alone, a track stored on it will do, and so will a
 * run earlier in the list, since that track will be there by the time the follow is attached.
 * Channels are not looked at here.
 */
function checkFollow(operation: ApplyOperation, before: readonly MotionTrackOperation[]): string {
  const { itemId, clipId, trackId, offset, headLock, place, keepInFrame } = operation
  const layer = editableClip(itemId)
  if (trackId !== undefined) {
    trackOwner(trackId)
  } else if (clipId === undefined) {
    refuseInvalid('Give trackId, or clipId for the newest track of that clip.')
  } else {
    const clip = findClip(clipId)
    // Compares the clips that were found and not the ids as written, so two ways of naming one
    // clip would still match.
    const isTracked = before.some((other) => isRun(other) && findClip(other.itemId) === clip)
    if (!isTracked && !clip.motionTracks?.length)
      refuseInvalid(`${clipName(clipId)} has no motion track yet.`)
  }
  const facts = [
    ...(offset ? [`offset ${offset.x}, ${offset.y} px`] : []),
    ...(headLock ? ['head-locked'] : []),
    ...(place ? [`placed ${place}`] : []),
    ...(keepInFrame ? ['kept in frame'] : []),
  ]
  return `${[`${clipName(itemId)} (${layer.id}) attaches to a track of ${trackId ?? clipId}`, ...facts].join(', ')}.`
}

/** Undefined where the cut-out or Apple Vision tell what to track. */
function regionOf(operation: RunOperation, clip: TimelineItem): TrackTarget | undefined {
  const { type } = operation
  // Point and plane operations carry their own place, so they can't end up without a region.
  if (type === 'point') return { kind: type, ...operation.at }
  if (type === 'plane') {
    return { kind: type, corners: mapTuple(operation.corners, ({ x, y }): [number, number] => [x, y]) }
  }
  // A given box wins over the cut-out and over the face and hand finder, and it is the one way to
  // track these kinds where neither is at hand.
  if (operation.box) return boxTarget(type, operation.box)
  // An object has no finder of its own: without a box, the clip's cut-out has to show which object
  // is meant.
  if (type === 'object' && !clip.subjectMatte) {
    refuseInvalid(`Give --box, or cut the object out first (matte box --item-id ${clip.id}).`)
  }
  if (type !== 'object' && !hasVisionFramework()) {
    refuseInvalid(`Give --box: finding a ${type} with none needs the Mac app.`)
  }
  return undefined
}

/**
 * A box is given by its top left corner, a target by its centre. Left 900, top 500 and a size of
 * 80 by 80 become x 940, y 540 with the same size.
 */
export function boxTarget(kind: 'object' | 'face' | 'hand', box: SourceBox): TrackTarget {
  const { left, top, width, height } = box
  return { kind, x: left + width / 2, y: top + height / 2, width, height }
}

/**
 * Tracks one job after the other and writes nothing to the document. A failure or refusal ends the
 * loop, so no partial findings are returned.
 */
async function trackOperations(
  operations: readonly MotionTrackOperation[],
  { signal, onProgress, assertCurrent }: HandlerContext,
): Promise<Findings> {
  // The key is the operation object, not the clip's id, so two runs on one clip keep separate
  // tracks.
  const findings = new Map<MotionTrackOperation, MotionTrack[]>()
  const { fps } = useTimelineStore.getState()
  // Only operations with work to do are counted, so progress reads 1/2 for two runs even when
  // follows and removals stand between them.
  const jobs = operations.filter((operation) => isRun(operation) || needsFaces(operation))
  for (const [index, operation] of jobs.entries()) {
    // Each job awaits a tracker, so the run may have ended since the previous one.
    assertCurrent()
    if (isRun(operation)) {
      const { type: kind, itemId, fromFrame, toFrame, label } = operation
      const clip = filmClip(itemId)
      const track = await refusingFailures(
        executorPorts.trackMotion({
          clip,
          kind,
          region: regionOf(operation, clip),
          fromFrame,
          toFrame,
          fps,
          label,
          signal,
          // The share runs from 0 to 1: 0.456 in the second of three jobs shows as 2/3 and 46%.
          onProgress: (share) =>
            onProgress(`Tracking ${index + 1}/${jobs.length}: ${Math.round(100 * share)}%`),
        }),
      )
      findings.set(operation, [track])
    } else if (operation.type === 'blur_faces') {
      const clip = filmClip(operation.itemId)
      const label = (number: number) => `Face ${number}`
      const faces = await refusingFailures(executorPorts.trackEveryFace({ clip, fps, signal, label }))
      // Refused here, during validation, so that an empty search never reaches the edit.
      if (faces.length === 0) refuseInvalid(`No face was found in ${clip.id}.`)
      findings.set(operation, faces)
    }
  }
  return findings
}

/**
 * Runs inside the edit, where every clip is looked up afresh because an earlier operation may have
 * changed it.
 */
function applyOperation(operation: MotionTrackOperation, findings: Findings, finished: Finished): void {
  const found = findings.get(operation)
  switch (operation.type) {
    case 'apply': {
      finished.follows.push(attachToTrack(operation))
      return
    }
    case 'blur_faces': {
      const clipId = filmClip(operation.itemId).id
      const { trackIds, size } = operation
      // `found` is undefined when the clip already had a face track, as no search was made then;
      // the blur then has to work from the stored tracks.
      finished.blurred.push({ clipId, layerIds: blurFaces(clipId, { found, trackIds, size }) })
      return
    }
    case 'bake':
      // Baking ends the follow but leaves its motion as plain keyframes, while the removal below
      // drops the keys.
      endTrackFollow(editableClip(operation.itemId).id, { bake: true })
      return
    case 'remove':
      if (operation.trackId !== undefined) removeMotionTrack(operation.trackId)
      else endTrackFollow(editableClip(operation.itemId!).id, { bake: false })
      return
    default: {
      const track = found?.[0]
      if (!track) throw new Error('Tracking did not finish.')
      const clip = filmClip(operation.itemId)
      storeMotionTrack(clip.id, track)
      // The clip is read again because `clip` was taken before the track was stored on it. A track
      // that shows on no timeline frame is reported at the clip's first frame.
      const frames = timelineFramesOfTrack(filmClip(clip.id), track.id) ?? [clip.from, clip.from]
      // The end is exclusive and is the earlier of the asked end and the clip's end. For a clip
      // from 0 to 100 whose track stops at 39, 39 < 99 gives a loss at 40; with `toFrame` 40 the
      // same track is complete, as 39 < 39 is false.
      const end = Math.min(operation.toFrame ?? Number.POSITIVE_INFINITY, clip.from + clip.durationInFrames)
      finished.tracked.push({
        kind: track.kind,
        trackId: track.id,
        clipId: clip.id,
        frames,
        ...(frames[1] < end - 1 && { lostAtFrame: frames[1] + 1 }),
      })
    }
  }
}

/** Answers the id of the layer. */
function attachToTrack(operation: ApplyOperation): string {
  const { itemId, headLock, offset, place, keepInFrame, smoothing } = operation
  const layer = editableClip(itemId)
  // The clip id is present here because the check refuses an apply that has neither id.
  const clip = operation.trackId ? trackOwner(operation.trackId) : findClip(operation.clipId!)
  const { motionTracks = [] } = clip
  // Without a track id nothing matches, and the last track of the list is taken as the newest.
  const track = motionTracks.find(({ id }) => id === operation.trackId) ?? lastOf(motionTracks)
  // A plane carries corners, so a layer is pinned to them by default; other kinds give a position
  // only.
  const usual: TrackFollow['channels'] = track.kind === 'plane' ? ['position', 'cornerPin'] : ['position']
  attachTrackFollow(layer.id, {
    clipId: clip.id,
    trackId: track.id,
    channels: headLock ? ['position', 'scale', 'rotation'] : (operation.channels ?? usual),
    offset,
    place,
    keepInFrame,
    smoothing,
  })
  return layer.id
}

/**
 * The parts come in a fixed order, tracks, follows, then blurs, whatever the order of the
 * operations. With nothing to tell it answers an empty string, and the caller falls back to its
 * summary.
 */
function describeFinished({ tracked, follows, blurred }: Finished): string {
  return [
    ...tracked.map(({ kind, trackId, clipId, frames, lostAtFrame }) => {
      const lost = lostAtFrame === undefined ? '' : ` (lost at frame ${lostAtFrame})`
      return `Tracked ${kind} ${trackId} on ${clipName(clipId)}, frames ${frames[0]}–${frames[1]}${lost}.`
    }),
    ...(follows.length > 0 ? [`${follows.map(clipName).join(', ')} now follow their tracks.`] : []),
    ...blurred.map(
      ({ clipId, layerIds }) => `Blurred ${layerIds.length} face(s) of ${clipId}: ${layerIds.join(', ')}.`,
    ),
  ].join(' ')
}

function isRun(operation: MotionTrackOperation): operation is RunOperation {
  return operation.type in SUBJECTS
}

/**
 * Faces are searched for only when the clip has no face track stored yet; otherwise the blur uses
 * those and the slow search is skipped.
 */
function needsFaces(operation: MotionTrackOperation): boolean {
  if (operation.type !== 'blur_faces') return false
  return !filmClip(operation.itemId).motionTracks?.some(({ kind }) => kind === 'face')
}

/**
 * Finds the clip and narrows its type in one go; the refusal throws, so callers always hold a
 * video clip.
 */
function filmClip(itemId: string): FilmClip {
  const clip = findEditableClip(itemId)
  return isFilmClip(clip) ? clip : refuseInvalid('Only a video clip can be tracked.')
}

/**
 * Tracks live on their clips and have no index of their own, so the owner is found by going
 * through the items.
 */
function trackOwner(trackId: string): TimelineItem {
  const clip = ItemsStore.getState().items.find(({ motionTracks }) =>
    motionTracks?.some(({ id }) => id === trackId),
  )
  return (
    clip ?? refuseInvalid(`There is no motion track ${trackId}. Read list_motion_tracks for the current IDs.`)
  )
}
