/*
 * Draws one library entry as a button that can be pressed or dragged, or as a name field while a
 * saved entry is being renamed. Hovering and visible keyboard focus set isActive, which is passed
 * to the preview. A press runs the entry's add through drawLater, unless there is a refusal. A
 * drag puts its content into shared drag state and takes it out again at the end.
 */
import { type DragEvent, type MouseEvent, useRef, useState } from 'react'
import { drawLater } from '@/base/late-views'
import { useStore } from '@/base/use-store'
import { setLibraryDrag } from '@/editing/interaction/library-drag'
import { setDraggedTransition } from '@/editing/interaction/media-drag'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { EntryPreview } from './entry-preview'
import type { LibraryEntry } from './library-entry'
import { SavedPresetRenameField } from './saved-preset-menu'

interface LibraryTileProps {
  entry: LibraryEntry
  /** Why a press would do nothing. */
  refusal: string | null
  /** The selected clips have it; undefined for what is added anew each time. */
  isApplied?: boolean
  /** The one that the keyboard reaches. */
  isCurrent: boolean
  /** Its name is being typed. */
  isRenamed: boolean
  onRenamed(): void
  onFocus(): void
  onContextMenu(event: MouseEvent): void
}

export function LibraryTile(props: LibraryTileProps) {
  const { entry, refusal, isApplied, isCurrent, onFocus, onContextMenu } = props
  const { id, label, description, picture, add, drag, saved, tool } = entry
  // Undefined for an entry without a tool, so aria-pressed falls back to isApplied. For a tool it
  // is true or false, and false has to stand, hence the ?? below.
  const isChosen = useStore(CanvasEditingStore, ({ editing }) => tool && editing?.kind === tool)
  const [isActive, setActive] = useState(false)
  // A ref, since it is set when a drag starts and read when it ends, and nothing drawn depends on
  // it.
  const endDrag = useRef(() => {})
  // The hooks stand above this return because React needs the same ones in the same order on each
  // render.
  if (props.isRenamed && saved) {
    return (
      <div className="quobrix-library-tile">
        <span className="quobrix-library-picture">
          <EntryPreview id={id} picture={picture} active={false} />
        </span>
        <SavedPresetRenameField saved={saved} onEnd={props.onRenamed} />
      </div>
    )
  }
  return (
    <button
      type="button"
      className="quobrix-library-tile"
      aria-label={label}
      aria-pressed={isChosen ?? isApplied}
      aria-disabled={refusal !== null}
      tabIndex={isCurrent ? 0 : -1}
      data-library-entry={id}
      data-picture={picture.kind}
      data-tooltip={refusal ?? description ?? ''}
      draggable={drag !== undefined && !entry.refusal}
      onClick={() => refusal === null && drawLater(add)}
      onContextMenu={onContextMenu}
      onPointerEnter={() => setActive(true)}
      onPointerLeave={() => setActive(false)}
      onFocus={(event) => {
        onFocus()
        // Focus from a mouse press does not count here; the pointer handlers cover that case.
        if (event.currentTarget.matches(':focus-visible')) setActive(true)
      }}
      onBlur={() => setActive(false)}
      onDragStart={(event) => {
        setActive(false)
        if (drag) endDrag.current = startDrag(event, drag)
      }}
      onDragEnd={() => endDrag.current()}
    >
      <span className="quobrix-library-picture">
        <EntryPreview id={id} picture={picture} active={isActive} />
      </span>
      <span data-tooltip="">{label}</span>
    </button>
  )
}

/** The answer ends the drag. */
function startDrag({ dataTransfer }: DragEvent, drag: NonNullable<LibraryEntry['drag']>): () => void {
  dataTransfer.effectAllowed = 'copy'
  if ('transition' in drag) setDraggedTransition(drag.transition)
  else {
    // The browser hides the contents of dataTransfer from the page until the drop, while the drag
    // state set below can be read during the whole drag. A template goes both ways.
    const { template } = drag.library
    if (template) dataTransfer.setData('application/json', JSON.stringify(template))
    setLibraryDrag(drag.library)
  }
  return () => {
    // Both are cleared, whichever was set. The browser sends dragend after a cancelled drag too,
    // so no content outlives its drag.
    setDraggedTransition(null)
    setLibraryDrag(null)
  }
}
