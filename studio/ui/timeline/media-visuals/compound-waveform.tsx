import { useEffect, useMemo, useRef } from 'react'
import { createLogger } from '@/base/logger'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { collectOwnedAudioSources } from '@/document/compositions/nested-timing'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { Composition, TimelineItem } from '@/document/records'
import type { CachedWaveform } from '@/media/records'
import { waveformService } from '@/media/waveform/waveform-service'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { waveformColor } from '../clips/canvas-theme'
import { paintWaveform, playedSourceOf } from './clip-painting'
import './media-visuals.css'
import { mixWaveformPeaks } from './waveform-mix'
import { registerWindowedCanvas, repaintCanvas } from './windowed-canvas'

const OVERSCAN_PX = 600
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
  const mix = useRef(NO_SOUND_YET)
  const compositionById = useStore(CompositionsStore, (state) => state.compositionById)
  const composition = compositionById.get(compositionId)
  const sounds = useMemo(
    () => (composition ? soundsOf(composition, compositionById) : []),
    [composition, compositionById],
  )
  useEffect(() => {
    if (!composition) return undefined
    return followWaveforms(sounds, (waveformsByMediaId) => {
      const { durationInFrames, fps: innerFps } = composition
      const { peaks, sampleRate } = mixWaveformPeaks({
        sources: sounds,
        waveformsByMediaId,
        durationInFrames,
        fps: innerFps,
      })
      mix.current = { ...NO_SOUND_YET, peaks, sampleRate, duration: peaks.length / sampleRate }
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

/** Tells of all waveforms each time that one has been read. */
function followWaveforms(
  sounds: Sounds,
  onChange: (waveforms: ReadonlyMap<string, CachedWaveform>) => void,
): () => void {
  const waveforms = new Map<string, CachedWaveform>()
  let isFollowed = true
  const load = async (mediaId: string) => {
    const url = await resolveMediaUrl(mediaId)
    const waveform = url && (await waveformService.getWaveform(mediaId, url))
    if (!waveform || !isFollowed) return
    waveforms.set(mediaId, waveform)
    onChange(waveforms)
  }
  for (const mediaId of new Set(sounds.map((sound) => sound.mediaId))) {
    load(mediaId).catch((error) => log.warn(`Could not load the waveform of ${mediaId}`, error))
  }
  return () => {
    isFollowed = false
  }
}
