/*
 * Turns the camera solve of a clip into a keyed camera layer, and lays text on the ground that the
 * footage shows. The clip and its solve give a ground, the ground gives a frame of reference, and
 * that gives one pose for each clip frame, which becomes the keys of six lanes. The camera layer
 * must exist before its lanes are written. The ground and the camera's id are then stored with the
 * clip's solve, so that a later run finds both again.
 */
import { itemSourceTimeAt } from '@/animation/values/source-time'
import { firstOf, lookUp } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { newReason, TextError } from '@/base/text-error'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createTextItem } from '@/document/core/new-items'
import type { CameraGround, CameraSolve, Canvas, Keyframe, TimelineItem } from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import {
  groundFrameOf,
  groundPlaneFromSolve,
  nearestTurn,
  type SolvedPose,
  solvedCameraPoseAt,
} from '../math/solved-camera'
import { applyCameraOptions, makeCameraItem } from './cameras'
import { addSceneLayer } from './new-layer'

/**
 * The lanes run in step: the same index in each belongs to the same clip frame, and none is empty.
 */
interface SolvedKeys {
  zoom: number
  lanes: Readonly<Record<SolvedProperty, Keyframe[]>>
}

/**
 * Each of these gets a scalar lane of its own, one key for every clip frame.
 */
const SOLVED_PROPERTIES = ['x', 'y', 'z', 'orientationX', 'orientationY', 'orientationZ'] as const
type SolvedProperty = (typeof SOLVED_PROPERTIES)[number]

const MOST_LABEL = 40

/** A camera that moves as the footage was shot; its id. */
export function applyCameraSolve(clipId: string, canvas: Canvas): string {
  const clip = editableItem(clipId)
  const solve = clip?.cameraSolve
  if (!clip || !solve) throw new TextError(newReason('errors.cameraUnsolved'))
  if (clip.stabilization) {
    throw new TextError(newReason('errors.cameraSteady'))
  }
  // A stored ground wins over a newly found one, so what already lies on it keeps its origin.
  const ground = solve.ground ?? groundPlaneFromSolve(solve)
  if (!ground) throw new TextError(newReason('errors.cameraGround'))
  // Keys are worked out before the command starts, so a solve that doesn't cover the clip throws
  // before a camera is placed.
  const keys = solvedCameraKeys(clip, solve, ground, canvas)
  if (!keys) throw new TextError(newReason('errors.cameraRange'))
  return runHistoryCommand(
    'APPLY_CAMERA_SOLVE',
    () => {
      const cameraItemId = placeSolvedCamera(clip, solve, keys, canvas)
      const { _replaceLaneKeyframes } = KeyframesStore.getState()
      // A kept camera may have keys in the joint position lane; it is emptied so that x, y and z
      // come from the scalar lanes alone.
      _replaceLaneKeyframes(cameraItemId, { kind: 'vector', property: 'position', keyframes: [] })
      for (const property of SOLVED_PROPERTIES) {
        _replaceLaneKeyframes(cameraItemId, { kind: 'scalar', property, keyframes: keys.lanes[property] })
      }
      // Without the stored id the next run would add a second camera instead of moving this one.
      ItemsStore.getState()._updateItem(clipId, { cameraSolve: { ...solve, ground, cameraItemId } })
      return cameraItemId
    },
    { clipId },
  )
}

/** Lays a text flat on the ground of the footage, px from the ground's origin. */
export function placeTextOnGround(
  clipId: string,
  { text, at = { x: 0, z: 0 } }: { text: string; at?: { x: number; z: number } },
  canvas: Canvas,
): { textId: string; cameraId: string } {
  // The camera's own command runs inside this one, which makes camera and text a single undo step.
  return runHistoryCommand(
    'PLACE_TEXT_ON_GROUND',
    () => {
      const cameraId = applyCameraSolve(clipId, canvas)
      // The text gets the clip's span, the same as the camera has.
      const { from, durationInFrames } = lookUp(ItemsStore.getState().itemById, clipId)
      const span = { at: from, durationInFrames, label: text.slice(0, MOST_LABEL) }
      const layer = addSceneLayer('ADD_ITEMS', span, (base) => {
        const made = createTextItem({ ...base, text, canvasWidth: canvas.width, canvasHeight: canvas.height })
        // A quarter turn about x tips the upright text into the ground plane, where y is 0; `at`
        // moves it within that plane.
        const transform = { ...made.transform, x: at.x, y: 0, z: at.z, orientationX: 90 }
        return { ...made, ...base, threeD: true, transform }
      })
      return { textId: layer.id, cameraId }
    },
    { clipId },
  )
}

