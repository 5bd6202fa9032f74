/*
 * Decides for one device which custom shaders may draw, at what frame size and in which tiles. An
 * admission compiles the code, probes its cost and measures an envelope; the outcome stays in an
 * entry under the hash of the code. `drawable` answers from that entry at once and starts what is
 * missing, while `admit` waits for it. As frames are drawn, `frameRects` splits them, and
 * `observe` and `frameDrawn` feed the measured times back, so that slow work leads to a new probe.
 * Compilations and probes take turns in one queue, and quarantine and the loss breaker are laid
 * over a stored report when it is read.
 */
import { LruCache } from '@/base/lru-cache'
import type { EffectValues } from '@/document/records'
import { shadersDrawingAtLoss } from '../device'
import type { CompiledShader, ShaderReport } from '../records'
import { deviceLossBreaker } from './device-loss-breaker'
import { ShaderPassTexturePool } from './pass-textures'
import type {
  RenderMode,
  ShaderEngine,
  ShaderProgram,
  ShaderTile,
  ShaderValues,
  ShaderVerdict,
} from './records'
import { compileShader } from './shader-compile'
import { measureEnvelope } from './shader-envelope'
import { probeShader, type ShaderProbe, type ShaderProbeResult } from './shader-probe'
import { shaderQuarantine } from './shader-quarantine'
import {
  costPerPixel,
  errorReport,
  mergeSamples,
  newShaderReport,
  type ProbeSample,
  quarantinedReport,
  reportAtSize,
  tooSlowReport,
} from './shader-reports'
import { envelopeKey, newSchedule, scheduleOf, storeEnvelope, tileFrame } from './shader-schedule'
import { notifyShaderStatusChanged, setShaderReporter } from './shader-status'
import { ShaderWatchdog } from './shader-watchdog'

type CustomShader = CompiledShader['custom']

/**
 * What is known of one shader code on this device. Shaders with equal code but different names
 * share it, so the name in the stored report may be another shader's and is replaced on reading.
 */
interface AdmissionEntry {
  /** Whatever the frame size; when ready, its samples tell of each. */
  report: ShaderReport
  /** For the size that was asked for last. */
  sized?: ShaderReport
  /**
   * Stays when a probe refuses the shader, so that a later admission can probe again without
   * compiling.
   */
  program?: ShaderProgram
  probePipeline?: GPURenderPipeline
  /**
   * Set while an admission is queued or running: `admit` waits for it, and `drawable` starts no
   * second one.
   */
  admitting?: Promise<void>
  /**
   * The largest frame admitted so far; up to this size the stored samples are enough for a
   * verdict.
   */
  admittedPixels: number
  /** From this size on the GPU leaves work out. */
  refusedPixels: number
  /** When a compilation that failed for a passing reason is tried again; 0 when it isn't. */
  retryAt: number
  /**
   * Passing failures in a row; each one doubles the wait before the next attempt.
   */
  failures: number
}

interface FrameRequest {
  width: number
  height: number
  mode: RenderMode
}

/**
 * Given to the watchdog and, through it, to the measuring of envelopes, so that both judge by the
 * same time.
 */
const WATCHDOG_BUDGET_MS = 250
/** A processor that stands in for a graphics card is slow without being in danger. */
const SOFTWARE_BUDGET_MS = 10_000
const MAX_ENTRIES = 128
const CONFIRM_AFTER_MS = 100
const FORGIVEN_AFTER_FRAMES = 3
const FIRST_RETRY_MS = 1000
const LAST_RETRY_MS = 30_000
const MAX_ADAPTER_LENGTH = 200

/**
 * Weak, so that this map alone keeps no device alive, even though each admission refers to its
 * device.
 */
const admissions = new WeakMap<GPUDevice, ShaderAdmission>()

