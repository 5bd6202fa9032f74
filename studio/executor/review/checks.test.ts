/*
 * Pins down how findings become a report: summarizeChecks merges them into lines, sets waived ones
 * apart and decides between pass and fail, and answerChecks cuts that report to a size an agent
 * can read. Several cases vary two sample findings, one about a layer and one about a stretch of
 * time, and look at the lines of text that result. The last case runs the motion family itself on
 * a film that can't be drawn.
 */
import { describe, expect, it, vi } from 'vitest'
import type { MergedFinding } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { CHECK_FAMILIES, type VideoChecks } from './check-families'
import { answerChecks, summarizeChecks } from './checks'

const CONTRAST: MergedFinding = {
  category: 'colour',
  code: 'low_contrast',
  severity: 'fail',
  itemId: 'title',
  message: 'contrast is 2.1:1 against what is behind it; needs 3:1',
}

const SILENCE: MergedFinding = {
  category: 'pacing',
  code: 'dead_air',
  severity: 'warn',
  frame: 30,
  toFrame: 90,
  message: '2.0 s of silence inside the speech',
}

function linesOf(findings: MergedFinding[], waivers = [{ code: 'none', reason: 'kept' }]): string[] {
  return summarizeChecks(findings, { waivers, checked: ['colour'] }).text.split('\n')
}

it('passes a video without findings and names what it could not measure', () => {
  const skipped = [{ category: 'sound', reason: 'the mix could not be drawn' }]
  // What could not be measured is named in the summary and again with its reason, but does not
  // turn a pass into a failure.
  expect(summarizeChecks([], { waivers: [], checked: ['motion', 'brand'], skipped, title: 'Film' })).toEqual({
    passed: true,
    failures: 0,
    warnings: 0,
    findings: [],
    checked: ['motion', 'brand'],
    skipped,
    summary: 'Checks: pass — 0 failures, 0 warnings; not measured: sound.',
    text: [
      'Film · Checks: pass — 0 failures, 0 warnings; not measured: sound.',
      'checked: motion, brand',
      'not measured: sound: the mix could not be drawn',
    ].join('\n'),
  })
})

describe('a line', () => {
  it('gathers the frames at which a layer has the problem, though its figures change', () => {
    const again = { ...CONTRAST, message: CONTRAST.message.replace('2.1', '2.4') }
    // The two contrast findings count as one failure, and their line keeps the message of the
    // first, with 2.1.
    expect(linesOf([{ ...CONTRAST, frame: 10 }, { ...again, frame: 70 }, SILENCE])).toEqual([
      'Checks: FAIL — 1 failure (low_contrast), 1 warning (dead_air).',
      'checked: colour',
      `✗ colour low_contrast f10,f70 title: ${CONTRAST.message}`,
      `! pacing dead_air f30–90: ${SILENCE.message}`,
    ])
  })

  it('counts more than six frames', () => {
    // Frames 0 to 80 in steps of 10: six are spelled out, then come the count and the last one.
    const repeated = Array.from({ length: 9 }, (_, index) => ({ ...CONTRAST, frame: index * 10 }))
    expect(linesOf(repeated)[2]).toContain(' f0,f10,f20,f30,f40,f50,… (9 frames, to f80) title: ')
  })

  it('gathers the layers of which the same is said, and those of one group by its name', () => {
    const other = { ...CONTRAST, itemId: 'word' }
    expect(linesOf([CONTRAST, other])[2]).toContain(' 2 layers: title, word: ')
    const grouped = [CONTRAST, other].map((finding) => ({ ...finding, group: 'headline' }))
    expect(linesOf(grouped)[2]).toContain(' headline (2 parts: title, word): ')
  })

  it('keeps stretches apart whose figures alone differ', () => {
    // Unlike findings at single frames, those with a toFrame keep their own lines, though the
    // wording is the same but for its figures.
    const later = { ...SILENCE, frame: 200, toFrame: 260, message: '2.1 s of silence inside the speech' }
    expect(linesOf([SILENCE, later]).slice(2)).toHaveLength(2)
  })
})

it('lists what the person keeps, on the layer that the waiver names', () => {
  const waivers = [{ code: 'low_contrast', itemId: 'word', reason: 'a ghost on purpose' }]
  const findings = [CONTRAST, { ...CONTRAST, itemId: 'word' }]
  const result = summarizeChecks(findings, { waivers, checked: [] })
  expect(result).toMatchObject({ passed: false, failures: 1 })
  expect(result.summary).toBe('Checks: FAIL — 1 failure (low_contrast), 0 warnings; 1 waived.')
  expect(result.text).toMatch(/waived colour low_contrast word: .* \(kept: a ghost on purpose\)$/)
  // With the waived finding alone left the video passes, as waived failures do not count.
  expect(summarizeChecks(findings.slice(1), { waivers, checked: [] }).passed).toBe(true)
})

it('answers the weightiest findings of a long film within what an agent reads', () => {
  // 200 ids of 36 characters in each of 60 findings come to 432,000 characters, so the answer has
  // to give a count in place of the parts.
  const parts = Array.from({ length: 200 }, () => crypto.randomUUID())
  const upscaled = Array.from({ length: 60 }, (_, at): MergedFinding => {
    const severity = at < 20 ? 'warn' : 'fail'
    // The id in the message differs from finding to finding, which keeps them from being gathered
    // into one line.
    return { ...CONTRAST, severity, parts, frame: at, message: `${CONTRAST.message} (clip ${parts[at]})` }
  })
  const report = summarizeChecks(upscaled, { waivers: [], checked: ['colour'] })
  const answer = answerChecks(report)
  expect(JSON.stringify(answer).length).toBeLessThan(30_000)
  expect(answer.findings[0]).toMatchObject({ severity: 'fail', partCount: 200 })
  const missing = 60 - answer.findings.length
  // The 40 failures come first, so all 20 warnings are among the missing. If 12 findings were
  // answered, 48 would be missing, 28 of them failures.
  expect(answer.leftOut).toContain(`${missing} further findings are left out, with ${missing - 20} failures`)
  expect(report.text).toMatch(/…and \d+ more$/)
})

it('neither watches nor draws a film that is too large to draw', async () => {
  const renderFrames = vi.fn()
  const checks = {
    brief: {},
    renderFrames,
    // The family calls this before it chooses frames, turns the error into a skipped entry and
    // falls back to the keys of the layers.
    checkDrawable() {
      throw new Error('too many source assets')
    },
  } as Partial<VideoChecks> as VideoChecks
  const view = makeView([makeLayer('talk', 'video', { mediaId: 'talk', durationInFrames: 100_000 })])
  const { skipped } = await CHECK_FAMILIES.motion!(view, checks, new AbortController().signal)
  expect(skipped).toEqual({ category: 'rendered frames', reason: 'too many source assets' })
  expect(renderFrames).not.toHaveBeenCalled()
})
