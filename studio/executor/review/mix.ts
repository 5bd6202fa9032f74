import { clipSourceSeconds } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { ReviewFinding } from '../records'
import { mixFindings, silentMix } from './mix/mix-findings'
import { type MixReport, mixReport, type NamedTarget, type RenderedMix } from './mix/mix-report'
import {
  attackSpans,
  isEffect,
  type MixedSounds,
  measureEffects,
  musicSpans,
  soundsInRange,
} from './mix/placed-effects'
import { findClicks, type SoundClick } from './mix/sound-faults'

export interface MixReview {
  /** Null where nothing sounds. */
  report: MixReport | null
  findings: ReviewFinding[]
}

const SOURCE_EDGE_SKIP_SECONDS = 0.02
/** A recording's own clicks may be mixed in softly. */
const SOURCE_CLICKS = { minSize: 0.02, ratio: 8 }

/** Judges the sound of a timeline as it will be delivered. */
export async function reviewMix(
  input: MixedSounds & { mix: RenderedMix | null; target: NamedTarget | null },
): Promise<MixReview> {
  const { mix, fps, fromFrame, target } = input
  if (!mix) return { report: null, findings: [silentMix] }
  const items = soundsInRange(input)
  const sfx = await measureEffects(input, items)
  const report = await mixReport({
    ...{ mix, fps, target, sfx, rangeStartSeconds: fromFrame / fps },
    musicSpans: musicSpans(input, items),
    attacks: attackSpans(sfx, input),
    sourceClicks: (clicks) => sourceClickTimes(clicks, items, input),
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
    const start = (item.from - fromFrame) / fps
    const end = start + item.durationInFrames / fps
    const isAsRecorded = !isEffect(item, sounds) && (item.speed ?? 1) === 1 && !item.isReversed
    const plays = clicks.some(({ seconds }) => seconds >= start && seconds <= end)
    if (!item.mediaId || !isAsRecorded || !plays) continue
    const range = clipSourceSeconds(item, fps)
    const seconds = range.end - range.start - 2 * SOURCE_EDGE_SKIP_SECONDS
    if (seconds <= 0) continue
    const sound = await played(item.mediaId, range.start + SOURCE_EDGE_SKIP_SECONDS, seconds)
    signal?.throwIfAborted()
    if (!sound) continue
    const found = findClicks([sound.samples], sound.rate, SOURCE_CLICKS)
    times.push(...found.map((click) => start + SOURCE_EDGE_SKIP_SECONDS + click.seconds))
  }
  return times
}