/** A key for each frame of the clip; null where the solve has no frame. */
function solvedCameraKeys(
  clip: TimelineItem,
  solve: CameraSolve,
  ground: CameraGround,
  canvas: Canvas,
): SolvedKeys | null {
  // How much larger the clip shows than its source: 1920 px wide from 960 with a layer scale of 1
  // gives 2, and a focal length of 800 becomes a zoom of 1600.
  const { width = solve.sourceWidth, layerScale = 1 } = clip.transform ?? {}
  const frame = groundFrameOf(solve, ground, canvas, (width / solve.sourceWidth) * layerScale)
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  const sourceFps = clip.sourceFps ?? canvas.fps
  const poses: SolvedPose[] = []
  for (let at = 0; frame && at < clip.durationInFrames; at++) {
    // Goes through source time, as clip and canvas may differ in rate: one second into the source
    // is frame 24 at 24 fps, though it may be clip frame 30.
    const seconds = itemSourceTimeAt(clip, clip.from + at, canvas.fps, { keyframes })
    const pose = solvedCameraPoseAt(frame, solve, seconds * sourceFps)
    // A single frame without a pose gives up the whole clip, so the lanes never have a gap.
    if (!pose) return null
    // Measured from the pose before, which is already unwound: 179 followed by -179 is stored as
    // 181, or linear keys would swing almost a full turn back. The first pose is compared with
    // itself.
    const orientation = nearestTurn(poses.at(-1)?.orientation ?? pose.orientation, pose.orientation)
    poses.push({ ...pose, orientation })
  }
  // A clip without frames ends here too; `placeSolvedCamera` needs a first key.
  if (!frame || poses.length === 0) return null
  // Frames count from the layer's start, which is the clip's start as well. Values are rounded to
  // thousandths.
  const lane = (property: SolvedProperty, read: (pose: SolvedPose) => number): Keyframe[] =>
    poses.map((pose, at) => ({
      id: `solve:${property}:${at}`,
      frame: at,
      easing: 'linear',
      value: Math.round(read(pose) * 1000) / 1000,
    }))
  // The eye is measured from the canvas corner, layer values from its centre: on a canvas 1920
  // wide, an eye at x = 960 gives 0.
  return {
    zoom: Math.round(frame.zoom * 1000) / 1000,
    lanes: {
      x: lane('x', ({ eye }) => eye[0] - canvas.width / 2),
      y: lane('y', ({ eye }) => eye[1] - canvas.height / 2),
      z: lane('z', ({ eye }) => eye[2]),
      orientationX: lane('orientationX', ({ orientation }) => orientation[0]),
      orientationY: lane('orientationY', ({ orientation }) => orientation[1]),
      orientationZ: lane('orientationZ', ({ orientation }) => orientation[2]),
    },
  }
}

/** The camera of an earlier solve follows the new one. */
function placeSolvedCamera(
  { from, durationInFrames }: TimelineItem,
  { cameraItemId = '' }: CameraSolve,
  { zoom, lanes }: SolvedKeys,
  canvas: Canvas,
): string {
  // The layer's resting position equals its first keys.
  const [x, y, z] = mapTuple([lanes.x, lanes.y, lanes.z], (keys) => firstOf(keys).value as number)
  // One node without auto-orientation, so that the orientation lanes alone turn the camera.
  const options = { kind: 'one-node', autoOrient: 'off', zoom, position: [x, y, z] } as const
  const { itemById, _updateItem } = ItemsStore.getState()
  const held = itemById.get(cameraItemId)
  // The stored id may belong to a layer that is gone. A camera still there keeps its id, label and
  // other settings, but takes the clip's present span.
  if (held?.type === 'camera') {
    const { camera, transform } = applyCameraOptions(held, options, canvas)
    _updateItem(held.id, { from, durationInFrames, camera, transform })
    return held.id
  }
  const span = { at: from, durationInFrames, label: 'Solved camera' }
  return addSceneLayer('ADD_CAMERA', span, (base) => makeCameraItem(base, options, canvas)).id
}
