/*
 * Draws a shader without passes once into two targets, the picture and a map of marks, and reads
 * back what the GPU did. The marks and the count of discarded pixels together show whether the
 * whole frame was drawn; only then is the picture judged. The probe waits for the watch to be idle
 * before it submits, and its textures and buffers are destroyed however it ends.
 */
import type { EffectValues } from '@/document/records'
import type { CompiledShader } from '../records'
import { createProbeUniforms } from './probe-graph'
import { findPictureFaults, makeProbePicture } from './probe-pictures'
import type { PlainProgram, ShaderProgram, ShaderVerdict, ShaderWatch } from './records'
import { shaderBindings } from './shader-bindings'
import { shaderBindGroup } from './shader-program'
import { copyTexture, createReadBuffer, readBuffer, readTexels } from './texture-readback'

const TEXEL_BYTES = 4
const COUNTER_BYTES = 4
/** A share of the pixels may be brighter than their alpha. */
const OVERBRIGHT_SHARE = 0.01

interface SinglePassProbe {
  device: GPUDevice
  watch: ShaderWatch
  shader: CompiledShader
  /**
   * Narrowed to the programs without passes, so `layout` is there and `graph` is not.
   */
  program: Extract<ShaderProgram, PlainProgram>
  pipeline: GPURenderPipeline
  values: EffectValues
  width: number
  height: number
  /** Looks at the picture too. */
  readback: boolean
}

/** Draws a shader without passes once over synthetic pictures. */
export async function probeSinglePass(probe: SinglePassProbe): Promise<{
  result: ShaderVerdict
  warnings: string[]
  /** The GPU left the work out. */
  dropped: boolean
}> {
  const { device, watch, shader, program, pipeline, width, height } = probe
  const { kind, inputs, wrapped, hash } = shader.custom
  const isTransition = kind === 'transition'
  const pictureCount = isTransition ? 2 : 1
  // The layer comes first, or both sides of a transition, then the inputs. The slices at
  // `pictureCount` below depend on this order.
  const pictures = Array.from({ length: pictureCount + inputs.length }, (_, index) =>
    makeProbePicture(device, width, height, index),
  )
  const views = pictures.map(({ texture }) => texture.createView())
  // The order in the attachments decides what the shader writes where: location 0 is the picture,
  // location 1 the marks.
  const [output, flags] = [createTarget(device, width, height), createTarget(device, width, height)]
  const uniforms = createProbeUniforms(device, shader, probe.values, width, height)
  const bindGroup = shaderBindGroup(
    device,
    program.layout,
    shaderBindings(kind, inputs.length, wrapped.discards),
    {
      sampler: device.createSampler({ magFilter: 'linear', minFilter: 'linear' }),
      pictures: views.slice(0, pictureCount),
      inputs: views.slice(pictureCount),
      inputSamplers: program.inputSamplers,
      uniforms,
      discards: program.discards,
    },
  )
  const encoder = device.createCommandEncoder({ label: 'shader-probe' })
  // The counter belongs to the program and outlasts this probe, so old counts must go before the
  // pass adds new ones.
  if (program.discards) encoder.clearBuffer(program.discards)
  // Without a clear value the targets start as transparent black, so a pixel that never ran keeps
  // alpha 0 in the marks.
  const pass = encoder.beginRenderPass({
    colorAttachments: [output, flags].map((texture) => ({
      view: texture.createView(),
      loadOp: 'clear',
      storeOp: 'store',
    })),
  })
  pass.setPipeline(pipeline)
  pass.setBindGroup(0, bindGroup)
  pass.draw(3)
  pass.end()
  // The marks come first because they are always needed; without readback `drawn` below is
  // undefined.
  const copied = probe.readback ? [flags, output] : [flags]
  const copies = copied.map((texture) => copyTexture(device, encoder, texture, TEXEL_BYTES))
  // Created even when nothing is discarded: WebGPU fills new buffers with zeros, so the count then
  // reads as 0.
  const discarded = createReadBuffer(device, COUNTER_BYTES)
  if (program.discards) encoder.copyBufferToBuffer(program.discards, 0, discarded, 0, COUNTER_BYTES)
  try {
    await watch.idle()
    device.queue.submit([encoder.finish()])
    const result = await watch.observe(hash)
    if (result.verdict !== 'ok') return { result, warnings: [], dropped: false }
    const [marks, drawn] = await Promise.all(copies.map(readTexels))
    const [discardCount = 0] = new Uint32Array((await readBuffer(discarded)).buffer)
    const { ran, exhausted, overbright } = countFlags(marks!)
    // A discarded pixel leaves no mark and is counted apart. At 64x64, 4000 marks and 96 discards
    // make up the 4096 pixels; one fewer means that work was left out.
    if (ran + discardCount < width * height) return { result, warnings: [], dropped: true }
    if (!drawn) return { result, warnings: [], dropped: false }
    const sources = pictures.slice(0, pictureCount).map(({ pixels }) => pixels)
    const warnings = findPictureFaults(kind, drawn, sources)
    if (overbright > width * height * OVERBRIGHT_SHARE) warnings.push('output_not_premultiplied')
    if (exhausted > 0) warnings.push('loop_budget_exhausted')
    return { result, warnings, dropped: false }
  } finally {
    for (const texture of [output, flags, ...pictures.map((picture) => picture.texture)]) texture.destroy()
    for (const buffer of [uniforms, discarded, ...copies.map((copy) => copy.buffer)]) buffer.destroy()
  }
}

/** Each pixel that ran marks its alpha, red when its loops were stopped, green when it outshines its alpha. */
function countFlags(marks: Uint8Array): { ran: number; exhausted: number; overbright: number } {
  const counts = { ran: 0, exhausted: 0, overbright: 0 }
  // Four bytes a pixel. The middle of the byte range parts a mark of 1, stored as 255, from none,
  // stored as 0.
  for (let at = 0; at < marks.length; at += 4) {
    if (marks[at]! > 127) counts.exhausted++
    if (marks[at + 1]! > 127) counts.overbright++
    if (marks[at + 3]! > 127) counts.ran++
  }
  return counts
}

function createTarget(device: GPUDevice, width: number, height: number): GPUTexture {
  // Drawn into by the pass, then copied out for reading.
  const usage = GPUTextureUsage.RENDER_ATTACHMENT | GPUTextureUsage.COPY_SRC
  return device.createTexture({
    label: 'shader-probe-output',
    size: [width, height],
    format: 'rgba8unorm',
    usage,
  })
}
