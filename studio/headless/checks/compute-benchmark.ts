/*
 * Measures what shader effects cost on this machine. It opens a device and an effects pipeline
 * with the benchmark shaders registered, then takes each timed shader through admission and a
 * series of timed draws. The heavy shader comes last and is drawn only if admission finds it
 * ready. Device loss is gathered in a shared object along the way and reported at the end. The
 * opening, drawing and report helpers are exported for use by other checks too.
 */
import type { CustomShaderDefinition, EffectValues } from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import { EffectsPipeline } from '@/effects/pipeline'
import type { CompiledShader, ShaderReport } from '@/gpu/records'
import { getCustomShader, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { heavyShader, timedShaders } from './benchmark-shaders'
import { noiseStripeCanvas } from './pixel-sort-check'
import { timeFrames } from './shader-benchmark'
import { watchedDevice } from './shader-checks'

interface Benchmark {
  device: GPUDevice
  effects: EffectsPipeline
  /**
   * Read `text` from this object when it is needed; a copy taken early would miss a later loss.
   */
  loss: { text: string | null }
  shaderOf(definition: CustomShaderDefinition): CompiledShader
  close(): void
}

const AMOUNT = 0.6

/** What effects cost here that work pixel by pixel, those that work in groups, and a shader near the limit. */
export async function computeEffectBenchmark(request: {
  width: number
  height: number
  frames: number
}): Promise<{
  /** By the effect's id. */
  frameMs: Record<string, number>
  computeRatio: number
  heavy: { state: string; detail: string; frames: number[]; strikes: number }
  lost: string | null
}> {
  const { width, height, frames } = request
  const bench = await openBenchmark([...timedShaders, heavyShader])
  const { device, loss } = bench
  const admission = ShaderAdmission.forDevice(device)
  const picture = noiseStripeCanvas(width, height)
  // Asks for the same size and mode as the draws that follow, so the answer applies to them.
  const admit = (definition: CustomShaderDefinition) =>
    admission.admit(bench.shaderOf(definition), width, height, 'export')
  try {
    const frameMs: Record<string, number> = {}
    for (const definition of timedShaders) {
      await admit(definition)
      const draw = () => drawBenchmarkEffect(bench, definition, picture, { amount: AMOUNT })
      frameMs[definition.id] = (await timeFrames(device, frames, draw)).median
    }
    // The order of the list matters: the blur by pixel comes first, the blur by group second.
    // Times of 4 ms and 2 ms give a ratio of 0.5.
    const [first, second] = timedShaders

    const report = await admit(heavyShader)
    const heavyFrames: number[] = []
    // A software renderer gets a single frame, as this shader is slow by design; a shader that was
    // not admitted gets none.
    const heavyCount = report.state === 'ready' ? (admission.software ? 1 : 4) : 0
    for (let frame = 0; frame < heavyCount; frame++) {
      const startedAt = performance.now()
      drawBenchmarkEffect(bench, heavyShader, picture, { amount: AMOUNT })
      // Drawing merely hands work to the GPU, so without this wait the time would leave out most
      // of the cost.
      await device.queue.onSubmittedWorkDone()
      heavyFrames.push(Math.round(performance.now() - startedAt))
    }
    // Asked for after the heavy frames, so that strikes they caused are counted. Without a
    // drawable program the count is 0.
    const program = admission.drawable(bench.shaderOf(heavyShader), width, height, 'export')
    const { state } = report
    const heavy = { state, detail: admissionReportLine(report), frames: heavyFrames }
    return {
      frameMs,
      computeRatio: frameMs[second.id]! / frameMs[first.id]!,
      heavy: { ...heavy, strikes: program?.strikes ?? 0 },
      lost: loss.text,
    }
  } finally {
    bench.close()
  }
}

/**
 * The shaders are registered before the pipeline is created and looked up by id later. They
 * replace the whole registered set, and closing empties it, so two benchmarks must not be open at
 * once.
 */
export async function openBenchmark(shaders: readonly CustomShaderDefinition[]): Promise<Benchmark> {
  const { device, loss } = await watchedDevice()
  syncCustomShaders([...shaders])
  const effects = await EffectsPipeline.create()
  if (!effects) throw new Error('No WebGPU device')
  effects.setShaderMode('export')
  return {
    device,
    effects,
    loss,
    shaderOf: ({ id }) => getCustomShader(id)!,
    close() {
      effects.destroy()
      syncCustomShaders([])
    },
  }
}

export function drawBenchmarkEffect(
  { effects }: Benchmark,
  { id, name }: CustomShaderDefinition,
  picture: OffscreenCanvas,
  params: EffectValues,
): OffscreenCanvas | null {
  // The time is fixed at 0, so repeated frames ask for the same picture.
  const effect = { id, name, type: effectTypeOfShader(id), enabled: true, timeSeconds: 0, params } as const
  return effects.applyEffectsToCanvas(picture, [effect])
}

export function admissionReportLine(report: ShaderReport): string {
  const { state, code, message, issues, warnings, predictedMs, probe } = report
  // The first error that has a line number; errors without one are left to the message.
  const fault = issues.find(({ severity, line }) => severity === 'error' && line)
  const steps = probe.map(({ pixels, ms }) => `${pixels}px ${ms.toFixed(1)}ms`).join(', ')
  const parts = [
    ...[state, code, message, fault && `line ${fault.line}:${fault.column}`, warnings.join(',')],
    predictedMs !== undefined && `${Math.round(predictedMs)} ms predicted`,
    steps && `probe ${steps}`,
  ]
  // Drops the parts that are absent or empty, which gives a line such as `ready; 3 ms predicted;
  // probe 64px 0.2ms`.
  return parts.filter(Boolean).join('; ')
}