/** Lets custom shaders draw on one device once they were compiled, measured and found to keep their time. */
export class ShaderAdmission implements ShaderEngine {
  /**
   * The quarantine is kept by this text, so a stopped shader stays stopped on a new device of the
   * same adapter.
   */
  readonly adapter: string
  /** No graphics card draws, but the processor. */
  readonly software: boolean
  readonly graphTargets = new ShaderPassTexturePool()
  private readonly watch: ShaderWatchdog
  /** By hash: shaders of the same code share one. */
  private readonly entries = new LruCache<string, AdmissionEntry>({
    maxEntries: MAX_ENTRIES,
    // The textures of a program's passes belong to the pool, not to the entry, so they must be
    // given back when the entry leaves.
    onEvict: ({ program }) => program?.graph && this.graphTargets.release(program.graph),
  })
  /**
   * Set just while the compiler runs; a device lost in that time puts this shader under suspicion
   * instead of those that were drawing.
   */
  private compiling: CustomShader | null = null
  /** Compilations and measurements run one after another. */
  private queue: Promise<unknown> = Promise.resolve()

  /**
   * Private, so that `forDevice` can keep it to one admission per device: a second would bring its
   * own queue and watchdog, and work would no longer take turns.
   */
  private constructor(private readonly device: GPUDevice) {
    this.adapter = describeAdapter(device)
    this.software = /swiftshader|fallback/i.test(this.adapter)
    const budgetMs = this.software ? SOFTWARE_BUDGET_MS : WATCHDOG_BUDGET_MS
    this.watch = new ShaderWatchdog(device, budgetMs, (hashes, isLate) => void this.onLost(hashes, isLate))
  }

  static forDevice(device: GPUDevice): ShaderAdmission {
    const known = admissions.get(device)
    if (known) return known
    const admission = new ShaderAdmission(device)
    admissions.set(device, admission)
    // Only a newly made admission takes over the reporting of shader status; asking again for a
    // known device leaves the reporter as it is.
    setShaderReporter(admission)
    return admission
  }

  /**
   * Unlike `forDevice` it makes nothing, so that asking neither sets up a watchdog nor changes the
   * reporter.
   */
  static peek(device: GPUDevice): ShaderAdmission | undefined {
    return admissions.get(device)
  }

  get lost(): boolean {
    return this.lostWith !== null
  }

  /** The hashes of the shaders held responsible for the loss of the device; null while it lives. */
  get lostWith(): string[] | null {
    return this.watch.lostWith
  }

  /** Never rejects: a failure is a report in state `error`. */
  async admit(
    shader: CompiledShader,
    width: number,
    height: number,
    mode: RenderMode,
  ): Promise<ShaderReport> {
    const { custom } = shader
    const frame = { width, height, mode }
    const entry = this.entryOf(custom)
    // A loop, since several callers may wait for one admission, and the first to wake may start
    // another for a larger frame before the next one looks.
    while (entry.admitting) await entry.admitting
    // Looked at after the wait, because the device may have been lost meanwhile.
    if (this.lost) return errorReport(custom, 'device_lost', 'The graphics device was lost.')
    if (this.isOpen(entry, custom, frame)) await this.startAdmission(entry, shader, frame)
    return this.reportAt(entry, custom, frame)
  }

  /** Null until the shader may draw at this size; starts what is missing for that. */
  drawable(shader: CompiledShader, width: number, height: number, mode: RenderMode): ShaderProgram | null {
    if (this.lost) return null
    const { custom } = shader
    const frame = { width, height, mode }
    const entry = this.entryOf(custom)
    const { state } = this.reportAt(entry, custom, frame)
    // A size the samples call too slow is not tried again with each frame, and a failed
    // compilation rests until its time has come.
    const mayTry = state !== 'too_slow' && performance.now() >= entry.retryAt
    if (!entry.admitting && mayTry && this.isOpen(entry, custom, frame)) {
      void this.startAdmission(entry, shader, frame)
    }
    // A shader that is ready by its samples goes on drawing while a larger frame is still being
    // measured.
    return state === 'ready' ? (entry.program ?? null) : null
  }

  report(custom: CustomShader): ShaderReport | null {
    const entry = this.entries.get(custom.hash)
    if (!entry) return null
    const report = this.judge(entry, custom)
    if (report.state !== 'ready') return report
    // `frameRects` deletes a refusal before it sets it again, so the last one in the map is the
    // newest.
    const refusal = [...(entry.program?.refusals.values() ?? [])].at(-1)
    // The names come last because the sized report may have been made for another shader of the
    // same code.
    return refusal ? tooSlowReport(report, refusal) : { ...report, ...entry.sized, ...namesOf(custom) }
  }

