/*
 * Builds the GPU pipelines for the catalogue's looks and keeps them for as long as their device
 * lives. A caller asks get on each frame and receives nothing until the background compile has put
 * the pipeline into the ready map; compile returns a promise for those who want to wait. One
 * shader module serves all outputs of a look, because the outputs differ only in target format and
 * override constants.
 */
import { createLogger } from '@/base/logger'
import type { TransitionShaderRecord } from './look-record'
import { LOOK_PRELUDE_WGSL } from './look-wgsl'
import { transitionShaders } from './shader-catalogue'

/** What a look draws into: 8-bit colour, or linear light that ends at display white or goes on above it. */
export type LookOutput = 'display' | 'linear' | 'hdr'

/**
 * The format has to match the texture drawn into. The shader clamps colour to maxLight times
 * alpha, so only hdr lets light above 1 through.
 */
const OUTPUTS: Record<LookOutput, { format: GPUTextureFormat; maxLight: number }> = {
  display: { format: 'rgba8unorm', maxLight: 1 },
  linear: { format: 'rgba16float', maxLight: 1 },
  hdr: { format: 'rgba16float', maxLight: 64 },
}

const logger = createLogger('TransitionPipeline')
/**
 * Weak keys let a device be collected together with its pipelines.
 */
const looksByDevice = new WeakMap<GPUDevice, CompiledLooks>()

/** The pipelines of the catalogue on one device, each compiled in the background when it is first asked for. */
export class CompiledLooks {
  readonly layout: GPUBindGroupLayout
  /**
   * Keyed by look id alone; the two maps below are keyed by id and output, such as "cover:hdr".
   */
  private readonly modules = new Map<string, GPUShaderModule>()
  private readonly ready = new Map<string, GPURenderPipeline>()
  /**
   * Promises stay here after they settle, so a look that failed isn't compiled again on every
   * frame.
   */
  private readonly compiling = new Map<string, Promise<void>>()

  static forDevice(device: GPUDevice): CompiledLooks {
    const known = looksByDevice.get(device)
    if (known) return known
    const looks = new CompiledLooks(device)
    looksByDevice.set(device, looks)
    return looks
  }

  private constructor(private readonly device: GPUDevice) {
    const visibility = GPUShaderStage.FRAGMENT
    // One layout for all looks, so a bind group made for it fits any of their pipelines: sampler,
    // outgoing clip, incoming clip, the look's numbers and its parts.
    this.layout = device.createBindGroupLayout({
      label: 'transition-look-layout',
      entries: [
        { binding: 0, visibility, sampler: {} },
        { binding: 1, visibility, texture: {} },
        { binding: 2, visibility, texture: {} },
        { binding: 3, visibility, buffer: {} },
        { binding: 4, visibility, buffer: { type: 'read-only-storage' } },
      ],
    })
  }

  /** Undefined while it compiles, and for good when it can't. */
  get(id: string, output: LookOutput): GPURenderPipeline | undefined {
    const pipeline = this.ready.get(`${id}:${output}`)
    if (!pipeline) void this.compile(id, output)
    return pipeline
  }

  /** Settles once the look can be drawn or has failed. */
  compile(id: string, output: LookOutput): Promise<void> {
    const look = transitionShaders.get(id)
    // Nothing is stored for an unknown id, so a later call looks it up afresh.
    if (!look) return Promise.resolve()
    const key = `${id}:${output}`
    const running = this.compiling.get(key) ?? this.createPipeline(look, output, key)
    this.compiling.set(key, running)
    return running
  }

  private async createPipeline(look: TransitionShaderRecord, output: LookOutput, key: string): Promise<void> {
    const { format, maxLight } = OUTPUTS[output]
    // Covers the module as well as the pipeline, so a failure ends in a warning and the promise
    // still resolves. That matters because get drops the promise, and a rejection would go
    // unhandled.
    try {
      const module = this.moduleOf(look)
      const pipeline = await this.device.createRenderPipelineAsync({
        label: `transition-${key}-pipeline`,
        layout: this.device.createPipelineLayout({ bindGroupLayouts: [this.layout] }),
        vertex: { module, entryPoint: 'vertexMain' },
        fragment: {
          module,
          entryPoint: look.entryPoint,
          targets: [{ format }],
          constants: { TRANSITION_MAX_LIGHT: maxLight, IN_LINEAR_LIGHT: output === 'display' ? 0 : 1 },
        },
      })
      this.ready.set(key, pipeline)
    } catch (error) {
      logger.warn(`Failed to create pipeline for "${look.id}"`, error)
    }
  }

  private moduleOf(look: TransitionShaderRecord): GPUShaderModule {
    const known = this.modules.get(look.id)
    if (known) return known
    const module = this.device.createShaderModule({
      label: `transition-${look.id}`,
      code: `${LOOK_PRELUDE_WGSL}\n${look.shader}`,
    })
    this.modules.set(look.id, module)
    // Only reports and isn't waited for. The line numbers count from the start of the prelude, not
    // of the look's own shader.
    module.getCompilationInfo().then(
      ({ messages }) => {
        for (const { type, lineNum, linePos, message } of messages) {
          if (type === 'error') {
            logger.error(`Shader "${look.id}" error at line ${lineNum}:${linePos}: ${message}`)
          }
        }
      },
      () => undefined,
    )
    return module
  }
}
