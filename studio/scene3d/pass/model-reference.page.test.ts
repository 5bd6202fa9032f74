/*
 * Draws each sample model twice, once through the scene pass and once by three.js directly, and
 * compares the pixels. Both drawings use the same GPU device, placement, camera and request, so a
 * difference points at how the pass loads, lights or shades a model. The device, pass, engine and
 * sky are made once, when the module loads, and serve every case.
 */
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { DirectionalLight, Group, type Light, PerspectiveCamera, PointLight, Scene } from 'three/webgpu'
import { expect, it } from 'vitest'
import { degrees } from '@/animation/values/box-matrix'
import { loadModelInWorker } from '@/assets/load-model'
import { multiply4, type Vector3 } from '@/base/matrix4'
import { fitModelBox, modelBoxMatrix } from '@/document/values/model-box'
import { testDevice } from '@/gpu/pixels-fixture'
import { defaultCamera, rotationMatrix, translation4 } from '../math/layer-model'
import { materialDefaults } from '../run/materials'
import { createEngine, createSceneTarget, engineTextureOf } from './engine'
import { cameraPlacement, engineMotion, intoEngine, toEngine } from './engine-space'
import { EnvironmentStore } from './environments'
import { loadScene3DPass } from './load-pass'
import { exportModel, MODEL_SAMPLES } from './model-samples-fixture'
import type { Scene3DRenderRequest, SceneLight } from './records'
import { SceneOutput } from './scene-output'

const SIZE = { width: 128, height: 96 }
const CENTRE: Vector3 = [SIZE.width / 2, SIZE.height / 2, 0]
/**
 * Turned on two axes, so that a box shows more than one of its faces.
 */
const TURN = multiply4(rotationMatrix(-20, 0, 0), rotationMatrix(0, -35, 0))
const MODEL_HEIGHT = 60
/** Of the full scale, over the pixels that the model covers. */
const LARGEST_MEAN_DIFFERENCE = 0.01
/**
 * Out of 128 × 96 = 12288 pixels. It keeps a case from passing when both pictures are all but
 * empty.
 */
const LEAST_COVERED = 500

const device = await testDevice()
const pass = (await loadScene3DPass(device))!
const engine = await createEngine(device)
const studioSky = (await new EnvironmentStore().sky('studio'))!.texture

it.each(Object.entries(MODEL_SAMPLES))('draws %s as the 3D engine by itself', async (_, build) => {
  await expectSamePicture(await exportModel(build()))
})

it('lights a model by several lights as the 3D engine by itself', async () => {
  const [above, beside]: Vector3[] = [
    [CENTRE[0] - 200, CENTRE[1] - 300, -300],
    [CENTRE[0] + 60, CENTRE[1], -60],
  ]
  const placed = { trackOrder: 0, rotation: translation4(0, 0, 0) }
  // Each light exists twice, as a layer's light and as the engine's. Intensity 60 is paired with
  // 0.6π here, and the lamp, which names no intensity, with π.
  const sun = new DirectionalLight('#ffffff', 0.6 * Math.PI)
  sun.position.set(...toEngine(above!))
  sun.target.position.set(...toEngine(CENTRE))
  // The target is not part of the scene, so rendering would not bring its world matrix up to date.
  sun.target.updateMatrixWorld()
  // The two zeros mean no cut-off distance and no fading with distance.
  const lamp = new PointLight('#ff0000', Math.PI, 0, 0)
  lamp.position.set(...toEngine(beside!))
  // From the sun to the centre: [64, 48, 0] - [-136, -252, -300].
  const direction: Vector3 = [200, 300, 300]
  await expectSamePicture(await exportModel(MODEL_SAMPLES['car paint']!()), {
    lights: [
      { ...placed, id: 'sun', lightType: 'directional', intensity: 60, position: above!, direction },
      { ...placed, id: 'lamp', lightType: 'point', color: '#ff0000', position: beside!, direction },
    ],
    engineLights: [sun, lamp],
    // Of the studio's, which metals still mirror.
    skyIntensity: 0.35,
  })
})

/**
 * `lights` and `engineLights` must describe the same lights, or the comparison means nothing.
 */
interface Lighting {
  lights: SceneLight[]
  engineLights: Light[]
  skyIntensity: number
}

