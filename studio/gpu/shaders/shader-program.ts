/*
 * Builds the GPU objects of a compiled shader and encodes its steps. A shader without passes gets
 * two render pipelines on one layout and is bound by `shaderBindGroup`. One with passes becomes a
 * graph of steps, each with its own layout, which are bound by `shaderPassBindGroup` and encoded
 * by `encodeShaderPass`. Layouts and bind groups come from the same binding lists, so their
 * entries agree. Work may be split into tiles, and `tileDispatch` turns a tile into workgroups for
 * the compute steps.
 */
import { createUniformBuffer } from '../full-screen'
import type {
  ShaderBinding,
  ShaderFrame,
  ShaderProgramGraph,
  ShaderProgramStep,
  ShaderStep,
  ShaderTile,
} from './records'
import { BINDING } from './shader-bindings'

const FLAG_BYTES = 16
/**
 * Four 32-bit integers: the two of the origin and two zeros.
 */
const DISPATCH_BYTES = 16

/**
 * The storage format has to match the textures of the passes, and it is the one that
 * `createProgramGraph` gives render steps before the final one.
 */
const BINDING_LAYOUTS: Record<
  ShaderBinding['kind'],
  Omit<GPUBindGroupLayoutEntry, 'binding' | 'visibility'>
> = {
  sampler: { sampler: {} },
  texture: { texture: {} },
  uniform: { buffer: {} },
  'storage-texture': { storageTexture: { format: 'rgba16float' } },
  storage: { buffer: { type: 'storage' } },
}

/** What a program without passes reads; a transition has two pictures, others their layer alone. */
interface ShaderResources {
  sampler: GPUSampler
  pictures: readonly GPUTextureView[]
  uniforms: GPUBuffer
  inputs: readonly GPUTextureView[]
  inputSamplers: readonly GPUSampler[]
  /**
   * Needed as soon as the bindings list a storage buffer, as `shaderBindGroup` relies on it then.
   */
  discards?: GPUBuffer
}

/** Rejects when the device refuses a pipeline. */
export async function createShaderPipelines(
  device: GPUDevice,
  module: GPUShaderModule,
  bindings: readonly ShaderBinding[],
  label: string,
): Promise<{ pipeline: GPURenderPipeline; probe: GPURenderPipeline; layout: GPUBindGroupLayout }> {
  const layout = createLayout(device, bindings, GPUShaderStage.FRAGMENT, `${label}-layout`)
  // Both share the layout, so one bind group serves either. The probe's entry writes a second
  // target next to the picture.
  const [pipeline, probe] = await Promise.all([
    createRenderPipeline(device, module, layout, 'fx_main', ['rgba8unorm'], label),
    createRenderPipeline(device, module, layout, 'fx_probe', ['rgba8unorm', 'rgba8unorm'], label),
  ])
  return { pipeline, probe, layout }
}

/** The same for a shader with passes. */
export async function createProgramGraph(
  device: GPUDevice,
  module: GPUShaderModule,
  plan: readonly ShaderStep[],
  label: string,
): Promise<ShaderProgramGraph> {
  // The pipelines may be ready in any order, but the steps keep that of the plan. If one is
  // refused, the whole call rejects before the buffers are made.
  const steps = await Promise.all(
    plan.map(async (step): Promise<ShaderProgramStep> => {
      const { entry, kind, final, bindings } = step
      const stage = kind === 'compute' ? GPUShaderStage.COMPUTE : GPUShaderStage.FRAGMENT
      const layout = createLayout(device, bindings, stage, `${label}-${entry}`)
      if (kind === 'compute') {
        const compute = await device.createComputePipelineAsync({
          label: `${label}-${entry}`,
          layout: device.createPipelineLayout({ bindGroupLayouts: [layout] }),
          compute: { module, entryPoint: entry },
        })
        return { plan: step, layout, compute }
      }
      // Steps in between keep half floats, so values outside 0 to 1 survive until the final one
      // writes 8 bits a channel.
      const format = final ? 'rgba8unorm' : 'rgba16float'
      const render = await createRenderPipeline(device, module, layout, entry, [format], label)
      return { plan: step, layout, render }
    }),
  )
  // One buffer for all steps. It can be written by copies and copied out, as a storage buffer
  // can't be mapped for reading itself.
  const flags = device.createBuffer({
    label: `${label}-flags`,
    size: FLAG_BYTES,
    usage: GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_SRC | GPUBufferUsage.COPY_DST,
  })
  // The origin 0, 0 suits a frame that is drawn undivided; tiles need buffers of their own origin.
  return { steps, flags, dispatch: createDispatchBuffer(device, [0, 0]) }
}

