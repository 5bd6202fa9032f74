/*
 * Asks for the waveforms of clips a little outside the view before scrolling brings them in.
 * Changes of viewport, settled scale, frame rate or items restart one timer; when it runs out, a
 * pass tells the direction from the last scroll position, gathers the media beside the view and
 * hands their URLs to the waveform service.
 */
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { TimelineViewportStore } from '@/editing/interaction/viewport'
import { resolveMediaUrls } from '@/storage/library/media-urls'
import { hasRoomForPicture } from '../clips/clip-details'

const log = createLogger('WaveformPrefetch')

const WAIT_MS = 150
/** Beyond the edge of the view: where it is going, where it comes from, and what its painters see to. */
const MARGIN_PX = { lead: 3000, trail: 1000, near: 600 }

/** Has the waveforms ready that the view will come to. The answer ends it. */
export function prefetchVisibleWaveforms(): () => void {
  let lastScrollLeft = TimelineViewportStore.getState().scrollLeft
  let timer: ReturnType<typeof setTimeout> | undefined

  const pass = () => {
    const { scrollLeft } = TimelineViewportStore.getState()
    // Standing still counts as forward, so the first pass, or one after an edit, looks further to
    // the right.
    const isForward = scrollLeft >= lastScrollLeft
    lastScrollLeft = scrollLeft
    prefetch(mediaBesideView(isForward)).catch((error) => log.warn('Waveforms were not prefetched', error))
  }
  const schedule = () => {
    clearTimeout(timer)
    // Playback plans no pass but keeps the position, so that the next one judges direction from
    // where playing had brought the view.
    if (PlaybackStore.getState().isPlaying) lastScrollLeft = TimelineViewportStore.getState().scrollLeft
    else timer = setTimeout(pass, WAIT_MS)
  }
  schedule()
  const unsubscribes = [
    TimelineViewportStore.subscribe(schedule),
    TimelineZoomStore.subscribe((state, previous) => {
      // `timeline-view.ts` sets this scale when a zoom gesture rests, not at each of its steps.
      if (state.contentPixelsPerSecond !== previous.contentPixelsPerSecond) schedule()
    }),
    useTimelineStore.subscribe((state, previous) => {
      if (state.fps !== previous.fps) schedule()
    }),
    ItemsStore.subscribe((state, previous) => {
      if (state.items !== previous.items) schedule()
    }),
  ]
  return () => {
    clearTimeout(timer)
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}

function mediaBesideView(isForward: boolean): string[] {
  const { scrollLeft, viewportWidth } = TimelineViewportStore.getState()
  const { pixelsPerSecond } = TimelineZoomStore.getState()
  const { fps } = useTimelineStore.getState()
  // Both are divisors below.
  if (pixelsPerSecond <= 0 || fps <= 0) return []
  const band = (before: number, after: number) => ({
    start: Math.max(0, Math.floor(((scrollLeft - before) / pixelsPerSecond) * fps)),
    end: Math.ceil(((scrollLeft + viewportWidth + after) / pixelsPerSecond) * fps),
  })
  const { lead, trail, near } = MARGIN_PX
  // With 100 pixels a second, 30 fps and a view of 1000 at 2000, forward reaches frames 300 to
  // 1800, of which 420 to 1080 are left to the painters. A clip from 1100 to 1200 is fetched, one
  // from 1000 to 1100 is not.
  const reached = isForward ? band(trail, lead) : band(lead, trail)
  const painted = band(near, near)
  const media = ItemsStore.getState().items.flatMap((item) => {
    // Clips that only touch an edge of the band do not overlap it.
    const overlaps = ({ start, end }: typeof reached) => item.from < end && itemEnd(item) > start
    const isShown =
      (item.type === 'video' || item.type === 'audio') &&
      hasRoomForPicture(item.type, (item.durationInFrames / fps) * pixelsPerSecond)
    return isShown && item.mediaId && overlaps(reached) && !overlaps(painted) ? [item.mediaId] : []
  })
  // Several clips may be cut from the same media.
  return [...new Set(media)]
}

async function prefetch(mediaIds: readonly string[]): Promise<void> {
  // Leaving here also spares loading the waveform service, which is imported only below.
  if (mediaIds.length === 0) return
  const [{ waveformService }, urls] = await Promise.all([
    import('@/media/waveform/waveform-service'),
    resolveMediaUrls(mediaIds),
  ])
  for (const [mediaId, url] of Object.entries(urls)) waveformService.prefetch(mediaId, url)
}
