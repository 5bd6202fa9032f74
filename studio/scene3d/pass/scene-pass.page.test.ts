/*
 * Renders small scenes on a real GPU device and checks single pixels of the result. The helpers
 * build planes, lights and boxes with plain defaults, render() draws them through a loaded pass
 * onto a fresh 2D canvas, and the tests read that canvas back. Many expected values follow from
 * linear light: half of full light is encoded as about 188, not 128. Where the exact shade depends
 * on the lighting model, the tests compare pixels with each other or leave a margin.
 */
import { describe, expect, it, vi } from 'vitest'
import { basisTriangleGlb, triangleGlb } from '@/assets/model-fixture'
import { type Matrix4, multiply4, type Vector3 } from '@/base/matrix4'
import { pixelAt, readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { defaultCamera, lookAt, rotationMatrix, translation4 } from '../math/layer-model'
import { materialDefaults } from '../run/materials'
import { loadScene3DPass } from './load-pass'
import type {
  FinishingSettings,
  Scene3DRenderRequest,
  SceneLight,
  SceneModel,
  ScenePlane,
  SceneSolid,
} from './records'

const { width, height } = TEST_SIZE
/**
 * Clockwise from the top left. Tests that replace single corners rely on this order.
 */
const corners = [
  { x: 0, y: 0 },
  { x: width, y: 0 },
  { x: width, y: height },
  { x: 0, y: height },
]

/**
 * A plane fills the canvas at depth 0 unless the changes say otherwise. They are spread last, so a
 * test can replace whole fields, but a new material replaces the default one entirely.
 */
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

/**
 * Each call draws on a canvas of its own, so a test can hold two results and compare them. Lists
 * that a test leaves out are empty, which means a scene without lights unless it brings some.
 */
async function render(changes: Partial<Scene3DRenderRequest>): Promise<OffscreenCanvas> {
  const pass = (await loadScene3DPass(await testDevice()))!
  const canvas = new OffscreenCanvas(width, height)
  await pass.render({
    width,
    height,
    frame: 0,
    fps: 30,
    colorSpace: 'srgb',
    camera: defaultCamera(TEST_SIZE),
    planes: [],
    lights: [],
    models: [],
    solids: [],
    shadows: { quality: 'low', filter: 'pcf' },
    output: canvas.getContext('2d')!,
    ...changes,
  })
  return canvas
}

/** The sum of all light that is drawn, as it is encoded. */
function brightness(canvas: OffscreenCanvas): number {
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
  // Every fourth byte is alpha and is left out, or an opaque black pixel would count as bright.
  return data.reduce((sum, value, at) => (at % 4 === 3 ? sum : sum + value), 0)
}

/**
 * Column by column, x and y times 3 with depth unchanged. Moved by minus one width and height, it
 * covers -width to 2 × width, so a wall set far back still fills the view.
 */
const SCALED_BY_3: Matrix4 = [3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]
const [centreX, centreY] = [width / 2, height / 2]

/** About the middle of the canvas, then away from the viewer. */
function turned(x: number, y: number, depth = 0) {
  // The matrix on the right applies first: the middle moves to the origin, the turn happens there,
  // and the outer translation brings it back. Without this the plane would swing about its top
  // left corner.
  const aboutCentre = multiply4(rotationMatrix(x, y, 0), translation4(-centreX, -centreY, 0))
  return multiply4(translation4(centreX, centreY, depth), aboutCentre)
}

function light(position: Vector3, changes: Partial<SceneLight> = {}): SceneLight {
  const rotation = lookAt(position, [centreX, centreY, 0])
  // The direction is the third column of the look-at matrix. For a directional light the position
  // therefore sets just the angle, always aimed at the canvas centre at depth 0.
  const direction: Vector3 = [rotation[8]!, rotation[9]!, rotation[10]!]
  return { id: 'light', trackOrder: 0, lightType: 'directional', position, direction, rotation, ...changes }
}

describe('planes', () => {
  it('show at full size in their own colours', async () => {
    const canvas = await render({ planes: [plane('#336699')] })
    // Without lights a plane must come out unshaded, so the colour has to match to the last digit,
    // near both opposite corners.
    expect(pixelAt(canvas, 1, 1)).toEqual([0x33, 0x66, 0x99, 255])
    expect(pixelAt(canvas, width - 2, height - 2)).toEqual([0x33, 0x66, 0x99, 255])
  })

  it('cross each other and stay half transparent', async () => {
    const canvas = await render({
      planes: [
        plane('#ff0000', { placement: turned(0, 50) }),
        plane('#0000ff', { placement: turned(0, -50), opacity: 0.5 }),
      ],
    })
    const at = readPixels(canvas)
    expect(at(centreX - 12, centreY)).toEqual([255, 0, 0, 255])
    const [red, , blue, alpha] = at(centreX + 12, centreY)
    // Half blue over opaque red leaves 0.5 of each in linear light, which encodes to about 188; a
    // precision of -1 allows a difference below 5. Blending encoded values would give about 128.
    expect(red).toBeCloseTo(188, -1)
    expect([blue - red, alpha]).toEqual([0, 255])
    expect(at(1, centreY)[3]).toBe(0)
  })

  it('take a surface into any quad without bending it', async () => {
    const stripes = testCanvas((context) => {
      context.fillStyle = '#00ff00'
      context.fillRect(0, 0, width / 2, height)
    })
    const [topLeft, topRight, bottomRight] = corners
    // The bottom left corner moves to the middle of the bottom edge, so the left side of the quad
    // runs slantwise from (0, 0) to (width / 2, height).
    const pinned = [topLeft!, topRight!, bottomRight!, { x: width / 2, y: height }]
    const at = readPixels(await render({ planes: [plane('', { surface: stripes, corners: pinned })] }))
    expect(at(4, 2)[3]).toBe(255)
    // This point lies left of the slanted side and so outside the quad. The next one is inside it,
    // but on the half of the surface that was left unpainted.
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
    // A sideways offset of 100 × √3 at a distance of 100 makes an angle of 60°. Its cosine is 0.5,
    // and half the light encodes to 188.
    const aside = [light([centreX + 100 * Math.sqrt(3), centreY, -100])]
    expect(pixelAt(await render({ planes: [facing], lights: aside }))).toEqual([188, 188, 188, 255])
    // The plane has order 2 and the light order 3, so the plane does not count as below the light.
    // It stays opaque but gets no light, hence black with full alpha.
    const below = [light([centreX, centreY, -100], { affectsLayersBelow: true, trackOrder: 3 })]
    expect(pixelAt(await render({ planes: [facing], lights: below }))).toEqual([0, 0, 0, 255])
  })

  it('compile nothing anew when they come back', async () => {
    const material = materialDefaults({ castsShadows: 'on' })
    const bodies = { planes: [plane('#ffffff', { material })], models: [model({ material })] }
    const [key, fill] = ['key', 'fill'].map((id) =>
      light([centreX, centreY, -100], { id, castsShadows: id === 'fill' }),
    ) as [SceneLight, SceneLight]
    // The first round meets both sets of lights, one without and one with a shadow, so that
    // whatever they need is compiled before the spy starts to count.
    for (const lights of [[key], [key, fill]]) await render({ ...bodies, lights })
    // The spy sees the work of render() because both ask testDevice() for the device; the test
    // relies on getting the same one.
    const compile = vi.spyOn(await testDevice(), 'createShaderModule')
    for (const lights of [[key], [key, fill]]) await render({ ...bodies, lights })
    expect(compile).not.toHaveBeenCalled()
    compile.mockRestore()
  })

  it('fade behind their radius', async () => {
    const material = materialDefaults({ diffuse: 100, specularIntensity: 0 })
    const planes = [plane('#ffffff', { material })]
    // Within the radius of 500 the light is clamped to full strength, as at 400. At 1000 it falls
    // to (500 / 1000)² = 0.25, which encodes to 137.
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
    // The light comes in at 45°, so over the 20 units between card and wall the shadow moves 20 px
    // to the right. The strip from 0 to width / 4 darkens the wall from 20 to width / 4 + 20.
    const lights = [light([centreX - 20, centreY, -20], { castsShadows: true })]
    const at = readPixels(await render({ planes, lights }))
    expect(at(centreX - 6, centreY)[0]).toBeLessThan(10)
    // Beside the shadow the wall gets cos 45° ≈ 0.71 of the light, about 219 when encoded, which
    // leaves room above 180.
    expect(at(centreX + 10, centreY)[0]).toBeGreaterThan(180)
  })
})

/**
 * A box 20 units wide and high about the middle of the canvas. Tests that read a file instead must
 * pass primitive: undefined, which the spread copies over the default box.
 */
function model(changes: Partial<SceneModel>): SceneModel {
  return {
    key: 'model',
    mediaId: 'box',
    size: { width: 20, height: 20, depth: 20 },
    opacity: 1,
    trackOrder: 0,
    primitive: { source: { kind: 'primitive', shape: 'box' }, doubleSided: false },
    placement: translation4(centreX - 10, centreY - 10, 10),
    material: materialDefaults(),
    ...changes,
  }
}

describe('models', () => {
  it('stand between planes and take the studio light', async () => {
    const behind = plane('#0000ff', { placement: translation4(0, 0, 30) })
    const surface = { baseColor: '#ff0000' }
    const at = readPixels(await render({ planes: [behind], models: [model({ surface })] }))
    const [red, green, blue] = at(centreX, centreY)
    // The studio light decides the exact shade, so the test asks for a clearly red pixel rather
    // than a fixed value. The plane beside the box takes no shading and keeps its pure blue.
    expect(red).toBeGreaterThan(90)
    expect(Math.max(green, blue)).toBeLessThan(red / 2)
    expect(at(centreX - 14, centreY)).toEqual([0, 0, 255, 255])
    const covered = plane('#0000ff', { placement: translation4(0, 0, -20) })
    expect(pixelAt(await render({ planes: [covered], models: [model({})] }), centreX, centreY)).toEqual([
      ...[0, 0, 255, 255],
    ])
  })

  it('leave a card in one piece on the tilted board that it lies on', async () => {
    const board = turned(-20, 50)
    // The card shares the board's matrix and adds no depth, so both lie in exactly the same plane.
    // Depth alone cannot say which is in front, and rounding on the tilt could make the board
    // break through.
    const card = multiply4(board, translation4(10, 6, 0))
    const size = { width: width - 20, height: height - 12 }
    // A coordinate of 0 stays 0 and any other becomes the inner size, which shrinks the quad while
    // its first corner stays put.
    const inner = corners.map(({ x, y }) => ({ x: x && size.width, y: y && size.height }))
    const planes = [
      plane('#ffffff', { placement: board }),
      plane('#ff0000', { placement: card, corners: inner }),
    ]
    const alone = readPixels(await render({ planes: planes.slice(1) }))
    const at = readPixels(await render({ planes, models: [model({ placement: translation4(0, 0, 500) })] }))
    const places = Array.from({ length: width * height }, (_, index) => [
      index % width,
      Math.floor(index / width),
    ])
    // Drawn alone, the card shows which pixels it covers fully; edge pixels with partial alpha are
    // left out, since the board may rightly mix in there.
    const covered = places.filter(([x, y]) => alone(x!, y!)[3] === 255)
    // Guards the next check, which an empty list would pass.
    expect(covered.length).toBeGreaterThan(100)
    // The card is pure red, so any green in these pixels comes from the white board behind it.
    expect(covered.filter(([x, y]) => at(x!, y!)[1] > 0)).toEqual([])
  })

  it('let all planes behind them shine through when half transparent', async () => {
    const planes = [
      plane('#0000ff', { placement: translation4(0, 0, 60) }),
      plane('#00ff00', { placement: translation4(0, 0, 30) }),
    ]
    const at = readPixels(await render({ planes, models: [model({ opacity: 0.5 })] }))
    const [red, green, blue] = at(centreX, centreY)
    expect(green).toBeGreaterThan(blue + 40)
    // The opaque green plane hides the blue one, so red and blue come from the neutral box alone
    // and stay about equal. More blue would mean that the far plane leaked through.
    expect(Math.abs(red - blue)).toBeLessThan(12)
  })

  it('show each side of a white box in a shade of its own', async () => {
    const placement = multiply4(turned(-20, 30), translation4(centreX - 10, centreY - 10, 0))
    const at = readPixels(await render({ models: [model({ placement })] }))
    // One point on each visible side of the turned box. Gaps between the shades are checked
    // instead of values, so that edges stay readable on a white model under the studio light.
    const [top, front, left] = [
      at(centreX, centreY - 9),
      at(centreX + 5, centreY + 3),
      at(centreX - 8, centreY + 2),
    ]
    expect(top[0]).toBeGreaterThan(front[0] + 12)
    expect(front[0]).toBeGreaterThan(left[0] + 25)
    expect(left[0]).toBeGreaterThan(120)
  })

  it('are as bright as a flat layer under the same even sky', async () => {
    const header = '#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 2\n'
    // One row of two equal pixels makes a sky of the same brightness in all directions, so neither
    // the turn of the panorama nor the angle of a surface should matter.
    const panorama = new Blob([header, new Uint8Array([102, 102, 102, 128, 102, 102, 102, 128])])
    const sky = light([0, 0, -1], {
      lightType: 'environment',
      src: URL.createObjectURL(panorama),
      environment: { assetId: 'sky' },
    })
    const material = materialDefaults({ diffuse: 100, ambient: 100, specularIntensity: 0 })
    const wall = plane('#ffffff', { material, placement: translation4(0, 0, 30) })
    // A white, rough surface without metal scatters light as the flat wall does. The wall beside
    // the box must match exactly, while the box may differ by up to 2 levels.
    const surface = { baseColor: '#ffffff', metalness: 0, roughness: 1 }
    const at = readPixels(await render({ planes: [wall], models: [model({ surface })], lights: [sky] }))
    expect(at(centreX - 14, centreY)).toEqual([169, 169, 169, 255])
    expect(Math.abs(at(centreX, centreY)[0] - 169)).toBeLessThan(3)
  })

  it('show only the shadows that fall on them when they accept nothing else', async () => {
    const material = materialDefaults({ acceptsShadows: 'only' })
    const ground = model({
      size: { width: 60, height: 30, depth: 2 },
      placement: translation4(2, 3, 10),
      material,
    })
    const card = testCanvas((context) => {
      context.fillStyle = '#ff0000'
      context.fillRect(0, 0, width / 4, height)
    })
    const caster = plane('', {
      surface: card,
      placement: translation4(0, 0, -20),
      material: materialDefaults({ castsShadows: 'only' }),
    })
    const lights = [light([centreX - 20, centreY, -20], { castsShadows: true })]
    const at = readPixels(await render({ planes: [caster], models: [ground], lights }))
    // The strip's shadow makes the ground opaque and black here. Further right, where light
    // arrives, the ground must stay transparent instead of showing its own surface.
    expect(at(centreX + 4, centreY)[3]).toBeGreaterThan(200)
    expect(at(centreX + 4, centreY)[0]).toBeLessThan(10)
    expect(at(centreX + 24, centreY)[3]).toBeLessThan(10)
  })

  it('take light as the settings of their layer say', async () => {
    const surface = { baseColor: '#ff8040', metalness: 0.5, roughness: 0.6 }
    // The ambient light is needed beside the directional one: without it, setting ambient to 0
    // would have nothing to take away.
    const lights = [
      light([centreX - 60, centreY - 40, -100]),
      light([centreX, centreY, -100], { id: 'fill', lightType: 'ambient', intensity: 30 }),
    ]
    const lightWith = async (changes: Parameters<typeof materialDefaults>[0]) => {
      const ball = model({ mediaId: 'ball', surface, material: materialDefaults(changes) })
      const source = { kind: 'primitive', shape: 'sphere' } as const
      return brightness(
        await render({ models: [{ ...ball, primitive: { source, doubleSided: false } }], lights }),
      )
    }
    const usual = await lightWith({})
    // Each check changes one setting against the same usual render. The 3 % margin keeps tiny
    // differences from passing as an effect.
    expect(await lightWith({ diffuse: 25 })).toBeLessThan(usual * 0.97)
    expect(await lightWith({ specularIntensity: 0 })).toBeLessThan(usual * 0.97)
    expect(await lightWith({ ambient: 0 })).toBeLessThan(usual * 0.97)
    expect(await lightWith({ metal: 0 })).toBeGreaterThan(usual * 1.03)
    expect(await lightWith({ specularShininess: 100 })).toBeLessThan(usual * 0.97)
  })

  it('let light through into their shadow, in their own colour', async () => {
    const material = materialDefaults({ diffuse: 100, specularIntensity: 0 })
    const wall = plane('#ffffff', { material, placement: translation4(0, 0, 30) })
    const lights = [light([centreX, centreY, -100], { castsShadows: true })]
    const shadowOf = async (changes: object, opacity = 1) => {
      const own = materialDefaults({ castsShadows: 'only', ...changes })
      // Light and camera both face the wall straight on, so the shadow falls behind the box at the
      // centre. With castsShadows 'only' the box itself does not hide it, and the pixel read is
      // the wall.
      const box = model({ surface: { baseColor: '#ff0000' }, material: own, opacity })
      return pixelAt(await render({ planes: [wall], models: [box], lights }), centreX, centreY)
    }
    expect((await shadowOf({}))[0]).toBeLessThan(10)
    // Light that passes through the red box keeps its red and loses its green. With half opacity
    // instead, part of the light gets past untinted, so green is lit as well.
    const [red, green] = await shadowOf({ lightTransmission: 100 })
    expect(red).toBeGreaterThan(200)
    expect(green).toBeLessThan(10)
    expect((await shadowOf({}, 0.5))[1]).toBeGreaterThan(150)
  })

  it('are read from a file, which only a strict render misses', async () => {
    const materials = [{ pbrMetallicRoughness: { baseColorFactor: [0, 1, 0, 1] }, doubleSided: true }]
    const src = URL.createObjectURL(new Blob([triangleGlb({ materials }) as BlobPart]))
    const sail = model({ mediaId: 'sail', src, primitive: undefined })
    const at = readPixels(await render({ models: [sail] }))
    expect(at(centreX, centreY + 8)[1]).toBeGreaterThan(90)
    // Up here the point is outside the triangle, so the canvas must stay empty.
    expect(at(centreX - 8, centreY - 8)[3]).toBe(0)

    // With neither a file nor a primitive there is nothing to draw. A normal render leaves the
    // place empty, while a strict one rejects and names the asset.
    const missing = model({ mediaId: 'missing', primitive: undefined })
    expect(pixelAt(await render({ models: [missing] }), centreX, centreY)[3]).toBe(0)
    await expect(render({ models: [missing], strict: true })).rejects.toThrow(
      'Export stopped: the model of a model layer (asset missing) could not be read: it has no file this session.',
    )
    // The media id is the same as in the failed renders but now has a file, so an earlier miss
    // must not stick to the id.
    const relinked = readPixels(await render({ models: [{ ...missing, src }], strict: true }))
    expect(relinked(centreX, centreY + 8)[1]).toBeGreaterThan(90)
  })
})

it('let light through the glass of models, tinted by its thickness', async () => {
  const extensions = {
    KHR_materials_transmission: { transmissionFactor: 1 },
    KHR_materials_volume: { thicknessFactor: 0.1, attenuationDistance: 1, attenuationColor: [0.1, 1, 1] },
  }
  const glass = triangleGlb({
    extensionsUsed: Object.keys(extensions),
    materials: [{ pbrMetallicRoughness: { metallicFactor: 0 }, doubleSided: true, extensions }],
  })
  const src = URL.createObjectURL(new Blob([glass as BlobPart]))
  const pane = model({ mediaId: 'glass', src, primitive: undefined })
  const behind = plane('#ffffff', { placement: translation4(0, 0, 30) })
  const [red, green] = pixelAt(await render({ planes: [behind], models: [pane] }), centreX, centreY + 8)
  expect(green).toBeGreaterThan(200)
  expect(red).toBeLessThan(green - 10)
  // With no plane behind it, the glass must leave the canvas partly transparent instead of filling
  // it with an opaque backdrop.
  expect(pixelAt(await render({ models: [pane] }), centreX, centreY + 8)[3]).toBeLessThan(180)
})

it('show compressed textures of models', async () => {
  const src = URL.createObjectURL(new Blob([basisTriangleGlb([255, 0, 0]) as BlobPart]))
  const sail = model({ mediaId: 'basis', src, primitive: undefined })
  // The strict render turns a model that cannot be read into an error of its own, rather than a
  // puzzling dark pixel.
  const [red, green] = pixelAt(await render({ models: [sail], strict: true }), centreX, centreY + 8)
  expect(red).toBeGreaterThan(90)
  expect(green).toBeLessThan(red / 2)
})

describe('solids', () => {
  const front = {
    positions: new Float32Array([0, 0, 0, 20, 0, 0, 20, 20, 0, 0, 20, 0]),
    normals: new Float32Array([0, 0, -1, 0, 0, -1, 0, 0, -1, 0, 0, -1]),
    indices: new Uint32Array([0, 2, 1, 0, 3, 2]),
    groups: [{ face: 'front', start: 0, count: 6 }],
    bounds: { min: [0, 0, 0], max: [20, 20, 0] },
  } as const

  it('share meshes and keep their own colours', async () => {
    const colors = { front: '#ffffff', side: '#000000', bevel: '#000000', back: '#000000' }
    const part = { geometryKey: 'square', mesh: front, matrix: translation4(0, 0, 0), colors, alpha: 1 }
    const solid: SceneSolid = {
      key: 'text',
      placement: translation4(2, 2, 0),
      opacity: 1,
      trackOrder: 0,
      material: materialDefaults({ diffuse: 100, specularIntensity: 0 }),
      parts: [part, { ...part, matrix: translation4(30, 0, 0), colors: { ...colors, front: '#ff0000' } }],
    }
    const at = readPixels(await render({ solids: [solid], lights: [light([centreX, centreY, -100])] }))
    expect(at(10, 10)).toEqual([255, 255, 255, 255])
    expect(at(40, 10)).toEqual([255, 0, 0, 255])
    // With the solid moved by 2, the squares cover x from 2 to 22 and from 32 to 52; 27 lies in
    // the gap between them.
    expect(at(27, 10)[3]).toBe(0)
  })
})

describe('finishing', () => {
  // Every effect is off here, so each test switches on just the one that it measures.
  const finishing: FinishingSettings = {
    dof: null,
    ambientOcclusion: null,
    bloom: null,
    toneMapping: 'none',
    exposure: 0,
    antialiasing: 'msaa4',
    defaultLighting: 'studio',
    glowBlending: 'linear',
  }

  it('averages the moments of the open shutter', async () => {
    const moments = [plane('#ffffff'), plane('#000000'), plane('#ffffff'), plane('#000000')]
    const still = { camera: defaultCamera(TEST_SIZE), frame: 0, lights: [], models: [], solids: [] }
    const samples = { count: 4, at: async (index: number) => ({ ...still, planes: [moments[index]!] }) }
    // Two white and two black moments average to 0.5 in linear light, encoded as about 188. An
    // average of encoded values would give about 128.
    expect(pixelAt(await render({ samples }))[0]).toBeCloseTo(188, -1)
  })

  describe('through an open lens', () => {
    const camera = defaultCamera(TEST_SIZE)
    const dof = {
      zoom: camera.zoom,
      focusDistance: camera.zoom,
      aperture: 32,
      blurLevel: 100,
      fringe: 0,
      highlightGain: 0,
      highlightThreshold: 100,
      highlightSaturation: 0,
      iris: { shape: 'round', rotation: 0, roundness: 0, aspectRatio: 1 },
    }
    const seen = async (planes: ScenePlane[]) =>
      readPixels(await render({ planes, finishing: { ...finishing, dof } }))

    // Both cases look alike on the canvas. Behind, the distance doubles and 12 px shrink to 6;
    // before, it is two thirds and 4 px grow to 6. The blur matches too, since the distance from
    // the focus is half the distance from the camera both times.
    it.each([
      ['behind', camera.zoom, 12],
      ['before', -camera.zoom / 3, 4],
    ])('spreads a light %s the focus evenly over a disc', async (_, depth, side) => {
      const spot = testCanvas((context) => {
        context.fillStyle = '#ffffff'
        context.fillRect(centreX - side / 2, centreY - side / 2, side, side)
      })
      const at = await seen([plane('', { surface: spot, placement: translation4(0, 0, depth) })])
      const alphas = Array.from(
        { length: width * height },
        (_, index) => at(index % width, Math.floor(index / width))[3],
      )
      // 6 × 6 px of light over a radius of 8 px.
      expect(alphas.reduce((sum, alpha) => sum + alpha, 0) / 255 / 36).toBeCloseTo(1, 0.7)
      // 36 px of light over a disc of π × 8² ≈ 201 px gives an alpha of about 0.18 × 255 ≈ 46. The
      // limits of 60 and 34 rule out a bright core and a hollow middle.
      expect(Math.max(...alphas)).toBeLessThan(60)
      expect(at(centreX, centreY)[3]).toBeGreaterThan(34)
    })

    it('shows no seam in a layer that passes through the focus', async () => {
      const wall = plane('#ffffff', {
        placement: multiply4(translation4(-width, -height, camera.zoom), SCALED_BY_3),
      })
      const at = await seen([wall, plane('#000000', { placement: turned(30, 50), trackOrder: 1 })])
      // The black layer crosses the focus near the centre. A gap where its sharp and blurred parts
      // meet would let the white wall shine through in this square.
      for (let y = centreY - 6; y < centreY + 6; y++) {
        for (let x = centreX - 6; x < centreX + 6; x++) expect(at(x, y)[0]).toBeLessThan(8)
      }
    })

    it('keeps a half transparent layer in focus sharp before a blurred one', async () => {
      const half = testCanvas((context) => {
        context.fillStyle = 'rgba(255, 0, 0, 0.5)'
        context.fillRect(0, 0, width / 2, height)
      })
      const wall = plane('#0000ff', {
        placement: multiply4(translation4(-width, -height, camera.zoom), SCALED_BY_3),
      })
      const at = await seen([wall, plane('', { surface: half, trackOrder: 1 })])
      // The first pixel right of the sharp edge is pure blue, so no red spreads over it. The last
      // pixel left of the edge equals one far from it, so the layer does not fade there either.
      expect(at(centreX, centreY)).toEqual([0, 0, 255, 255])
      expect(at(centreX - 1, centreY)).toEqual(at(4, centreY))
      expect(at(centreX - 1, centreY)[0]).toBeGreaterThan(150)
    })
  })

  it('draws drafts smaller, in the same place and as soft', async () => {
    const card = plane('#ffffff', {
      placement: multiply4(translation4(0, 0, 40), translation4(centreX, 0, 0)),
    })
    const wall = plane('#ff0000', { placement: translation4(0, 0, 44) })
    const ambientOcclusion = { intensity: 1, radius: 16 }
    const drawn = async (quality: Scene3DRenderRequest['quality']) =>
      readPixels(
        await render({ planes: [wall, card], quality, finishing: { ...finishing, ambientOcclusion } }),
      )
    const [draft, full] = [await drawn('draft'), await drawn('export')]
    for (const x of [centreX - 12, centreX - 4, centreX + 6]) {
      for (const [channel, value] of draft(x, centreY).entries()) {
        expect(Math.abs(value - full(x, centreY)[channel]!)).toBeLessThan(12)
      }
    }
  })

  it('shades a wall beside the card that hangs before it', async () => {
    const card = testCanvas((context) => {
      context.fillStyle = '#ffffff'
      context.fillRect(0, 0, width / 2, height)
    })
    const planes = [
      plane('#ffffff', { placement: translation4(0, 0, 4) }),
      plane('', { surface: card, trackOrder: 1 }),
    ]
    const drawn = async (ambientOcclusion: FinishingSettings['ambientOcclusion']) =>
      readPixels(await render({ planes, finishing: { ...finishing, ambientOcclusion } }))
    const shaded = await drawn({ intensity: 1, radius: 16 })
    expect(shaded(centreX + 1, centreY)[0]).toBeLessThan(245)
    // 20 px from the card is beyond the occlusion radius of 16, so the wall is untouched there.
    // The card is in front and must not darken itself.
    expect(shaded(centreX + 20, centreY)).toEqual([255, 255, 255, 255])
    expect(shaded(centreX - 3, centreY)).toEqual([255, 255, 255, 255])
    // The control: without occlusion the same point is white, so the shade above came from the
    // effect.
    expect((await drawn(null))(centreX + 1, centreY)).toEqual([255, 255, 255, 255])
  })

  it('exposes, maps tones and lets bright spots glow', async () => {
    const grey = [plane('#808080')]
    const exposed = await render({ planes: grey, finishing: { ...finishing, exposure: 1 } })
    // One stop doubles the light: 0x80 is about 0.216 linear, and 0.432 encodes to 176.
    expect(pixelAt(exposed)[0]).toBeCloseTo(176, -1)
    const mapped = await render({ planes: grey, finishing: { ...finishing, toneMapping: 'aces' } })
    expect(pixelAt(mapped)[0]).not.toBe(0x80)

    const spot = testCanvas((context) => {
      context.fillStyle = '#ffffff'
      context.fillRect(centreX - 4, centreY - 4, 8, 8)
    })
    const glow = new OffscreenCanvas(width, height)
    const bloom = { intensity: 2, threshold: 0.5, radius: 0.5 }
    const glowOutput = glow.getContext('2d')!
    await render({ planes: [plane('', { surface: spot })], finishing: { ...finishing, bloom }, glowOutput })
    // The spot ends 4 px from the centre, so light at 7 px can only be glow, and it must weaken
    // towards the corner.
    expect(pixelAt(glow, centreX + 7, centreY)[3]).toBeGreaterThan(20)
    expect(pixelAt(glow, 1, 1)[3]).toBeLessThan(pixelAt(glow, centreX + 7, centreY)[3])
  })
})
