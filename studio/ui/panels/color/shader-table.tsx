/*
 * Draws a titled list of rows with a count, and optionally a grip to reorder and a button to
 * remove each row. The table owns only the drag in progress; the rows belong to the caller, who
 * gets the indices through callbacks and passes the new order back as props. Dragging and the
 * arrow keys both end in the same onMove, and moveRow is a helper that computes such an order.
 */
import { GripVertical, Trash2 } from 'lucide'
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import './shader-table.css'

const GripIcon = createIcon(GripVertical, 'GripIcon')
const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

interface ShaderTableProps<Row> {
  title: string
  hint?: string
  /** Stands in place of the rows while there are none. */
  empty?: string
  rows: readonly Row[]
  keyOf(row: Row, index: number): string
  children(row: Row, index: number): ReactNode
  /** Without it the rows keep their order. */
  reorder?: { label(index: number): string; onMove(from: number, to: number): void }
  remove?: { label(index: number): string; canRemove?(index: number): boolean; onRemove(index: number): void }
  footer?: ReactNode
}

export function ShaderTable<Row>(props: ShaderTableProps<Row>) {
  const { title, hint, empty, rows, keyOf, children, reorder, remove, footer } = props
  // Null while no grip of this table is dragged. `from` stays fixed, `over` follows the pointer
  // and marks the row that would take the drop.
  const [drag, setDrag] = useState<{ from: number; over: number } | null>(null)
  const list = useRef<HTMLUListElement>(null)

  const moveByKey = (event: KeyboardEvent, index: number) => {
    // Other keys give undefined and pass through untouched.
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!step) return
    event.preventDefault()
    event.stopPropagation()
    const next = index + step
    // At either end there is no neighbour: ArrowUp on row 0 looks up rows[-1] and stops. The key
    // is swallowed even so, which keeps the page from scrolling.
    if (!rows[next]) return
    reorder?.onMove(index, next)
    // Focus waits for the next frame, when the rows stand in their new order; it then goes to the
    // grip at the new index, so repeated presses carry the same row on.
    requestAnimationFrame(() => {
      list.current?.querySelectorAll<HTMLElement>('[data-shader-grip]')[next]?.focus()
    })
  }
  return (
    <section className="quobrix-shader-table" aria-label={title}>
      <header>
        <h3>{title}</h3>
        <span>{rows.length}</span>
      </header>
      {hint && <p>{hint}</p>}
      {rows.length === 0 && empty && <p>{empty}</p>}
      <ul ref={list}>
        {rows.map((row, index) => (
          <li
            key={keyOf(row, index)}
            data-over={(drag && drag.from !== index && drag.over === index) || undefined}
            onDragOver={(event) => {
              // A drag that began elsewhere gets no preventDefault, so the browser does not offer
              // the row as a drop target.
              if (!drag) return
              event.preventDefault()
              // Dragover fires again and again over one row; state is set only when the row
              // changes.
              if (drag.over !== index) setDrag({ ...drag, over: index })
            }}
            onDrop={(event) => {
              event.preventDefault()
              // Dropping a row on itself moves nothing.
              if (drag && drag.from !== index) reorder?.onMove(drag.from, index)
              setDrag(null)
            }}
          >
            {reorder && (
              <button
                type="button"
                data-shader-grip=""
                aria-label={reorder.label(index)}
                draggable
                onKeyDown={(event) => moveByKey(event, index)}
                onDragStart={({ dataTransfer }) => {
                  // The text is not read back on drop; the state holds the index. Some browsers
                  // need data to start a drag.
                  dataTransfer.setData('text/plain', String(index))
                  dataTransfer.effectAllowed = 'move'
                  setDrag({ from: index, over: index })
                }}
                onDragEnd={() => setDrag(null)}
              >
                <GripIcon size={14} />
              </button>
            )}
            <div>{children(row, index)}</div>
            {remove && (remove.canRemove?.(index) ?? true) && (
              <IconButton label={remove.label(index)} onClick={() => remove.onRemove(index)}>
                <RemoveIcon size={14} />
              </IconButton>
            )}
          </li>
        ))}
      </ul>
      {footer && <footer>{footer}</footer>}
    </section>
  )
}

/**
 * The inner splice runs first, so `to` counts in the list without the moved row: a, b, c, d from 0
 * to 2 gives b, c, a, d. The rows passed in stay unchanged.
 */
export function moveRow<Row>(rows: readonly Row[], from: number, to: number): Row[] {
  const moved = [...rows]
  moved.splice(to, 0, ...moved.splice(from, 1))
  return moved
}
