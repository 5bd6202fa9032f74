import { type DropOut, findDropOuts } from '@/audio/analysis/sound-faults'
import type { SoundSpan } from '@/audio/records'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { type MixedSounds, soundsInRange } from './placed-effects'

/** How the music of a timeline plays on, measured without what is heard beside it; seconds of the mix. */
export interface MusicCourse {
  musicSpans: SoundSpan[]
  musicMedianLufs: number | null
  dropouts: DropOut[]
}

/** A longer silence between two pieces is meant. */
const GAP_SECONDS = 3
const EDGE_SECONDS = 0.5

export async function followMusic(sounds: MixedSounds): Promise<MusicCourse> {
  const items = soundsInRange(sounds).filter((item) => isMusic(item, sounds))
  const spans = musicSpans(sounds, items)
  if (spans.length === 0) return { musicSpans: [], musicMedianLufs: null, dropouts: [] }
  const { medianLufs, dropOuts } = findDropOuts(await sounds.meterMusic(items), spans)
  return { musicSpans: spans, musicMedianLufs: medianLufs, dropouts: dropOuts }
}

function isMusic(item: TimelineItem, { roleOf }: Pick<MixedSounds, 'roleOf'>): boolean {
  return ['music', 'bed'].includes(roleOf(item) ?? '')
}

/** The stretches in which music plays at its own level. A short gap between hard edges belongs to them. */
function musicSpans({ fps, fromFrame, toFrame }: MixedSounds, items: readonly TimelineItem[]): SoundSpan[] {
  const length = (toFrame - fromFrame) / fps
  const runs: { start: number; end: number; fadeIn: number; fadeOut: number }[] = []
  for (const item of items.toSorted((a, b) => a.from - b.from)) {
    const { audioFadeIn: fadeIn = 0, audioFadeOut: fadeOut = 0 } = item
    const start = (item.from - fromFrame) / fps
    const end = (itemEnd(item) - fromFrame) / fps
    const last = runs.at(-1)
    const isJoined = last && last.fadeOut + fadeIn === 0 && start - last.end <= GAP_SECONDS
    if (!isJoined) runs.push({ start, end, fadeIn, fadeOut })
    else if (end > last.end) Object.assign(last, { end, fadeOut })
  }
  return runs
    .map(({ start, end, fadeIn, fadeOut }): SoundSpan => {
      return [Math.max(0, start + fadeIn + EDGE_SECONDS), Math.min(length, end - fadeOut - EDGE_SECONDS)]
    })
    .filter(([start, end]) => end - start >= 1)
}
