/*
 * Moves chosen tracks within their section by dragging a header. The press measures the rows once;
 * moves then turn the pointer into a DropPlace, shift headers and lanes by inline style and set
 * the drop line. On release, moveTracks reads the place and moves the clips, either between
 * existing tracks or to new ones at the edge. A place of null means that the drag has not begun,
 * which is how a plain click is told apart. Locked tracks are neither dragged nor counted as
 * targets.
 */
import type { PointerEvent } from 'react'
import { dataOf } from '@/base/known-elements'
import { endsOf } from '@/base/known-entries'
import { startPointerDrag } from '@/base/pointer-drag'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { TrackKind } from '@/document/records'
import { moveItems, moveItemsWithTracks } from '@/editing/clips/move'
import { TRACK_ROW, TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import {
  moveTracksToNewEdgeTracks,
  reorderTrackMoves,
  startTrackReorder,
  type TrackDrag,
} from '@/editing/interaction/track-reorder'
import { addsToChoice, chooseTrack, chosenTrackIds } from './chosen-tracks'

const DRAG_THRESHOLD_PX = 4
/** Beyond the outer edge of the section: the tracks become new ones. */
const NEW_TRACK_REACH_PX = 10

const HEADER_LOOK = { scale: ' scale(1.02)', zIndex: '100', boxShadow: '0 4px 6px -1px rgba(0,0,0,0.1)' }
const LANE_LOOK = { scale: '', zIndex: '50', boxShadow: '' }

interface SectionRow {
  trackId: string
  top: number
  bottom: number
}

interface DropPlace {
  /** Counts in the section. */
  insertIndex: number
  makesNewTracks: boolean
  /** On the screen. */
  y: number
}

/** Rows follow the pointer by their style alone; on release the clips change tracks. */
export function startTrackDrag(press: PointerEvent<HTMLElement>, trackId: string): void {
  const { tracks } = ItemsStore.getState()
  const started = startTrackReorder({
    tracks,
    anchorTrackId: trackId,
    selectedTrackIds: chosenTrackIds(),
  })
  const column = press.currentTarget.parentElement
  if (!started || !column) return
  // Locked tracks keep their place.
  const draggedTrackIds = started.draggedTrackIds.filter((id) => !isTrackLocked(id))
  const drag = { ...started, draggedTrackIds }
  const isDragged = (row: HTMLElement) => drag.draggedTrackIds.includes(dataOf(row, 'trackId'))
  const headers = rowsIn(column).filter(isDragged)
  const lanes = rowsIn(document.querySelector(TRACK_SECTIONS)).filter(isDragged)
  // Measured before anything is lifted, so the places stay those of the resting layout however far
  // the rows are shifted.
  const section = rowsIn(column)
    .filter((row) => drag.sectionTrackIds.includes(dataOf(row, 'trackId')))
    .map((row): SectionRow => {
      const { top, bottom } = row.getBoundingClientRect()
      return { trackId: dataOf(row, 'trackId'), top, bottom }
    })
  const line = document.createElement('div')
  line.className = 'quobrix-track-drop-line'
  let place: DropPlace | null = null

  startPointerDrag(press, {
    move({ clientY }) {
      const offset = clientY - press.clientY
      if (!place) {
        // The threshold applies until the drag has begun; returning to the start afterwards does
        // not turn it back into a click. If all chosen tracks are locked it never begins.
        if (Math.abs(offset) < DRAG_THRESHOLD_PX || draggedTrackIds.length === 0) return
        SelectionStore.setState({ dragState: { draggedItemIds: [], draggedTrackIds } })
        column.append(line)
      }
      place = dropPlaceAt(clientY, section, drag)
      // Turns a screen position into one within the scrolled column: y 300, with the column's top
      // at 100 and 40 scrolled, gives 240.
      line.style.top = `${place.y - column.getBoundingClientRect().top + column.scrollTop}px`
      for (const header of headers) liftRow(header, offset, HEADER_LOOK)
      for (const lane of lanes) liftRow(lane, offset, LANE_LOOK)
    },
    end() {
      if (place) moveTracks(drag, place)
      else if (!addsToChoice(press)) chooseTrack(trackId, press)
    },
    leave() {
      line.remove()
      for (const row of [...headers, ...lanes]) layDownRow(row)
      // Clears the state only if this drag had set it.
      if (place) SelectionStore.setState({ dragState: null })
    },
  })
}

function rowsIn(root: Element | null): HTMLElement[] {
  return Array.from(root?.querySelectorAll<HTMLElement>(TRACK_ROW) ?? [])
}

function dropPlaceAt(clientY: number, section: readonly SectionRow[], drag: TrackDrag): DropPlace {
  const [first, last] = endsOf(section)
  const isBeyond: Record<TrackKind, boolean> = {
    video: clientY < first.top - NEW_TRACK_REACH_PX,
    audio: clientY > last.bottom + NEW_TRACK_REACH_PX,
  }
  // The first row whose middle lies below the pointer. With rows at 100–140 and 140–180, a pointer
  // at 125 is past 120 but not 160, so the index is 1 and the line stands at 140. Past the last
  // middle the index is the length of the section.
  const below = section.find((row) => clientY < (row.top + row.bottom) / 2)
  return {
    insertIndex: below ? drag.sectionTrackIds.indexOf(below.trackId) : drag.sectionTrackIds.length,
    makesNewTracks: isBeyond[drag.kind],
    y: below ? below.top : last.bottom,
  }
}

function moveTracks({ kind, sectionTrackIds, draggedTrackIds }: TrackDrag, place: DropPlace): void {
  const { tracks, items } = ItemsStore.getState()
  if (place.makesNewTracks) {
    const moved = moveTracksToNewEdgeTracks({ tracks, kind, draggedTrackIds, items })
    // No result or no updates leave the document as it is, without new empty tracks.
    if (moved?.updates.length) moveItemsWithTracks(moved.tracks, moved.updates)
    return
  }
  // Since locked tracks drop out of the list, the index has to be counted anew. In a, b, c with b
  // locked, index 2 has a and b before it; only a is free, so it becomes 1 in a, c.
  const isFree = (id: string) => !isTrackLocked(id)
  moveItems(
    reorderTrackMoves({
      sectionTrackIds: sectionTrackIds.filter(isFree),
      draggedTrackIds,
      insertIndex: sectionTrackIds.slice(0, place.insertIndex).filter(isFree).length,
      items,
    }),
  )
}

function liftRow(
  { style }: HTMLElement,
  offset: number,
  { scale, zIndex, boxShadow }: typeof LANE_LOOK,
): void {
  Object.assign(style, {
    transform: `translateY(${offset}px)${scale}`,
    zIndex,
    opacity: '0.5',
    transition: 'none',
    boxShadow,
  })
}

/**
 * Empty strings remove the inline values, so the style sheet rules again. A property added to
 * liftRow must be reset here as well.
 */
function layDownRow({ style }: HTMLElement): void {
  Object.assign(style, { transform: '', zIndex: '', opacity: '', transition: '', boxShadow: '' })
}
