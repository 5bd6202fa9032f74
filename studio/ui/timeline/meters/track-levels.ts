import { meterPercent, volumeGain } from '@/audio/gains'
import { soundCrossings } from '@/audio/mixdown/crossings'
import { type AudioSegment, planSound, soundingTracks } from '@/audio/mixdown/sound-plan'
import {
  collectMeterSources,
  collectNestedSources,
  type MeterLevel,
  type MeterSegment,
  type MeterSource,
  trackLevels,
} from '@/audio/playback/meters'
import { CompositionsStore } from '@/document/core/compositions-store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { hasOwnSound } from '@/document/core/linked-clips'
import { PlaybackStore } from '@/document/core/playback-store'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Composition, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { waveformService } from '@/media/waveform/waveform-service'
import type { MeterLevels } from './meter-motion'

interface MeteredTrack {
  trackId: string
  gain: number
  segments: MeterSegment[]
}

interface MeteredTimeline {
  items: readonly TimelineItem[]
  tracks: readonly Track[]
  transitions: Transition[]
  fps: number
  compositions: readonly Composition[]
  keyframes: ItemKeyframes[]
  metered: MeteredTrack[]
  /** What sounds within compound clips. */
  nested: AudioSegment[]
}

/** 50 peaks a second are enough for a bar. */
const WAVEFORM_LEVEL = 1
const SILENT: MeterLevels = { left: 0, right: 0, active: false }

const waveforms = new Map<string, CachedWaveform>()
/** Media whose waveforms were looked for since the film began to play. */
const lookedFor = new Set<string>()

let timeline: MeteredTimeline | null = null
let atPlayhead: { frame: number; timeline: MeteredTimeline; levels: Map<string, MeterLevel> } | null = null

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
  const metered = readTimeline()
  if (atPlayhead?.frame === frame && atPlayhead.timeline === metered) return atPlayhead.levels
  const sources: MeterSource[] = []
  for (const { trackId, gain, segments } of metered.metered) {
    const request = { frame, fps: metered.fps, gainMultiplier: 1, trackVolumeGain: gain, segments, trackId }
    collectMeterSources(request, sources)
  }
  collectNestedSources({ frame, fps: metered.fps, segments: metered.nested }, sources)
  for (const { mediaId } of sources) loadWaveform(mediaId)
  atPlayhead = { frame, timeline: metered, levels: trackLevels(sources, metered.tracks, waveforms) }
  return atPlayhead.levels
}

function loadWaveform(mediaId: string): void {
  if (lookedFor.has(mediaId)) return
  lookedFor.add(mediaId)
  waveformService.getDisplayLevel(mediaId, WAVEFORM_LEVEL).then(
    (waveform) => waveform && waveforms.set(mediaId, waveform),
    () => {},
  )
}

function readTimeline(): MeteredTimeline {
  const { items, tracks } = ItemsStore.getState()
  const { transitions } = TransitionsStore.getState()
  const { fps } = useTimelineStore.getState()
  const { keyframes } = KeyframesStore.getState()
  // Those that are open or held play around this timeline, never in it.
  const { compositions } = CompositionsStore.getState()
  if (
    timeline?.items === items &&
    timeline.tracks === tracks &&
    timeline.transitions === transitions &&
    timeline.fps === fps &&
    timeline.keyframes === keyframes &&
    timeline.compositions === compositions
  ) {
    return timeline
  }
  timeline = { items, tracks, transitions, fps, keyframes, compositions, metered: [], nested: [] }
  const itemById = new Map(items.map((item) => [item.id, item]))
  const crossings = soundCrossings(buildTransitionWindows(transitions, itemById), items, fps)
  // Guides are heard while one works.
  const heard = soundingTracks(tracks.map((track) => ({ ...track, guide: false })))
  timeline.metered = heard.map(({ id, volume }) => ({
    trackId: id,
    gain: volumeGain(volume),
    segments: items
      .filter((item) => item.trackId === id && item.mediaId && hasOwnSound(item, items))
      .map((item) => meterSegment(item, crossings.get(item.id) ?? {}, fps)),
  }))
  if (items.some((item) => item.compositionId)) timeline.nested = nestedSounds(timeline)
  return timeline
}

function nestedSounds({ items, tracks, compositions, ...timeline }: MeteredTimeline): AudioSegment[] {
  const { segments } = planSound({
    ...timeline,
    tracks: rebuildTracksFromItems(items, tracks).map((track) => ({ ...track, guide: false })),
    durationInFrames: Math.max(0, ...items.map(itemEnd)),
    compositionById: new Map(compositions.map((composition) => [composition.id, composition])),
  })
  return segments.filter(({ path }) => path.length > 1)
}

function meterSegment(
  item: TimelineItem,
  crossing: { startFrame?: number; endFrame?: number; fadeIn?: number; fadeOut?: number },
  fps: number,
): MeterSegment {
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(item)
  const from = crossing.startFrame ?? item.from
  const lead = item.from - from
  const end = crossing.endFrame ?? itemEnd(item)
  return {
    mediaId: item.mediaId,
    from,
    durationInFrames: end - from,
    volumeDb: item.volume ?? 0,
    audioFadeIn: item.audioFadeIn ?? 0,
    audioFadeOut: item.audioFadeOut ?? 0,
    audioFadeInCurve: item.audioFadeInCurve,
    audioFadeOutCurve: item.audioFadeOutCurve,
    audioFadeInCurveX: item.audioFadeInCurveX,
    audioFadeOutCurveX: item.audioFadeOutCurveX,
    contentStartOffsetFrames: lead,
    contentEndOffsetFrames: end - itemEnd(item),
    crossfadeFadeIn: crossing.fadeIn,
    crossfadeFadeOut: crossing.fadeOut,
    trimBefore: sourceStart - timelineFramesToSourceFrames(lead, speed, sourceFps, fps),
    sourceFps,
    playbackRate: speed,
    isReversed: item.isReversed,
    reverseSourceEnd: sourceEnd,
  }
}
