/*
 * Tells each track's meter its level from stored waveforms, without listening to the output. The
 * first track to ask at a frame has the levels of all tracks worked out, and the others read that
 * result. Waveforms load in the background, so one that arrives counts from the next calculation.
 * Asking while playback is stopped drops the waveforms and the record of what was looked for.
 */
import { meterPercent } from '@/audio/gains'
import type { AudioSegment } from '@/audio/mixdown/sound-plan'
import { type MeterLevel, meterSources, trackLevels } from '@/audio/playback/meters'
import { segmentsThatPlay } from '@/audio/playback/timeline-sound'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CachedWaveform } from '@/media/records'
import { waveformService } from '@/media/waveform/waveform-service'
import type { MeterLevels } from './meter-motion'

/** 50 peaks a second are enough for a bar. */
const WAVEFORM_LEVEL = 1
const SILENT: MeterLevels = { left: 0, right: 0, active: false }

const waveforms = new Map<string, CachedWaveform>()
/** Media whose waveforms were looked for since the film began to play. */
const lookedFor = new Set<string>()

let atPlayhead: {
  frame: number
  segments: readonly AudioSegment[]
  levels: Map<string, MeterLevel>
} | null = null

/** What a track sounds like at the playhead, told by its waveforms. */
export function trackLevelAtPlayhead(trackId: string): MeterLevels {
  const { isPlaying, currentFrame } = PlaybackStore.getState()
  if (!isPlaying) {
    lookedFor.clear()
    waveforms.clear()
    return SILENT
  }
  const level = levelsAt(currentFrame).get(trackId)
  if (!level) return SILENT
  return { left: meterPercent(level.left), right: meterPercent(level.right), active: true }
}

/** Worked out once a frame for all tracks. */
function levelsAt(frame: number): Map<string, MeterLevel> {
  const segments = segmentsThatPlay()
  // Segments are compared by identity: another array at the same frame has the levels worked out
  // again.
  if (atPlayhead?.frame === frame && atPlayhead.segments === segments) return atPlayhead.levels
  const sources = meterSources(frame, useTimelineStore.getState().fps, segments)
  for (const { mediaId } of sources) loadWaveform(mediaId)
  const levels = trackLevels(sources, ItemsStore.getState().tracks, waveforms)
  atPlayhead = { frame, segments, levels }
  return levels
}

function loadWaveform(mediaId: string): void {
  if (lookedFor.has(mediaId)) return
  // Noted before the answer comes, so later frames don't ask again. Media without a waveform, or
  // whose loading fails, stays noted too and is tried again only after a stop has cleared the set.
  lookedFor.add(mediaId)
  waveformService.getDisplayLevel(mediaId, WAVEFORM_LEVEL).then(
    (waveform) => waveform && waveforms.set(mediaId, waveform),
    () => {},
  )
}
