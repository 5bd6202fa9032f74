import type { CSSProperties, RefObject } from 'react'
import type { Point, Size } from '@/base/geometry'
import { useScrolledView } from '@/base/use-scrolled-view'

/** px */
const LEAST_WIDTH = 112
const GAP = 4
const INSET = { x: 8, top: 4, bottom: 24 }
/** What a card has beside and below its picture. */
const FRAME = { width: 8, height: 28 }
const PICTURE_ASPECT = 16 / 9
/** Cards are built before they come into view. */
const NEAR = 320

/** A library may hold thousands of cards: where each lies is reckoned, and only those near the view are built. */
export interface CardPlaces extends Size {
  columns: number
  firstRow: number
  endRow: number
}

/** Null until the list has a size. */
export function useCardPlaces(list: RefObject<HTMLElement>): CardPlaces | null {
  return useScrolledView(list, placeCards)
}

/** The whole list, as high as all its cards. */
export function listStyle({ columns, height }: CardPlaces, cells: number): CSSProperties {
  return {
    gap: GAP,
    padding: `${INSET.top}px ${INSET.x}px ${INSET.bottom}px`,
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridTemplateRows: `repeat(${Math.ceil(cells / columns)}, ${height}px)`,
  }
}

export function gridAreaOf(cell: number, { columns }: CardPlaces): string {
  return `${Math.floor(cell / columns) + 1} / ${(cell % columns) + 1}`
}

export function isNearView(cell: number, { columns, firstRow, endRow }: CardPlaces): boolean {
  return cell >= firstRow * columns && cell < endRow * columns
}

/** Whether a box in the scrolling content touches the card. */
export function isTouched(cell: number, places: CardPlaces, from: Point, to: Point): boolean {
  const { columns, width, height } = places
  const left = INSET.x + (cell % columns) * (width + GAP)
  const top = INSET.top + Math.floor(cell / columns) * (height + GAP)
  return left < to.x && left + width > from.x && top < to.y && top + height > from.y
}

function placeCards({ clientWidth, clientHeight, scrollTop }: HTMLElement): CardPlaces | null {
  const room = clientWidth - 2 * INSET.x
  if (room <= 0) return null
  const columns = Math.max(1, Math.floor((room + GAP) / (LEAST_WIDTH + GAP)))
  const width = (room - GAP * (columns - 1)) / columns
  const height = Math.round((width - FRAME.width) / PICTURE_ASPECT + FRAME.height)
  const rowAt = (y: number) => Math.max(0, Math.floor((y - INSET.top) / (height + GAP)))
  return {
    columns,
    width,
    height,
    firstRow: rowAt(scrollTop - NEAR),
    endRow: rowAt(scrollTop + clientHeight + NEAR) + 1,
  }
}