async function expectSamePicture(
  glb: Uint8Array,
  { lights, engineLights, skyIntensity }: Lighting = { lights: [], engineLights: [], skyIntensity: 1 },
): Promise<void> {
  const model = await loadModelInWorker(glb)
  if (!model.ok) throw new Error(model.message)
  const { bounds } = model.metadata
  const size = fitModelBox(bounds, { height: MODEL_HEIGHT }, SIZE.height)
  // The rightmost step comes first: the middle of the box moves to the origin, is turned there,
  // and is then carried to the centre of the picture.
  const aboutMiddle = multiply4(TURN, translation4(-size.width / 2, -size.height / 2, 0))
  const placement = multiply4(translation4(...CENTRE), aboutMiddle)
  const src = URL.createObjectURL(new Blob([glb as BlobPart]))
  const output = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d')!
  const request: Scene3DRenderRequest = {
    ...SIZE,
    frame: 0,
    fps: 30,
    colorSpace: 'srgb',
    camera: defaultCamera(SIZE),
    strict: true,
    planes: [],
    lights,
    solids: [],
    shadows: { quality: 'low', filter: 'pcf' },
    output,
    models: [
      {
        key: src,
        mediaId: src,
        src,
        size,
        placement,
        opacity: 1,
        trackOrder: 0,
        material: materialDefaults(),
      },
    ],
  }
  await pass.render(request)
  // The URL served as both key and media id, so this one string names the drawing and the file.
  pass.dropModel(src)

  // `slice` copies into a buffer that holds these bytes alone, whereas the array might be a view
  // of a larger one.
  const { scene: content } = await new GLTFLoader().parseAsync(glb.slice().buffer, '')
  const root = new Group().add(content)
  // Otherwise the engine would rebuild the matrix from position, rotation and scale, and lose the
  // one set below.
  root.matrixAutoUpdate = false
  root.matrix.fromArray([...intoEngine(multiply4(placement, modelBoxMatrix(bounds, size)))])
  const scene = new Scene().add(root, ...engineLights)
  scene.environment = studioSky
  scene.environmentIntensity = skyIntensity
  const expected = drawByEngine(scene, request)
  const difference = differenceWithin(output.getImageData(0, 0, SIZE.width, SIZE.height), expected)
  expect(difference).toBeLessThan(LARGEST_MEAN_DIFFERENCE)
}

function drawByEngine(scene: Scene, request: Scene3DRenderRequest): ImageData {
  const { width, height } = SIZE
  const { zoom } = request.camera
  // Makes one unit at distance `zoom` cover one pixel. Were `zoom` 48, half the height, the angle
  // would be 2 × 45 = 90 degrees.
  const fov = 2 * degrees(Math.atan(height / 2 / zoom))
  const camera = new PerspectiveCamera(fov, width / height, zoom / 100, zoom * 10)
  camera.matrixAutoUpdate = false
  camera.matrix.fromArray([...engineMotion(cameraPlacement(request.camera))])
  // A matrix written by hand does not mark itself as changed, so the update has to be forced.
  camera.updateMatrixWorld(true)
  const target = createSceneTarget(width, height, 4)
  engine.setRenderTarget(target)
  engine.render(scene, camera)
  const picture = new SceneOutput(device).encode(engineTextureOf(engine, target.texture)!, request, 'run')
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // Only now, because the picture is encoded from the target's texture.
  target.dispose()
  return context.getImageData(0, 0, width, height)
}

/** The mean over the pixels that either of them covers. */
function differenceWithin({ data: drawn }: ImageData, { data: expected }: ImageData): number {
  let [sum, covered] = [0, 0]
  for (let at = 0; at < drawn.length; at++) {
    // The alpha byte of the same pixel: for byte 5, in the second pixel, 5 | 3 = 7.
    const alpha = at | 3
    if (drawn[alpha] === 0 && expected[alpha] === 0) continue
    // Every pixel passes here four times, so it counts as one. If all four channels differ by 51,
    // it adds 51 / 255 = 0.2 to the sum.
    covered += 1 / 4
    sum += Math.abs(drawn[at]! - expected[at]!) / 255 / 4
  }
  // Comes before the division, which has no meaning when nothing is covered.
  expect(covered).toBeGreaterThan(LEAST_COVERED)
  return sum / covered
}