  runAnyway({ custom }: CompiledShader): void {
    shaderQuarantine.lift(custom.hash, this.adapter)
    // Dropping the entry drops its program and samples, so the shader is compiled and probed
    // afresh and can be stopped again.
    this.entries.delete(custom.hash)
    notifyShaderStatusChanged()
  }

  /** Measures what the shader costs around these values, so that its frames can be split into safe tiles. */
  async prepareEnvelope(shader: CompiledShader, values: EffectValues): Promise<void> {
    const entry = this.entries.get(shader.custom.hash)
    const program = entry?.program
    if (!entry || !program) return
    const key = envelopeKey(program, values)
    if (program.envelopes.has(key)) return
    const running = program.preparing.get(key)
    // Frames keep asking while a measurement runs; they share it instead of queuing another for
    // the same key.
    if (running) return running
    const preparing = this.enqueue(() => this.measure(entry, program, shader, values))
      .then((report) => {
        // A report here means the shader was refused. Null means the envelope was stored, and the
        // entry keeps its report.
        if (report) entry.report = report
        notifyShaderStatusChanged()
      })
      .catch(() => {})
      .finally(() => program.preparing.delete(key))
    // Set in time: `finally` runs in a later microtask at the earliest, so it cannot remove the
    // key before it is there.
    program.preparing.set(key, preparing)
    return preparing
  }

  frameRects(
    program: ShaderProgram,
    shader: CompiledShader,
    use: string,
    width: number,
    height: number,
    values: ShaderValues,
  ): ShaderTile[] | null {
    // Not awaited: this frame is split by what is known now, and the new envelope serves later
    // ones.
    void this.prepareEnvelope(shader, values as EffectValues)
    const schedule = scheduleOf(program, use)
    const tiles = tileFrame(program, schedule, values, width, height)
    if (tiles && schedule.pastLimit(tiles)) this.reprobe(program, shader, values as EffectValues)
    const wasRefused = program.refusals.delete(use)
    if (!tiles) program.refusals.set(use, describeRefusal(shader.custom, width, height))
    // Tells of a change only, from refused to drawn or back. A shader refused in frame after frame
    // sends one notice, not one for each.
    if (wasRefused !== !tiles) notifyShaderStatusChanged()
    return tiles
  }

  /** Why no tiling keeps the shader within its time at these values; null when one does. */
  tilingRefusal(shader: CompiledShader, values: EffectValues, width: number, height: number): string | null {
    const program = this.entries.get(shader.custom.hash)?.program
    // Tries a new schedule, so the ones in use for drawing are left alone. Null also comes back
    // when there is no program yet to judge.
    if (!program || tileFrame(program, newSchedule(program), values, width, height)) return null
    return describeRefusal(shader.custom, width, height)
  }

  barrier(): void {
    this.watch.barrier()
  }

  /** Call it right after a tile was submitted. */
  async observe(
    program: ShaderProgram,
    shader: CompiledShader,
    pixels: number,
    use: string,
    values: ShaderValues,
  ): Promise<ShaderVerdict> {
    const result = await this.watch.observe(program.hash)
    // A lost device gives no time worth learning from, so the schedule is left as it is.
    if (result.verdict === 'lost') return result
    scheduleOf(program, use).observed(result.ms, pixels)
    // Tiles that come in slow while a probe is pending add no further strikes, so one slow spell
    // counts once.
    if (result.verdict === 'slow' && !program.reprobing) {
      program.strikes++
      program.cleanRun = 0
      this.reprobe(program, shader, values as EffectValues)
    }
    return result
  }

  frameDrawn(
    program: ShaderProgram,
    use: string,
    verdicts: readonly Promise<ShaderVerdict>[],
    pixels: readonly number[],
  ): void {
    const schedule = scheduleOf(program, use)
    // The results keep the order of the tiles, which is what pairs each with its pixel count
    // below.
    void Promise.all(verdicts).then((results) => {
      const isClean = schedule.frameDone(
        results.map((result, at) => ({ ...result, pixels: pixels[at] ?? 0 })),
      )
      program.cleanRun = isClean ? program.cleanRun + 1 : 0
      // Three clean frames in a row clear the strikes; two clean frames, a bad one and two more
      // clean ones do not.
      if (program.cleanRun >= FORGIVEN_AFTER_FRAMES) program.strikes = 0
    })
  }

