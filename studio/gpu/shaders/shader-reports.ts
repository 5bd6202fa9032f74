import type { CompiledShader, QuarantineEntry, ShaderReport } from '../records'
import type { RenderMode } from './records'

type CustomShader = CompiledShader['custom']
export type ProbeSample = ShaderReport['probe'][number]

/** Milliseconds a frame from which a shader counts as heavy, and from which it isn't drawn. */
const FRAME_LIMITS: Record<
  'hardware' | 'software',
  Record<RenderMode, { heavy: number; tooSlow: number }>
> = {
  hardware: { preview: { heavy: 33, tooSlow: 500 }, export: { heavy: 250, tooSlow: 5000 } },
  software: { preview: { heavy: 500, tooSlow: 10_000 }, export: { heavy: 2000, tooSlow: 60_000 } },
}

export function newShaderReport(custom: CustomShader, state: ShaderReport['state']): ShaderReport {
  const { name, shaderId, hash, issues } = custom
  return { state, issues, warnings: [], probe: [], name, shaderId, hash }
}

export function errorReport(custom: CustomShader, code: string, message: string): ShaderReport {
  return { ...newShaderReport(custom, 'error'), code, message }
}

/** What the samples of a report tell of another frame size. */
export function reportAtSize(
  report: ShaderReport,
  width: number,
  height: number,
  mode: RenderMode,
  isSoftware: boolean,
): ShaderReport {
  const predictedMs = predictFrameMs(report.probe, width * height)
  const { heavy, tooSlow } = FRAME_LIMITS[isSoftware ? 'software' : 'hardware'][mode]
  const warnings = report.warnings.filter((warning) => warning !== 'heavy')
  if (predictedMs > heavy) warnings.push('heavy')
  if (predictedMs <= tooSlow) return { ...report, predictedMs, warnings }
  return tooSlowReport(
    { ...report, predictedMs, warnings },
    `${report.name} would take about ${Math.round(predictedMs)} ms a frame at ${width}×${height} on this GPU; make it do less work or draw it smaller.`,
  )
}

export function tooSlowReport(report: ShaderReport, message: string): ShaderReport {
  return { ...report, state: 'too_slow', code: 'shader_too_slow', message }
}

/** The message takes a remark at its end. */
export function quarantinedReport(report: ShaderReport, reason: QuarantineEntry['reason']): ShaderReport {
  const { name } = report
  const message =
    reason === 'lost'
      ? `${name} is stopped on this GPU: the graphics device was lost while it was drawing`
      : `${name} is stopped on this GPU: it held up the graphics card`
  return { ...report, state: 'quarantined', code: 'shader_quarantined', message }
}

/** The largest sample has the least share of fixed cost. */
export function costPerPixel(samples: readonly ProbeSample[]): number {
  const largest = samples.at(-1)
  return largest ? largest.ms / largest.pixels : 0
}

export function predictFrameMs(samples: readonly ProbeSample[], pixels: number): number {
  return costPerPixel(samples) * pixels
}

/** Of two probes of one size the faster counts; samples stand in order of size. */
export function mergeSamples(first: readonly ProbeSample[], second: readonly ProbeSample[]): ProbeSample[] {
  const fastest = new Map<number, number>()
  for (const { pixels, ms } of [...first, ...second]) {
    fastest.set(pixels, Math.min(ms, fastest.get(pixels) ?? ms))
  }
  return [...fastest].map(([pixels, ms]) => ({ pixels, ms })).sort((a, b) => a.pixels - b.pixels)
}
