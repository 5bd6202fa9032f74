/*
 * Shows how the import of a folder stands and offers the controls that fit its phase. While a
 * folder is picked there is a stop button; a job then shows its counts, a pause or resume button
 * and a list of its files. The buttons call functions of `folder-intake` or write to the intake
 * store, and the bar redraws from the stores. A job is shown only in the project it belongs to.
 */
import { LoaderCircle, Pause } from 'lucide'
import { useState } from 'react'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { FolderIntakeStore, summarizeFolderIntake } from '@/storage/library/folder-intake'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { FolderIntakeRecord } from '@/storage/records'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { DismissButton, FailureBar } from './analysis-bar'
import { FolderPickStore, pauseIntake, resumeIntake, stopPicking, useIsPreparing } from './folder-intake'

const SpinnerIcon = createIcon(LoaderCircle, 'SpinnerIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')

/**
 * Both the first portion of skipped files and the size of each further one.
 */
const SKIPPED_AT_ONCE = 40

/** A folder whose media are imported one after the other. */
export function FolderIntakeBar() {
  const translate = useTranslate()
  const projectId = useStore(MediaLibraryStore, (state) => state.currentProjectId)
  const { job, error } = useStore(FolderIntakeStore, (state) => state)
  const isPicking = useStore(FolderPickStore, (state) => state.picking !== null)
  const isOwn = job?.projectId === projectId
  // An older job that is not importing can stand below the stop button while a new folder is
  // picked. Once a job imports, its pause button takes the place of stop. The key gives each job a
  // fresh component, so a new one starts with its first portion of skipped files.
  return (
    <>
      {isPicking && job?.phase !== 'importing' && (
        <div className="quobrix-media-bar quobrix-analysis-bar">
          <Button variant="ghost" size="xs" onClick={stopPicking}>
            {translate('media.intake.stop')}
          </Button>
        </div>
      )}
      {job && isOwn && <IntakeJob key={job.id} job={job} />}
      {error && <FailureBar error={error} onDismiss={() => FolderIntakeStore.setState({ error: null })} />}
    </>
  )
}

function IntakeJob({ job }: { job: FolderIntakeRecord }) {
  const translate = useTranslate()
  const text = (name: TextIn<'media.intake'>, values?: object) =>
    translate(`media.intake.${name}`, { ...values })
  // Failed files move the bar but do not count as done: with 6 ready and 2 failed of 10, the bar
  // stands at 80 while the text gets 6.
  const { total, ready, failed } = summarizeFolderIntake(job)
  // Every other phase can be dismissed, but only a paused job can be resumed. Retry and resume are
  // the same action under two labels, chosen by whether any file failed.
  const isImporting = job.phase === 'importing'
  // Keeps a paused job from being resumed while a folder is picked or footage is analyzed.
  const isPreparing = useIsPreparing()
  return (
    <div className="quobrix-media-bar quobrix-analysis-bar">
      {isImporting && <SpinnerIcon size={14} className="quobrix-spinning" />}
      <span role="status">{text('result', { done: ready, total, name: job.label })}</span>
      {isImporting && <IconButton icon={PauseIcon} label={text('pause')} onClick={pauseIntake} />}
      {job.phase === 'paused' && (
        <Button variant="secondary" size="xs" disabled={isPreparing} onClick={resumeIntake}>
          {text(failed > 0 ? 'retry' : 'resume')}
        </Button>
      )}
      {!isImporting && <DismissButton onClick={() => FolderIntakeStore.setState({ job: null })} />}
      {isImporting && <Progress value={(100 * (ready + failed)) / total} aria-label={text('progress')} />}
      <IntakeDetails job={job} />
    </div>
  )
}

/**
 * Entries of the job are listed in full, skipped files in portions. An entry's remaining fields go
 * to `errorText` with its message; without a message no error line appears.
 */
function IntakeDetails({ job: { entries, skipped } }: { job: FolderIntakeRecord }) {
  const translate = useTranslate()
  // With 100 skipped files the list shows 40, then 80, then all 100, and the button goes.
  const [shownCount, setShownCount] = useState(SKIPPED_AT_ONCE)
  return (
    <details>
      <summary>{translate('media.intake.details')}</summary>
      <ul>
        {entries.map(({ id, path, status, duplicate, message = '', ...reason }) => (
          <li key={id}>
            <span data-tooltip="">{path.join('/')}</span>
            <span>{translate(duplicate ? 'media.intake.reused' : `media.intake.status.${status}`)}</span>
            {message && <small>{errorText({ ...reason, message })}</small>}
          </li>
        ))}
        {skipped.slice(0, shownCount).map(({ path, reason }) => (
          <li key={path.join('/')}>
            <span data-tooltip="">
              {path.join('/')} ({translate(`media.intake.reason.${reason}`)})
            </span>
          </li>
        ))}
      </ul>
      {skipped.length > shownCount && (
        <Button variant="ghost" size="xs" onClick={() => setShownCount(shownCount + SKIPPED_AT_ONCE)}>
          {translate('media.intake.more')}
        </Button>
      )}
    </details>
  )
}
