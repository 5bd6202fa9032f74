/*
 * Tries out the three.js WebGPU renderer on the studio's GPU device and reports its speed,
 * repeatability and texture sharing. It draws a test scene until the frame times settle, times the
 * requested frames, then freezes one pose for the remaining checks. Pictures are read back through
 * the engine's canvas, while the sharing check goes through a render target and GPU commands. The
 * engine and its pipeline belong to a single run and are disposed even when a check throws.
 */
import { dof } from 'three/addons/tsl/display/DepthOfFieldNode.js'
import { pass } from 'three/tsl'
import {
  CanvasTexture,
  DirectionalLight,
  DoubleSide,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  RenderPipeline,
  Scene,
  SRGBColorSpace,
  TorusKnotGeometry,
  type WebGPURenderer,
} from 'three/webgpu'
import { encodeBase64 } from '@/base/base64'
import { context2D } from '@/base/canvas-pool'
import { requestCachedDevice } from '@/gpu/device'
import { copyTexture, readTexels } from '@/gpu/shaders/texture-readback'
import { advanceSceneClock, createEngine, createSceneTarget, engineTextureOf } from './engine'

export interface EngineSpikeOptions {
  width?: number
  height?: number
  /** To time. */
  frames?: number
  /** Along the knot: how heavy the scene is. */
  modelSegments?: number
  snapshot?: boolean
}

export interface EngineSpikeResult {
  /** The engine draws on the studio's own device. */
  sharedDevice: boolean
  /**
   * Taken from the engine's backend as it stands after the drawing.
   */
  compatibilityMode: boolean
  triangles: number
  /** Drawn before the times settled. */
  warmUpFrames: number
  /** For each timed frame. */
  milliseconds: number[]
  /** Share of the frame that shows something. */
  coverage: number
  /** The same pose gives the same pixels, with and without depth of field. */
  repeatable: boolean
  repeatableWithoutDof: boolean
  /** What the engine draws can be read as a texture of the device. */
  sharedTexture: boolean
  /** A PNG in base64. */
  snapshot?: string
}

interface TestScene {
  scene: Scene
  camera: PerspectiveCamera
  pose(frame: number): void
}

const FPS = 30
const AROUND = 96
const PLANES = 10
const LAYER_SIZE = { width: 640, height: 360 }
/**
 * Bounds the warm-up on a machine whose frames keep getting much faster.
 */
const MAX_WARM_UP_FRAMES = 30
/** A frame that gains less than this on the one before ends the warm-up. */
const SETTLED_SHARE = 0.9
/**
 * Four channels of two bytes each, the layout that the copied target has to have.
 */
const HALF_FLOAT_PIXEL_BYTES = 8

