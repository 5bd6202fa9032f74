/*
 * Asks for confirmation before a series is deleted and carries the deletion out through the series
 * store. The wording depends on whether the series still has episodes whose projects exist. While
 * the deletion runs, the dialog can't be dismissed. On failure it stays open for another try; on
 * success it closes, shows a notice and then tells the caller.
 */
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { SeriesRecord } from '@/creation/series/series-record'
import { SeriesStore } from '@/creation/series/series-store'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle,
} from '@/ui/kit/alert-dialog'
import { Button } from '@/ui/kit/button'
import { DialogFooter, DialogHeader } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { useLiveEpisodes } from './live-series'

interface DeleteSeriesDialogProps {
  series: SeriesRecord
  onClose(): void
  /**
   * Runs after `onClose` and the success notice, and not at all when the deletion fails.
   */
  onDeleted?(): void
}

export function DeleteSeriesDialog({ series, onClose, onDeleted }: DeleteSeriesDialogProps) {
  const translate = useTranslate()
  const [isDeleting, setIsDeleting] = useState(false)
  const { id, name } = series
  const episodes = useLiveEpisodes(series)
  const hasEpisodes = episodes.length > 0

  const remove = async () => {
    setIsDeleting(true)
    try {
      await SeriesStore.getState().delete(id)
    } catch (error) {
      notices.error(translate('series.delete.failed'), { description: errorText(error as Error) })
      // Unlocks both buttons again, so the user can retry or cancel.
      setIsDeleting(false)
      return
    }
    onClose()
    // `hasEpisodes` is the value from the render in which the button was pressed, so the notice
    // still fits the series after its record is gone.
    notices.success(
      translate('series.delete.done', { name }),
      hasEpisodes ? { description: translate('series.delete.doneEpisodes') } : undefined,
    )
    onDeleted?.()
  }
  // `open` is fixed, so the dialog goes away only when the parent stops rendering it. Requests to
  // close are dropped while deleting.
  return (
    <AlertDialog open onOpenChange={(open) => !open && !isDeleting && onClose()}>
      <AlertDialogContent>
        <DialogHeader>
          <AlertDialogTitle>{translate('series.delete.title', { name })}</AlertDialogTitle>
          <AlertDialogDescription>
            {hasEpisodes
              ? translate('series.delete.textEpisodes', { count: episodes.length })
              : translate('series.delete.text')}
          </AlertDialogDescription>
        </DialogHeader>
        <DialogFooter>
          <AlertDialogCancel disabled={isDeleting}>{translate('common.cancel')}</AlertDialogCancel>
          <Button variant="destructive" disabled={isDeleting} onClick={remove}>
            {translate(isDeleting ? 'series.delete.running' : 'series.table.delete')}
          </Button>
        </DialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