/** Names the first region that a compute step covers. */
export function createDispatchBuffer(device: GPUDevice, origin: readonly [number, number]): GPUBuffer {
  const buffer = createUniformBuffer(device, 'shader-dispatch', DISPATCH_BYTES)
  device.queue.writeBuffer(buffer, 0, new Uint32Array([...origin, 0, 0]))
  return buffer
}

/**
 * The samplers keep the order of the inputs, as a binding finds its own by the input's index.
 */
export function createInputSamplers(
  device: GPUDevice,
  inputs: readonly { filter: 'linear' | 'nearest'; wrap: 'clamp' | 'repeat' | 'mirror' }[],
): GPUSampler[] {
  const modes = { clamp: 'clamp-to-edge', repeat: 'repeat', mirror: 'mirror-repeat' } as const
  return inputs.map(({ filter, wrap }) =>
    device.createSampler({
      magFilter: filter,
      minFilter: filter,
      addressModeU: modes[wrap],
      addressModeV: modes[wrap],
    }),
  )
}

export function shaderBindGroup(
  device: GPUDevice,
  layout: GPUBindGroupLayout,
  bindings: readonly ShaderBinding[],
  resources: ShaderResources,
): GPUBindGroup {
  const { sampler, pictures, uniforms, inputs, inputSamplers, discards } = resources
  const resourceOf = ({ binding, kind, input }: ShaderBinding): GPUBindingResource => {
    if (kind === 'uniform') return { buffer: uniforms }
    if (kind === 'storage') return { buffer: discards! }
    if (kind === 'sampler') return input === undefined ? sampler : inputSamplers[input]!
    // Pictures are found by their distance from the first picture's binding, so a transition's two
    // must have neighbouring numbers in the order of `pictures`.
    return input === undefined ? pictures[binding - BINDING.source]! : inputs[input]!
  }
  return device.createBindGroup({
    layout,
    entries: bindings.map((entry) => ({ binding: entry.binding, resource: resourceOf(entry) })),
  })
}

export function shaderPassBindGroup(
  device: GPUDevice,
  graph: ShaderProgramGraph,
  { plan, layout }: ShaderProgramStep,
  frame: ShaderFrame,
  passTextures: readonly GPUTexture[],
  dispatch: GPUBuffer,
): GPUBindGroup {
  const resourceOf = ({ binding, kind, input, pass }: ShaderBinding): GPUBindingResource => {
    // The target and the dispatch are told by their number before the kinds are looked at; by kind
    // alone, a uniform would be taken for that of the frame.
    if (binding === BINDING.target) return passTextures[plan.pass]!.createView()
    if (binding === BINDING.dispatch) return { buffer: dispatch }
    if (kind === 'storage') return { buffer: graph.flags }
    if (kind === 'uniform') return { buffer: frame.uniforms }
    if (kind === 'sampler') return input === undefined ? frame.sampler : frame.inputSamplers[input]!
    // A texture belongs to an earlier pass, to an input or, with neither index set, to the layer
    // itself.
    if (pass !== undefined) return passTextures[pass]!.createView()
    return input === undefined ? frame.source : frame.inputs[input]!
  }
  return device.createBindGroup({
    layout,
    entries: plan.bindings.map((entry) => ({ binding: entry.binding, resource: resourceOf(entry) })),
  })
}

