/*
 * Draws one custom shader as a step of an effect chain. It first settles whether the shader can
 * draw, then submits the chain's commands so far, and last hands over to the pass graph or to the
 * tiled single draw. Both of those submit encoders of their own, so the caller must go on with the
 * encoder found in `encoder.current` afterwards.
 */
import type { EffectValues } from '@/document/records'
import type { CompiledShader } from '../records'
import { CustomShaderError } from './custom-shader-error'
import { drawShaderTiles, requireDrawableShader, runShaderProgram, type ShaderDraw } from './draw-program'
import type { RenderMode } from './records'
import { ShaderAdmission } from './shader-admission'
import { shaderBindings } from './shader-bindings'
import { firstUnboundInput } from './shader-inputs'
import { shaderBindGroup } from './shader-program'

/**
 * The caller fills `uniforms` before the call; nothing here writes to that buffer.
 */
interface CustomShaderPass {
  device: GPUDevice
  /** Its encoder is submitted, and a fresh one put in its place. */
  encoder: { current: GPUCommandEncoder }
  definition: CompiledShader
  effect: { id: string; params: EffectValues }
  /** Both hold straight colour in 8 bits. */
  input: GPUTextureView
  output: GPUTextureView
  width: number
  height: number
  sampler: GPUSampler
  uniforms: GPUBuffer
  /** One for each input of the shader. */
  inputViews: GPUTextureView[]
  mode: RenderMode
}

/** One step of an effect chain. False when the shader can't draw now; in an export that throws. */
export function encodeCustomShaderPass(pass: CustomShaderPass): boolean {
  const { device, encoder, definition, effect, width, height, mode } = pass
  const { custom } = definition
  const unbound = firstUnboundInput(custom, effect.params)
  if (unbound !== undefined) {
    // A preview leaves the step out, before any work was submitted.
    if (mode === 'preview') return false
    const message = `${custom.name} needs a layer for its input "${unbound}".`
    throw new CustomShaderError('input_not_bound', message, custom)
  }
  const engine = ShaderAdmission.forDevice(device)
  const program = requireDrawableShader(engine, definition, width, height, mode)
  if (!program) return false

  // Earlier steps may still be recorded here and not submitted. They must reach the queue before
  // the tiles, which would otherwise read an input that isn't drawn yet.
  device.queue.submit([encoder.current.finish()])
  // A finished encoder can't record again. The caller finds the new one even if the draw below
  // returns false.
  encoder.current = device.createCommandEncoder()
  const draw: ShaderDraw = {
    device,
    engine,
    program,
    width,
    height,
    shader: definition,
    use: effect.id,
    values: effect.params,
  }
  const { sampler, uniforms, input, output, inputViews: inputs } = pass
  const { inputSamplers, discards } = program
  if (program.graph) {
    const frame = { sampler, source: input, inputs, inputSamplers, uniforms, output, width, height }
    return runShaderProgram(draw, program.graph, frame)
  }
  // The discard counter is bound just when the program has one, so that the entries match its
  // layout.
  const bindings = shaderBindings(custom.kind, inputs.length, discards !== undefined)
  const resources = { sampler, pictures: [input], uniforms, inputs, inputSamplers, discards }
  const bindGroup = shaderBindGroup(device, program.layout, bindings, resources)
  return drawShaderTiles(draw, program.pipeline, bindGroup, output)
}
