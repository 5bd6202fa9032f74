/*
 * Checks the whole way from a film to a text standing in its scene. A room is drawn frame by frame
 * through a camera with known movement and focal length, and the film is put on the timeline as a
 * clip. One tool call then solves the camera, picks the floor and lays the text. The known camera
 * says where the text should appear, and the result is measured against that.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Vector3 } from '@/base/matrix4'
import { seededRandom } from '@/base/seeded-random'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { sceneNow } from '@/scene3d/commands/scene-now'
import { projectPoint } from '@/scene3d/math/projection'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { openEditor, startRun } from '../core/editor-fixture'
import { makeDrawnFilm } from './drawn-film-fixture'
import { intoView, rotationOf, type View } from './solve/view'

const SIZE = { width: 640, height: 360 }
/**
 * Three times the film's size in both directions, which is the factor used when places are
 * compared at the end.
 */
const CANVAS = { width: 1920, height: 1080, fps: 30 }
const FRAMES = 24
/** Full of floor on the first frame. */
const BOX = { left: 120, top: 250, width: 400, height: 100 }
/**
 * In px of the film. The solve isn't told it and has to find it.
 */
const FOCAL = 540
/** Below the camera, in the units of the room. */
const FLOOR = 1.5

/** Walks to the right past a tiled floor, a wall and some pillars, and looks back at them. */
function viewAt(frame: number): View {
  const rotation = rotationOf(0.25, -0.011 * frame, 0)
  // The camera's position turned into its own axes; negated, it becomes the translation that puts
  // the camera at the origin of its view.
  const [x, y, z] = intoView({ rotation, translation: [0, 0, 0] }, [0.09 * frame, -0.012 * frame, 0])
  return { rotation, translation: [-x, -y, -z] }
}

function filmedAt(frame: number, point: Vector3) {
  const [right, down, ahead] = intoView(viewAt(frame), point)
  // Divides by the distance ahead, so the result means nothing for points at or behind the camera;
  // callers get the distance to tell.
  return { x: SIZE.width / 2 + (FOCAL * right) / ahead, y: SIZE.height / 2 + (FOCAL * down) / ahead, ahead }
}

function drawRoom(context: OffscreenCanvasRenderingContext2D, frame: number): void {
  // The same seed for every frame gives each tile the same grey throughout, without which there
  // would be nothing to follow.
  const random = seededRandom(4)
  const drawTile = (corners: Vector3[]) => {
    // Drawn before the tile can be skipped. Otherwise one hidden tile would shift the greys of all
    // that come after it.
    const light = Math.round(40 + 200 * random())
    const places = corners.map((corner) => filmedAt(frame, corner))
    if (places.some(({ ahead }) => ahead < 0.2)) return
    context.fillStyle = `rgb(${light} ${light} ${light})`
    context.beginPath()
    for (const { x, y } of places) context.lineTo(x, y)
    context.fill()
  }
  const drawWall = (
    left: number,
    top: number,
    ahead: number,
    columns: number,
    rows: number,
    side: number,
  ) => {
    for (let column = 0; column < columns; column++) {
      for (let row = 0; row < rows; row++) {
        const [x, y] = [left + column * side, top + row * side]
        drawTile([
          [x, y, ahead],
          [x + side, y, ahead],
          [x + side, y + side, ahead],
          [x, y + side, ahead],
        ])
      }
    }
  }
  context.fillStyle = '#808080'
  context.fillRect(0, 0, SIZE.width, SIZE.height)
  // Nothing sorts by depth, so the far wall comes first, then the floor, then the pillars over
  // both. The wall is 12 rows of 0.5 high and so ends at the floor.
  drawWall(-8, FLOOR - 6, 9, 34, 12, 0.5)
  for (let column = 0; column < 34; column++) {
    for (let row = 0; row < 16; row++) {
      const [x, z] = [-8 + column / 2, 1 + row / 2]
      drawTile([
        [x, FLOOR, z],
        [x + 0.5, FLOOR, z],
        [x + 0.5, FLOOR, z + 0.5],
        [x, FLOOR, z + 0.5],
      ])
    }
  }
  for (const [x, z] of [
    [-2.2, 6],
    [0.4, 7],
    [2.6, 5.5],
  ] as const) {
    drawWall(x, FLOOR - 2, z, 2, 8, 0.25)
  }
}

beforeAll(async () => {
  openEditor()
  const film = await makeDrawnFilm({ ...SIZE, fps: 30, frames: FRAMES }, drawRoom)
  // The clip below finds the film by this id.
  mediaBlobUrls.acquire('room', film)
  const transform = { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 }
  const source = {
    mediaId: 'room',
    sourceWidth: SIZE.width,
    sourceHeight: SIZE.height,
    sourceFps: 30,
    transform,
  }
  fillTimeline({ items: [makeClip('shot', 'V1', 0, FRAMES, source)] })
})

it('solves the camera of a film and lays a text that stays on its floor', async () => {
  const { call } = startRun()
  // The order matters: the floor is picked in the solved scene, and the text is laid on that
  // floor.
  const receipt = await call('edit_camera_track', {
    operations: [
      { type: 'solve', itemId: 'shot' },
      { type: 'ground', itemId: 'shot', box: BOX },
      { type: 'text', itemId: 'shot', text: 'Here' },
    ],
  })
  expect(receipt).toMatchObject({ status: 'success' })
  const { itemById } = ItemsStore.getState()
  const { focal, error } = itemById.get('shot')!.cameraSolve!
  // Within 5 percent, so from 513 to 567. The film's px are source px here, so both lengths share
  // a unit.
  expect(Math.abs(focal / FOCAL - 1)).toBeLessThan(0.05)
  expect(error).toBeLessThan(1)

  // The text lies where the middle of the box showed at first.
  const ray = { x: 0, y: (BOX.top + BOX.height / 2 - SIZE.height / 2) / FOCAL }
  const { rotation: r } = viewAt(0)
  // How far the ray drops once turned from the view back into the room. Stretching it until it has
  // dropped by the floor's depth gives the place; the camera stands at the origin in frame 0.
  const fall = r[4]! * ray.y + r[7]!
  const place: Vector3 = [0, FLOOR, (FLOOR * (r[5]! * ray.y + r[8]!)) / fall]
  const text = ItemsStore.getState().items.find(({ type }) => type === 'text')!
  const misses = [0, 15, FRAMES - 1].map((frame) => {
    const scene = sceneNow(frame, CANVAS)
    const corners = scene.corners(text)
    // The mean of the four corners.
    const middle = [0, 1, 2].map((axis) => corners.reduce((sum, corner) => sum + corner[axis]! / 4, 0))
    const [x, y] = projectPoint(scene.camera, middle as unknown as Vector3)!
    const filmed = filmedAt(frame, place)
    return Math.hypot(x - 3 * filmed.x, y - 3 * filmed.y)
  })
  // By the end it has left the picture, and nothing more holds it.
  expect(Math.max(...misses)).toBeLessThan(12)

  const { data } = await call('read_camera_track', {})
  expect(data).toMatchObject({
    clips: [{ itemId: 'shot', sourceFrames: [0, FRAMES - 1], ground: { frame: 0 } }],
  })
})