/** Whether the 3D engine runs on the studio's GPU device, how fast, and the same every time. */
export async function runEngineSpike(options: EngineSpikeOptions): Promise<EngineSpikeResult> {
  const { width = 1280, height = 720, frames = 60, modelSegments = 512, snapshot = false } = options
  // The same device goes to the engine and to the texture check, since a texture can be used only
  // on the device that made it.
  const device = await requestCachedDevice()
  if (!device) throw new Error('No WebGPU device')
  const engine = await createEngine(device)
  const { scene, camera, pose } = createTestScene(width / height, modelSegments)
  const pipeline = new RenderPipeline(engine)
  try {
    // The `false` leaves the CSS size of the canvas alone and sets its pixels.
    engine.setSize(width, height, false)
    engine.outputColorSpace = SRGBColorSpace
    const picture = pass(scene, camera)
    // The focus distance of 10 is that of the camera from the knot, so the knot is sharp and
    // planes nearer or farther blur.
    pipeline.outputNode = dof(picture.getTextureNode(), picture.getViewZNode(), 10, 3, 1.5)
    // Prepares the scene's materials ahead, which keeps that work out of the first frames.
    await engine.compileAsync(scene, camera)

    const drawWithDof = () => {
      // The passes of a pipeline draw once for each tick of this clock.
      advanceSceneClock(engine, 0, FPS)
      pipeline.render()
    }
    const drawPlainly = () => engine.render(scene, camera)
    const timeFrame = async (frame: number) => {
      const startedAt = performance.now()
      pose(frame)
      drawWithDof()
      // Submitting returns before the GPU has finished; without this wait the time would cover
      // little more than the CPU's part.
      await device.queue.onSubmittedWorkDone()
      return performance.now() - startedAt
    }
    const warmUpFrames = await warmUp(timeFrame)
    const milliseconds: number[] = []
    // Frames run one at a time, and the poses start again from 0, so the timed animation doesn't
    // depend on how long the warm-up took.
    for (let frame = 0; frame < frames; frame++) milliseconds.push(await timeFrame(frame))

    // The checks below share this pose; a change between two readings would make equal pictures
    // impossible.
    pose(42)
    const repeatable = isRepeatable(engine, drawWithDof)
    const image = snapshot ? await encodePicture(engine, drawWithDof) : undefined
    const repeatableWithoutDof = isRepeatable(engine, drawPlainly)
    // The device is compared by identity below: an equal but separate device would count as not
    // shared.
    const { compatibilityMode, device: engineDevice } = backendOf(engine)
    return {
      sharedDevice: engineDevice === device,
      compatibilityMode,
      triangles: modelSegments * AROUND * 2 + PLANES * 2,
      warmUpFrames,
      milliseconds,
      repeatable,
      repeatableWithoutDof,
      coverage: coverageOf(readPicture(engine, drawPlainly)),
      sharedTexture: await canShareTexture(device, engine, scene, camera),
      ...(image && { snapshot: image }),
    }
  } finally {
    // Runs after the result above has been awaited, so the last readback still has a live engine.
    pipeline.dispose()
    engine.dispose()
  }
}

/** A shining knot among ten layers with text. */
function createTestScene(aspect: number, segments: number): TestScene {
  const scene = new Scene()
  const camera = new PerspectiveCamera(40, aspect, 0.1, 100)
  // The camera looks along -z, and the planes lie at z -6 to 3, so they stand 7 to 16 units away,
  // both behind and in front of the knot.
  camera.position.set(0, 0, 10)
  const sun = new DirectionalLight('white', 2.5)
  sun.position.set(4, 6, 8)
  const knot = new Mesh(
    new TorusKnotGeometry(1.2, 0.4, segments, AROUND),
    new MeshStandardMaterial({ color: 0xd9a441, metalness: 0.6, roughness: 0.35 }),
  )
  const planes = Array.from({ length: PLANES }, (_, index) => {
    const plane = new Mesh(
      new PlaneGeometry(1.6, 0.9),
      new MeshBasicMaterial({ map: layerTexture(index), side: DoubleSide }),
    )
    // Spreads the planes evenly round an ellipse, 36 degrees apart for ten.
    const angle = (2 * Math.PI * index) / PLANES
    plane.position.set(3.4 * Math.cos(angle), 1.9 * Math.sin(angle), index - 6)
    return plane
  })
  scene.add(new HemisphereLight('white', 0x223344, 1.2), sun, knot, ...planes)
  return {
    scene,
    camera,
    // Sets angles from the frame number instead of adding to them, so the same frame gives the
    // same pose in whatever order frames are drawn.
    pose(frame) {
      knot.rotation.set(0.02 * frame, 0.03 * frame, 0)
      for (const [index, plane] of planes.entries()) {
        // Swings up to 0.6 radians, about 34 degrees, either way; the index shifts the phase so
        // the planes don't move in step.
        plane.rotation.y = 0.6 * Math.sin(0.05 * frame + index)
      }
    },
  }
}

function layerTexture(index: number): CanvasTexture {
  const { width, height } = LAYER_SIZE
  const canvas = new OffscreenCanvas(width, height)
  const context = context2D(canvas)
  const gradient = context.createLinearGradient(0, 0, width, height)
  // Hues step by 36 degrees, so ten layers go once round the colour wheel; the end colour may pass
  // 360, which CSS wraps.
  gradient.addColorStop(0, `hsl(${36 * index}, 80%, 55%)`)
  gradient.addColorStop(1, `hsl(${36 * index + 60}, 80%, 35%)`)
  context.fillStyle = gradient
  context.fillRect(0, 0, width, height)
  context.fillStyle = 'white'
  context.font = 'bold 96px sans-serif'
  context.fillText(`Layer ${index + 1}`, 48, 220)
  const texture = new CanvasTexture(canvas as unknown as HTMLCanvasElement)
  // Marks the pixels as sRGB so that the engine converts them to linear before it shades;
  // otherwise the layers would look washed out.
  texture.colorSpace = SRGBColorSpace
  return texture
}