  /** Nothing is known yet that would tell of this frame. */
  private isOpen(entry: AdmissionEntry, custom: CustomShader, { width, height }: FrameRequest): boolean {
    switch (entry.report.state) {
      case 'compiling':
        return true
      case 'error':
        // Says just that another try makes sense. `drawable` checks the waiting time itself, while
        // `admit` tries at once.
        return entry.retryAt > 0
      case 'ready':
        // After 320×180 was admitted, 57,600 pixels or fewer need no new work, whatever their
        // shape.
        return width * height > entry.admittedPixels
      default:
        // What stopped the shader may stand no more.
        return this.verdictOn(newShaderReport(custom, 'ready')).state === 'ready'
    }
  }

  private startAdmission(entry: AdmissionEntry, shader: CompiledShader, frame: FrameRequest): Promise<void> {
    const { custom } = shader
    // Assigned before anything is awaited, so that a second request in the same tick already finds
    // it.
    entry.admitting = this.enqueue(() => this.run(entry, shader, frame))
      .catch((error: Error) =>
        errorReport(custom, this.lost ? 'device_lost' : 'shader_compile_error', error.message),
      )
      .then((report) => {
        entry.report = report
        // Cleared before the notice goes out, so that a listener asking for the shader again finds
        // the entry settled.
        entry.admitting = undefined
        notifyShaderStatusChanged()
      })
    return entry.admitting
  }

  private async run(
    entry: AdmissionEntry,
    shader: CompiledShader,
    { width, height, mode }: FrameRequest,
  ): Promise<ShaderReport> {
    const { custom } = shader
    // Faults already found in the source end the admission before the GPU is involved.
    const fault = custom.issues.find(({ severity }) => severity === 'error')
    if (fault) return errorReport(custom, fault.code, fault.message)
    // Before the compiler sees it: compiling alone may have taken the device down.
    const verdict = this.verdictOn(newShaderReport(custom, 'ready'))
    if (verdict.state !== 'ready') return verdict
    const program = entry.program ?? (await this.compile(entry, custom))
    // Reports have a `state` and programs have none, which tells the two results apart.
    if ('state' in program) return program

    const first = await this.probe(entry, program, shader, {}, { isStrict: true, checksOrder: true })
    if ('report' in first) return refuse(entry, first)
    const warnings = [...first.warnings]
    if (custom.issues.some(({ code }) => code === 'shader_lint_sin_hash'))
      warnings.push('shader_lint_sin_hash')
    let report: ShaderReport = { ...newShaderReport(custom, 'ready'), probe: first.samples, warnings }
    // A function, since `report` is replaced once a second probe is merged in, and the judgement
    // must follow it.
    const judgeSize = () => reportAtSize(report, width, height, mode, this.software)
    if (judgeSize().state !== 'ready' || judgeSize().warnings.includes('heavy')) {
      // Something else may have kept the GPU busy.
      await new Promise((resolve) => setTimeout(resolve, CONFIRM_AFTER_MS))
      // Runs only when the first result was bad or heavy. Its samples are merged with the first,
      // unless it was late itself.
      const second = await this.probe(entry, program, shader, {}, { isStrict: false, checksOrder: false })
      if ('report' in second) return refuse(entry, second)
      if (second.latePixels === undefined) {
        report = { ...report, probe: mergeSamples(first.samples, second.samples) }
      }
    }
    program.rate = costPerPixel(report.probe)
    program.probedPixels = report.probe.at(-1)?.pixels ?? 0
    // These rest on the old rate. They must go before `measure` stores the new envelope, or that
    // would be thrown away too.
    for (const measured of [program.schedules, program.refusals, program.envelopes]) measured.clear()
    // The stored report stays `ready`, since `reportAt` judges each size by its samples.
    // `admittedPixels` is not raised, as this size was not admitted.
    if (judgeSize().state !== 'ready') return report
    const unsafe = await this.measure(entry, program, shader, {}, report.probe)
    if (unsafe) return unsafe
    entry.admittedPixels = Math.max(entry.admittedPixels, width * height)
    return report
  }

