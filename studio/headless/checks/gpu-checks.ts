/*
 * Tries one GPU device in three ways: an effect has to leave colour on a canvas, a watchdog has to
 * pass quick work and refuse slow work, and a pixel sort has to order noisy stripes. The
 * watchdog's work is a compute shader whose length follows a number of turns, measured first on
 * the GPU at hand so that the budget fits its speed. The steps wait for each other, and the
 * benchmark is closed even when one throws.
 */
import type { EffectsPipeline } from '@/effects/pipeline'
import type { ShaderIssue } from '@/gpu/records'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { ShaderWatchdog } from '@/gpu/shaders/shader-watchdog'
import { pixelSort } from './benchmark-shaders'
import { admissionReportLine, drawBenchmarkEffect, openBenchmark } from './compute-benchmark'
import { copyOf, pixelsOf } from './picture-measures'
import { noiseStripeCanvas, pixelSortCheck } from './pixel-sort-check'
import { drawTestScene } from './test-scene'

export interface CheckResult {
  name: string
  ok: boolean
  /** What was seen. */
  detail: string
}

type Verdict = 'ok' | 'slow' | 'lost'
/**
 * Refused means that the work was not submitted at all.
 */
type GuardVerdict = Verdict | 'refused'

const MAX_SHADER_LENGTH = 262_144
const DRAW_TRIES = 10
const WATCHDOG_TRIES = 3
const TRY_AGAIN_MS = 1000
const SORTED_SIZE = { width: 512, height: 48 }
const INVERT = {
  id: 'check',
  type: 'gpu-invert',
  name: '',
  enabled: true,
  timeSeconds: 0,
  params: {},
} as const
/**
 * Every turn builds on the value before it and the result is stored, so the loop has an effect
 * that must be kept. The count comes from a uniform and is unknown when the shader is compiled.
 * The 64 numbers of the result take the 256 bytes of its buffer.
 */
const SPIN_WGSL = /* wgsl */ `
@group(0) @binding(0) var<uniform> turns: vec4u;
@group(0) @binding(1) var<storage, read_write> result: array<u32, 64>;

@compute @workgroup_size(1) fn main() {
  var value = turns.x;
  for (var turn = 0u; turn < turns.x; turn++) { value = (value ^ turn) * 1664525u + 1013904223u; }
  result[0] = value;
}
`

/** Whether this GPU draws, sorts and is stopped in time, as the studio's effects and shaders need it. */
export async function gpuSelfChecks(): Promise<CheckResult[]> {
  const bench = await openBenchmark([pixelSort])
  try {
    const { device, effects } = bench
    // A failure here doesn't end the run; it is returned beside the other results.
    const draws = await gpuDrawsCheck(effects, drawTestScene({ width: 64, height: 36 }))
    const { module, issues } = await compileGuardedShader(device, SPIN_WGSL, 'spin')
    // Without the module there is nothing for the watchdog to time, so the whole run fails, not
    // just one check.
    if (!module) throw new Error(issues[0]?.message)
    const watched = await watchdogChecks(device, module)

    const { low, high } = { low: 0.25, high: 0.8 }
    const report = await ShaderAdmission.forDevice(device).admit(
      bench.shaderOf(pixelSort),
      SORTED_SIZE.width,
      SORTED_SIZE.height,
      'export',
    )
    const stripes = noiseStripeCanvas(SORTED_SIZE.width, SORTED_SIZE.height)
    // If nothing was drawn, the unsorted stripes themselves go into the check.
    const sorted = copyOf(drawBenchmarkEffect(bench, pixelSort, stripes, { low, high }) ?? stripes)
    const { width, height } = SORTED_SIZE
    const order = pixelSortCheck(pixelsOf(stripes), pixelsOf(sorted), width, height, low, high)
    // The verdict still comes from the order of the pixels; the admission only replaces the detail
    // when the shader wasn't ready.
    const detail = report.state === 'ready' ? order.detail : admissionReportLine(report)
    return [draws, ...watched, { ...order, name: 'compute: pixel sort', detail }]
  } finally {
    bench.close()
  }
}

async function compileGuardedShader(
  device: GPUDevice,
  code: string,
  label = 'guarded-shader',
): Promise<{ ok: boolean; issues: Omit<ShaderIssue, 'code'>[]; module: GPUShaderModule | null }> {
  // Checked before the device is given anything to compile.
  if (code.length > MAX_SHADER_LENGTH) {
    const issue = { severity: 'error', message: 'The shader is too long.', line: 0, column: 0 } as const
    return { ok: false, issues: [issue], module: null }
  }
  device.pushErrorScope('validation')
  const module = device.createShaderModule({ label, code })
  // Both calls are made before anything is awaited, so the error scope closes right after this one
  // module was created and catches no errors of later work.
  const [{ messages }, refusal] = await Promise.all([module.getCompilationInfo(), device.popErrorScope()])
  const issues = messages.map(({ type, message, lineNum: line, linePos: column }) => {
    // Plain information counts as a warning too.
    const severity = type === 'error' ? ('error' as const) : ('warning' as const)
    return { severity, message, line, column }
  })
  const hasError = issues.some(({ severity }) => severity === 'error')
  // The refusal is added only when the compiler reported no error itself, so one mistake isn't
  // listed twice.
  if (refusal && !hasError) issues.push({ severity: 'error', message: refusal.message, line: 0, column: 0 })
  const ok = !hasError && !refusal
  return { ok, issues, module: ok ? module : null }
}

