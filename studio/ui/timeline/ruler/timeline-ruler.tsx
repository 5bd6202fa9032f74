import './timeline-ruler.css'
import type { PointerEvent as ReactPointerEvent, Ref } from 'react'
import { getDecodedAudioWindow } from '@/audio/decode/preview-audio'
import { volumeGain } from '@/audio/gains'
import { createScrubPlayer, pickScrubSource, type ScrubPlayer } from '@/audio/playback/scrub-player'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { MarkerFlags } from '../markers/marker-flags'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { contentLayer, playheadFrameAt } from '../viewport/timeline-view'

const log = createLogger('ScrubSound')

/** Made once: an audio context is slow to start. */
let player: ScrubPlayer | null = null

let latestFrame: number | null = null
let isHearing = false

export function TimelineRuler({ scaleRef }: { scaleRef: Ref<HTMLDivElement> }) {
  return (
    <div className="quobrix-timeline-ruler" data-timeline-ruler="" onPointerDown={startScrub}>
      <div className="quobrix-ruler-scale" ref={scaleRef} aria-hidden="true" />
      <div className="quobrix-ruler-content" ref={contentLayer}>
        <InOutRange />
        <MarkerFlags />
      </div>
    </div>
  )
}

/** With one point set, the other is the first or the last frame. */
function InOutRange() {
  const { inPoint, outPoint } = useStore(MarkersStore, (state) => state)
  const end = useStore(ItemsStore, (state) => state.maxItemEndFrame)
  if (inPoint === null && outPoint === null) return null
  const from = inPoint ?? 0
  const until = Math.max(from, outPoint ?? end)
  return (
    <div
      className="quobrix-in-out-range"
      data-has-in={inPoint !== null}
      data-has-out={outPoint !== null}
      style={{
        left: `calc(${from} * var(--timeline-percent-per-frame))`,
        width: `calc(${until - from} * var(--timeline-percent-per-frame))`,
      }}
    />
  )
}

/** The playhead goes with the pointer; what was playing goes on from there. */
function startScrub(press: ReactPointerEvent): void {
  if (press.button !== 0) return
  const { isPlaying, playbackRate, pause } = PlaybackStore.getState()
  if (isPlaying) {
    PlaybackStore.setState({ playbackScrubResumeTransport: { playbackRate } })
    pause()
  }
  const scrub = ({ clientX }: { clientX: number }) => {
    const frame = playheadFrameAt(clientX)
    if (frame === PlaybackStore.getState().previewFrame) return
    // A preview frame tells the player that it is scrubbed.
    PlaybackStore.setState({ currentFrame: frame, previewFrame: frame, previewItemId: null })
    void hearFrame(frame)
  }
  const edges = startEdgeScroll(scrub)
  scrub(press)
  startTimelineDrag(press.pointerId, {
    move(event) {
      scrub(event)
      edges.follow(event)
    },
    end() {},
    leave() {
      edges.stop()
      endScrubSound()
      PlaybackStore.getState().setPreviewFrame(null)
      if (!PlaybackStore.getState().playbackScrubResumeTransport) return
      PlaybackStore.setState({ playbackScrubResumeTransport: null })
      PlaybackStore.getState().play()
    },
  })
}

/** A short grain of what sounds at the frame. While one is read the newest frame waits, and one that comes late is dropped. */
async function hearFrame(frame: number): Promise<void> {
  latestFrame = frame
  if (isHearing) return
  isHearing = true
  let heard: number | null = null
  while (latestFrame !== null && latestFrame !== heard) {
    heard = latestFrame
    if (PlaybackStore.getState().muted) break
    await playGrain(heard).catch((error) => log.debug('No sound for the scrubbed frame', error))
  }
  isHearing = false
}

function endScrubSound(): void {
  latestFrame = null
  player?.stop()
}

async function playGrain(frame: number): Promise<void> {
  const { items, tracks } = ItemsStore.getState()
  const source = pickScrubSource(
    frame,
    items,
    tracks,
    useTimelineStore.getState().fps,
    ({ mediaId }) => getMediaMetadataById(mediaId)?.duration ?? 0,
    CompositionsStore.getState().getComposition,
  )
  const mediaId = source?.item.mediaId
  const url = mediaId && (await resolveMediaUrl(mediaId))
  if (!source || !mediaId || !url) return
  const { timeSeconds, gain } = source
  // All frames of a second share one window.
  const window = { targetTimeSeconds: Math.floor(timeSeconds) }
  const { buffer, startTime } = await getDecodedAudioWindow(mediaId, url, window)
  if (latestFrame !== frame) return
  player ??= createScrubPlayer()
  await player.scrub({
    buffer,
    sliceStartTimeSeconds: startTime,
    timeSeconds,
    gain: gain * volumeGain(PlaybackStore.getState().masterBusDb),
  })
}
