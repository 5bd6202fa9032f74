/*
 * Decides what undo and redo act on, the path being drawn or the film's history, for both the
 * button and the command. `useHistoryStep` and `stepHistory` share the test `isDrawingPath`, so
 * the label shown and the step taken agree. One subscribes to the stores, the other reads them at
 * the moment of the call.
 */
import { useStore } from '@/base/use-store'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { useTranslate } from '@/ui/kit/use-translate'

type Direction = 'undo' | 'redo'

/** What the next undo or redo concerns. */
export function useHistoryStep(direction: Direction): { label: string; isPossible: boolean } {
  const translate = useTranslate()
  const entry = useStore(HistoryStore, ({ undoStack, redoStack }) =>
    (direction === 'undo' ? undoStack : redoStack).at(-1),
  )
  const isDrawing = useStore(CanvasEditingStore, isDrawingPath)
  // Kept apart from `isDrawing`: with three undo steps and no redo steps a path is being drawn,
  // yet redo is impossible.
  const canStepPath = useStore(CanvasEditingStore, ({ pathSteps }) => pathSteps[direction].length > 0)
  const command = translate(`hotkeys.commands.${direction === 'undo' ? 'UNDO' : 'REDO'}`)
  if (isDrawing) return { label: command, isPossible: canStepPath }
  return { label: entry ? `${command}: ${entry.label}` : command, isPossible: entry !== undefined }
}

/** While a path is being drawn its points are meant, else the edits of the film. */
export function stepHistory(direction: Direction): void {
  const canvas = CanvasEditingStore.getState()
  if (isDrawingPath(canvas)) canvas.stepDrawnPath(direction)
  else stepEditorHistory(direction)
}

/**
 * Redo steps count as well. After all points are undone, redo must still bring them back and not
 * fall through to the film.
 */
function isDrawingPath({
  pathSteps: { undo, redo },
}: ReturnType<typeof CanvasEditingStore.getState>): boolean {
  return undo.length + redo.length > 0
}
