/*
 * Wraps the fields of one series edit in a form dialog and saves them in one step. The caller
 * supplies the fields, a `problem` that blocks saving and a `change` that builds the new record.
 * The dialog closes on success and stays open with the error on failure.
 */
import { type ReactNode, useState } from 'react'
import { errorText } from '@/base/text-error'
import type { SeriesRecord } from '@/creation/series/series-record'
import { updateSeriesRecord } from '@/creation/series/series-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { SeriesFormDialog } from './series-form-dialog'

interface SeriesEditDialogProps {
  series: SeriesRecord
  title: string
  description: string
  /** Why it can't be saved as it is; empty where that needs no words. */
  problem: string | null
  /**
   * Gets the record that updateSeriesRecord passes in, not the `series` prop. Fields it doesn't
   * edit have to be carried over into the result.
   */
  change(record: SeriesRecord): SeriesRecord
  onClose(): void
  /** The fields. */
  children: ReactNode
}

/** A change of a series that is saved as a whole. */
export function SeriesEditDialog(props: SeriesEditDialogProps) {
  const { series, title, description, problem, change, onClose, children } = props
  const translate = useTranslate()
  const [isSaving, setIsSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const save = async () => {
    setIsSaving(true)
    setError(null)
    try {
      // `updatedAt` comes after the spread, so it wins over the old time that `change` carried
      // over.
      await updateSeriesRecord(series.id, (record) => ({ ...change(record), updatedAt: Date.now() }))
      onClose()
    } catch (failure) {
      setError(errorText(failure as Error))
      setIsSaving(false)
    }
  }
  // Only a null `problem` allows saving. An empty one shows no text but still blocks the button,
  // and `??` keeps it from falling through to `error`.
  return (
    <SeriesFormDialog
      title={title}
      description={description}
      action={translate('projects.save')}
      complaint={problem ?? error}
      isPossible={problem === null}
      isBusy={isSaving}
      onSubmit={save}
      onClose={onClose}
    >
      {children}
    </SeriesFormDialog>
  )
}