async function warmUp(timeFrame: (frame: number) => Promise<number>): Promise<number> {
  // Infinity lets the first frame pass without a comparison. Times of 100, 40 and 38 ms stop at
  // the third, as 38 is above 0.9 * 40 = 36, and the result is 3.
  let before = Number.POSITIVE_INFINITY
  for (let frame = 0; frame < MAX_WARM_UP_FRAMES; frame++) {
    const ms = await timeFrame(frame)
    if (ms > before * SETTLED_SHARE) return frame + 1
    before = ms
  }
  return MAX_WARM_UP_FRAMES
}

/**
 * Draws twice and compares byte for byte, with no tolerance, so one differing channel makes it
 * false.
 */
function isRepeatable(engine: WebGPURenderer, draw: () => void): boolean {
  const first = readPicture(engine, draw)
  return readPicture(engine, draw).every((value, at) => value === first[at])
}

/** The canvas keeps its picture only until the next task. */
function copyPicture(engine: WebGPURenderer, draw: () => void): OffscreenCanvasRenderingContext2D {
  const { width, height } = engine.domElement
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  // Drawing and copying have to stay in one task; an `await` between them could leave an empty
  // canvas to copy.
  draw()
  context.drawImage(engine.domElement, 0, 0)
  return context
}

function readPicture(engine: WebGPURenderer, draw: () => void): Uint8ClampedArray {
  const context = copyPicture(engine, draw)
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height).data
}

async function encodePicture(engine: WebGPURenderer, draw: () => void): Promise<string> {
  // The copy is complete before the first `await`, so encoding may take its time.
  const png = await copyPicture(engine, draw).canvas.convertToBlob({ type: 'image/png' })
  return encodeBase64(new Uint8Array(await png.arrayBuffer()))
}

function coverageOf(pixels: Uint8ClampedArray): number {
  let covered = 0
  // Starts at the fourth byte, the alpha of the first pixel, and steps by whole pixels. Any alpha
  // above 0 counts, so faint edges are covered too.
  for (let at = 3; at < pixels.length; at += 4) if (pixels[at]! > 0) covered++
  return covered / (pixels.length / 4)
}

/** Reads a target of the engine with commands of our own. */
async function canShareTexture(
  device: GPUDevice,
  engine: WebGPURenderer,
  scene: Scene,
  camera: PerspectiveCamera,
): Promise<boolean> {
  const { width, height } = engine.domElement
  const target = createSceneTarget(width, height, 1)
  // The target has to be set before the draw and cleared after it, or later draws would miss the
  // canvas.
  engine.setRenderTarget(target)
  engine.render(scene, camera)
  engine.setRenderTarget(null)
  const texture = engineTextureOf(engine, target.texture)
  try {
    if (!texture) return false
    const encoder = device.createCommandEncoder({ label: 'engine-spike' })
    const copy = copyTexture(device, encoder, texture, HALF_FLOAT_PIXEL_BYTES)
    // The copy is merely recorded until it is submitted, so this has to come before the texels are
    // read.
    device.queue.submit([encoder.finish()])
    const texels = await readTexels(copy)
    // Freed only once the texels have been read out of it.
    copy.buffer.destroy()
    // One value above 0 is enough: this shows that drawn content arrived, not that it matches the
    // canvas.
    return texels.some((value) => value > 0)
  } finally {
    target.dispose()
  }
}

/**
 * The double cast reaches backend fields that the declared type doesn't offer; nothing checks them
 * at run time.
 */
function backendOf(engine: WebGPURenderer): { device: GPUDevice; compatibilityMode: boolean } {
  return engine.backend as unknown as { device: GPUDevice; compatibilityMode: boolean }
}
