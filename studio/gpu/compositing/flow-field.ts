/*
 * Measures with compute shaders how things move between two pictures, and works out from that the
 * motion at a moment between them. Measuring turns both pictures into grey pyramids, then runs one
 * plan of steps for each direction; the flow passes to and fro between two scratch buffers until
 * the result is copied into the caller's pair. Projecting reads that pair together with the grey
 * pyramids still held here, so the pictures must have been made grey at the same size before.
 * Scratch buffers are kept for one size at a time.
 */
import type { Size } from '@/base/geometry'
import { createUniformBuffer } from '../full-screen'
import {
  type FlowStep,
  flowPyramidLevels,
  type PyramidLevel,
  planFlowSteps,
  planGraySteps,
  pyramidTexelCount,
} from './flow-plan'
import { FLOW_PROJECTION_WGSL, FLOW_WGSL } from './optical-flow-shader'

/** How far apart the uniforms of two steps must lie. */
const SLOT_BYTES = 256
/**
 * A plan for 512 by 512 texels has 6 levels and thus 6 * 6 + 1 = 37 steps, so the buffer need not
 * grow for it.
 */
const MIN_SLOTS = 64
/**
 * Eight words, two floats and an integer fill 44 bytes; the other 4 round the block up to a
 * multiple of 16.
 */
const STEP_BYTES = 48
const PROJECTION_BYTES = 32
const FILL_PASSES = 8
const GRAY_FLATNESS = 0.0002
const MAX_MOVE = 1.5

/** The motion between two pictures, in texels of the working size, row by row. */
export interface FlowPair extends Size {
  forward: GPUBuffer
  backward: GPUBuffer
}

interface FlowWork extends Size {
  levels: PyramidLevel[]
  /**
   * One 32-bit value a texel: all levels of the first picture, then all levels of the second.
   */
  gray: GPUBuffer
  ping: GPUBuffer
  pong: GPUBuffer
  keys: GPUBuffer
  projected: [GPUBuffer, GPUBuffer]
}

/**
 * The place of an entry in its list becomes its binding number, so the lists below, the resources
 * given to `dispatch` and the bindings in the shader must keep the same order.
 */
type Entry = Omit<GPUBindGroupLayoutEntry, 'binding' | 'visibility'>
const READ: Entry = { buffer: { type: 'read-only-storage' } }
const WRITE: Entry = { buffer: { type: 'storage' } }

/** Measures motion with compute passes, coarse to fine. */
export class FlowField {
  private readonly sampler: GPUSampler
  private readonly flow: ComputeProgram
  private readonly projection: ComputeProgram
  private readonly projectionUniforms: GPUBuffer
  private stepUniforms: GPUBuffer | null = null
  private work: FlowWork | null = null

  constructor(private readonly device: GPUDevice) {
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
    this.flow = new ComputeProgram(device, 'optical-flow', FLOW_WGSL, [
      { buffer: {} },
      WRITE,
      READ,
      WRITE,
      { texture: {} },
      { sampler: {} },
    ])
    this.projection = new ComputeProgram(device, 'optical-flow-project', FLOW_PROJECTION_WGSL, [
      { buffer: {} },
      READ,
      READ,
      READ,
      WRITE,
      READ,
      WRITE,
    ])
    this.projectionUniforms = createUniformBuffer(device, 'optical-flow-projection', 2 * SLOT_BYTES)
  }

  /**
   * The caller owns both buffers; `destroy` leaves them alone. The 8 bytes a texel match the
   * scratch buffers that `measure` copies from.
   */
  createPair({ width, height }: Size): FlowPair {
    const create = (label: string) => this.createBuffer(label, width * height * 8)
    return {
      width,
      height,
      forward: create('optical-flow-forward'),
      backward: create('optical-flow-backward'),
    }
  }

  measure(pictures: readonly [GPUTexture, GPUTexture], pair: FlowPair): void {
    const work = this.measureGray(pictures, pair)
    this.encode(planFlowSteps(work.levels, 'forward'), work, pictures, pair.forward)
    this.encode(planFlowSteps(work.levels, 'backward'), work, pictures, pair.backward)
  }

  /** What a later projection compares the pictures by. */
  measureGray(pictures: readonly [GPUTexture, GPUTexture], size: Size): FlowWork {
    const work = this.workFor(size)
    this.encode(planGraySteps(work.levels), work, pictures)
    return work
  }

