import { type ReactNode, useRef } from 'react'
import { useNearView } from './near-view'

const ROWS_IN_BLOCK = 50

interface RowBlocksProps<Row> {
  rows: readonly Row[]
  /** px */
  rowHeight: number
  /** A row that may be higher is always there. */
  isHigher?(row: Row): boolean
  children(row: Row): ReactNode
}

/** The rows of a list that can have thousands. Far from the view, blocks of them are left out. */
export function RowBlocks<Row>({ rows, rowHeight, isHigher, children }: RowBlocksProps<Row>) {
  return Array.from({ length: Math.ceil(rows.length / ROWS_IN_BLOCK) }, (_, at) => {
    const block = rows.slice(at * ROWS_IN_BLOCK, (at + 1) * ROWS_IN_BLOCK)
    return (
      <RowBlock
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is its place in the list.
        key={at}
        height={block.length * rowHeight}
        isKept={at === 0 || (isHigher !== undefined && block.some(isHigher))}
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
export function showRow(list: HTMLElement, at: number, rowHeight: number): void {
  const block = list.children[Math.floor(at / ROWS_IN_BLOCK)] as HTMLElement | undefined
  const row = block?.children[at % ROWS_IN_BLOCK]
  if (row) row.scrollIntoView({ block: 'nearest' })
  else if (block) {
    const top = block.offsetTop + (at % ROWS_IN_BLOCK) * rowHeight
    list.scrollTop = Math.min(top, Math.max(list.scrollTop, top + rowHeight - list.clientHeight))
  }
}
