/*
 * Checks a solved camera against footage whose geometry is known exactly. The constants describe a
 * tilted camera that slides over a floor, `filmed` projects a point through it by hand, and the
 * tests compare that with what the scene shows once the solve has been applied to a clip. The
 * timeline is filled anew with that one clip before each test.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { Point } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { CameraItem, CameraSolve } from '@/document/records'
import { projectPoint } from '../math/projection'
import { groundPlaneFromSolve, nearestTurn } from '../math/solved-camera'
import { applyCameraSolve, placeTextOnGround } from './camera-solve'
import { sceneNow } from './scene-now'

const canvas = { width: 1920, height: 1080, fps: 30 }
const FOCAL = 800

/** Looks down on a floor one unit below by 30° and moves to the right. */
const tilt = Math.PI / 6
/**
 * Row by row, from the world to the camera: depth is sin 30° · y + cos 30° · z, so the floor point
 * (0, 1, 2) lies 0.5 + 1.73 = 2.23 deep.
 */
const rotation = [1, 0, 0, 0, Math.cos(tilt), -Math.sin(tilt), 0, Math.sin(tilt), Math.cos(tilt)]
/**
 * Poses exist for every tenth frame only, so frames 4 and 15 below fall between two of them. The
 * translation is the camera's place negated: at frame 20 it stands 1 to the right.
 */
const frames = [0, 10, 20].map((frame) => ({
  frame,
  rotation,
  translation: [-frame / 20, 0, 0] as [number, number, number],
}))
/**
 * Six rows of ten points, x from -1 to 1.25 and z from 1 to 3.5, all at y = 1.
 */
const floor = Array.from({ length: 60 }, (_, at): [number, number, number] => [
  ...([(at % 10) / 4 - 1, 1, 1 + Math.floor(at / 10) / 2] as const),
])
/**
 * Off the floor, so a plane laid evenly through all points would miss y = 1.
 */
const stray: [number, number, number][] = [
  [0, 0.2, 2],
  [0.4, 0.5, 3],
  [-0.6, 0, 2.5],
]
const solve: CameraSolve = {
  sourceWidth: 960,
  sourceHeight: 540,
  focal: FOCAL,
  frames,
  points: [...floor, ...stray],
}

/** On the canvas, where the clip shows twice as large as its source. */
function filmed([x, y, z]: Vector3, frame: number): Point {
  const right = x - frame / 20
  const down = rotation[4]! * y + rotation[5]! * z
  const depth = rotation[7]! * y + rotation[8]! * z
  return { x: 960 + (2 * FOCAL * right) / depth, y: 540 + (2 * FOCAL * down) / depth }
}

beforeEach(() => {
  const transform = { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 }
  // From frame 5 up to 26, which makes 21 frames.
  fillTimeline({ items: [makeClip('shot', 'V1', 5, 26, { transform, cameraSolve: solve, sourceFps: 30 })] })
})

describe('a solved camera', () => {
  it('finds the floor under the features and turns it towards the camera', () => {
    const ground = groundPlaneFromSolve(solve)!
    // Adding 0 turns -0 into 0; `toEqual` tells the two apart.
    expect(ground.normal.map((value) => value + 0)).toEqual([0, -1, 0])
    expect(ground.origin[1]).toBeCloseTo(1, 5)
    expect(groundPlaneFromSolve({ ...solve, points: [] })).toBeNull()
  })

  it('shows what lies on the ground where the footage has it, frame by frame', () => {
    const { textId, cameraId } = placeTextOnGround('shot', { text: 'Here' }, canvas)
    // The camera, its keys and the text together undo in one step.
    expect(HistoryStore.getState().undoStack).toHaveLength(1)
    const { itemById } = ItemsStore.getState()
    expect(itemById.get(cameraId)).toMatchObject({ label: 'Solved camera', from: 5, durationInFrames: 21 })
    expect((itemById.get(cameraId) as CameraItem).camera.zoom).toBe(2 * FOCAL)
    const { origin } = itemById.get('shot')!.cameraSolve!.ground!
    const source = (frame: number) => frame + (itemById.get('shot')!.sourceStart ?? 0)
    for (const frame of [0, 4, 15, 20]) {
      const scene = sceneNow(5 + frame, canvas)
      const corners = scene.corners(itemById.get(textId)!)
      const middle = [0, 1, 2].map((axis) => corners.reduce((sum, corner) => sum + corner[axis]! / 4, 0))
      const [x, y] = projectPoint(scene.camera, middle as unknown as Vector3)!
      const expected = filmed(origin, Math.min(20, source(frame)))
      expect(x).toBeCloseTo(expected.x, 0)
      expect(y).toBeCloseTo(expected.y, 0)
    }
  })

  it('keeps its camera over a new solve, and makes one where it was deleted', () => {
    const first = applyCameraSolve('shot', canvas)
    expect(applyCameraSolve('shot', canvas)).toBe(first)
    // The clip still holds the id of the removed camera, so the id alone must not count as a
    // camera.
    ItemsStore.getState()._removeItems([first])
    expect(applyCameraSolve('shot', canvas)).not.toBe(first)
  })

  it('turns the short way round', () => {
    // -179 + 360 = 181 is 2° away from 179, where -179 itself would be 358° away.
    expect(nearestTurn([179, 0, 0], [-179, 0, 0])).toEqual([181, 0, 0])
  })
})
