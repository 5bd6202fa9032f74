import type { CameraTrackOperation } from '@quobrix/agent-core/operations/footage'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import { isFilmClip, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { CameraGround, CameraSolve, Canvas, FilmClip, TimelineItem } from '@/document/records'
import { applyCameraSolve, placeTextOnGround } from '@/scene3d/commands/camera-solve'
import { groundPlaneFromSolve } from '@/scene3d/math/solved-camera'
import { findEditableClip, runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { clipName } from '../edits/edit-targets'
import { workingCanvas } from '../edits/families'
import { refusingErrors } from '../edits/refusals'
import type { HandlerContext, ToolPlan } from '../records'
import { measureClipCamera } from './clip-camera'
import { FILM_MM, lensOfSolve } from './lens'

type Operation<Type extends CameraTrackOperation['type']> = Extract<CameraTrackOperation, { type: Type }>

/** What was solved before the commit, by the id of the clip. */
type Solves = ReadonlyMap<string, CameraSolve>

export async function editCameraTrack(
  { callId, args: { operations }, scope }: ToolCall<'edit_camera_track'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const canvas = workingCanvas(scope.compositionId)
  const lines = checkOperations(operations)
  const summary = `Solve the 3D camera: ${operations.length} operations`
  let solves: Solves = new Map()
  return {
    summary,
    details: [
      ...lines,
      'The camera is solved on this device: no upload, no credits. Cameras and texts laid from it are ordinary 3D layers with keys to edit. One Undo step.',
    ],
    async validate() {
      solves = await solveClips(operations, context)
      context.assertCurrent()
    },
    commit() {
      checkOperations(operations)
      return runAgentEdit(
        callId,
        summary,
        () => ({
          lines: operations.map((operation) =>
            refusingErrors(() => applyOperation(operation, solves, canvas)),
          ),
        }),
        (finished) => finished.lines.join(' '),
      )
    },
  }
}

/** Refuses, or answers a line for each operation. */
function checkOperations(operations: readonly CameraTrackOperation[]): string[] {
  const solved = new Set<string>()
  return operations.map((operation) => {
    const { id, cameraSolve } = filmClip(operation.itemId)
    if (operation.type === 'solve') solved.add(id)
    else if (!cameraSolve && !solved.has(id)) refuseUnsolved(id)
    return describeOperation(operation)
  })
}

function describeOperation(operation: CameraTrackOperation): string {
  const name = clipName(operation.itemId)
  switch (operation.type) {
    case 'solve':
      return `Solve the camera of ${name}`
    case 'ground':
      return `Choose the ground of ${name}`
    case 'camera':
      return `Lay a camera from the solve of ${name}`
    case 'text':
      return `Lay the 3D text “${operation.text}” on the ground of ${name}`
    case 'remove':
      return `Remove the camera solve of ${name}`
  }
}

async function solveClips(
  operations: readonly CameraTrackOperation[],
  { signal, onProgress, assertCurrent }: HandlerContext,
): Promise<Solves> {
  const solves = new Map<string, CameraSolve>()
  const jobs = operations.filter((operation) => operation.type === 'solve')
  for (const [index, { itemId, focalLength, filmSize = FILM_MM }] of jobs.entries()) {
    assertCurrent()
    const clip = filmClip(itemId)
    const { solve, solveError } = await measureClipCamera(clip, {
      signal,
      solve: focalLength === undefined ? {} : { lens: focalLength / filmSize },
      onPercent: (percent) => onProgress(`Tracking the camera ${index + 1}/${jobs.length}: ${percent}%`),
    })
    solves.set(clip.id, solve ?? refuseInvalid(solveError ?? 'The solve failed'))
  }
  return solves
}

/** Answers the receipt's sentence. */
function applyOperation(operation: CameraTrackOperation, solves: Solves, canvas: Canvas): string {
  const clip = filmClip(operation.itemId)
  const { id } = clip
  const name = clipName(id)
  switch (operation.type) {
    case 'solve': {
      const solve = solves.get(id) ?? refuseInvalid('The solve did not finish.')
      storeSolve(clip, solve, canvas)
      return `Solved the camera of ${name}: ${(solve.error ?? 0).toFixed(2)} px error, ${lensOfSolve(solve)} mm lens (${FILM_MM} mm film), ${solve.frames.length} frames.`
    }
    case 'ground': {
      const solve = solveOf(clip)
      storeSolve(clip, { ...solve, ground: findGround(clip, solve, operation, canvas.fps) }, canvas)
      return `Set the ground of ${name}.`
    }
    case 'camera':
      solveOf(clip)
      return `Laid camera ${applyCameraSolve(id, canvas)} from the solve of ${name}.`
    case 'text': {
      solveOf(clip)
      const { text, x = 0, z = 0 } = operation
      const { textId, cameraId } = placeTextOnGround(id, { text, at: { x, z } }, canvas)
      return `Laid 3D text ${textId} on the ground of ${name}, seen through camera ${cameraId}.`
    }
    case 'remove':
      solveOf(clip)
      ItemsStore.getState()._updateItem(id, { cameraSolve: undefined })
      return `Removed the camera solve of ${name}.`
  }
}

/** A camera that was laid from an earlier solve or ground moves along. */
function storeSolve({ id, cameraSolve }: TimelineItem, solve: CameraSolve, canvas: Canvas): void {
  const { itemById, _updateItem } = ItemsStore.getState()
  const cameraItemId = cameraSolve?.cameraItemId
  const isLaid = cameraItemId !== undefined && itemById.has(cameraItemId)
  _updateItem(id, { cameraSolve: { ...solve, ...(isLaid && { cameraItemId }) } })
  if (isLaid) applyCameraSolve(id, canvas)
}

function findGround(
  clip: TimelineItem,
  solve: CameraSolve,
  { atFrame = clip.from, box, scale }: Operation<'ground'>,
  fps: number,
): CameraGround {
  const shown = Math.max(clip.from, Math.min(itemEnd(clip) - 1, atFrame))
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const wanted = itemSourceTimeAt(clip, shown, fps, { keyframes }) * (clip.sourceFps ?? fps)
  const distance = (frame: number) => Math.abs(frame - wanted)
  const frame = solve.frames
    .map((pose) => pose.frame)
    .reduce((nearest, candidate) => (distance(candidate) < distance(nearest) ? candidate : nearest))
  const region = box && [
    { x: box.left, y: box.top },
    { x: box.left + box.width, y: box.top },
    { x: box.left + box.width, y: box.top + box.height },
    { x: box.left, y: box.top + box.height },
  ]
  const options = { frame, ...(region && { region }), ...(scale !== undefined && { scale }) }
  return (
    groundPlaneFromSolve(solve, options) ??
    refuseInvalid('No flat ground among the solved points there: try a larger box.')
  )
}

function solveOf({ id }: TimelineItem): CameraSolve {
  return ItemsStore.getState().itemById.get(id)?.cameraSolve ?? refuseUnsolved(id)
}

function refuseUnsolved(id: string): never {
  return refuseInvalid(`${id} has no solved camera.`)
}

function filmClip(itemId: string): FilmClip {
  const clip = findEditableClip(itemId)
  return isFilmClip(clip) ? clip : refuseInvalid('Only the camera of a video clip can be solved.')
}