  /** A report tells why it could not be compiled. */
  private async compile(entry: AdmissionEntry, custom: CustomShader): Promise<ShaderProgram | ShaderReport> {
    this.compiling = custom
    const result = await compileShader(this.device, custom).finally(() => {
      this.compiling = null
    })
    if ('report' in result && result.mayPass) {
      // The wait doubles from one second: 1, 2, 4, 8 and 16 seconds, then 30, where the sixth
      // would have been 32.
      entry.retryAt = performance.now() + Math.min(LAST_RETRY_MS, FIRST_RETRY_MS * 2 ** entry.failures)
      entry.failures++
      return result.report
    }
    // Reached by a success and by a lasting failure. For the latter, 0 tells `isOpen` that trying
    // again is no use.
    entry.retryAt = 0
    entry.failures = 0
    if ('report' in result) return result.report
    entry.probePipeline = result.probePipeline
    entry.program = result.program
    return result.program
  }

  private probe(
    { probePipeline }: AdmissionEntry,
    program: ShaderProgram,
    shader: CompiledShader,
    values: EffectValues,
    options: Pick<ShaderProbe, 'isStrict' | 'checksOrder' | 'isEnough'>,
  ): Promise<ShaderProbeResult> {
    const { device, watch, adapter } = this
    const { custom } = shader
    return probeShader({
      device,
      watch,
      shader,
      program,
      values,
      ...options,
      pipeline: probePipeline,
      quarantine(reason, samples, remark) {
        // Just slowness is written down here; for a lost device `onLost` does it.
        if (reason === 'slow') shaderQuarantine.quarantine(custom.hash, adapter, reason, custom.name)
        const report = quarantinedReport({ ...newShaderReport(custom, 'ready'), probe: samples }, reason)
        return { ...report, message: `${report.message} (${remark})` }
      },
    })
  }

  /** A report says why the shader may not draw after all. */
  private async measure(
    entry: AdmissionEntry,
    program: ShaderProgram,
    shader: CompiledShader,
    values: EffectValues,
    samples?: ProbeSample[],
  ): Promise<ShaderReport | null> {
    // Probes directly, without `enqueue`: the callers already hold a turn in the queue, and a
    // probe queued from within it would wait for the very work that waits for it.
    const probe = (settings: EffectValues, isEnough?: ShaderProbe['isEnough']) =>
      this.probe(entry, program, shader, settings, { isStrict: false, checksOrder: false, isEnough })
    const result = await measureEnvelope(program.controls, values, probe, this.watch.budgetMs, samples)
    if ('report' in result) return result.report
    storeEnvelope(program, values, result)
    return null
  }

  /** After slow work: a shader that is still too slow is stopped. */
  private reprobe(program: ShaderProgram, shader: CompiledShader, values: EffectValues): void {
    const entry = this.entries.get(program.hash)
    // The entry may have been dropped or compiled anew since the tile was drawn; a result for the
    // old program must not overwrite its report.
    if (program.reprobing || entry?.program !== program) return
    // Raised before queuing, so that a row of slow tiles asks for a single probe.
    program.reprobing = true
    const options = { isStrict: true, checksOrder: false }
    void this.enqueue(() => this.probe(entry, program, shader, values, options))
      .then((result) => {
        // Each notice has the picture drawn again.
        if (!('report' in result)) return
        entry.report = result.report
        notifyShaderStatusChanged()
      })
      .catch(() => {})
      .finally(() => {
        program.reprobing = false
      })
  }

  private reportAt(
    entry: AdmissionEntry,
    custom: CustomShader,
    { width, height, mode }: FrameRequest,
  ): ShaderReport {
    const report = this.judge(entry, custom)
    if (report.state !== 'ready') return report
    // Infinite until the GPU left work out, so normally the samples decide. Once refused at
    // 230,400 pixels, 640×360 is too slow whatever they say. The result is kept for `report`,
    // which is given no size.
    entry.sized =
      width * height < entry.refusedPixels
        ? reportAtSize(report, width, height, mode, this.software)
        : tooSlowReport(report, describeRefusal(custom, width, height))
    return entry.sized
  }

