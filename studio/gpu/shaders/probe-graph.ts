/*
 * Runs a shader with passes over synthetic pictures and turns the verdict, the flag words and the
 * texels read back into warnings. The first run gives the verdict; where the order is to be
 * checked, a second one runs the halves of each compute step swapped, and the texels of both are
 * compared. Both runs share the frame, the textures and the graph's flag buffer, so they must
 * follow one another and the flags are zeroed before each. Pictures, targets and uniforms last for
 * the whole probe, dispatch and read buffers for one run.
 */
import { firstOf } from '@/base/known-entries'
import type { EffectValues } from '@/document/records'
import { createUniformBuffer } from '../full-screen'
import type { CompiledShader } from '../records'
import { createPassTextures } from './pass-textures'
import type { ShaderFrame, ShaderProgramGraph, ShaderVerdict, ShaderWatch } from './records'
import { createDispatchBuffer, encodeShaderPass, shaderPassBindGroup, tileDispatch } from './shader-program'
import { copyTexture, createReadBuffer, readBuffer, readTexels, type TextureCopy } from './texture-readback'

/** Where the uniform block tells the generated code to write its flags. */
const PROBE_FLAG_BYTE = 36
const FLAG_BYTES = 16
const OUTPUT_TEXEL_BYTES = 4
const PASS_TEXEL_BYTES = 8

interface GraphProbe {
  device: GPUDevice
  graph: ShaderProgramGraph
  watch: ShaderWatch
  width: number
  height: number
  shader: CompiledShader
  inputSamplers: readonly GPUSampler[]
  values: EffectValues
  readback: boolean
  /** Runs again with the workgroups in another order and compares what the compute passes wrote. */
  checksOrder: boolean
  /** Picture 0 is the layer, those after it the inputs; `rgba8unorm`. */
  makePicture(index: number): { texture: GPUTexture; pixels: Uint8Array }
  /** Both in rows without padding. */
  outputWarnings(output: Uint8Array, source: Uint8Array): string[]
}

interface GraphProbeResult {
  result: ShaderVerdict
  warnings: string[]
  /** The compute pass whose texture depends on the order of its workgroups. */
  nondeterministic?: string
  /** The order was compared. */
  checked: boolean
  /** The GPU left the work out. */
  dropped: boolean
}

/**
 * Without an `ok` verdict the flags and output are null and the passes empty. Output and passes
 * are missing too when the run was asked not to read.
 */
interface ProbeRun {
  result: ShaderVerdict
  flags: Uint32Array | null
  output: Uint8Array | null
  passes: { name: string; texels: Uint8Array }[]
}

/** Draws a shader with passes once over synthetic pictures, and tells how long it took and what came of it. */
export async function probeProgramGraph(probe: GraphProbe): Promise<GraphProbeResult> {
  const { device, graph, width, height, shader, readback, checksOrder } = probe
  // `map` calls `makePicture` detached from the probe, so an implementation cannot rely on `this`.
  const pictures = [0, ...shader.custom.inputs.map((_, index) => index + 1)].map(probe.makePicture)
  const output = device.createTexture({
    label: 'shader-probe-output',
    size: [width, height],
    format: 'rgba8unorm',
    usage: GPUTextureUsage.RENDER_ATTACHMENT | GPUTextureUsage.COPY_SRC,
  })
  const passTextures = createPassTextures(device, graph, width, height)
  const uniforms = createProbeUniforms(device, shader, probe.values, width, height)
  const views = pictures.map(({ texture }) => texture.createView())
  const frame: ShaderFrame = {
    width,
    height,
    uniforms,
    inputs: views.slice(1),
    inputSamplers: probe.inputSamplers,
    sampler: device.createSampler({ magFilter: 'linear', minFilter: 'linear' }),
    source: firstOf(views),
    output: output.createView(),
  }
  const run = (split: boolean, reads: boolean) =>
    runGraph(probe, frame, { output, passTextures }, split, reads)
  const done = { warnings: [], checked: false, dropped: false }
  try {
    // The order check needs the first run's pass texels, so it forces a readback even when no
    // warnings are wanted.
    const first = await run(false, readback || checksOrder)
    if (first.result.verdict !== 'ok') return { ...done, result: first.result }
    const [exhausted = 0, overbright = 0, finished = 0] = first.flags ?? []
    // The final step sets the third word, so a zero there means that the work was left out, even
    // though the verdict was `ok`.
    if (finished === 0) return { ...done, result: first.result, dropped: true }
    const warnings =
      readback && first.output ? probe.outputWarnings(first.output, firstOf(pictures).pixels) : []
    // More than one pixel in a hundred must be too bright: at 64x64 the limit is 40.96, so 41
    // pixels warn and 40 do not.
    if (readback && overbright > (width * height) / 100) warnings.push('output_not_premultiplied')
    if (readback && exhausted !== 0) warnings.push('loop_budget_exhausted')
    if (!checksOrder) return { ...done, result: first.result, warnings }

    const second = await run(true, true)
    if (second.result.verdict === 'lost') return { ...done, result: second.result, warnings }
    // A second run that was only slow brought no texels to compare. The first verdict stands and
    // `checked` stays false.
    if (second.result.verdict !== 'ok') return { ...done, result: first.result, warnings }
    // Both runs list their passes from the same steps, so equal indexes mean the same pass. The
    // earliest difference is the one reported, as later passes may differ merely because they read
    // its texture.
    const differing = first.passes.find(
      ({ texels }, index) => !hasSameBytes(texels, second.passes[index]!.texels),
    )
    return { ...done, result: first.result, warnings, checked: true, nondeterministic: differing?.name }
  } finally {
    for (const { texture } of pictures) texture.destroy()
    for (const texture of [output, ...passTextures]) texture.destroy()
    uniforms.destroy()
  }
}