  /** The motion through each texel at a time from 0 to 1; the next call overwrites it. */
  project(pair: FlowPair, time: number): GPUBuffer {
    // The grey pyramids are filled only if the last measuring had this size; for any other size
    // the work is made anew, with zeroed buffers.
    const work = this.workFor(pair)
    const texels = pair.width * pair.height
    const block = new DataView(new ArrayBuffer(2 * SLOT_BYTES))
    for (const slot of [0, 1]) {
      const words = [pair.width, pair.height, pyramidTexelCount(work.levels), texels]
      for (const [index, word] of words.entries()) block.setUint32(slot * SLOT_BYTES + index * 4, word, true)
      block.setFloat32(slot * SLOT_BYTES + 16, time, true)
      // The two slots differ in this float alone. All passes are recorded before the one
      // submission, so the last fill pass needs a slot of its own to see a 1 here.
      block.setFloat32(slot * SLOT_BYTES + 20, slot, true)
    }
    this.device.queue.writeBuffer(this.projectionUniforms, 0, block)

    const encoder = this.device.createCommandEncoder({ label: 'optical-flow-project' })
    let [read, write] = work.projected
    const run = (entryPoint: string, items: number, slot: 0 | 1 = 0) => {
      const uniforms = { buffer: this.projectionUniforms, offset: slot * SLOT_BYTES, size: PROJECTION_BYTES }
      const buffers = [work.gray, pair.forward, pair.backward, work.keys, read, write]
      const resources = [uniforms, ...buffers.map((buffer) => ({ buffer }))]
      // One workgroup for every 64 items, rounded up so that the remainder is covered too.
      this.projection.dispatch(encoder, entryPoint, resources, Math.ceil(items / 64))
    }
    run('clearMain', texels)
    run('splatMain', texels * 2)
    run('resolveMain', texels)
    // Each pass reads what the one before wrote. The swap comes before the run, so after the loop
    // `write` is still the buffer written last.
    for (let pass = 1; pass <= FILL_PASSES; pass++) {
      ;[read, write] = [write, read]
      run('fillMain', texels, pass === FILL_PASSES ? 1 : 0)
    }
    this.device.queue.submit([encoder.finish()])
    // It belongs to the work, so besides the next projection, a call with another size or
    // `destroy` ends its use.
    return write
  }

  destroy(): void {
    this.releaseWork()
    this.stepUniforms?.destroy()
    this.projectionUniforms.destroy()
  }

  /** Runs a plan as one submission; the flow that its last step wrote ends in the target. */
  private encode(
    steps: readonly FlowStep[],
    work: FlowWork,
    pictures: readonly [GPUTexture, GPUTexture],
    target?: GPUBuffer,
  ): void {
    // Writes and submissions keep their order on the queue, so the next plan can overwrite the
    // same uniforms without disturbing this one.
    const uniforms = this.writeSteps(steps)
    const encoder = this.device.createCommandEncoder({ label: 'optical-flow' })
    let [read, write] = [work.pong, work.ping]
    for (const [index, { entryPoint, level, picture }] of steps.entries()) {
      const resources = [
        { buffer: uniforms, offset: index * SLOT_BYTES, size: STEP_BYTES },
        { buffer: work.gray },
        { buffer: read },
        { buffer: write },
        pictures[picture ?? 0].createView(),
        this.sampler,
      ]
      this.flow.dispatch(
        encoder,
        entryPoint,
        resources,
        Math.ceil(level.width / 8),
        Math.ceil(level.height / 8),
      )
      // The gray steps leave the flow buffers as they are; a swap after them would break the
      // chain. After any other step the fresh flow becomes the input of the next, as one buffer
      // can't be bound for reading and writing in the same dispatch.
      if (entryPoint !== 'grayMain' && entryPoint !== 'downMain') [read, write] = [write, read]
    }
    // The last swap has made the newest flow `read`. With 19 steps that is `ping`, after an odd
    // number of swaps.
    if (target) encoder.copyBufferToBuffer(read, 0, target, 0, target.size)
    this.device.queue.submit([encoder.finish()])
  }

