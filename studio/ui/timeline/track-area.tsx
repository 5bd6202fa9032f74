/*
 * Lays out the track headers, the ruler and the lanes, and connects their elements to the code
 * that moves them. React renders the rows from the stores; a single layout effect hands the
 * elements to the attach functions, which from then on work on them outside React. Presses and
 * context menus on the section first ask isOnThing whether something with its own handler was hit,
 * and trackIdAt which row it was. An empty place then starts a marquee or offers the menu for a
 * gap. Headers and lanes are separate scrolling columns, kept level by joinScrollTop.
 */
import { Film } from 'lucide'
import {
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { resolveTracks } from '@/document/core/tracks'
import { useTimelineSnapping } from '@/editing/interaction/snapping'
import { TRACK_ROW } from '@/editing/interaction/timeline-marks'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { PendingMedia } from './clips/pending-media'
import './drops/drops.css'
import { attachClipDrop } from './drops/clip-drop'
import { attachSnapGuide } from './drops/snap-guide'
import { attachTrackAreaDrop } from './drops/track-area-drop'
import { attachTransitionDrop } from './drops/transition-drop'
import { startMarquee } from './marquee/marquee-drag'
import { attachHoverLine } from './ruler/hover-line'
import { attachPlayhead } from './ruler/playhead-follower'
import { attachRuler } from './ruler/ruler-tiles'
import { TimelineRuler } from './ruler/timeline-ruler'
import './track-area.css'
import { TrackHeadersDivider } from './tracks/headers-divider'
import { ShyTracksStore, shownTrackRows } from './tracks/shy-tracks'
import { isFirstAudioRow, TrackHeaders } from './tracks/track-headers'
import { TrackLane } from './tracks/track-lane'
import { ContentZoomProvider } from './viewport/content-zoom'
import { GapMenu, type GapRequest } from './viewport/gap-menu'
import { createHoverPreview } from './viewport/hover-preview'
import { revealNewClips } from './viewport/reveal'
import { pixelsToFrame } from './viewport/scale'
import { TimelineScrollbar } from './viewport/scrollbar'
import { attachTimelineView, contentX } from './viewport/timeline-view'
import { prefetchVisibleWaveforms } from './viewport/waveform-prefetch'
import { attachWheel } from './viewport/wheel'

const MediaIcon = createIcon(Film, 'MediaIcon')

/** Headers and lanes under the ruler. What follows scrolling, zoom and playhead writes styles, not React. */
export function TrackArea() {
  const translate = useTranslate()
  const isEmpty = useStore(ItemsStore, (state) => state.items.length === 0)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const hideShyTracks = useStore(ShyTracksStore, (state) => state.hideShyTracks)
  // Headers and lanes get the same array, so their rows agree in order and number. The memo keeps
  // its identity until the tracks or the switch change.
  const rows = useMemo(() => shownTrackRows(tracks, hideShyTracks), [tracks, hideShyTracks])
  // While this is null the variable is left off the element, and the width falls back to what the
  // style sheets give.
  const headersWidth = useStore(EditorLayoutStore, (state) => state.trackHeadersWidth)
  // Set by offerToCloseGap and emptied when the menu is dismissed; it also tells the hover preview
  // whether to hold.
  const [gap, setGap] = useState<GapRequest | null>(null)
  const { getMagneticSnapTargets } = useTimelineSnapping({ start: 0, end: 0 }, [])
  // The initializer runs for the first render alone, so one preview lives as long as the component
  // and keeps the getMagneticSnapTargets of that render. A later function with another identity
  // would not reach it.
  const [hover] = useState(() => createHoverPreview(getMagneticSnapTargets))

  const area = useElement<HTMLDivElement>()
  const headers = useElement<HTMLUListElement>()
  const scroller = useElement<HTMLDivElement>()
  const content = useElement<HTMLDivElement>()
  const surface = useElement<HTMLDivElement>()
  const scale = useElement<HTMLDivElement>()
  const pane = useElement<HTMLElement>()
  const playhead = useElement<HTMLDivElement>()
  const hoverLine = useElement<HTMLDivElement>()
  const snapGuide = useElement<HTMLDivElement>()
  const marquee = useElement<HTMLDivElement>()

  // The refs are filled when a layout effect runs, and the browser has not painted yet, so the
  // first picture already has its positions. Because the effect does not run again on updates, the
  // elements passed here must stay mounted with the component; rendering one of them conditionally
  // would leave its attachment on a dead element.
  useLayoutEffect(() => {
    // Each entry is a function that undoes its attachment. Whatever is added here has to return
    // one, since the cleanup calls them without a check.
    const releases = [
      attachPlayhead(playhead.current),
      attachHoverLine(hoverLine.current),
      attachSnapGuide(snapGuide.current),
      attachRuler(scale.current),
      attachTimelineView({
        scroller: scroller.current,
        content: content.current,
        surface: surface.current,
      }),
      attachWheel(area.current, scroller.current, pane.current),
      attachTrackAreaDrop(scroller.current),
      attachTransitionDrop(scroller.current),
      attachClipDrop(scroller.current),
      joinScrollTop(headers.current, pane.current),
      revealNewClips(),
      SelectionStore.subscribe(({ dragState }) => {
        // An attribute on the element spares a render of the whole area when a drag starts or
        // ends.
        pane.current?.toggleAttribute('data-dragging', dragState !== null)
      }),
    ]
    return () => {
      // Released last to first, so an attachment that builds on an earlier one goes before it.
      for (const release of releases.reverse()) release()
    }
  }, [])
  useEffect(() => prefetchVisibleWaveforms(), [])
  // Opening the gap menu sets hold to true and dismissing it sets it back to false.
  useEffect(() => hover.hold(gap !== null), [hover, gap])
  useEffect(() => {
    // React's own event counts the menus of clips as part of the tracks.
    const { current: tracks } = pane
    tracks.addEventListener('pointerleave', hover.clear)
    return () => {
      tracks.removeEventListener('pointerleave', hover.clear)
      // Leaving the page can remove the section without a pointerleave, so the preview is cleared
      // here too.
      hover.clear()
    }
  }, [hover])

  const pressEmptyPlace = (event: PointerEvent<HTMLElement>) => {
    // Other buttons must not start a marquee, and things with a handler of their own keep their
    // press.
    if (event.button !== 0 || isOnThing(event)) return
    const trackId = trackIdAt(event)
    // A press outside the rows, such as in the zone for a new track, leaves the active track as it
    // is but still starts the marquee.
    if (trackId) SelectionStore.getState().setActiveTrack(trackId)
    startMarquee(event, marquee.current)
  }
  const offerToCloseGap = (event: MouseEvent) => {
    if (isOnThing(event)) return
    // Comes before the checks for a gap, so the browser's menu stays away from empty places even
    // where no gap menu opens.
    event.preventDefault()
    const trackId = trackIdAt(event)
    // Rounds down to the frame under the pointer: 41.8 belongs to frame 41.
    const frame = Math.floor(pixelsToFrame(contentX(event.clientX)))
    const clips = ItemsStore.getState().itemsByTrackId.get(trackId ?? '') ?? []
    // Space counts as a gap if a clip of the same track starts after it. With clips from 0 and
    // from 100, frame 60 is in a gap because 100 > 60; at frame 150 nothing follows, so there is
    // nothing to close up.
    const isGap = clips.some((item) => item.from > frame)
    if (trackId && isGap && !isTrackLocked(trackId)) {
      setGap({ pointer: { x: event.clientX, y: event.clientY }, trackId, frame })
    }
  }
  return (
    <div
      className="quobrix-track-area"
      ref={area}
      style={
        headersWidth === null
          ? undefined
          : ({ '--editor-timeline-sidebar-width': `${headersWidth}px` } as CSSProperties)
      }
    >
      <TrackHeaders rows={rows} ref={headers} />
      <div className="quobrix-time-area">
        <TrackHeadersDivider />
        <div className="quobrix-timeline-scroller" data-timeline-scroll-container="" ref={scroller}>
          <div className="quobrix-timeline-content" ref={content}>
            <div
              className="quobrix-timeline-surface"
              data-timeline-committed-surface="tracks"
              data-trackless={rows.length === 0 || undefined}
              ref={surface}
            >
              <TimelineRuler scaleRef={scale} />
              <section
                id="timeline-track-sections"
                className="quobrix-track-sections"
                role="application"
                aria-label={translate('timeline.clips')}
                // What scrolls can be reached with keys: by its clips, or like this.
                tabIndex={isEmpty ? 0 : undefined}
                data-track-section-scroll=""
                ref={pane}
                onPointerDown={pressEmptyPlace}
                onPointerMove={(event) => hover.handleHoverPreview(event.nativeEvent)}
                onContextMenu={offerToCloseGap}
              >
                <ContentZoomProvider>
                  <TrackLanes rows={rows} />
                </ContentZoomProvider>
                <div className="quobrix-new-track-zone" data-new-track-zone="audio">
                  <PendingMedia newTrack="audio" />
                </div>
                <div className="quobrix-marquee" ref={marquee} />
              </section>
              <div className="quobrix-new-track-zone" data-new-track-zone="video">
                <PendingMedia newTrack="video" />
              </div>
              <div className="quobrix-hover-line" ref={hoverLine} hidden />
              <div className="quobrix-playhead" ref={playhead} />
              <div className="quobrix-snap-guide" ref={snapGuide} />
            </div>
          </div>
        </div>
        {isEmpty && <DropInvitation />}
        <TimelineScrollbar />
      </div>
      <GapMenu request={gap} onDismiss={() => setGap(null)} />
    </div>
  )
}

function TrackLanes({ rows }: { rows: ReturnType<typeof shownTrackRows> }) {
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  // Resolved from the full list of tracks rather than from the rows, which may lack shy tracks. A
  // set keeps the lookup for each row cheap.
  const lockedIds = useMemo(
    () => new Set(resolveTracks(tracks).flatMap((track) => (track.locked ? [track.id] : []))),
    [tracks],
  )
  return rows.map((track, at) => (
    <TrackLane
      key={track.id}
      track={track}
      isLocked={lockedIds.has(track.id)}
      isFirstAudio={isFirstAudioRow(rows, at)}
    />
  ))
}

/** A clip, a transition or another thing with a handler of its own. */
function isOnThing({ target }: { target: EventTarget }): boolean {
  // closest begins with the target itself and climbs, so a press on an icon inside a button counts
  // as the button.
  return (target as Element).closest('[data-item-id], [data-transition-id], button') !== null
}

function trackIdAt({ target }: { target: EventTarget }): string | undefined {
  // Undefined outside the rows; callers have to handle that.
  return (target as Element).closest<HTMLElement>(TRACK_ROW)?.dataset.trackId
}

/** Two columns that scroll as one. */
function joinScrollTop(first: HTMLElement, second: HTMLElement): () => void {
  // Setting scrollTop fires a scroll event on the other column, which calls this again. The
  // comparison ends that echo: the headers go to 120, the lanes are set to 120, and their own
  // event finds both equal and writes nothing.
  const follow = ({ currentTarget }: Event) => {
    const [from, to] = currentTarget === first ? [first, second] : [second, first]
    if (to.scrollTop !== from.scrollTop) to.scrollTop = from.scrollTop
  }
  first.addEventListener('scroll', follow)
  second.addEventListener('scroll', follow)
  return () => {
    first.removeEventListener('scroll', follow)
    second.removeEventListener('scroll', follow)
  }
}

/**
 * Depends on clips alone, so it also shows over tracks that are still empty.
 */
function DropInvitation() {
  const translate = useTranslate()
  return (
    <div className="quobrix-drop-invitation" role="status" data-testid="timeline-drop-invitation">
      <MediaIcon size={20} />
      <strong>{translate('timeline.dropInvitation.title')}</strong>
      <span>{translate('timeline.dropInvitation.hint')}</span>
    </div>
  )
}
