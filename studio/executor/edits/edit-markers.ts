/*
 * Turns one edit_markers call into a plan that a person can read first and commit later. Planning
 * checks each operation against the open document, collects a line of text for each, and listens
 * to clips whose beats are wanted, as that is asynchronous. The commit is synchronous: it checks
 * and applies the operations in order, lets layMarkedEdits bring cuts and sounds to their markers,
 * then confirms that they got there. The stores are read anew in each helper, so a check during
 * the commit sees what earlier operations did. Beat frames pass from planning to commit in a map
 * keyed by the operation objects.
 */
import type { MarkerOperation, MarkerPatch } from '@quobrix/agent-core/operations/markers'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { beatMarkerFrames } from '@/audio/analysis/clip-beats'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import { firstOf, lookUp } from '@/base/known-entries'
import { newReason } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import {
  addMarker,
  addMarkers,
  attachMarkerTrigger,
  clearInOutPoints,
  moveMarker,
  removeMarker,
  removeMarkerTrigger,
  setInPoint,
  setOutPoint,
  updateMarker,
} from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Marker, TimelineItem } from '@/document/records'
import { layMarkedEdits } from '@/editing/clips/marked-edits'
import { heldFrame } from '@/editing/clips/timeline-markers'
import { isSpeechClip, type SpeechClip } from '@/text/captions/caption-items'
import { findClip, findClips, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import type { HandlerContext, ToolPlan } from '../records'
import { clipName } from './edit-targets'

type TriggerOperation = Extract<MarkerOperation, { type: 'trigger' }>

/**
 * Keyed by the operation object itself, not by clip, so two beats operations on one clip keep
 * their own frames. The commit has to look up the same objects that were prepared.
 */
type BeatFrames = ReadonlyMap<MarkerOperation, readonly number[]>

/**
 * Shapes the wording alone: a zoom trigger without a scale is told as 120%, but is attached with
 * no scale field.
 */
const DEFAULT_ZOOM = 1.2
/** A beat heard less clearly is none to cut to. */
const LEAST_BEAT_CONFIDENCE = 0.5

export async function editMarkers(
  { callId, args: { operations } }: ToolCall<'edit_markers'>,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  // Runs before the audio is read, so a wrong operation is refused without that wait. Each is
  // checked against the document as it stands, so none can name a marker that another operation of
  // the same call would add.
  const lines = operations.map(checkMarkerOperation)
  const beatFrames = await prepareBeatMarkers(operations, signal)
  // The wait above lets other work run, so the context is asked again before a plan is made from
  // these results.
  assertCurrent()
  const summary = lines.length === 1 ? firstOf(lines) : `Edit markers: ${lines.length} changes`
  return {
    summary,
    details: [
      ...lines,
      'Changes markers, the in/out range, and the cuts and sound starts that markers hold, as one Undo step. No media, uploads or paid work.',
    ],
    commit: () =>
      runAgentEdit(callId, summary, () => {
        // Read before the first operation is applied: layMarkedEdits needs the state from before
        // the edit, which the stores no longer give afterwards.
        const { items } = ItemsStore.getState()
        const { markers } = MarkersStore.getState()
        const markerIds = operations.flatMap((operation) => {
          // Checked again because an earlier operation may have changed the ground: after a
          // remove, a move of the same marker is refused here though it passed while planning.
          checkMarkerOperation(operation)
          return applyMarkerOperation(operation, beatFrames) ?? []
        })
        // Runs once after the whole batch, so cuts and sounds follow the final place of the
        // markers, not each step on the way.
        layMarkedEdits({ items, markers })
        // Has to follow layMarkedEdits, since before it a clip would still lie at its old edge and
        // be refused without cause.
        for (const operation of operations) checkHeld(operation)
        return { markerIds }
      }),
  }
}

/** Refuses, or answers the line that tells of the operation. */
function checkMarkerOperation(operation: MarkerOperation): string {
  switch (operation.type) {
    case 'add': {
      const { frame, label, clipId, zoom } = operation
      // Called for its refusals, and its text is dropped: an audio clip cannot take the zoom.
      if (zoom && clipId) describeMarkerTrigger({ kind: 'zoom', itemId: clipId, scale: zoom.scale })
      return `Add marker${label ? ` “${label}”` : ''} at frame ${frame}${clipId ? ` on ${clipName(clipId)}` : ''}`
    }
    case 'update': {
      const { markerId, patch } = operation
      // An empty patch is refused too, as every() holds for no values. A clipId of null counts as
      // a change, for it takes the clip away.
      if (Object.values(patch).every((value) => value === undefined)) {
        refuseInvalid('Specify a marker property to update.')
      }
      if (patch.clipId) findClips([patch.clipId])
      return `Update ${markerName(markerId)}`
    }
    case 'move':
      return `Move ${markerName(operation.markerId)} to frame ${operation.frame}`
    case 'remove':
      return `Remove ${markerName(operation.markerId)}`
    case 'trigger':
      return `Let ${markerName(operation.markerId)} ${describeMarkerTrigger(operation)}`
    case 'untrigger': {
      const { markerId, triggerId } = operation
      if (!findMarker(markerId).triggers?.some(({ id }) => id === triggerId)) {
        refuseInvalid('This marker has no such trigger. Read list_markers for the current IDs.')
      }
      return `Remove a trigger of ${markerName(markerId)}`
    }
    case 'beats':
      soundClip(operation.itemId)
      return `Mark every ${operation.every} of ${clipName(operation.itemId)}`
    case 'set_range':
      // Equal frames are refused: in 10 and out 10 fail, in 10 and out 11 pass.
      if (operation.outFrame > operation.inFrame) {
        return `Set the in/out range to ${operation.inFrame}–${operation.outFrame}`
      }
      return refuseInvalid('The out frame must come after the in frame.')
    case 'clear_range':
      return 'Clear the in/out range'
  }
}

/** Checks a trigger against its layer, and tells what it does. */
function describeMarkerTrigger({
  kind,
  itemId,
  sceneFrame,
  beat,
  scale,
  emphasis,
}: Omit<TriggerOperation, 'type' | 'markerId'>): string {
  const layer = findClip(itemId)
  const label = clipName(itemId)
  switch (kind) {
    case 'beat':
      if (layer.type !== 'graphic') return refuseInvalid('A beat trigger starts a code layer (graphic) beat.')
      if (sceneFrame === undefined) {
        return refuseInvalid(
          "Give sceneFrame: the scene frame where the beat begins (its GSAP label's time × scene fps).",
        )
      }
      // Scene frames count from 0, so a scene of 60 frames takes 59 and refuses 60.
      if (sceneFrame >= layer.scene.durationFrames) {
        return refuseInvalid(`sceneFrame is past the scene's ${layer.scene.durationFrames} frames.`)
      }
      return `start beat ${beat ?? `at scene frame ${sceneFrame}`} of ${label}`
    case 'emphasis':
      if (layer.type !== 'subtitle') return refuseInvalid('An emphasis trigger acts on a caption.')
      return `emphasise the words of ${label} spoken there (${emphasis ?? 'primary'})`
    case 'accent':
      if (layer.type !== 'audio') return refuseInvalid('An accent trigger starts a sound clip (audio).')
      return `start ${label} on the marker`
    case 'cut':
      if (layer.type === 'audio' || layer.type === 'subtitle') {
        return refuseInvalid('A cut trigger holds the end of a picture clip on the marker.')
      }
      return `hold the cut at the end of ${label} on the marker`
    case 'zoom':
      if (layer.type === 'audio') return refuseInvalid('A zoom trigger acts on a layer with a picture.')
      // A scale of 1.25 reads as 125%.
      return `zoom ${label} to ${Math.round((scale ?? DEFAULT_ZOOM) * 100)}%`
  }
}

/** A cut or sound that source, neighbours or a lock keep from its marker would be told as held. */
function checkHeld(operation: MarkerOperation): void {
  // An update that leaves the frame alone moves nothing, so there is no edge to check again.
  const isMoved =
    operation.type === 'move' || (operation.type === 'update' && operation.patch.frame !== undefined)
  if (!isMoved && operation.type !== 'trigger') return
  // A later operation of the batch may have removed the marker, and then nothing is left to hold.
  const marker = MarkersStore.getState().markers.find(({ id }) => id === operation.markerId)
  if (!marker) return
  if (operation.type === 'trigger') checkOnMarker(marker, operation, [findClip(operation.itemId)])
  for (const trigger of isMoved ? (marker.triggers ?? []) : []) {
    // A clip may lie in several pieces that share an originId, so these count as well as the named
    // item. Without the test for undefined, a trigger with no originId would match each item that
    // has none.
    const isHeld = ({ id, originId }: TimelineItem) =>
      id === trigger.itemId || (originId !== undefined && originId === trigger.originId)
    checkOnMarker(marker, trigger, ItemsStore.getState().items.filter(isHeld))
  }
}

/** One of the pieces of a clip is enough. */
function checkOnMarker(
  marker: Marker,
  { kind }: Pick<TriggerOperation, 'kind'>,
  pieces: readonly TimelineItem[],
): void {
  // The other kinds start something at the marker's time but hold no edge of a clip there.
  if (kind !== 'cut' && kind !== 'accent') return
  const distance = (piece: TimelineItem) => Math.abs(heldFrame(piece, { kind }) - marker.frame)
  // Pieces that end at 80 and 120 with a cut marker at 120 give distances 40 and 0, so the cut is
  // held. With the marker at 150 they give 70 and 30, and the refusal names frame 120.
  const [nearest] = pieces.toSorted((a, b) => distance(a) - distance(b))
  if (!nearest || distance(nearest) === 0) return
  const edge = kind === 'cut' ? 'end' : 'start'
  refuseInvalid(
    `The ${edge} of ${clipName(nearest.id)} reaches no further than frame ${heldFrame(nearest, { kind })}, and the marker is at frame ${marker.frame}. Move the marker, or make room for the clip.`,
  )
}

/** Listens to the clips whose beats are to be marked. */
async function prepareBeatMarkers(
  operations: readonly MarkerOperation[],
  signal: AbortSignal,
): Promise<BeatFrames> {
  const frames = new Map<MarkerOperation, number[]>()
  for (const operation of operations) {
    if (operation.type !== 'beats') continue
    const clip = soundClip(operation.itemId)
    const analysis = await readAudioAnalysis(clip.mediaId, signal)
    // A confidence of exactly 0.5 passes. One clip without a clear beat refuses the whole call,
    // before anything is changed.
    if (analysis.tempo.bpm === null || analysis.tempo.confidence < LEAST_BEAT_CONFIDENCE) {
      refuseInvalid(newReason('errors.noBars'))
    }
    const { fps } = useTimelineStore.getState()
    frames.set(operation, beatMarkerFrames(clip, analysis, operation.every, fps))
  }
  return frames
}

/** Answers the ids of new markers. */
function applyMarkerOperation(
  operation: MarkerOperation,
  beatFrames: BeatFrames,
): string | string[] | undefined {
  switch (operation.type) {
    case 'add': {
      const { frame, color, label, durationFrames: durationInFrames, note, zoom } = operation
      const clipId = operation.clipId && findClip(operation.clipId).id
      // An empty label is stored as none, so the marker is later named by its frame.
      const id = addMarker(frame, color, label || undefined, { durationInFrames, note, clipId })
      if (zoom && clipId) {
        const { scale, durationFrames: length } = zoom
        // Comes after addMarker, as the trigger needs the id of the new marker. A length of 0 or
        // none is left out.
        attachMarkerTrigger(id, {
          kind: 'zoom',
          itemId: clipId,
          scale,
          ...(length && { durationInFrames: length }),
        })
      }
      return id
    }
    case 'update':
      updateMarker(operation.markerId, markerFieldsOf(operation.patch))
      return undefined
    case 'move':
      moveMarker(operation.markerId, operation.frame)
      return undefined
    case 'remove':
      removeMarker(operation.markerId)
      return undefined
    case 'trigger': {
      const { markerId, kind, itemId, sceneFrame, beat, scale, durationFrames, emphasis } = operation
      // sceneFrame is compared with undefined because 0, the first frame of the scene, is a valid
      // value that a plain truth test would drop.
      attachMarkerTrigger(markerId, {
        kind,
        itemId: findClip(itemId).id,
        ...(sceneFrame !== undefined && { sceneFrame }),
        ...(beat && { beat }),
        ...(scale && { scale }),
        ...(durationFrames && { durationInFrames: durationFrames }),
        ...(emphasis && { emphasis }),
      })
      return undefined
    }
    case 'untrigger':
      removeMarkerTrigger(operation.markerId, operation.triggerId)
      return undefined
    case 'set_range':
      // The old range goes first, so a new in point at 200 never stands beside an old out point at
      // 100.
      clearInOutPoints()
      setInPoint(operation.inFrame)
      setOutPoint(operation.outFrame)
      return undefined
    case 'clear_range':
      clearInOutPoints()
      return undefined
    case 'beats': {
      const { color, itemId } = operation
      const clipId = soundClip(itemId).id
      return addMarkers(lookUp(beatFrames, operation).map((frame) => ({ frame, color, clipId })))
    }
  }
}

/** A length of 0 makes a point, an empty text takes the text away. */
function markerFieldsOf({ durationFrames, clipId, ...fields }: MarkerPatch): Partial<Omit<Marker, 'id'>> {
  // A field left out of the patch stays out of the result, while one to be cleared is present with
  // the value undefined: { label: '', durationFrames: 0 } becomes { label: undefined,
  // durationInFrames: undefined }. The later spreads must follow the first to replace its raw
  // texts.
  return {
    ...fields,
    ...(fields.label !== undefined && { label: fields.label || undefined }),
    ...(fields.note !== undefined && { note: fields.note || undefined }),
    ...(durationFrames !== undefined && { durationInFrames: durationFrames || undefined }),
    ...(clipId !== undefined && { clipId: clipId === null ? undefined : findClip(clipId).id }),
  }
}

/**
 * Used while planning, preparing and applying, so the same rule on which clips can be heard holds
 * at each stage.
 */
function soundClip(itemId: string): SpeechClip {
  const clip = findClip(itemId)
  if (isSpeechClip(clip)) return clip
  return refuseInvalid('beats reads the sound of an audio or video clip.')
}

function findMarker(markerId: string): Marker {
  const marker = MarkersStore.getState().markers.find(({ id }) => id === markerId)
  return marker ?? refuseInvalid('A marker no longer exists. Read list_markers for the current IDs.')
}

function markerName(markerId: string): string {
  const { label, frame } = findMarker(markerId)
  return label ? `marker ${quoteOutside(label)}` : `the marker at frame ${frame}`
}