async function runGraph(
  { device, graph, watch, shader }: GraphProbe,
  frame: ShaderFrame,
  targets: { output: GPUTexture; passTextures: readonly GPUTexture[] },
  split: boolean,
  reads: boolean,
): Promise<ProbeRun> {
  const { passTextures, output } = targets
  // The queue carries out this write before the commands submitted below. Without it the second
  // run would still see the flags of the first.
  device.queue.writeBuffer(graph.flags, 0, new Uint32Array(FLAG_BYTES / 4))
  const encoder = device.createCommandEncoder({ label: 'shader-probe' })
  const dispatches = encodeProbeGraph(device, encoder, graph, frame, passTextures, split)
  // Encoded after the passes in the same encoder, so the copies hold what this run wrote.
  const copies = reads ? readbackProgram(device, encoder, graph, output, passTextures) : null
  const flags = createReadBuffer(device, FLAG_BYTES)
  encoder.copyBufferToBuffer(graph.flags, 0, flags, 0, FLAG_BYTES)
  try {
    await watch.idle()
    device.queue.submit([encoder.finish()])
    // Nothing is awaited between submitting and observing, so no other code on this thread can
    // submit work in between.
    const result = await watch.observe(shader.custom.hash)
    if (result.verdict !== 'ok') return { result, flags: null, output: null, passes: [] }
    const [outputTexels, ...passTexels] = await Promise.all((copies ?? []).map(readTexels))
    // The output is the first copy, so the texels of pass `index` belong to the copy at `index +
    // 1`.
    return {
      result,
      flags: new Uint32Array((await readBuffer(flags)).buffer),
      output: outputTexels ?? null,
      passes: passTexels.map((texels, index) => ({ name: copies![index + 1]!.name, texels })),
    }
  } finally {
    // The dispatch buffers must outlive the submission, which would be invalid if it used a
    // destroyed buffer.
    for (const buffer of [flags, ...dispatches, ...(copies ?? []).map((copy) => copy.buffer)])
      buffer.destroy()
  }
}

/** Every step over the whole frame. Split, the later half of a compute step's workgroups runs first. */
function encodeProbeGraph(
  device: GPUDevice,
  encoder: GPUCommandEncoder,
  graph: ShaderProgramGraph,
  frame: ShaderFrame,
  passTextures: readonly GPUTexture[],
  split: boolean,
): GPUBuffer[] {
  const { width, height } = frame
  const whole = { x: 0, y: 0, width, height }
  return graph.steps.flatMap((step) => {
    const { kind } = step.plan
    const { count } = tileDispatch(step.plan, whole)
    const runs = kind === 'compute' && split ? reversedHalves(count) : [{ origin: [0, 0] as const, count }]
    return runs.map(({ origin, count }, index) => {
      // Each run has a dispatch buffer of its own. The commands execute only after submission, so
      // a single buffer rewritten here would give both halves the last origin.
      const dispatch = createDispatchBuffer(device, origin)
      const bindGroup = shaderPassBindGroup(device, graph, step, frame, passTextures, dispatch)
      encodeShaderPass(encoder, step, bindGroup, frame, passTextures, whole, index === 0, count)
      return dispatch
    })
  })
}

type Workgroups = readonly [columns: number, rows: number]

/**
 * Splits along the rows where there are several, otherwise along the columns. A count of [8, 5]
 * gives [8, 2] from row 3, then [8, 3] from row 0. A single workgroup gives an empty first run,
 * and its order cannot change.
 */
function reversedHalves([columns, rows]: Workgroups): { origin: Workgroups; count: Workgroups }[] {
  if (rows > 1) {
    const half = Math.ceil(rows / 2)
    return [
      { origin: [0, half], count: [columns, rows - half] },
      { origin: [0, 0], count: [columns, half] },
    ]
  }
  const half = Math.ceil(columns / 2)
  return [
    { origin: [half, 0], count: [columns - half, rows] },
    { origin: [0, 0], count: [half, rows] },
  ]
}

/** The output first, then what each compute pass wrote. */
function readbackProgram(
  device: GPUDevice,
  encoder: GPUCommandEncoder,
  graph: ShaderProgramGraph,
  output: GPUTexture,
  passTextures: readonly GPUTexture[],
): (TextureCopy & { name: string })[] {
  // Fragment passes are left out, so the texture is found by the pass number and not by the place
  // in this list.
  const computed = graph.steps.filter(({ plan }) => plan.kind === 'compute')
  return [
    { name: '', ...copyTexture(device, encoder, output, OUTPUT_TEXEL_BYTES) },
    ...computed.map(({ plan: { name, pass } }) => ({
      name,
      ...copyTexture(device, encoder, passTextures[pass]!, PASS_TEXEL_BYTES),
    })),
  ]
}

/** A transition is tried half-way. */
export function createProbeUniforms(
  device: GPUDevice,
  shader: CompiledShader,
  values: EffectValues,
  width: number,
  height: number,
): GPUBuffer {
  const packed = shader.packUniforms({ ...values, fxProgress: 0.5 }, width, height, 0)
  // Set after packing, so that the flag wins over what the packer put there. The offset counts
  // from the start of the underlying buffer, and the value is little-endian, as the GPU reads it.
  new DataView(packed.buffer).setUint32(PROBE_FLAG_BYTE, 1, true)
  const buffer = createUniformBuffer(device, 'shader-probe-uniforms', packed.byteLength)
  device.queue.writeBuffer(buffer, 0, packed)
  return buffer
}

function hasSameBytes(first: Uint8Array, second: Uint8Array): boolean {
  // Only the length of the first is walked, which is enough here because both are copies of one
  // texture.
  return first.every((byte, index) => byte === second[index])
}
