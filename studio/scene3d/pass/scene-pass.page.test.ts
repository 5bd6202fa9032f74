import { describe, expect, it } from 'vitest'
import { multiply4, type Vector3 } from '@/base/matrix4'
import { pixelAt, readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/test-pixels'
import { defaultCamera, lookAt, rotationMatrix, translation4 } from '../math/layer-model'
import { materialDefaults } from '../run/materials'
import { loadScene3DPass } from './load-pass'
import type { Scene3DRenderRequest, SceneLight, ScenePlane } from './records'

const { width, height } = TEST_SIZE
const corners = [
  { x: 0, y: 0 },
  { x: width, y: 0 },
  { x: width, y: height },
  { x: 0, y: height },
]

function plane(color: string, changes: Partial<ScenePlane> = {}): ScenePlane {
  return {
    item: {} as ScenePlane['item'],
    surface: testCanvas(color),
    placement: translation4(0, 0, 0),
    corners,
    opacity: 1,
    material: materialDefaults(),
    trackOrder: 0,
    ...changes,
  }
}

async function render(changes: Partial<Scene3DRenderRequest>): Promise<OffscreenCanvas> {
  const pass = (await loadScene3DPass(await testDevice()))!
  const canvas = new OffscreenCanvas(width, height)
  await pass.render({
    ...{ width, height, frame: 0, fps: 30, colorSpace: 'srgb', camera: defaultCamera(TEST_SIZE) },
    ...{ planes: [], lights: [], models: [], solids: [] },
    shadows: { quality: 'low', filter: 'pcf' },
    output: canvas.getContext('2d')!,
    ...changes,
  })
  return canvas
}

const [centreX, centreY] = [width / 2, height / 2]

/** About the middle of the canvas, then away from the viewer. */
function turned(x: number, y: number, depth = 0) {
  const aboutCentre = multiply4(rotationMatrix(x, y, 0), translation4(-centreX, -centreY, 0))
  return multiply4(translation4(centreX, centreY, depth), aboutCentre)
}

function light(position: Vector3, changes: Partial<SceneLight> = {}): SceneLight {
  const rotation = lookAt(position, [centreX, centreY, 0])
  const direction: Vector3 = [rotation[8]!, rotation[9]!, rotation[10]!]
  return { id: 'light', trackOrder: 0, lightType: 'directional', position, direction, rotation, ...changes }
}

describe('planes', () => {
  it('show at full size in their own colours', async () => {
    const canvas = await render({ planes: [plane('#336699')] })
    expect(pixelAt(canvas, 1, 1)).toEqual([0x33, 0x66, 0x99, 255])
    expect(pixelAt(canvas, width - 2, height - 2)).toEqual([0x33, 0x66, 0x99, 255])
  })

  it('cross each other and stay half transparent', async () => {
    const canvas = await render({
      planes: [
        plane('#ff0000', { placement: turned(0, 40) }),
        plane('#0000ff', { placement: turned(0, -40), opacity: 0.5 }),
      ],
    })
    const at = readPixels(canvas)
    expect(at(centreX - 12, centreY)).toEqual([255, 0, 0, 255])
    const [red, , blue, alpha] = at(centreX + 12, centreY)
    expect([red, blue, alpha]).toEqual([188, 188, 255])
    expect(at(1, centreY)[3]).toBe(0)
  })

  it('take a surface into any quad without bending it', async () => {
    const stripes = testCanvas((context) => {
      context.fillStyle = '#00ff00'
      context.fillRect(0, 0, width / 2, height)
    })
    const [topLeft, topRight, bottomRight] = corners
    const pinned = [topLeft!, topRight!, bottomRight!, { x: width / 2, y: height }]
    const at = readPixels(await render({ planes: [plane('', { surface: stripes, corners: pinned })] }))
    expect(at(4, 2)[3]).toBe(255)
    expect(at(4, height - 4)[3]).toBe(0)
    expect(at(width - 3, height / 2)[3]).toBe(0)
  })
})

describe('lights', () => {
  it('light a plane by its angle, and only the layers that they reach', async () => {
    const material = materialDefaults({ diffuse: 100, specularIntensity: 0 })
    const facing = plane('#ffffff', { material, trackOrder: 2 })
    const lights = [light([centreX, centreY, -100])]
    expect(pixelAt(await render({ planes: [facing], lights }))).toEqual([255, 255, 255, 255])
    const aside = [light([centreX + 100 * Math.sqrt(3), centreY, -100])]
    expect(pixelAt(await render({ planes: [facing], lights: aside }))).toEqual([188, 188, 188, 255])
    const below = [light([centreX, centreY, -100], { affectsLayersBelow: true, trackOrder: 3 })]
    expect(pixelAt(await render({ planes: [facing], lights: below }))).toEqual([0, 0, 0, 255])
  })

  it('fade behind their radius', async () => {
    const material = materialDefaults({ diffuse: 100, specularIntensity: 0 })
    const planes = [plane('#ffffff', { material })]
    const lamp = { lightType: 'point', falloff: 'inverse-square-clamped', radius: 500 } as const
    const near = await render({ planes, lights: [light([centreX, centreY, -400], lamp)] })
    const far = await render({ planes, lights: [light([centreX, centreY, -1000], lamp)] })
    expect(pixelAt(near, centreX, centreY)[0]).toBeGreaterThan(252)
    expect(pixelAt(far, centreX, centreY)[0]).toBeCloseTo(137, -1)
  })

  it('throw the shadow of one layer on another', async () => {
    const material = materialDefaults({ diffuse: 100, specularIntensity: 0 })
    const card = testCanvas((context) => {
      context.fillStyle = '#ff0000'
      context.fillRect(0, 0, width / 4, height)
    })
    const planes = [
      plane('#ffffff', { material, trackOrder: 1 }),
      plane('', {
        surface: card,
        placement: translation4(0, 0, -20),
        material: { ...material, castsShadows: 'only' },
      }),
    ]
    const lights = [light([centreX - 20, centreY, -20], { castsShadows: true })]
    const at = readPixels(await render({ planes, lights }))
    expect(at(centreX - 6, centreY)[0]).toBeLessThan(10)
    expect(at(centreX + 10, centreY)[0]).toBeGreaterThan(180)
  })
})