/** One step on a part of the frame; `dispatchCount` are the workgroups of a compute step. */
export function encodeShaderPass(
  encoder: GPUCommandEncoder,
  step: ShaderProgramStep,
  bindGroup: GPUBindGroup,
  frame: ShaderFrame,
  passTextures: readonly GPUTexture[],
  tile: ShaderTile,
  clear: boolean,
  dispatchCount: readonly [number, number] = [0, 0],
): void {
  const { plan } = step
  const target = plan.final ? frame.output : passTextures[plan.pass]!.createView()
  if (step.compute) {
    // A compute pass can't clear a texture, so an empty render pass does it first.
    if (clear) beginTarget(encoder, target, true).end()
    // A tile in which no region begins has nothing to run. The default count ends here too, so a
    // caller must pass one for a compute step.
    if (dispatchCount.includes(0)) return
    const pass = encoder.beginComputePass()
    pass.setPipeline(step.compute)
    pass.setBindGroup(0, bindGroup)
    pass.dispatchWorkgroups(...dispatchCount)
    pass.end()
    return
  }
  // Clearing affects the whole target and not just the tile, so it must be asked for with the
  // first tile alone, or the earlier ones are wiped.
  const pass = beginTarget(encoder, target, clear)
  const { x, y, width, height } = plan.final ? tile : scaledTile(tile, plan.scale)
  // An empty tile still opens and closes its pass, so that a clear asked for takes place.
  if (width > 0 && height > 0) {
    pass.setPipeline(step.render)
    pass.setBindGroup(0, bindGroup)
    // The draw isn't shaped to the tile; this is what keeps it from touching the neighbours.
    pass.setScissorRect(x, y, width, height)
    pass.draw(3)
  }
  pass.end()
}

/** Neighbouring tiles share their edges at every scale, so that no texel is left out or drawn twice. */
function scaledTile({ x, y, width, height }: ShaderTile, scale: number): ShaderTile {
  // Both edges are rounded up alike. At scale 0.5, a tile from 0 to 5 gets the texels 0 to 2 and
  // the next, from 5 to 10, gets 3 and 4.
  const [left, top] = [Math.ceil(x * scale), Math.ceil(y * scale)]
  return {
    x: left,
    y: top,
    width: Math.ceil((x + width) * scale) - left,
    height: Math.ceil((y + height) * scale) - top,
  }
}

/** The workgroups of a compute step whose regions begin within a tile. */
export function tileDispatch(
  { scale, region }: ShaderStep,
  tile: ShaderTile,
): { origin: [number, number]; count: [number, number] } {
  const { x, y, width, height } = scaledTile(tile, scale)
  const [columns, rows] = region
  // Counted in regions, not texels. With regions 8 wide, a tile from 0 to 20 at full scale has
  // origin 0 and count 3, for those at 0, 8 and 16; the next, from 20 to 40, has origin 3 and
  // count 2. A tile smaller than a region may get 0.
  const origin: [number, number] = [Math.ceil(x / columns), Math.ceil(y / rows)]
  return {
    origin,
    count: [Math.ceil((x + width) / columns) - origin[0], Math.ceil((y + height) / rows) - origin[1]],
  }
}

/**
 * No clear value is given, so clearing leaves transparent black.
 */
function beginTarget(encoder: GPUCommandEncoder, view: GPUTextureView, clear: boolean): GPURenderPassEncoder {
  const loadOp = clear ? 'clear' : 'load'
  return encoder.beginRenderPass({ colorAttachments: [{ view, loadOp, storeOp: 'store' }] })
}

function createLayout(
  device: GPUDevice,
  bindings: readonly ShaderBinding[],
  visibility: GPUShaderStageFlags,
  label: string,
): GPUBindGroupLayout {
  return device.createBindGroupLayout({
    label,
    entries: bindings.map(({ binding, kind }) => ({ binding, visibility, ...BINDING_LAYOUTS[kind] })),
  })
}

/**
 * The formats must fit what the entry point writes, in order. The promise rejects when the
 * pipeline can't be made, which the callers pass on.
 */
function createRenderPipeline(
  device: GPUDevice,
  module: GPUShaderModule,
  layout: GPUBindGroupLayout,
  entryPoint: string,
  formats: readonly GPUTextureFormat[],
  label: string,
): Promise<GPURenderPipeline> {
  return device.createRenderPipelineAsync({
    label: `${label}-${entryPoint}`,
    layout: device.createPipelineLayout({ bindGroupLayouts: [layout] }),
    vertex: { module, entryPoint: 'fx_vertex' },
    fragment: { module, entryPoint, targets: formats.map((format) => ({ format })) },
  })
}
