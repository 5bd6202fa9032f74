import {
  HalfFloatType,
  LinearSRGBColorSpace,
  type Material,
  type NodeMaterial,
  NoToneMapping,
  RenderTarget,
  type Texture,
  WebGPURenderer,
} from 'three/webgpu'

/** What the engine keeps to itself and this product needs. */
interface EngineInternals {
  backend: { get(texture: Texture): { texture?: GPUTexture } }
  _nodes: { nodeFrame: { frameId: number; time: number; deltaTime: number } }
  _animation: { stop(): void }
}

/** The 3D engine on a device of ours; it never draws onto a canvas of its own. */
export async function createEngine(device: GPUDevice): Promise<WebGPURenderer> {
  // The engine takes over the handler of errors that nobody else catches.
  const { onuncapturederror } = device
  const canvas = new OffscreenCanvas(1, 1) as unknown as HTMLCanvasElement
  const engine = new WebGPURenderer({ device, canvas, alpha: true })
  await engine.init()
  device.onuncapturederror = onuncapturederror
  internalsOf(engine)._animation.stop()
  engine.outputColorSpace = LinearSRGBColorSpace
  engine.toneMapping = NoToneMapping
  engine.setClearColor(0x000000, 0)
  return engine
}

/** The GPU texture behind one of the engine's; null before it is first drawn into. */
export function engineTextureOf(engine: WebGPURenderer, texture: Texture): GPUTexture | null {
  return internalsOf(engine).backend.get(texture).texture ?? null
}

/** What the engine works out once a frame, shadows among it, follows the composition's clock. */
export function advanceSceneClock(engine: WebGPURenderer, frame: number, fps: number): void {
  const { nodeFrame } = internalsOf(engine)._nodes
  nodeFrame.frameId++
  nodeFrame.time = frame / fps
  nodeFrame.deltaTime = 1 / fps
}

/** A material of the engine's loaders in the form that takes lights of its own; a new one each time. */
export function nodeMaterialOf(engine: WebGPURenderer, material: Material): NodeMaterial {
  const library = engine.library as { fromMaterial(material: Material): NodeMaterial }
  // The engine hands on the colour objects themselves.
  return library.fromMaterial(material.clone())
}

/** Opaque materials are compiled without their opacity. */
export function setTransparent(material: Material, transparent: boolean): void {
  if (material.transparent === transparent) return
  material.transparent = transparent
  material.needsUpdate = true
}

/** With a texture for each name. */
export function createSceneTarget(
  width: number,
  height: number,
  samples: number,
  names: readonly string[] = ['output'],
): RenderTarget {
  const options = { type: HalfFloatType, samples, generateMipmaps: false, count: names.length }
  const target = new RenderTarget(width, height, options)
  for (const [index, texture] of target.textures.entries()) texture.name = names[index]!
  return target
}

function internalsOf(engine: WebGPURenderer): EngineInternals {
  return engine as unknown as EngineInternals
}
