import type { Rect } from '@/base/geometry'

/** Covers the target with two triangles; `uv` runs from (0, 0) at the top left, `position` counts pixels. */
export const FULL_SCREEN_WGSL = /* wgsl */ `
struct VertexOutput {
  @builtin(position) position: vec4f,
  @location(0) uv: vec2f,
}

@vertex fn vertexMain(@builtin(vertex_index) index: u32) -> VertexOutput {
  const corners = array<vec2f, 6>(
    vec2f(0, 0), vec2f(1, 0), vec2f(0, 1), vec2f(0, 1), vec2f(1, 0), vec2f(1, 1),
  );
  let uv = corners[index];
  return VertexOutput(vec4f(uv.x * 2.0 - 1.0, 1.0 - uv.y * 2.0, 0, 1), uv);
}
`

export type PassBinding =
  | 'texture'
  /** Of any float format, to be read texel by texel. */
  | 'data-texture'
  | 'array-texture'
  | 'external-texture'
  | 'sampler'
  | 'uniform'
  | 'storage'

const BINDING_LAYOUTS: Record<PassBinding, Omit<GPUBindGroupLayoutEntry, 'binding' | 'visibility'>> = {
  texture: { texture: {} },
  'data-texture': { texture: { sampleType: 'unfilterable-float' } },
  'array-texture': { texture: { viewDimension: '2d-array' } },
  'external-texture': { externalTexture: {} },
  sampler: { sampler: {} },
  uniform: { buffer: {} },
  storage: { buffer: { type: 'read-only-storage' } },
}

export interface FullScreenPass {
  pipeline: GPURenderPipeline
  layout: GPUBindGroupLayout
}

export interface PassDescription {
  label: string
  /** Holds `FULL_SCREEN_WGSL`. */
  code: string
  /** `fragmentMain` when left out. */
  entryPoint?: string
  /** Counted from 0. */
  bindings: readonly PassBinding[]
  format: GPUTextureFormat
  blend?: GPUBlendState
  constants?: Record<string, number>
}

interface CompiledCode {
  module: GPUShaderModule
  passes: Map<string, FullScreenPass>
}

const compiledCodes = new WeakMap<GPUDevice, Map<string, CompiledCode>>()

/** Compiles when first asked for, once for all renders on the device: it takes longer than many a picture. */
export function fullScreenPass(device: GPUDevice, description: PassDescription): FullScreenPass {
  const { module, passes } = compiledCode(device, description)
  const key = JSON.stringify({ ...description, code: undefined })
  let pass = passes.get(key)
  if (!pass) {
    pass = compilePass(device, module, description)
    passes.set(key, pass)
  }
  return pass
}

function compiledCode(device: GPUDevice, { label, code }: PassDescription): CompiledCode {
  let codes = compiledCodes.get(device)
  if (!codes) {
    codes = new Map()
    compiledCodes.set(device, codes)
  }
  let compiled = codes.get(code)
  if (!compiled) {
    compiled = { module: device.createShaderModule({ label, code }), passes: new Map() }
    codes.set(code, compiled)
  }
  return compiled
}

function compilePass(device: GPUDevice, module: GPUShaderModule, pass: PassDescription): FullScreenPass {
  const { label, entryPoint = 'fragmentMain', format, blend, constants } = pass
  const layout = device.createBindGroupLayout({
    label: `${label}-layout`,
    entries: pass.bindings.map((kind, binding) => ({
      binding,
      visibility: GPUShaderStage.FRAGMENT,
      ...BINDING_LAYOUTS[kind],
    })),
  })
  const pipeline = device.createRenderPipeline({
    label,
    layout: device.createPipelineLayout({ label, bindGroupLayouts: [layout] }),
    vertex: { module, entryPoint: 'vertexMain' },
    fragment: { module, entryPoint, targets: [{ format, blend }], constants },
  })
  return { pipeline, layout }
}

export function createUniformBuffer(device: GPUDevice, label: string, size: number): GPUBuffer {
  return device.createBuffer({ label, size, usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST })
}

export function bindPass(
  device: GPUDevice,
  pass: FullScreenPass,
  resources: readonly GPUBindingResource[],
): GPUBindGroup {
  return device.createBindGroup({
    layout: pass.layout,
    entries: resources.map((resource, binding) => ({ binding, resource })),
  })
}

export function encodeFullScreen(
  encoder: GPUCommandEncoder,
  view: GPUTextureView,
  pipeline: GPURenderPipeline,
  bindGroup: GPUBindGroup,
  loadOp: GPULoadOp = 'clear',
  /** Nothing is drawn outside it. */
  part?: Rect,
  /** Transparent when left out. */
  clearValue?: GPUColor,
): void {
  const pass = encoder.beginRenderPass({ colorAttachments: [{ view, loadOp, clearValue, storeOp: 'store' }] })
  if (part) pass.setScissorRect(part.x, part.y, part.width, part.height)
  pass.setPipeline(pipeline)
  pass.setBindGroup(0, bindGroup)
  pass.draw(6)
  pass.end()
}

/** Draws onto a canvas and submits, together with what the encoder already holds. */
export function fullScreenDraw(
  device: GPUDevice,
  context: GPUCanvasContext,
  pipeline: GPURenderPipeline,
  bindGroup: GPUBindGroup,
  encoder = device.createCommandEncoder(),
): void {
  encodeFullScreen(encoder, context.getCurrentTexture().createView(), pipeline, bindGroup)
  device.queue.submit([encoder.finish()])
}
