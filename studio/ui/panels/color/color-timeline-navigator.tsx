import { type MouseEvent, useEffect, useMemo, useState } from 'react'
import { bindHotkey } from '@/base/hotkeys'
import { useElement } from '@/base/use-element'
import { useScrolledView } from '@/base/use-scrolled-view'
import { useStore } from '@/base/use-store'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { clipHotkeys } from '@/ui/timeline/clip-hotkeys'
import { takesEffects } from '../library/add-effects'
import { ClipTile } from './clip-tile'
import './color-timeline-navigator.css'
import { NavigatorRuler } from './navigator-ruler-view'

/** px */
const TILE_WIDTH = 124
const GAP = 4
/** Tiles are built before they come into view. */
const NEAR_TILES = 3

/** The clips that can be graded, in the order of the film. A film may have thousands: only tiles near the view are built. */
export function ColorTimelineNavigator() {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const clips = useMemo(() => items.filter(takesEffects).sort((a, b) => a.from - b.from), [items])
  const trackNames = useMemo(() => new Map(tracks.map(({ id, name }) => [id, name])), [tracks])
  const strip = useElement<HTMLDivElement>()
  const { first, end } = useScrolledView(strip, tilesNearView) ?? { first: 0, end: 0 }
  /** It stays built wherever the view goes: without its tile the keys would reach the timeline. */
  const [focusedId, setFocusedId] = useState<string | undefined>(undefined)
  // All of them can take a copied grade.
  useEffect(() => bindHotkey('SELECT_ALL', () => clipHotkeys.SELECT_ALL?.()), [])
  return (
    <section className="quobrix-color-navigator" aria-label={translate('editor.colorPanel.clips')}>
      <NavigatorRuler />
      <div ref={strip} style={{ gap: GAP, gridTemplateColumns: `repeat(${clips.length}, ${TILE_WIDTH}px)` }}>
        {clips.map(
          (clip, index) =>
            ((index >= first && index < end) || clip.id === focusedId) && (
              <ClipTile
                key={clip.id}
                clip={clip}
                index={index}
                trackName={trackNames.get(clip.trackId) ?? ''}
                selected={selectedIds.has(clip.id)}
                fps={fps}
                onSelect={selectClip}
                onFocus={setFocusedId}
              />
            ),
        )}
      </div>
    </section>
  )
}

function tilesNearView({ scrollLeft, clientWidth }: HTMLElement): { first: number; end: number } {
  const step = TILE_WIDTH + GAP
  return {
    first: Math.max(0, Math.floor(scrollLeft / step) - NEAR_TILES),
    end: Math.ceil((scrollLeft + clientWidth) / step) + NEAR_TILES,
  }
}

/** With a modifier beside those that are selected, so that a copied grade goes to all of them. */
function selectClip(clip: TimelineItem, { ctrlKey, metaKey, shiftKey }: MouseEvent): void {
  const { selectedItemIds, selectItems } = SelectionStore.getState()
  if (ctrlKey || metaKey || shiftKey) {
    const others = selectedItemIds.filter((id) => id !== clip.id)
    selectItems(others.length < selectedItemIds.length ? others : [...others, clip.id])
    return
  }
  selectItems([clip.id])
  const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
  if (!coversFrame(clip, currentFrame)) setCurrentFrame(clip.from)
}
