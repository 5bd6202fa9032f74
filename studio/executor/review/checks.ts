import { onOneLine } from '@quobrix/agent-core/wording/outside-text'
import type {
  CheckSummary,
  MergedFinding,
  ReviewFinding,
  ReviewTimeline,
  SkippedChecks,
  Waiver,
} from '../records'
import { CHECK_FAMILIES, reasonOf, type VideoChecks } from './check-families'
import { pictureEnd } from './frame-sampling'
import { applyWaivers, findingPlace, mergeFindings } from './merged-findings'

const SUMMARY_LINES_MAX = 40

/** Every check of a video in one report. A family that fails is named as not measured, never as passed. */
export async function verifyVideo(
  view: ReviewTimeline,
  checks: VideoChecks,
  signal: AbortSignal,
): Promise<CheckSummary> {
  const findings: ReviewFinding[] = []
  const checked: string[] = []
  const skipped: SkippedChecks[] = []
  for (const [category, check] of Object.entries(CHECK_FAMILIES)) {
    signal.throwIfAborted()
    try {
      const result = await check(view, checks, signal)
      findings.push(...result.findings)
      if (result.skipped) skipped.push(result.skipped)
      if (result.skipped?.category !== category) checked.push(category)
    } catch (error) {
      signal.throwIfAborted()
      skipped.push({ category, reason: reasonOf(error) })
    }
  }
  const seconds = (pictureEnd(view) / view.fps).toFixed(1)
  const title = `${seconds} s at ${view.width}x${view.height}`
  return summarizeChecks(findings, { waivers: checks.waivers ?? [], checked, skipped, title })
}

/** The verdict on a video. What the person chose to keep is listed but fails nothing. */
export function summarizeChecks(
  findings: readonly MergedFinding[],
  options: {
    waivers: readonly Waiver[]
    checked: readonly string[]
    skipped?: readonly SkippedChecks[]
    /** Stands before the verdict. */
    title?: string
  },
): CheckSummary {
  const { waivers, checked, skipped = [], title } = options
  const merged = mergeFindings(applyWaivers(findings, waivers)).sort(
    (a, b) => orderOf(a) - orderOf(b) || (a.frame ?? 0) - (b.frame ?? 0),
  )
  const open = merged.filter((finding) => finding.waived === undefined)
  const failures = open.filter((finding) => finding.severity === 'fail')
  const warnings = open.filter((finding) => finding.severity === 'warn')
  const waivedCount = merged.length - open.length
  const unmeasured = [...new Set(skipped.map(({ category }) => category))]
  const passed = failures.length === 0

  const summary = [
    `Checks: ${passed ? 'pass' : 'FAIL'} — `,
    `${tellCount(failures, 'failure')}, ${tellCount(warnings, 'warning')}`,
    waivedCount > 0 ? `; ${waivedCount} waived` : '',
    unmeasured.length > 0 ? `; not measured: ${unmeasured.join(', ')}` : '',
    '.',
  ].join('')
  const unlisted = merged.length - SUMMARY_LINES_MAX
  const text = [
    title ? `${title} · ${summary}` : summary,
    `checked: ${checked.join(', ')}`,
    ...merged.slice(0, SUMMARY_LINES_MAX).map(findingLine),
    ...(unlisted > 0 ? [`…and ${unlisted} more`] : []),
    ...skipped.map(({ category, reason }) => `not measured: ${category}: ${reason}`),
  ].join('\n')
  return {
    ...{ passed, failures: failures.length, warnings: warnings.length, findings: merged },
    ...{ checked: [...checked], skipped: [...skipped], summary, text },
  }
}

function findingLine(finding: MergedFinding): string {
  const { category, code, severity, message, waived } = finding
  const mark = waived !== undefined ? 'waived' : severity === 'fail' ? '✗' : '!'
  const kept = waived === undefined ? '' : ` (kept: ${waived})`
  return onOneLine(`${mark} ${category} ${code}${findingPlace(finding)}: ${message}${kept}`)
}

/** Failures first, what is kept last. */
function orderOf({ severity, waived }: MergedFinding): number {
  if (waived !== undefined) return 2
  return severity === 'fail' ? 0 : 1
}

function tellCount(findings: readonly MergedFinding[], unit: string): string {
  const count = `${findings.length} ${unit}${findings.length === 1 ? '' : 's'}`
  const codes = [...new Set(findings.map(({ code }) => code))]
  return codes.length > 0 ? `${count} (${codes.join(', ')})` : count
}
