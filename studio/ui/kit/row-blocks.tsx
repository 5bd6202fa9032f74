import { type ReactNode, useRef } from 'react'
import { useNearView } from './near-view'

const ROWS_IN_BLOCK = 50

interface RowBlocksProps<Row> {
  rows: readonly Row[]
  rowHeight: RowHeight<Row>
  children(row: Row): ReactNode
}

/** px. Of rows that differ about so much: a row that is drawn takes what it needs. */
type RowHeight<Row> = number | ((row: Row) => number)

/** The rows of a list that can have thousands. Far from the view, blocks of them are left out. */
export function RowBlocks<Row>({ rows, rowHeight, children }: RowBlocksProps<Row>) {
  return Array.from({ length: Math.ceil(rows.length / ROWS_IN_BLOCK) }, (_, at) => {
    const block = rows.slice(at * ROWS_IN_BLOCK, (at + 1) * ROWS_IN_BLOCK)
    return (
      <RowBlock
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is its place in the list.
        key={at}
        height={heightOf(block, rowHeight)}
        isKept={at === 0}
      >
        {() => block.map(children)}
      </RowBlock>
    )
  })
}

interface RowBlockProps {
  height: number
  isKept: boolean
  children(): ReactNode
}

function RowBlock({ height, isKept, children }: RowBlockProps) {
  const element = useRef<HTMLDivElement>(null)
  const isNear = useNearView(element)
  const isDrawn = isNear || isKept
  return (
    <div ref={element} role="none" style={isDrawn ? undefined : { height }}>
      {isDrawn && children()}
    </div>
  )
}

/** Scrolls the list, whose first children are the blocks, no further than it takes to see the row. */
export function showRow<Row>(
  list: HTMLElement,
  rows: readonly Row[],
  at: number,
  rowHeight: RowHeight<Row>,
): void {
  const block = list.children[Math.floor(at / ROWS_IN_BLOCK)] as HTMLElement | undefined
  const row = block?.children[at % ROWS_IN_BLOCK]
  if (row) row.scrollIntoView({ block: 'nearest' })
  else if (block) {
    const top = block.offsetTop + heightOf(rows.slice(at - (at % ROWS_IN_BLOCK), at), rowHeight)
    const bottom = top + heightOf(rows.slice(at, at + 1), rowHeight)
    list.scrollTop = Math.min(top, Math.max(list.scrollTop, bottom - list.clientHeight))
  }
}

function heightOf<Row>(rows: readonly Row[], rowHeight: RowHeight<Row>): number {
  if (typeof rowHeight === 'number') return rows.length * rowHeight
  return rows.reduce((sum, row) => sum + rowHeight(row), 0)
}
