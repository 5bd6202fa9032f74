/*
 * Shows all sounds of a composition as one mixed waveform. One effect loads the waveform of each
 * medium, adds it to a shared array of peaks, and puts the mix into a ref before it repaints;
 * another registers the painter that reads this ref. As they are separate, an edit of the clip
 * itself renews only the painter, while a changed composition starts a new mix. The adding is cut
 * into slices, so that the browser can work in between.
 */
import { runInSlices, yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { useEffect, useMemo, useRef } from 'react'
import { groupBy } from '@/base/group-by'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { collectOwnedAudioSources } from '@/document/compositions/nested-timing'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { Composition, TimelineItem } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { WAVEFORM_STORAGE_RATE } from '@/media/waveform/peaks'
import { waveformService } from '@/media/waveform/waveform-service'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { waveformColor } from '../clips/canvas-theme'
import { paintWaveform, playedSourceOf } from './clip-painting'
import './media-visuals.css'
import { addToWaveform } from './waveform-mix'
import { registerWindowedCanvas, repaintCanvas } from './windowed-canvas'

const OVERSCAN_PX = 600
/**
 * Holds no peaks, so painting it draws nothing; each mix also starts from its fields.
 */
const NO_SOUND_YET: CachedWaveform = {
  peaks: new Float32Array(),
  sampleRate: 1,
  duration: 0,
  channels: 1,
  stereo: false,
  maxPeak: 1,
  isComplete: false,
}

const log = createLogger('CompoundWaveform')

interface CompoundWaveformProps {
  item: TimelineItem
  fps: number
  compositionId: string
}

/** All that sounds in a compound clip, as one waveform. */
export function CompoundWaveform({ item, fps, compositionId }: CompoundWaveformProps) {
  const canvas = useElement<HTMLCanvasElement>()
  // Keeps the previous mix on show until a new one has its first sounds.
  const mix = useRef(NO_SOUND_YET)
  const compositionById = useStore(CompositionsStore, (state) => state.compositionById)
  const composition = compositionById.get(compositionId)
  // Depends on the whole map too, because the sounds of nested compositions are looked up in it.
  const sounds = useMemo(
    () => (composition ? soundsOf(composition, compositionById) : []),
    [composition, compositionById],
  )
  useEffect(() => {
    if (!composition) return undefined
    const { durationInFrames, fps: innerFps } = composition
    return mixWaveforms(sounds, durationInFrames / innerFps, innerFps, (mixed) => {
      mix.current = mixed
      repaintCanvas(canvas.current)
    })
  }, [composition, sounds])
  useEffect(() => {
    const played = playedSourceOf(item, fps)
    return registerWindowedCanvas(canvas.current, OVERSCAN_PX, (context, window) => {
      context.fillStyle = waveformColor(context.canvas)
      paintWaveform(context, mix.current, played, window)
    })
  }, [item, fps])
  return <canvas className="quobrix-clip-visual quobrix-clip-waveform" ref={canvas} />
}

type Sounds = ReturnType<typeof collectOwnedAudioSources>

function soundsOf(composition: Composition, compositionById: ReadonlyMap<string, Composition>): Sounds {
  const { id, items, tracks, fps } = composition
  return collectOwnedAudioSources(items, tracks, fps, new Map(), compositionById, [id])
}

/** Tells of the mix each time that more waveforms have been read. */
function mixWaveforms(
  sounds: Sounds,
  duration: number,
  fps: number,
  onChange: (mix: CachedWaveform) => void,
): () => void {
  const sampleRate = WAVEFORM_STORAGE_RATE
  // Rounded up and at least one entry; the mix takes its duration from this length, so that the
  // two agree.
  const peaks = new Float32Array(Math.max(1, Math.ceil(duration * sampleRate)))
  const mix = { ...NO_SOUND_YET, peaks, sampleRate, duration: peaks.length / sampleRate }
  // A medium that is used several times is loaded once and then added for each use.
  const soundsOfMedia = groupBy(sounds, ({ mediaId }) => mediaId)
  const arrived: { sound: Sounds[number]; waveform: CachedWaveform }[] = []
  let isFollowed = true
  // Yields after each sound, which is where the work can pause. The queue is shared, so a run also
  // takes sounds that arrive while it is under way.
  function* addArrived() {
    for (let next = arrived.pop(); next && isFollowed; next = arrived.pop()) {
      addToWaveform(mix, next.sound, next.waveform, fps)
      yield
    }
  }
  const load = async (mediaId: string, ofMedium: Sounds) => {
    const url = await resolveMediaUrl(mediaId)
    const waveform = url && (await waveformService.getWaveform(mediaId, url))
    if (!waveform || !isFollowed) return
    arrived.push(...ofMedium.map((sound) => ({ sound, waveform })))
    // Those in memory all come at once.
    await yieldToBrowserEventLoop()
    // Another load has taken these sounds and will tell of them. When three media arrive together,
    // the first to wake adds all and the others stop here.
    if (arrived.length === 0) return
    await runInSlices(addArrived())
    if (isFollowed) onChange(mix)
  }
  for (const [mediaId, ofMedium] of soundsOfMedia) {
    // A medium that fails is only logged; the others still make up the mix.
    load(mediaId, ofMedium).catch((error) => log.warn(`Could not load the waveform of ${mediaId}`, error))
  }
  return () => {
    // Loads aren't aborted; they look at this flag after waiting and then drop their result.
    isFollowed = false
  }
}
