/*
 * Turns a rendered mix and its timeline into a report with findings. It gathers the sounds in
 * range, the course of the music and the measured effects, hands them to the report and derives
 * the findings from that. The report calls back for clicks that the recordings hold themselves, so
 * recordings are read only around clicks already heard in the mix.
 */
import { findClicks, type SoundClick } from '@/audio/analysis/sound-faults'
import { clipSourceSeconds } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { ReviewFinding } from '../records'
import { mixFindings, silentMix } from './mix/mix-findings'
import { type MixReport, mixReport, type NamedTarget, type RenderedMix } from './mix/mix-report'
import { followMusic } from './mix/music-gaps'
import { attackSpans, isEffect, type MixedSounds, measureEffects, soundsInRange } from './mix/placed-effects'

export interface MixReview {
  /** Null where nothing sounds. */
  report: MixReport | null
  findings: ReviewFinding[]
}

const SOURCE_EDGE_SKIP_SECONDS = 0.02
/** So much of a recording is searched at once, and only where the mix clicks. */
const SEARCHED_SECONDS = 10
/** A recording's own clicks may be mixed in softly. */
const SOURCE_CLICKS = { minSize: 0.02, ratio: 8 }

/** Judges the sound of a timeline as it will be delivered. */
export async function reviewMix(
  input: MixedSounds & { mix: RenderedMix | null; target: NamedTarget | null },
): Promise<MixReview> {
  const { mix, fps, fromFrame, target } = input
  // Without a mix there is nothing to measure, so the one finding about silence stands alone.
  if (!mix) return { report: null, findings: [silentMix] }
  const items = soundsInRange(input)
  const music = await followMusic(input)
  const sfx = await measureEffects(input, items)
  const report = await mixReport({
    mix,
    fps,
    target,
    sfx,
    rangeStartSeconds: fromFrame / fps,
    music,
    attacks: attackSpans(sfx, input),
    // Passed as a function because the clicks are known only once the mix has been judged.
    sourceClicks: (clicks) => sourceClickTimes(clicks, items, input),
    signal: input.signal,
  })
  return { report, findings: mixFindings(report) }
}

/** When the recordings that play at these clicks click themselves; seconds of the mix. */
async function sourceClickTimes(
  clicks: readonly SoundClick[],
  items: readonly TimelineItem[],
  sounds: MixedSounds,
): Promise<number[]> {
  const { fps, fromFrame, played, signal } = sounds
  const times: number[] = []
  for (const item of items) {
    // Seconds of the mix, negative for an item that begins before the range.
    const start = (item.from - fromFrame) / fps
    const end = start + item.durationInFrames / fps
    // A change of speed or direction would shift the clicks, so their times in the recording would
    // no longer match those in the mix.
    const isAsRecorded = !isEffect(item, sounds) && (item.speed ?? 1) === 1 && !item.isReversed
    const heard = clicks.filter(({ seconds }) => seconds >= start && seconds <= end)
    if (!item.mediaId || !isAsRecorded) continue
    const range = clipSourceSeconds(item, fps)
    // A click 23 s into the clip asks for part 2, seconds 20 to 30; the set keeps a part with
    // several clicks from being read twice.
    const parts = new Set(heard.map(({ seconds }) => Math.floor((seconds - start) / SEARCHED_SECONDS)))
    for (const part of parts) {
      const edge = SOURCE_EDGE_SKIP_SECONDS
      // Neighbouring parts overlap by 0.04 s, so a click at a seam isn't lost, while the clip's
      // own edges are left out. In a 12 s clip, part 1 runs from 9.98 to 11.98 s.
      const from = Math.max(edge, part * SEARCHED_SECONDS - edge)
      const seconds = Math.min(range.end - range.start - edge, (part + 1) * SEARCHED_SECONDS + edge) - from
      // Happens with clips of 0.04 s or less, where the skipped edges leave nothing.
      if (seconds <= 0) continue
      const sound = await played(item.mediaId, range.start + from, seconds)
      signal?.throwIfAborted()
      if (!sound) continue
      const found = findClicks([sound.samples], sound.rate, SOURCE_CLICKS)
      // Click times count from the start of the piece read, so its offset and the item's start
      // bring them back to mix time.
      times.push(...found.map((click) => start + from + click.seconds))
    }
  }
  return times
}