  private writeSteps(steps: readonly FlowStep[]): GPUBuffer {
    const size = Math.max(MIN_SLOTS, steps.length) * SLOT_BYTES
    if (!this.stepUniforms || this.stepUniforms.size < size) {
      // Work already submitted still completes with the old buffer.
      this.stepUniforms?.destroy()
      this.stepUniforms = createUniformBuffer(this.device, 'optical-flow-params', size)
    }
    const block = new DataView(new ArrayBuffer(steps.length * SLOT_BYTES))
    for (const [index, step] of steps.entries()) {
      const start = index * SLOT_BYTES
      // The words fill bytes 0 to 31, so the floats behind them start at 32; a ninth parameter
      // would be overwritten.
      for (const [word, value] of step.parameters.entries()) block.setUint32(start + word * 4, value, true)
      block.setFloat32(start + 32, GRAY_FLATNESS, true)
      block.setFloat32(start + 36, MAX_MOVE, true)
      block.setInt32(start + 40, step.searchRadius ?? 0, true)
    }
    this.device.queue.writeBuffer(this.stepUniforms, 0, block)
    return this.stepUniforms
  }

  private workFor({ width, height }: Size): FlowWork {
    // Pairs of the same size share the work, so measuring another pair replaces the grey pyramids
    // that a projection reads.
    if (this.work?.width === width && this.work.height === height) return this.work
    this.releaseWork()
    const levels = flowPyramidLevels(width, height)
    // For 101 by 50 texels this is 40400 bytes, while the pyramid of 6663 texels takes 53304 for
    // both pictures.
    const flowBytes = width * height * 8
    this.work = {
      width,
      height,
      levels,
      gray: this.createBuffer('optical-flow-gray', pyramidTexelCount(levels) * 2 * 4),
      ping: this.createBuffer('optical-flow-ping', flowBytes),
      pong: this.createBuffer('optical-flow-pong', flowBytes),
      keys: this.createBuffer('optical-flow-keys', width * height * 4),
      projected: [
        this.createBuffer('optical-flow-projected-a', flowBytes),
        this.createBuffer('optical-flow-projected-b', flowBytes),
      ],
    }
    return this.work
  }

  private releaseWork(): void {
    if (!this.work) return
    const { gray, ping, pong, keys, projected } = this.work
    for (const buffer of [gray, ping, pong, keys, ...projected]) buffer.destroy()
    this.work = null
  }

  private createBuffer(label: string, size: number): GPUBuffer {
    const { STORAGE, COPY_SRC, COPY_DST } = GPUBufferUsage
    return this.device.createBuffer({ label, size, usage: STORAGE | COPY_SRC | COPY_DST })
  }
}

/** The entry points of one shader over the same bindings; each compiles on first use. */
class ComputeProgram {
  private readonly module: GPUShaderModule
  private readonly layout: GPUBindGroupLayout
  private readonly pipelines = new Map<string, GPUComputePipeline>()

  constructor(
    private readonly device: GPUDevice,
    private readonly label: string,
    code: string,
    entries: readonly Entry[],
  ) {
    this.module = device.createShaderModule({ label, code })
    // An explicit layout lets one bind group shape serve every entry point; a layout derived from
    // each shader function would drop the bindings it doesn't use.
    this.layout = device.createBindGroupLayout({
      label: `${label}-layout`,
      entries: entries.map((entry, binding) => ({ binding, visibility: GPUShaderStage.COMPUTE, ...entry })),
    })
  }

  dispatch(
    encoder: GPUCommandEncoder,
    entryPoint: string,
    resources: readonly GPUBindingResource[],
    columns: number,
    rows = 1,
  ): void {
    const pass = encoder.beginComputePass()
    pass.setPipeline(this.pipeline(entryPoint))
    const entries = resources.map((resource, binding) => ({ binding, resource }))
    pass.setBindGroup(0, this.device.createBindGroup({ layout: this.layout, entries }))
    pass.dispatchWorkgroups(columns, rows)
    pass.end()
  }

  private pipeline(entryPoint: string): GPUComputePipeline {
    // Compiling is costly, so a pipeline is kept under its entry point for as long as the program
    // lives.
    let pipeline = this.pipelines.get(entryPoint)
    if (!pipeline) {
      pipeline = this.device.createComputePipeline({
        label: `${this.label}-${entryPoint}`,
        layout: this.device.createPipelineLayout({ bindGroupLayouts: [this.layout] }),
        compute: { module: this.module, entryPoint },
      })
      this.pipelines.set(entryPoint, pipeline)
    }
    return pipeline
  }
}
