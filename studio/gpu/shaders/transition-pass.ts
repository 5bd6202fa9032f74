/*
 * Draws one frame of a transition with a compiled shader. It asks for a drawable program, packs
 * the frame's values into a uniform buffer made for this call, binds both pictures and leaves the
 * drawing to `drawShaderTiles`, whose result it returns.
 */
import type { EffectValues } from '@/document/records'
import { createUniformBuffer } from '../full-screen'
import type { CompiledShader } from '../records'
import type { ShaderTransitionFrame } from '../transitions/shader-transitions'
import { drawShaderTiles, requireDrawableShader } from './draw-program'
import { ShaderAdmission } from './shader-admission'
import { shaderBindings } from './shader-bindings'
import { shaderBindGroup } from './shader-program'

/** Mixes both sides by a project's shader. False when it can't draw now; in an export that throws. */
export function drawShaderTransition(shader: CompiledShader, frame: ShaderTransitionFrame): boolean {
  const { device, from, to, output, width, height, progress, colorSpace, mode } = frame
  const engine = ShaderAdmission.forDevice(device)
  const program = requireDrawableShader(engine, shader, width, height, mode)
  // A program with a graph isn't drawn here; false tells the caller that nothing has reached the
  // output.
  if (!program || program.graph) return false

  // The frame's own progress and colour space come last, so stored values of the same names can't
  // replace them.
  const values: EffectValues = {
    ...plainValues(frame.values),
    fxProgress: progress,
    fxColorSpace: colorSpace,
  }
  const time = typeof values.fxTime === 'number' ? values.fxTime : 0
  const packed = shader.packUniforms(values, width, height, time)
  const uniforms = createUniformBuffer(device, `${shader.id}-uniforms`, packed.byteLength)
  device.queue.writeBuffer(uniforms, 0, packed)
  const { pipeline, layout, discards } = program
  // The bindings must match the program's layout, so the one for discards is asked for only when
  // the program has it.
  const bindGroup = shaderBindGroup(device, layout, shaderBindings('transition', 0, discards !== undefined), {
    sampler: device.createSampler({ magFilter: 'linear', minFilter: 'linear' }),
    pictures: [from, to],
    uniforms,
    inputs: [],
    inputSamplers: [],
    discards,
  })
  const draw = { device, engine, program, shader, use: shader.id, values, width, height }
  const didDraw = drawShaderTiles(draw, pipeline, bindGroup, output)
  uniforms.destroy()
  return didDraw
}

function plainValues(values: ShaderTransitionFrame['values']): EffectValues {
  // Anything but numbers, booleans and strings is dropped before packing.
  const isPlain = (value: unknown) => ['number', 'boolean', 'string'].includes(typeof value)
  return Object.fromEntries(Object.entries(values).filter(([, value]) => isPlain(value))) as EffectValues
}
