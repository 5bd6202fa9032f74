import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { clearTimeline } from '@/editing/clips/clip-modes'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { useTranslate } from '@/ui/kit/use-translate'

/** The plan and the folders of the library go too, and those belong to the main timeline. */
export function canClearTimeline(): boolean {
  const isMain = CompositionNavigationStore.getState().activeCompositionId === null
  return isMain && ItemsStore.getState().items.length > 0
}

export function ClearTimelineDialog({
  open,
  onOpenChange,
}: {
  open: boolean
  onOpenChange(open: boolean): void
}) {
  const translate = useTranslate()
  return (
    <ConfirmDialog
      open={open}
      title={translate('timeline.clear.title')}
      description={translate('timeline.clear.description')}
      action={translate('timeline.clear.action')}
      onConfirm={clearForGood}
      onOpenChange={onOpenChange}
    />
  )
}

function clearForGood(): void {
  PlaybackStore.getState().pause()
  SelectionStore.getState().clearSelection()
  clearTimeline()
  PlaybackStore.getState().setCurrentFrame(0)
  // What the person has cleared must not come back with the project.
  useTimelineStore.getState().markDirty()
}
