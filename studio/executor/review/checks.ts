import type { SafeArea, VideoKind } from '@quobrix/agent-core/records'
import type { RenderFrame } from '../perception/frame-layers'
import type {
  CheckSummary,
  MergedFinding,
  ReviewFinding,
  ReviewTimeline,
  SkippedChecks,
  Waiver,
} from '../records'
import { type ReviewSource, reviewEdits } from './edit-review'
import { pictureEnd } from './frame-sampling'
import { findLayoutProblems } from './layout-findings'
import { applyWaivers, findingPlace, mergeFindings } from './merged-findings'

export interface VideoChecks {
  brief: { durationSeconds?: number; kind?: VideoKind; colors?: string[] }
  safeArea?: SafeArea
  waivers?: readonly Waiver[]
  /** What was measured of a delivered file, and of its sound. */
  mixFindings?: readonly ReviewFinding[]
  fileFindings?: readonly ReviewFinding[]
  /** Measures the timeline's sound where there is no file. */
  reviewMix?(): Promise<readonly ReviewFinding[]>
  renderFrame: RenderFrame
  /** What is known of a medium. */
  sourceOf?(mediaId: string): ReviewSource | undefined
}

interface FamilyResult {
  findings: readonly ReviewFinding[]
  skipped?: SkippedChecks
}

type CheckFamily = (view: ReviewTimeline, checks: VideoChecks) => FamilyResult | Promise<FamilyResult>

const SUMMARY_LINES_MAX = 40

/** A video may miss the length of its brief by as much, seconds or a share of it. */
const LENGTH_TOLERANCE_SECONDS = 0.5
const LENGTH_TOLERANCE_SHARE = 0.05

const FAMILIES: Readonly<Record<string, CheckFamily>> = {
  layout: checkLayout,
  editing: checkEditing,
  sound: checkSound,
  technical: checkDelivery,
}

/** The verdict names them, so that nobody takes them for passed. */
const UNCHECKED_FAMILIES = ['motion', 'pacing', 'brand', 'editability', 'code layers']

/** Every check of a video in one report. A family that fails is named as not measured, never as passed. */
export async function verifyVideo(
  view: ReviewTimeline,
  checks: VideoChecks,
  signal: AbortSignal,
): Promise<CheckSummary> {
  const findings: ReviewFinding[] = []
  const checked: string[] = []
  const skipped: SkippedChecks[] = []
  for (const [category, check] of Object.entries(FAMILIES)) {
    signal.throwIfAborted()
    try {
      const result = await check(view, checks)
      findings.push(...result.findings)
      if (result.skipped) skipped.push(result.skipped)
      if (result.skipped?.category !== category) checked.push(category)
    } catch (error) {
      signal.throwIfAborted()
      skipped.push({ category, reason: error instanceof Error ? error.message : String(error) })
    }
  }
  const reason = 'this version has no checks for it'
  skipped.push(...UNCHECKED_FAMILIES.map((category) => ({ category, reason })))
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

async function checkLayout(
  view: ReviewTimeline,
  { safeArea, renderFrame }: VideoChecks,
): Promise<FamilyResult> {
  const { findings, isMeasured } = await findLayoutProblems(view, safeArea, renderFrame)
  const reason = 'no frame could be rendered, so contrast and covered layers are told from the timeline alone'
  return { findings, ...(!isMeasured && { skipped: { category: 'rendered layout', reason } }) }
}

function checkEditing(view: ReviewTimeline, { sourceOf }: VideoChecks): FamilyResult {
  return { findings: sourceOf ? reviewEdits({ view, sourceOf }) : [] }
}

async function checkSound(
  _view: ReviewTimeline,
  { mixFindings, reviewMix }: VideoChecks,
): Promise<FamilyResult> {
  const findings = mixFindings ?? (await reviewMix?.())
  if (findings) return { findings }
  return { findings: [], skipped: { category: 'sound', reason: 'the mix was not measured in this run' } }
}

/** The length against the brief, and what was found in the delivered file. */
function checkDelivery(view: ReviewTimeline, { brief, fileFindings = [] }: VideoChecks): FamilyResult {
  const about = { category: 'technical', severity: 'fail' } as const
  const seconds = pictureEnd(view) / view.fps
  if (seconds === 0) {
    const message = 'the timeline shows nothing: add the picture before you verify the video'
    return { findings: [{ ...about, code: 'empty_timeline', message }, ...fileFindings] }
  }
  const { durationSeconds: wanted } = brief
  const tolerance = Math.max(LENGTH_TOLERANCE_SECONDS, LENGTH_TOLERANCE_SHARE * (wanted ?? 0))
  if (wanted === undefined || Math.abs(seconds - wanted) <= tolerance) return { findings: fileFindings }
  const message = `the video runs ${seconds.toFixed(1)} s, the brief asks for ${wanted} s: ${seconds > wanted ? 'tighten' : 'extend'} it by ${Math.abs(seconds - wanted).toFixed(1)} s`
  return { findings: [{ ...about, code: 'length', message }, ...fileFindings] }
}

function findingLine(finding: MergedFinding): string {
  const { category, code, severity, message, waived } = finding
  const mark = waived !== undefined ? 'waived' : severity === 'fail' ? '✗' : '!'
  const kept = waived === undefined ? '' : ` (kept: ${waived})`
  return `${mark} ${category} ${code}${findingPlace(finding)}: ${message}${kept}`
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
