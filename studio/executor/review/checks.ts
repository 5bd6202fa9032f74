import type { SafeArea, VideoKind } from '@quobrix/agent-core/records'
import type { Marker, TimelineItem } from '@/document/records'
import { compositionInstances } from '../perception/composition-instances'
import { layoutFrameAt, type RenderFrame, type RenderFrames } from '../perception/frame-layers'
import type {
  CheckSummary,
  MergedFinding,
  ReviewFinding,
  ReviewTimeline,
  SkippedChecks,
  Waiver,
} from '../records'
import {
  checkBrandColours,
  checkFixedData,
  checkGenericLabels,
  checkMediaResolution,
  mediaDraws,
} from './design-checks'
import { type ReviewSource, reviewEdits } from './edit-review'
import { pictureEnd } from './frame-sampling'
import { reviewRenderedFrames } from './frames/rendered-review'
import { graphicFindings, type LoadGraphic } from './graphic-findings'
import { findLayoutProblems } from './layout-findings'
import { applyWaivers, findingPlace, mergeFindings } from './merged-findings'
import { reviewMotion } from './motion/video-motion'
import { checkCutsOnBeat, checkEndCard, checkLightingJumps, checkSound } from './timeline-checks'
import { findTransitionTextCollisions } from './transition-text'

export interface VideoChecks {
  brief: { durationSeconds?: number; kind?: VideoKind; colors?: string[] }
  safeArea?: SafeArea
  waivers?: readonly Waiver[]
  markers?: readonly Marker[]
  /** What was measured of a delivered file, and of its sound. */
  mixFindings?: readonly ReviewFinding[]
  fileFindings?: readonly ReviewFinding[]
  /** Measures the timeline's sound where there is no file. */
  reviewMix?(): Promise<readonly ReviewFinding[]>
  renderFrame: RenderFrame
  renderFrames: RenderFrames
  loadGraphic: LoadGraphic
  /** What is known of a medium. */
  sourceOf?(mediaId: string): ReviewSource | undefined
}

interface FamilyResult {
  findings: readonly ReviewFinding[]
  skipped?: SkippedChecks
}

type CheckFamily = (
  view: ReviewTimeline,
  checks: VideoChecks,
  signal: AbortSignal,
) => FamilyResult | Promise<FamilyResult>

const SUMMARY_LINES_MAX = 40

/** A video may miss the length of its brief by as much, seconds or a share of it. */
const LENGTH_TOLERANCE_SECONDS = 0.5
const LENGTH_TOLERANCE_SHARE = 0.05

const FAMILIES: Readonly<Record<string, CheckFamily>> = {
  layout: checkLayout,
  motion: checkMotion,
  pacing: checkPacing,
  editing: checkEditing,
  sound: checkSounds,
  brand: checkBrand,
  technical: checkDelivery,
  'code layers': checkGraphics,
  editability: checkEditability,
}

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

async function checkLayout(
  view: ReviewTimeline,
  { safeArea, renderFrame }: VideoChecks,
): Promise<FamilyResult> {
  const { findings, isMeasured } = await findLayoutProblems(view, safeArea, renderFrame)
  const collisions = findTransitionTextCollisions(view, (frame, held) => layoutFrameAt(held, frame).layers)
  const reason = 'no frame could be rendered, so contrast and covered layers are told from the timeline alone'
  return {
    findings: [...findings, ...collisions],
    ...(!isMeasured && { skipped: { category: 'rendered layout', reason } }),
  }
}

/** Stillness and emptiness are seen in the frames; where these can't be drawn, the keys tell of them. */
async function checkMotion(
  view: ReviewTimeline,
  { brief: { kind }, renderFrames }: VideoChecks,
  signal: AbortSignal,
): Promise<FamilyResult> {
  try {
    const seen = await reviewRenderedFrames(view, kind, renderFrames)
    return { findings: [...reviewMotion(view, { kind }), ...seen] }
  } catch (error) {
    signal.throwIfAborted()
    const findings = reviewMotion(view, { kind, wholeVideo: true })
    return { findings, skipped: { category: 'rendered frames', reason: reasonOf(error) } }
  }
}

function checkPacing(view: ReviewTimeline, { brief: { kind }, markers = [] }: VideoChecks): FamilyResult {
  return {
    findings: [...checkEndCard(view, kind), ...checkCutsOnBeat(view, markers), ...checkLightingJumps(view)],
  }
}

function checkEditing(view: ReviewTimeline, { sourceOf }: VideoChecks): FamilyResult {
  return { findings: sourceOf ? reviewEdits({ view, sourceOf }) : [] }
}

async function checkSounds(
  view: ReviewTimeline,
  { brief, mixFindings, reviewMix }: VideoChecks,
  signal: AbortSignal,
): Promise<FamilyResult> {
  const findings = checkSound(view, brief.kind)
  try {
    const mixed = mixFindings ?? (await reviewMix?.())
    if (mixed) return { findings: [...findings, ...mixed] }
    return { findings, skipped: { category: 'mix', reason: 'the mix was not measured in this run' } }
  } catch (error) {
    signal.throwIfAborted()
    return { findings, skipped: { category: 'mix', reason: reasonOf(error) } }
  }
}

function checkBrand(view: ReviewTimeline, { brief: { colors = [] } }: VideoChecks): FamilyResult {
  return { findings: checkBrandColours(allLayers(view), colors) }
}

async function checkGraphics(view: ReviewTimeline, { loadGraphic }: VideoChecks): Promise<FamilyResult> {
  return { findings: await graphicFindings(allLayers(view), loadGraphic) }
}

function checkEditability(view: ReviewTimeline): FamilyResult {
  const layers = allLayers(view)
  return { findings: [...checkGenericLabels(layers), ...checkFixedData(layers)] }
}

/** The length against the brief, and what was found in the delivered file. */
function checkDelivery(view: ReviewTimeline, checks: VideoChecks): FamilyResult {
  const { brief } = checks
  const fileFindings = [...mediaDraws(view).flatMap(checkMediaResolution), ...(checks.fileFindings ?? [])]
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

/** Those of the timeline, then those inside its compound clips. */
function allLayers({ items, compositionById }: ReviewTimeline): TimelineItem[] {
  const played = compositionInstances(items, compositionById).map(({ composition }) => composition)
  return [...items, ...[...new Set(played)].flatMap((composition) => composition.items)]
}

function reasonOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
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
