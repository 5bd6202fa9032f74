/*
 * Tries a shader on synthetic pictures to learn what it costs and whether it behaves.
 * `probeShader` begins with a single pixel, goes up through `PROBE_SIZES` by way of `probeTwice`,
 * and ends with `checkOrder` where compute passes are to be checked for races. These all draw
 * through `probeAt`, which picks the single-pass or the graph probe. The samples gathered on the
 * way also serve to predict whether the order check is affordable, so it has to come after them.
 */
import { lastOf } from '@/base/known-entries'
import type { EffectValues } from '@/document/records'
import type { CompiledShader, ShaderReport } from '../records'
import { type FrameSize, planOrderCheck } from './order-check'
import { probeProgramGraph } from './probe-graph'
import { findPictureFaults, makeProbePicture } from './probe-pictures'
import { probeSinglePass } from './probe-single-pass'
import type { ShaderProgram, ShaderVerdict } from './records'
import {
  errorReport,
  newShaderReport,
  type ProbeSample,
  predictFrameMs,
  tooSlowReport,
} from './shader-reports'
import type { ShaderWatchdog } from './shader-watchdog'

/**
 * In rising order, as the loop stops at the first size that tells enough: 9,216, 57,600 and
 * 230,400 pixels.
 */
const PROBE_SIZES: readonly FrameSize[] = [
  [128, 72],
  [320, 180],
  [640, 360],
]
/** Only this one is looked at, too. */
const READBACK_WIDTH = 128
/** A run as quick as this can't have been held up. */
const QUICK_MS = 2
/** Long enough to tell the cost of a pixel from the cost of a submission. */
const TELLING_MS = 10

export interface ShaderProbe {
  device: GPUDevice
  watch: ShaderWatchdog
  shader: CompiledShader
  program: ShaderProgram
  /** Missing where the shader has passes. */
  pipeline?: GPURenderPipeline
  values: EffectValues
  /** A shader that runs late is stopped instead of measured. */
  isStrict: boolean
  /** Compute passes are checked for races. */
  checksOrder: boolean
  /** These samples tell all that is asked. */
  isEnough?(samples: readonly ProbeSample[]): boolean
  /** Stops the shader on this GPU and tells so. */
  quarantine(reason: 'slow' | 'lost', samples: ProbeSample[], remark: string): ShaderReport
}

/**
 * Told apart by the key `report`. The samples may be empty, when the smallest size was already
 * late.
 */
export type ShaderProbeResult =
  /** `latePixels` is the size that ran past the time budget. */
  | { samples: ProbeSample[]; warnings: string[]; latePixels?: number }
  /** `refusedPixels` is a size that the GPU won't draw. */
  | { report: ShaderReport; refusedPixels?: number }

/**
 * What one size gave. `nondeterministic` names the pass at fault, and `checked` says that the
 * order check came to an end; both matter to `checkOrder` alone.
 */
interface ProbeRun {
  result: ShaderVerdict
  warnings: string[]
  dropped: boolean
  nondeterministic?: string
  checked?: boolean
}

/** Measures a shader on synthetic pictures of growing size. */
export async function probeShader(probe: ShaderProbe): Promise<ShaderProbeResult> {
  const { custom } = probe.shader
  // Either the sizes to check at, or the pass that makes a check impossible; null when none is
  // asked for or the shader has no passes.
  const order = probe.checksOrder && custom.plan ? planOrderCheck(custom.plan) : null
  if (order && 'pass' in order) {
    const fault = `its ${order.pass} pass's region covers every probe in one workgroup; give it a smaller region.`
    return { report: uncheckedReport(custom, [], fault) }
  }
  // Only a lost device counts here. The time of this run is not kept as a sample.
  const first = await probeAt(probe, [1, 1])
  if (first.result.verdict === 'lost') return { report: lostReport(custom) }

  const samples: ProbeSample[] = []
  const warnings: string[] = []
  for (const size of PROBE_SIZES) {
    const last = samples.at(-1)
    // With 3 ms at the first size and 12 ms at the second, the third is not run.
    if (last && (last.ms >= TELLING_MS || probe.isEnough?.(samples))) break
    const [width, height] = size
    const pixels = width * height
    const run = await probeTwice(probe, size)
    // Comes before the verdict: a picture with parts left out is refused however quick it was.
    if (run.dropped) return { report: droppedReport(custom, samples, size), refusedPixels: pixels }
    const { verdict, ms } = run.result
    // Being late is no failure here: the smaller sizes already measured are the answer, and the
    // order check still gets its turn.
    if (verdict === 'slow' && !probe.isStrict) {
      const report = order && (await checkOrder(probe, order, samples))
      return report ? { report } : { samples, warnings, latePixels: pixels }
    }
    // What is left is a lost device, or a late run of a strict probe.
    if (verdict !== 'ok') {
      const remark = `its ${width}×${height} probe took ${Math.round(ms)} ms`
      return { report: probe.quarantine(verdict, samples, remark) }
    }
    samples.push({ pixels, ms })
    warnings.push(...run.warnings)
  }
  const report = order && (await checkOrder(probe, order, samples))
  return report ? { report } : { samples, warnings }
}

