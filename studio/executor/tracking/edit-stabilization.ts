/*
 * Plans and carries out adding, changing or removing the stabilisation of video clips. Planning
 * checks each operation, `validate` measures the camera of clips that have no path yet, and
 * `commit` checks again and writes the records in one edit. The measured paths pass between the
 * two phases by clip id. A path is kept in the clip's record, so changing strength, mode or crop
 * later needs no new measurement.
 */
import type { StabilizationOperation } from '@quobrix/agent-core/operations/footage'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { isFilmClip } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { FilmClip, StabilisationRecord, TimelineItem } from '@/document/records'
import { stabilisationWarps } from '@/media/frames/stabilisation'
import { findEditableClip, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { clipName } from '../edits/edit-targets'
import type { HandlerContext, ToolPlan } from '../records'
import {
  type CameraPath,
  hasCameraPath,
  measureCameraPath,
  steadyPatch,
  USUAL_STEADINESS,
} from './steady-clip'

type StabilizeOperation = Extract<StabilizationOperation, { type: 'stabilize' }>

/** By the id of the clip. */
type Measured = ReadonlyMap<string, CameraPath>

export async function editStabilization(
  { callId, args: { operations } }: ToolCall<'edit_stabilization'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const lines = operations.map(checkOperation)
  const summary = `Stabilise: ${operations.length} operations`
  // Stays empty when every clip already has its path; `applyOperation` then takes the path from
  // the clip's own record.
  let measured: Measured = new Map()
  return {
    summary,
    details: [
      ...lines,
      'The camera is measured on this device: no upload, no credits. Preview and export draw every frame through the correction. One Undo step.',
    ],
    async validate() {
      measured = await measureClips(operations, context)
    },
    commit() {
      // Run again for its refusals alone, as a clip may have changed or gone while the camera was
      // being measured.
      operations.map(checkOperation)
      return runAgentEdit(
        callId,
        summary,
        () => ({ lines: operations.map((operation) => applyOperation(operation, measured)) }),
        (finished) => finished.lines.join(' '),
      )
    },
  }
}

function checkOperation(operation: StabilizationOperation): string {
  const clip = filmClip(operation.itemId)
  if (operation.type === 'remove') {
    return clip.stabilization
      ? `Take the stabilisation off ${clipName(clip.id)}`
      : refuseInvalid(`${clipName(clip.id)} is not stabilised.`)
  }
  // Layers placed by the solved camera fit the picture as it was solved, and steadying would shift
  // it beneath them. A clip that is already stabilised passes, so its settings can still be
  // changed.
  if (clip.cameraSolve?.cameraItemId && !clip.stabilization) {
    refuseInvalid(
      `${clipName(clip.id)} carries layers of its solved camera, which fit the unsteady picture. Remove the solve first.`,
    )
  }
  const { strength, mode, crop } = settingsFor(operation, clip)
  return `Stabilise ${clipName(clip.id)}: ${mode}, strength ${strength}, crop ${crop}`
}

/** Once for what a clip shows; later calls only change the settings. */
async function measureClips(
  operations: readonly StabilizationOperation[],
  { signal, onProgress, assertCurrent }: HandlerContext,
): Promise<Measured> {
  const measured = new Map<string, CameraPath>()
  // Removals need no measurement, and a clip with a known path is left out, so the progress counts
  // only clips that are really measured.
  const clips = operations
    .filter(({ type }) => type === 'stabilize')
    .map(({ itemId }) => filmClip(itemId))
    .filter((clip) => !hasCameraPath(clip))
  for (const [index, clip] of clips.entries()) {
    // Checked before each clip, because measuring the one before may have outlasted the run.
    assertCurrent()
    const path = await measureCameraPath(clip, {
      signal,
      onPercent: (percent) => onProgress(`Measuring the camera ${index + 1}/${clips.length}: ${percent}%`),
    })
    measured.set(clip.id, path)
  }
  return measured
}

/** Answers the receipt's sentence. */
function applyOperation(operation: StabilizationOperation, measured: Measured): string {
  const clip = filmClip(operation.itemId)
  if (operation.type === 'remove') {
    steadyClip(clip, undefined)
    return `Took the stabilisation off ${clipName(clip.id)}.`
  }
  // A fresh measurement comes first, then the path the clip already carries.
  const path = measured.get(clip.id) ?? clip.stabilization
  if (!path) throw new Error('The camera was not measured.')
  // The settings are spread last so that they replace the old ones when `path` is the clip's
  // earlier record.
  const record: StabilisationRecord = { ...path, ...settingsFor(operation, clip) }
  steadyClip(clip, record)
  const { sourceWidth: width, sourceHeight: height, fps } = record
  // The warps are worked out at the source's own size and rate, only to tell in the receipt how
  // far the picture is enlarged.
  const { zoom } = stabilisationWarps(record.path, record, { width, height, fps })
  return `Stabilised ${clipName(clip.id)} (zoom ${zoom.toFixed(3)}).`
}

/**
 * Adding and removing share this one write; an undefined record takes the stabilisation off.
 */
function steadyClip(clip: TimelineItem, record: StabilisationRecord | undefined): void {
  ItemsStore.getState()._updateItem(clip.id, steadyPatch(clip, record))
}

/**
 * Each setting is chosen by itself: the given value, else the clip's present one, else the usual
 * one. A call that gives only `crop` keeps strength and mode, and a strength of 0 counts as given.
 * The plan's line and the record both use this, so they agree.
 */
function settingsFor({ strength, mode, crop }: StabilizeOperation, { stabilization }: TimelineItem) {
  const known = stabilization ?? USUAL_STEADINESS
  return { strength: strength ?? known.strength, mode: mode ?? known.mode, crop: crop ?? known.crop }
}

/**
 * Refuses other items by throwing, so callers can rely on a video clip.
 */
function filmClip(itemId: string): FilmClip {
  const clip = findEditableClip(itemId)
  return isFilmClip(clip) ? clip : refuseInvalid('Only a video clip can be stabilised.')
}