/** Lets no work run again that once took longer than its budget. */
class GpuWatchdog {
  private readonly watch: ShaderWatchdog
  /**
   * Entries are never removed, so a refusal lasts as long as this watchdog.
   */
  private readonly refusals = new Map<string, Verdict>()

  constructor(
    device: GPUDevice,
    readonly budgetMs: number,
  ) {
    this.watch = new ShaderWatchdog(device, budgetMs, () => {})
  }

  /**
   * The refusal is noted only after the work was observed, so calls with the same key have to wait
   * for each other.
   */
  async guard(key: string, submit: () => void): Promise<GuardVerdict> {
    if (this.refusals.has(key)) return 'refused'
    submit()
    const { verdict } = await this.watch.observe(key)
    if (verdict !== 'ok') this.refusals.set(key, verdict)
    return verdict
  }
}

async function watchdogChecks(device: GPUDevice, module: GPUShaderModule): Promise<CheckResult[]> {
  const runner = spinComputeRunner(device, module)
  try {
    // This time is thrown away, so that the cost of the first run doesn't count towards the
    // calibration.
    await runner.timed(1)
    const calibration = Math.max(0.1, await runner.timed(1_000_000))
    // With a calibration of 2 ms the budget is 20 ms, and the slow work gets 1,000,000 * 10 * 20 /
    // 2 = 100 million turns, which should take about 200 ms, ten times the budget.
    const budget = Math.max(20, 4 * calibration)
    const slowTurns = (1_000_000 * 10 * budget) / calibration
    const watchdog = new GpuWatchdog(device, budget)
    // Whoever else uses the GPU can hold up the quick work, or the calibration, and then slow work ends too soon.
    let quick: GuardVerdict = 'slow'
    for (let run = 0; run < WATCHDOG_TRIES && quick === 'slow'; run++) {
      // Each try has its own key, because a key once found slow would be refused.
      quick = await watchdog.guard(`fast ${run}`, () => runner.submit(100_000))
    }
    let slow: GuardVerdict = 'ok'
    for (let run = 0; run < WATCHDOG_TRIES && slow === 'ok'; run++) {
      // Each further try has ten times the turns, up to a cap that still fits an unsigned 32-bit
      // number. The key can stay the same, since the loop goes on only after an ok, which leaves
      // no refusal.
      const turns = Math.min(4_000_000_000, Math.round(slowTurns * 10 ** run))
      slow = await watchdog.guard('slow', () => runner.submit(turns))
    }
    await device.queue.onSubmittedWorkDone()
    // A single turn would be quick, so a refusal can only come from what was remembered about the
    // key.
    const again = await watchdog.guard('slow', () => runner.submit(1))
    const times = `budget ${budget.toFixed(1)} ms, calibration ${calibration.toFixed(2)} ms`
    return [
      { name: 'shader: watchdog passes quick work', ok: quick === 'ok', detail: `${quick}; ${times}` },
      {
        name: 'shader: watchdog refuses slow work',
        ok: slow === 'slow' && again === 'refused',
        detail: `${slow}, then ${again}`,
      },
    ]
  } finally {
    runner.destroy()
  }
}

/** Work that takes as long as the number of its turns. */
function spinComputeRunner(device: GPUDevice, module: GPUShaderModule) {
  const pipeline = device.createComputePipeline({ layout: 'auto', compute: { module, entryPoint: 'main' } })
  const turns = device.createBuffer({ size: 16, usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST })
  const result = device.createBuffer({ size: 256, usage: GPUBufferUsage.STORAGE })
  // The binding numbers come from the order of the list, so the turns must stay first, as in the
  // shader.
  const bindGroup = device.createBindGroup({
    layout: pipeline.getBindGroupLayout(0),
    entries: [turns, result].map((buffer, binding) => ({ binding, resource: { buffer } })),
  })
  const submit = (count: number) => {
    // The write is queued ahead of the submit, so each run sees its own count.
    device.queue.writeBuffer(turns, 0, new Uint32Array([count, 0, 0, 0]))
    const encoder = device.createCommandEncoder({ label: 'spin' })
    const pass = encoder.beginComputePass()
    pass.setPipeline(pipeline)
    pass.setBindGroup(0, bindGroup)
    pass.dispatchWorkgroups(1)
    pass.end()
    device.queue.submit([encoder.finish()])
  }
  return {
    submit,
    async timed(count: number): Promise<number> {
      const startedAt = performance.now()
      submit(count)
      // Waits for everything submitted to this queue so far, so other work on the device adds to
      // the time.
      await device.queue.onSubmittedWorkDone()
      return performance.now() - startedAt
    },
    destroy() {
      turns.destroy()
      result.destroy()
    },
  }
}

async function gpuDrawsCheck(effects: EffectsPipeline, picture: OffscreenCanvas): Promise<CheckResult> {
  // Also counts the tries: one entry for each.
  const seen: string[] = []
  let ok = false
  while (!ok && seen.length < DRAW_TRIES) {
    if (seen.length > 0) await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS))
    const startedAt = performance.now()
    const drawn = effects.applyEffectsToCanvas(picture, [INVERT])
    // Alpha is left out, so an opaque black canvas still counts as blank.
    ok = drawn !== null && pixelsOf(copyOf(drawn)).some((value, at) => at % 4 < 3 && value > 0)
    seen.push(`${ok ? 'drawn' : 'blank'} in ${Math.round(performance.now() - startedAt)} ms`)
  }
  return { name: 'compute: GPU draws before the cases', ok, detail: seen.join(', ') }
}
