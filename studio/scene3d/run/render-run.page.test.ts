/*
 * Renders small scenes through the real GPU pass, or the 2D canvas in its absence, and checks
 * single pixels and the pool's count of borrowed canvases. The helper evaluates the scene at frame
 * 0, stubs the callbacks that capture layers, and returns the picture with its pool. The two
 * routes get differently coloured layers, so a pixel tells which one drew it.
 */
import { expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import { CanvasPool } from '@/base/canvas-pool'
import { cornersOfRect } from '@/base/geometry'
import type { ItemTransform, Scene3DSettings, TimelineItem } from '@/document/records'
import { pixelAt, readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { loadScene3DPass } from '../pass/load-pass'
import { orderLayersByDepth } from '../placement/depth-order'
import { resolveLayer3DPlacement } from '../placement/layer-placement'
import { evaluateScene3d } from '../placement/scene-at-frame'
import type { SceneDrawContext } from '../records'
import { materialDefaults } from './materials'
import { buildModelSceneMember, renderScene3dRunPass, type SceneRunOptions } from './render-run'

const canvas = { ...TEST_SIZE, fps: 30 }
const [centreX, centreY] = [canvas.width / 2, canvas.height / 2]

/**
 * By zoom / depth, what lies 100 away from this camera is drawn at scale 1.
 */
const camera = (transform: Partial<ItemTransform>) =>
  makeLayer('camera', transform, { type: 'camera', camera: { kind: 'two-node', zoom: 100 } })

const card = makeLayer('card', { width: 32, height: 36, x: -16 }, { threeD: true })
const ball = makeLayer(
  'ball',
  { width: 16, height: 16, x: 16, z: 10 },
  { type: 'model', threeD: true, source: { kind: 'primitive', shape: 'box' } },
)

/**
 * The changes are spread last and replace any option, the pool included; the pool returned is
 * still the one made here.
 */
async function render(items: TimelineItem[], changes: Partial<SceneRunOptions> = {}) {
  const scene = evaluateScene3d({ items, tracks: [], keyframes: [], ...canvas }, 0)
  const canvasPool = new CanvasPool(canvas.width, canvas.height)
  const rctx = {
    canvasSettings: { ...canvas, logicalWidth: canvas.width, logicalHeight: canvas.height },
    fps: 30,
    getCurrentKeyframes: () => undefined,
    scene3dCapture() {},
    scene3d: { route: 'pass', settings: {}, at: () => scene },
  } as unknown as SceneDrawContext
  const requestOf = (item: TimelineItem) => ({ item, transform: item.transform!, frame: 0, rctx })
  // A camera is no member of the run; it takes effect through the evaluated scene.
  const members = items.filter(({ type }) => type !== 'camera')
  const picture = await renderScene3dRunPass(
    { members, trackOrders: members.map((_, at) => at) },
    {
      scene,
      canvasPool,
      settings: {},
      size: TEST_SIZE,
      frame: 0,
      fps: 30,
      renderScale: 1,
      renderMode: 'export',
      colorSpace: 'srgb',
      colorBlending: 'linear',
      placedEffects: [],
      pass: await loadScene3DPass(await testDevice()),
      // Green marks the canvas route, which asks for finished layer pictures; the pass gets the
      // red surfaces of captureLayer instead.
      renderLayer: async () => ({ source: testCanvas('#00ff00'), poolCanvases: [] }),
      async captureLayer(item) {
        const { plane, placement } = resolveLayer3DPlacement(requestOf(item))!
        const corners = cornersOfRect({ x: 0, y: 0, width: plane.width, height: plane.height })
        return [{ item, surface: testCanvas('#ff0000'), placement, corners, opacity: 1 }]
      },
      captureModel: (item) =>
        buildModelSceneMember(requestOf(item), {
          // No medium has an address here, so a glTF model counts as missing, while a primitive
          // needs none.
          srcOf: () => undefined,
          screenOf: async () => null,
          strict: true,
        }),
      captureSolid: async () => null,
      materialOf: () => materialDefaults(),
      lightsOf: () => scene.lights(),
      // Asked for by the canvas route; the pass request carries no order.
      orderOf: ({ members: layers }) =>
        orderLayersByDepth(
          layers.map((layer) => scene.corners(layer)),
          0.01,
          scene.camera,
        ),
      applyPlacedEffects: async (source) => ({ source, poolCanvases: [] }),
      ...changes,
    },
  )
  return { picture: picture!, canvasPool }
}

it('draws flat layers and models through the active camera', async () => {
  const { picture, canvasPool } = await render([card, ball, camera({ z: -100 })])
  const at = readPixels(picture.source)
  expect(at(4, centreY)).toEqual([255, 0, 0, 255])
  expect(at(centreX + 14, centreY)[3]).toBe(255)
  expect(at(centreX + 4, 2)[3]).toBe(0)
  // With the camera far to the side, the pixel that was red must be empty, which shows that the
  // card is projected and not just copied.
  const aside = await render([card, camera({ x: 1000, z: -1 })])
  expect(pixelAt(aside.picture.source, 4, centreY)[3]).toBe(0)
  // Giving back what the picture lists must empty the pool's count, so a canvas left out of that
  // list would show up here.
  for (const used of picture.poolCanvases) canvasPool.release(used)
  expect(canvasPool.getStats().inUse).toBe(0)
})

it('follows the occlusion setting of the scene', async () => {
  const wall = makeLayer('wall', { width: 200, height: 100, z: 4 }, { threeD: true })
  // Reads the red channel of the wall close to the card's edge, where occlusion should darken it.
  const besideCard = async (settings: Scene3DSettings) => {
    const { picture } = await render([wall, card], { settings })
    return pixelAt(picture.source, centreX + 1, centreY)[0]
  }
  const plain = await besideCard({})
  // A radius without an intensity still turns the effect on, while an intensity of 0 must match
  // the plain picture exactly.
  expect(await besideCard({ ambientOcclusion: { radius: 16 } })).toBeLessThan(plain - 8)
  expect(await besideCard({ ambientOcclusion: { intensity: 0 } })).toBe(plain)
})

it('draws planes by itself where the engine could not start', async () => {
  const { picture, canvasPool } = await render([card], { pass: null })
  expect(pixelAt(picture.source)).toEqual([0, 255, 0, 255])
  // The one canvas in use is the picture itself, which the caller has yet to release.
  expect(canvasPool.getStats().inUse).toBe(1)
})

it('gives its canvases back when a file is missing', async () => {
  const model = { ...ball, source: { kind: 'gltf', mediaId: 'gone' } } as TimelineItem
  // Made out here because the rejected render returns no pool to look at. The count of 0 shows
  // that the canvases borrowed before the failure were released.
  const canvasPool = new CanvasPool(canvas.width, canvas.height)
  await expect(render([model], { strict: true, canvasPool })).rejects.toThrow('Export stopped: the model')
  expect(canvasPool.getStats().inUse).toBe(0)
})