/** The faster of two runs counts, unless the first was quick. */
async function probeTwice(probe: ShaderProbe, size: FrameSize): Promise<ProbeRun> {
  const readback = size[0] === READBACK_WIDTH
  const first = await probeAt(probe, size, { readback })
  if (first.result.verdict === 'lost') return first
  const isFine = first.result.verdict === 'ok'
  // A run of 1.5 ms is taken as it is; one of 5 ms is repeated.
  if (isFine && first.result.ms <= QUICK_MS) return first
  // The picture is read again only when the first run was not fine, as otherwise its warnings are
  // already known.
  const second = await probeAt(probe, size, { readback: readback && !isFine })
  // Times of 14 and 9 ms count as 9, so a passing delay does no harm. A device lost in the second
  // run counts whatever the times.
  const counts = second.result.verdict === 'lost' || second.result.ms < first.result.ms ? second : first
  return {
    result: counts.result,
    warnings: isFine ? first.warnings : second.warnings,
    dropped: first.dropped || second.dropped,
  }
}

async function checkOrder(
  probe: ShaderProbe,
  sizes: readonly FrameSize[],
  samples: ProbeSample[],
): Promise<ShaderReport | null> {
  const { isStrict, watch } = probe
  const { custom } = probe.shader
  // Takes the first size predicted to need at most half the budget: with 100 ms allowed, one of 50
  // ms fits and one of 60 does not.
  const size = sizes.find(([width, height]) => predictFrameMs(samples, width * height) <= watch.budgetMs / 2)
  if (!size) {
    const [width, height] = lastOf(sizes)
    const fault = `the ${width}×${height} probe that would check its compute passes is predicted to take too long on this GPU; give them smaller regions or less work.`
    // A strict probe refuses what it can't check; otherwise the shader goes on unchecked.
    return isStrict ? uncheckedReport(custom, samples, fault) : null
  }
  let run = await probeAt(probe, size, { checksOrder: true })
  // An unfinished check gets one more try, unless the device is gone.
  if (run.result.verdict !== 'lost' && !run.checked) run = await probeAt(probe, size, { checksOrder: true })
  if (run.result.verdict === 'lost') return lostReport(custom)
  if (run.nondeterministic !== undefined) {
    const message = `${custom.name} draws differently each time: what its ${run.nondeterministic} pass writes depends on the order of its workgroups. Let each texel be written once, from values that no other workgroup changes.`
    return errorReport(custom, 'shader_nondeterministic', message)
  }
  // Reached without a fault found. An unfinished check is held against the shader only in a strict
  // probe.
  if (run.checked || !isStrict) return null
  return probe.quarantine('slow', samples, `its ${size[0]}×${size[1]} order check ran late twice`)
}

function probeAt(
  { device, watch, shader, program, pipeline, values }: ShaderProbe,
  [width, height]: FrameSize,
  { readback = false, checksOrder = false } = {},
): Promise<ProbeRun> {
  const run = { device, watch, shader, values, width, height, readback }
  // Without a graph the shader has no passes, so the pipeline has to be there. The wish to check
  // the order is dropped on this path.
  if (!program.graph) return probeSinglePass({ ...run, program, pipeline: pipeline! })
  return probeProgramGraph({
    ...run,
    graph: program.graph,
    inputSamplers: program.inputSamplers,
    checksOrder,
    makePicture: (index) => makeProbePicture(device, width, height, index),
    outputWarnings: (output, source) => findPictureFaults(shader.custom.kind, output, [source]),
  })
}

/**
 * Uses the same code as a proven race, so callers treat both alike; the message tells them apart.
 * The samples so far are kept.
 */
function uncheckedReport(
  custom: CompiledShader['custom'],
  samples: ProbeSample[],
  fault: string,
): ShaderReport {
  const message = `${custom.name} could not be checked for races: ${fault}`
  return { ...errorReport(custom, 'shader_nondeterministic', message), probe: samples }
}

function lostReport(custom: CompiledShader['custom']): ShaderReport {
  return errorReport(
    custom,
    'device_lost',
    `The graphics device was lost while ${custom.name} was being tried.`,
  )
}

/**
 * Starts from a report marked ready, with the samples taken so far, and has `tooSlowReport` turn
 * it into a refusal.
 */
function droppedReport(
  custom: CompiledShader['custom'],
  samples: ProbeSample[],
  [width, height]: FrameSize,
): ShaderReport {
  const message = `This GPU leaves out parts of ${custom.name} at ${width}×${height}; make it do less work.`
  return tooSlowReport({ ...newShaderReport(custom, 'ready'), probe: samples }, message)
}
