/*
 * Renders the column of track headers and the one context menu that they share. A primary press on
 * a header settles which tracks are chosen and then starts a track drag; a secondary click settles
 * the choice and opens the menu at the pointer. The choice lives in stores outside the component,
 * while the open menu and the track being renamed are local state. Renaming can start from the
 * header itself or from the menu, and both ways set the same id.
 */
import { type MouseEvent, type PointerEvent, type Ref, useCallback, useState } from 'react'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { Track } from '@/document/records'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { afterMenu } from '../after-menu'
import { addsToChoice, ChosenTracksStore, chooseTrack, chosenTrackIds } from './chosen-tracks'
import { startTrackDrag } from './track-drag'
import { TrackHeader } from './track-header'
import './track-headers.css'
import { TrackMenuRows } from './track-menu'

/** The column beside the lanes; it scrolls with them. */
export function TrackHeaders({ rows, ref }: { rows: readonly Track[]; ref: Ref<HTMLUListElement> }) {
  const translate = useTranslate()
  // The results of these two subscriptions are dropped: they are there to render the column again
  // when the active track or the choice changes, so that chosenTrackIds() is read afresh.
  useStore(SelectionStore, (state) => state.activeTrackId)
  useStore(ChosenTracksStore, (state) => state.trackIds)
  const chosenIds = chosenTrackIds()
  const [renamingId, setRenamingId] = useState<string | null>(null)
  const [menu, setMenu] = useState<{ at: Point; trackId: string } | null>(null)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  // The menu keeps an id and not the track, so its rows follow later changes to the track. Once
  // the track is gone from the store this is undefined, and the menu gets no position and no rows.
  const menuTrack = tracks.find((track) => track.id === menu?.trackId)

  // Reads the choice at the time of the press, not from chosenIds, so the callback needs no
  // dependencies and stays the same for the headers.
  const press = useCallback((event: PointerEvent<HTMLElement>, trackId: string) => {
    if (event.button !== 0) return
    // A press on one of several leaves them together, as it may become a drag.
    if (!chosenTrackIds().includes(trackId) || addsToChoice(event)) chooseTrack(trackId, event)
    startTrackDrag(event, trackId)
  }, [])
  const openMenu = useCallback((event: MouseEvent<HTMLElement>, trackId: string) => {
    event.preventDefault()
    // A secondary click on a chosen track keeps the whole choice, since the menu's group row works
    // on all chosen tracks.
    if (!chosenTrackIds().includes(trackId)) chooseTrack(trackId, event)
    setMenu({ at: { x: event.clientX, y: event.clientY }, trackId })
  }, [])

  return (
    <>
      <ul
        ref={ref}
        className="quobrix-track-headers"
        aria-label={translate('timeline.tracks')}
        data-track-group={rows.some((track) => track.isGroup) || undefined}
      >
        {rows.map((track, at) => (
          <TrackHeader
            key={track.id}
            track={track}
            isActive={chosenIds.includes(track.id)}
            isFirstAudio={isFirstAudioRow(rows, at)}
            isRenaming={track.id === renamingId}
            onPress={press}
            onOpenMenu={openMenu}
            onStartRenaming={setRenamingId}
          />
        ))}
      </ul>
      <ContextMenu at={menuTrack ? (menu?.at ?? null) : null} onClose={() => setMenu(null)}>
        {menuTrack && (
          <TrackMenuRows track={menuTrack} onRename={(id) => afterMenu(() => setRenamingId(id))} />
        )}
      </ContextMenu>
    </>
  )
}

/**
 * Marks where audio rows begin after rows of another kind: video, audio, audio gives true at 1
 * only. An audio row at 0 gives false, as no row comes before it. The index must lie within the
 * rows.
 */
export function isFirstAudioRow(rows: readonly Track[], at: number): boolean {
  return at > 0 && rows[at]!.kind === 'audio' && rows[at - 1]!.kind !== 'audio'
}