  private judge({ report }: AdmissionEntry, custom: CustomShader): ShaderReport {
    return this.verdictOn({ ...report, ...namesOf(custom) })
  }

  /** Lays over a report what stops all shaders, or this one. */
  private verdictOn(report: ShaderReport): ShaderReport {
    // An error is left as it is: the shader cannot draw anyway, and its message is of more use
    // than a general one.
    if (report.state === 'error') return report
    if (deviceLossBreaker.tripped) {
      const message = 'Custom shaders are off after the graphics device was lost twice this session.'
      return { ...report, state: 'disabled', code: 'shader_disabled', message }
    }
    const verdict = shaderQuarantine.quarantined(report.hash, this.adapter)
    // A report that is already quarantined keeps its own message, which may carry the remark of
    // the probe.
    return verdict && report.state !== 'quarantined' ? quarantinedReport(report, verdict.reason) : report
  }

  private async onLost(hashes: string[], isLate: boolean): Promise<void> {
    // Read before the await, because `compiling` is cleared as soon as the compilation ends. A
    // late loss is not blamed on it.
    const suspect = isLate ? null : this.compiling
    shadersDrawingAtLoss.set(this.device, hashes)
    const { reason } = await this.device.lost
    // `destroyed` means that the page gave the device up itself, so neither the breaker nor the
    // quarantine hears of it.
    if (reason !== 'destroyed') {
      deviceLossBreaker.recordLoss()
      if (suspect) shaderQuarantine.suspect(suspect.hash, this.adapter, suspect.name)
      // With a suspect the shaders that were drawing are spared; otherwise each of them is
      // quarantined.
      for (const hash of suspect ? [] : hashes) {
        shaderQuarantine.quarantine(hash, this.adapter, 'lost', this.entries.get(hash)?.report.name ?? '')
      }
    }
    // Emptied after the loop above, which still takes the names from these entries.
    this.entries.clear()
    this.graphTargets.clear()
    notifyShaderStatusChanged()
  }

  private entryOf(custom: CustomShader): AdmissionEntry {
    const known = this.entries.get(custom.hash)
    if (known) return known
    // No size is proven or refused yet, and the state `compiling` lets the first request start an
    // admission.
    const entry: AdmissionEntry = {
      report: newShaderReport(custom, 'compiling'),
      admittedPixels: 0,
      refusedPixels: Number.POSITIVE_INFINITY,
      retryAt: 0,
      failures: 0,
    }
    this.entries.set(custom.hash, entry)
    return entry
  }

  private enqueue<T>(work: () => Promise<T>): Promise<T> {
    const result = this.queue.then(work)
    // The tail swallows failures, so that one failed job does not keep later ones from running;
    // the caller still gets the rejection through `result`.
    this.queue = result.catch(() => {})
    return result
  }
}

/** The same text for one adapter in every run. */
function describeAdapter({ adapterInfo }: GPUDevice): string {
  const { vendor, architecture, device, description, isFallbackAdapter } = adapterInfo
  // Empty fields drop out. The word `fallback` is added for the constructor, which looks for it to
  // recognise a software adapter.
  const words = [vendor, architecture, device, description, isFallbackAdapter && 'fallback']
  return words.filter(Boolean).join(' ').slice(0, MAX_ADAPTER_LENGTH)
}

function refuse(
  entry: AdmissionEntry,
  { report, refusedPixels = Number.POSITIVE_INFINITY }: Extract<ShaderProbeResult, { report: ShaderReport }>,
): ShaderReport {
  // Keeps the smallest refused size: 500,000 and then 300,000 leaves 300,000. A refusal without a
  // size counts as infinite and changes nothing.
  entry.refusedPixels = Math.min(entry.refusedPixels, refusedPixels)
  return report
}

function namesOf({ name, shaderId }: CustomShader): Pick<ShaderReport, 'name' | 'shaderId'> {
  return { name, shaderId }
}

function describeRefusal({ name }: CustomShader, width: number, height: number): string {
  return `${name} is too slow for this GPU at ${width}×${height}, even in pieces; make it do less work or draw it smaller.`
}
