/*
 * Offers to make a series from the open video or, when the project already belongs to one, to
 * renew the style of that series. Both forms are drawn by StyleDialog and run their work through
 * useStyleReading, which holds the running state, the error and the abort signal. Success closes
 * the dialog through its store, while failure leaves it open with the reason. Unmounting the form
 * aborts work that is still running.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { useNavigate } from '@tanstack/react-router'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { notices } from '@/base/notices'
import { errorText, reasonOf } from '@/base/text-error'
import {
  checkNewSeriesName,
  makeSeriesFromVideo,
  readSeriesStyle,
  updateSeriesStyle,
} from '@/creation/series/make-series'
import { MakeSeriesDialogStore } from '@/creation/series/make-series-dialog-store'
import { LONGEST_SERIES_NAME, type SeriesRecord, seriesOfProject } from '@/creation/series/series-record'
import { Input } from '@/ui/kit/input'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { FormField } from '../form-field'
import { rulesProblem } from './series-edits'
import { SeriesFormDialog } from './series-form-dialog'
import { SeriesSummary } from './series-summary'
import { useSeries } from './use-series'

/** Over the editor of the video whose style is to be kept. An episode gives its series a new style. */
export default function MakeSeriesDialog({ projectId }: { projectId: string }) {
  const { series, loaded } = useSeries()
  // Before the series are loaded, a project that belongs to one would look as if it didn't, and
  // the wrong form would appear.
  if (!loaded) return null
  const own = seriesOfProject(projectId, series)
  return own ? <UpdateStyle series={own} /> : <MakeSeries />
}

/**
 * Keeps two kinds of error apart: `refusal` comes from the check on opening and blocks the button
 * as long as it is set, while an error from a run leaves the button usable for another try.
 */
function MakeSeries() {
  const translate = useTranslate()
  const navigate = useNavigate()
  const [name, setName] = useState('')
  const [rules, setRules] = useState('')
  const [refusal, setRefusal] = useState<Reason>()
  const reading = useStyleReading()
  const problem = rulesProblem(rules, translate) ?? undefined
  // The empty dependency list ties the check to mounting, so typing a name doesn't repeat it. A
  // check that itself fails leaves `refusal` unset and doesn't block the form.
  useEffect(() => {
    // Without a name only what the video itself lacks can refuse it.
    void checkNewSeriesName('').then(setRefusal, () => {})
  }, [])

  const make = () =>
    reading.run(async (signal) => {
      const { record } = await makeSeriesFromVideo({ name, rules }, { signal })
      notices.success(translate('series.make.done', { name: record.name }), {
        description: translate('series.make.doneText'),
        action: {
          label: translate('series.make.showPage'),
          onClick: () => void navigate({ to: '/projects/series/$seriesId', params: { seriesId: record.id } }),
        },
      })
    })
  return (
    <StyleDialog
      title={translate('series.make.title')}
      description={translate('series.make.text')}
      action={translate('series.make.create')}
      isPossible={name.trim() !== '' && !problem && !refusal}
      error={refusal ?? reading.error}
      isRunning={reading.isRunning}
      onSubmit={make}
    >
      <FormField label={translate('series.table.name')}>
        <Input
          autoFocus
          value={name}
          maxLength={LONGEST_SERIES_NAME}
          onChange={(event) => setName(event.currentTarget.value)}
        />
      </FormField>
      <FormField label={translate('series.rules.title')} problem={problem}>
        <Textarea
          rows={3}
          value={rules}
          placeholder={translate('series.rules.placeholder')}
          onChange={(event) => setRules(event.currentTarget.value)}
        />
      </FormField>
    </StyleDialog>
  )
}

/**
 * Has no fields that could be wrong, so only a running update holds the button back.
 */
function UpdateStyle({ series }: { series: SeriesRecord }) {
  const translate = useTranslate()
  const reading = useStyleReading()
  const { id, name } = series
  const update = () =>
    reading.run(async (signal) => {
      await updateSeriesStyle(id, { signal })
      notices.success(translate('series.make.updated', { name }))
    })
  return (
    <StyleDialog
      title={translate('series.make.updateTitle', { name })}
      description={translate('series.make.updateText')}
      action={translate('series.make.update')}
      isPossible
      error={reading.error}
      isRunning={reading.isRunning}
      onSubmit={update}
    />
  )
}

interface StyleDialogProps {
  title: string
  description: string
  action: string
  isPossible: boolean
  error?: Reason
  /**
   * Locks the submitting button and changes its text, but leaves Cancel usable, since closing is
   * the way to stop the work.
   */
  isRunning: boolean
  onSubmit(): void
  children?: ReactNode
}

/** Shows the style of the open video before it is taken. */
function StyleDialog({ action, error, isRunning, children, ...rest }: StyleDialogProps) {
  const translate = useTranslate()
  // Passing the function itself makes useState call it on the first render only, so the summary
  // stays the same while the user types.
  const [style] = useState(readSeriesStyle)
  return (
    <SeriesFormDialog
      {...rest}
      action={isRunning ? translate('series.make.reading') : action}
      complaint={error ? errorText(error) : null}
      isBusy={isRunning}
      canLeave
      onClose={MakeSeriesDialogStore.getState().close}
    >
      {children}
      <SeriesSummary {...style} />
    </SeriesFormDialog>
  )
}

/** Closes the dialog when the work is done; closing it stops the work. */
function useStyleReading() {
  const [isRunning, setIsRunning] = useState(false)
  const [error, setError] = useState<Reason>()
  const end = useRef<AbortController | null>(null)
  // The cleanup looks up `end.current` at the time of unmounting, so it aborts the latest run and
  // not the one known when the effect was set up. Before the first run there is nothing to abort.
  useEffect(() => () => end.current?.abort(), [])

  const run = async (work: (signal: AbortSignal) => Promise<void>) => {
    // An aborted controller can't be reset, so each run gets its own.
    end.current = new AbortController()
    setIsRunning(true)
    setError(undefined)
    try {
      await work(end.current.signal)
      // `isRunning` stays true on success, so the button can't start a second run before the
      // dialog is gone. The success notice was already shown by `work`.
      MakeSeriesDialogStore.getState().close()
    } catch (failure) {
      // Closing the dialog can end the work with an abort error, which the user caused and needn't
      // be told about.
      if (!isAbortError(failure)) setError(reasonOf(failure, 'errors.seriesNotMade'))
      setIsRunning(false)
    }
  }
  return { isRunning, error, run }
}
