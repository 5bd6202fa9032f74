/*
 * Asks before media are deleted and shows how many uses on the timeline go with them. The media
 * become a list of ids, the ids become a count, and the count picks one of two descriptions.
 * Confirming hands the same ids to `deleteMediaWithClips`, whose failures are reported there and
 * not here. The dialog keeps no open state: it is open as long as it is rendered, so the parent
 * must stop rendering it on `onClose`.
 */
import { useMemo } from 'react'
import type { MediaMetadata } from '@/storage/records'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle,
} from '@/ui/kit/alert-dialog'
import { DialogFooter } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { clipsUsing, deleteMediaWithClips } from './delete-media'

interface DeleteMediaDialogProps {
  media: readonly MediaMetadata[]
  onClose(): void
  returnFocus(event: Event): void
}

/** Files do not come back by undo, so the person is told what goes with them. */
export function DeleteMediaDialog({ media, onClose, returnFocus }: DeleteMediaDialogProps) {
  const translate = useTranslate()
  const ids = useMemo(() => media.map(({ id }) => id), [media])
  // Clips with the same `linkedGroupId` count as one: two linked clips and a lone one give 2, not
  // 3.
  const clipCount = useMemo(
    () => new Set(clipsUsing(ids).map((clip) => clip.linkedGroupId ?? clip.id)).size,
    [ids],
  )
  return (
    <AlertDialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <AlertDialogContent onCloseAutoFocus={returnFocus}>
        <AlertDialogTitle>
          {translate('media.delete.title', {
            count: media.length,
            name: media[0]?.fileName,
          })}
        </AlertDialogTitle>
        <AlertDialogDescription>
          {clipCount > 0
            ? translate('media.delete.inUse', {
                count: clipCount,
              })
            : translate('media.delete.unused')}
        </AlertDialogDescription>
        <DialogFooter>
          <AlertDialogCancel>{translate('common.cancel')}</AlertDialogCancel>
          <AlertDialogAction variant="destructive" onClick={() => deleteMediaWithClips(ids)}>
            {translate('common.delete')}
          </AlertDialogAction>
        </DialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
