/*
 * Runs the families of checks over one video and turns what they find into a verdict, counts and a
 * readable text. The findings of each family gather in one list, which then passes through
 * waivers, merging and sorting before it is counted and written out. That sorting, failures first
 * and waived findings last, decides what survives when a summary is later cut down for an agent,
 * because both the text and the answer drop entries from the end. A family that throws becomes a
 * skipped entry with its reason, while an abort ends the whole run.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { onOneLine } from '@quobrix/agent-core/wording/outside-text'
import { reasonOf } from '@/base/text-error'
import type {
  CheckAnswer,
  CheckSummary,
  ListedFinding,
  MergedFinding,
  ReviewFinding,
  ReviewTimeline,
  SkippedChecks,
  Waiver,
} from '../records'
import { CHECK_FAMILIES, type VideoChecks } from './check-families'
import { pictureEnd } from './frame-sampling'
import { applyWaivers, findingPlace, mergeFindings } from './merged-findings'

const SUMMARY_LINES_MAX = 40
/** Characters. A long line may reach past it. */
const SUMMARY_LINES_LENGTH = 8000
/**
 * Characters of the findings as JSON, the measure that firstWithin takes.
 */
const ANSWERED_FINDINGS_LENGTH = 16_000
const LISTED_PLACES_MAX = 40

/** Every check of a video in one report. A family that fails is named as not measured, never as passed. */
export async function verifyVideo(
  view: ReviewTimeline,
  checks: VideoChecks,
  signal: AbortSignal,
): Promise<CheckSummary> {
  const findings: ReviewFinding[] = []
  const checked: string[] = []
  const skipped: SkippedChecks[] = []
  // While the pictures are looked at, the sound is mixed beside them. The check of the sound tells what failed.
  const mixing = checks.reviewMix?.()
  // The mix may fail while an earlier family still runs and nobody awaits it yet. The empty
  // handler keeps that from being an unhandled rejection; the promise itself still rejects for the
  // check that awaits it.
  mixing?.catch(() => {})
  // Whoever asks for the mix gets the promise already under way, so it is not started a second
  // time.
  const running = { ...checks, ...(mixing && { reviewMix: () => mixing }) }
  for (const [category, check] of Object.entries(CHECK_FAMILIES)) {
    signal.throwIfAborted()
    try {
      const result = await check(view, running, signal)
      findings.push(...result.findings)
      if (result.skipped) skipped.push(result.skipped)
      // A family may skip a part under another category and still count as checked. If it skips
      // under its own name it does not, though the findings it returned are kept.
      if (result.skipped?.category !== category) checked.push(category)
    } catch (error) {
      // A check that is aborted throws as well. Without this line the abort would be recorded as a
      // family that could not be measured, and the loop would go on to report a verdict.
      signal.throwIfAborted()
      skipped.push({ category, reason: reasonOf(error).message })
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
  // Within one rank the order is by frame; a finding without a frame sorts as if it stood at frame
  // 0.
  const merged = mergeFindings(applyWaivers(findings, waivers)).sort(
    (a, b) => orderOf(a) - orderOf(b) || (a.frame ?? 0) - (b.frame ?? 0),
  )
  const open = merged.filter((finding) => finding.waived === undefined)
  const failures = open.filter((finding) => finding.severity === 'fail')
  const warnings = open.filter((finding) => finding.severity === 'warn')
  const waivedCount = merged.length - open.length
  // A category that was skipped for several reasons is named once here, but keeps a line for each
  // reason in the text.
  const unmeasured = [...new Set(skipped.map(({ category }) => category))]
  // Warnings and unmeasured families leave the verdict at pass, so the summary names both beside
  // it.
  const passed = failures.length === 0

  const summary = [
    `Checks: ${passed ? 'pass' : 'FAIL'} — `,
    `${tellCount(failures, 'failure')}, ${tellCount(warnings, 'warning')}`,
    waivedCount > 0 ? `; ${waivedCount} waived` : '',
    unmeasured.length > 0 ? `; not measured: ${unmeasured.join(', ')}` : '',
    '.',
  ].join('')
  // Two limits hold: the count of lines first, then their length. With 50 short findings, 40 are
  // listed and the text ends its list with “…and 10 more”.
  const lines = firstWithin(merged.slice(0, SUMMARY_LINES_MAX).map(findingLine), SUMMARY_LINES_LENGTH)
  const unlisted = merged.length - lines.length
  const text = [
    title ? `${title} · ${summary}` : summary,
    `checked: ${checked.join(', ')}`,
    ...lines,
    ...(unlisted > 0 ? [`…and ${unlisted} more`] : []),
    ...skipped.map(({ category, reason }) => `not measured: ${category}: ${reason}`),
  ].join('\n')
  return {
    passed,
    failures: failures.length,
    warnings: warnings.length,
    findings: merged,
    checked: [...checked],
    skipped: [...skipped],
    summary,
    text,
  }
}

/** The weightiest findings, as many as an agent reads in one answer. */
export function answerChecks({ text: _, ...report }: CheckSummary): CheckAnswer {
  // Places are shortened before the lengths are measured, so that one finding with a great many
  // frames does not use up the room of the others.
  const listed = report.findings.map(shortenPlaces)
  const findings = firstWithin(listed, ANSWERED_FINDINGS_LENGTH)
  // The shortened list has the same order and length as the full one, so the number kept is also
  // the index of the first one left out.
  const others = report.findings.slice(findings.length)
  if (others.length === 0) return { ...report, findings }
  const failures = others.filter(({ severity, waived }) => severity === 'fail' && waived === undefined)
  const leftOut = `${others.length} further findings are left out, with ${tellCount(failures, 'failure')}. Mend those listed, then verify again.`
  return { ...report, findings, leftOut }
}

function shortenPlaces(finding: MergedFinding): ListedFinding {
  const { frames = [], parts = [] } = finding
  return {
    ...finding,
    ...(frames.length > LISTED_PLACES_MAX && {
      frames: frames.slice(0, LISTED_PLACES_MAX),
      frameCount: frames.length,
    }),
    ...(parts.length > LISTED_PLACES_MAX && {
      parts: parts.slice(0, LISTED_PLACES_MAX),
      partCount: parts.length,
    }),
  }
}

/** As many entries as fit into so many characters, but one at least. */
function firstWithin<Entry>(entries: readonly Entry[], maxLength: number): Entry[] {
  let length = 0
  // Entries of 5000, 4000 and 10 characters under a limit of 8000 stop at the second, where the
  // sum is 9000, and one is returned. The first entry is exempt from the limit, so a single long
  // one still gets through.
  const end = entries.findIndex((entry, at) => {
    length += JSON.stringify(entry).length
    return at > 0 && length > maxLength
  })
  // An index of -1 means that the limit was not passed and everything fits.
  return end < 0 ? [...entries] : entries.slice(0, end)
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
  const count = counted(findings.length, unit)
  const codes = [...new Set(findings.map(({ code }) => code))]
  return codes.length > 0 ? `${count} (${codes.join(', ')})` : count
}
