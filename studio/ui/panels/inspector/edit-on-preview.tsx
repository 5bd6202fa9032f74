/*
 * A toggle button for one kind of editing on the canvas. `CanvasEditingStore` holds what is being
 * edited, so the button shows as pressed only while that matches its own `editing`, and starting
 * another edit elsewhere releases it.
 */
import { useStore } from '@/base/use-store'
import { type CanvasEditing, CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'

interface EditOnPreviewProps {
  editing: CanvasEditing
  label?: string
  disabled?: boolean
}

/** Opens something of a layer on the picture, and closes it again. */
export function EditOnPreview({ editing, label, disabled }: EditOnPreviewProps) {
  const translate = useTranslate()
  // Compared as JSON because callers such as `CornerPinSection` build a new object on each render,
  // which would never be identical to the stored one. The order of the keys counts in this
  // comparison.
  const isEditing = useStore(
    CanvasEditingStore,
    (state) => JSON.stringify(state.editing) === JSON.stringify(editing),
  )
  const { startEditing, stopEditing } = CanvasEditingStore.getState()
  return (
    <Button
      variant="secondary"
      size="xs"
      aria-pressed={isEditing}
      disabled={disabled}
      onClick={() => (isEditing ? stopEditing() : startEditing(editing))}
    >
      {label ?? translate('editor.inspector.editOnPreview')}
    </Button>
  )
}
