import { type MouseEvent, type PointerEvent, type Ref, useCallback, useState } from 'react'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { Track } from '@/document/records'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { startTrackDrag } from './track-drag'
import { TrackHeader } from './track-header'
import './track-headers.css'
import { TrackMenuRows } from './track-menu'

/** The column beside the lanes; it scrolls with them. */
export function TrackHeaders({ rows, ref }: { rows: readonly Track[]; ref: Ref<HTMLUListElement> }) {
  const translate = useTranslate()
  const activeTrackId = useStore(SelectionStore, (state) => state.activeTrackId)
  const [renamingId, setRenamingId] = useState<string | null>(null)
  const [menu, setMenu] = useState<{ at: Point; trackId: string } | null>(null)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  const menuTrack = tracks.find((track) => track.id === menu?.trackId)

  const press = useCallback((event: PointerEvent<HTMLElement>, trackId: string) => {
    if (event.button !== 0) return
    SelectionStore.getState().setActiveTrack(trackId)
    startTrackDrag(event, trackId)
  }, [])
  const openMenu = useCallback((event: MouseEvent<HTMLElement>, trackId: string) => {
    event.preventDefault()
    SelectionStore.getState().setActiveTrack(trackId)
    setMenu({ at: { x: event.clientX, y: event.clientY }, trackId })
  }, [])

  return (
    <>
      <ul
        ref={ref}
        className="quobrix-track-headers"
        aria-label={translate('timeline.tracks', { defaultValue: 'Tracks' })}
        data-track-group={rows.some((track) => track.isGroup) || undefined}
      >
        {rows.map((track, at) => (
          <TrackHeader
            key={track.id}
            track={track}
            isActive={track.id === activeTrackId}
            isFirstAudio={isFirstAudioRow(rows, at)}
            isRenaming={track.id === renamingId}
            onPress={press}
            onOpenMenu={openMenu}
            onStartRenaming={setRenamingId}
          />
        ))}
      </ul>
      <ContextMenu at={menuTrack ? (menu?.at ?? null) : null} onClose={() => setMenu(null)}>
        {menuTrack && <TrackMenuRows track={menuTrack} onRename={() => setRenamingId(menuTrack.id)} />}
      </ContextMenu>
    </>
  )
}

export function isFirstAudioRow(rows: readonly Track[], at: number): boolean {
  return at > 0 && rows[at]!.kind === 'audio' && rows[at - 1]!.kind !== 'audio'
}

/** Scrolls the container no further than it takes to show the track; false when there is no such track. */
export function scrollTrackIntoView(container: HTMLElement | null, trackId: string): boolean {
  const row = container?.querySelector<HTMLElement>(`[data-track-id="${CSS.escape(trackId)}"]`)
  if (!container || !row) return false
  const { top, bottom } = row.getBoundingClientRect()
  const offset = container.scrollTop - container.getBoundingClientRect().top
  if (top + offset < container.scrollTop) container.scrollTop = Math.max(0, top + offset)
  else if (bottom + offset > container.scrollTop + container.clientHeight) {
    container.scrollTop = bottom + offset - container.clientHeight
  }
  return true
}
