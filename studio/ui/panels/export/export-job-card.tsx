/*
 * Shows one job of the render queue, either under way or ended, and offers what can be done with
 * it. The status picks one of two views, and both act on the queue store, whose next state comes
 * back as a new `job`. Progress texts take turns on a timer, and the time left is worked out again
 * at each render. A retry doesn't revive the old job but replaces it with a fresh one made from
 * the same snapshot.
 */
import { useEffect, useState } from 'react'
import { newId } from '@/base/ids'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { formatDurationText } from '@/document/values/timecode'
import { describeRemainingTime, exportPhaseMessages } from '@/media/export/progress-texts'
import { RenderQueueStore, waitsForResume } from '@/media/export/queue-store'
import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { removeEntry } from '@/storage/workspace/workspace-files'
import { Button } from '@/ui/kit/button'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { isInBrowserStorage, SessionConnectionStore } from '../../shell/start/session-connection'
import { fileSizeText } from './file-size'
import { leftOutLines } from './left-out-lines'
import { saveCopyOfExport } from './save-copy'

const MESSAGE_MS = 4_000
/** Before that an estimate jumps about. */
const ESTIMATES_FROM = { percent: 3, ms: 3_000 }

/** One export: how far it is, or what became of it and what the person can do now. */
export function ExportJobCard({ job }: { job: RenderQueueJob }) {
  // Each other status counts as ended, so a new status for a job under way has to be added here.
  const isRunning = job.status === 'queued' || job.status === 'rendering'
  return (
    <li className="quobrix-export-job" data-status={job.status}>
      <strong data-tooltip={job.savedPath ?? ''}>{job.output?.fileName ?? job.fileName}</strong>
      {isRunning ? <RunningJob job={job} /> : <EndedJob job={job} />}
    </li>
  )
}

function RunningJob({ job }: { job: RenderQueueJob }) {
  const translate = useTranslate()
  const isWaiting = job.status === 'queued'
  // A queued job may wait for its turn or for a paused queue. Just the second case gets the resume
  // button, which releases the whole queue and not this job alone.
  const isHeld = useStore(RenderQueueStore, ({ isPaused }) => waitsForResume(job, isPaused))
  const { messages, pattern } = exportPhaseMessages(job.phase, job.exportMode, translate)
  // The count grows without limit and is wrapped with `%` where the message is picked. Its ticks
  // also render the card again, which keeps the time left fresh between two steps of progress.
  const turn = useTurn(job.phase)
  return (
    <>
      <div className="quobrix-export-job-line">
        <span className="quobrix-export-pattern" data-pattern={isWaiting ? undefined : pattern} />
        <span role="status">
          {isHeld && translate('agentPanel.queuePaused')}
          {isWaiting && !isHeld && translate('export.dialog.waiting')}
          {!isWaiting && messages[turn % messages.length]}
        </span>
        <output>{`${job.progress} %`}</output>
      </div>
      <Progress value={job.progress} aria-label={job.fileName} />
      <div className="quobrix-export-job-line">
        <span>{!isWaiting && describeRemainingTime(secondsLeft(job), translate)}</span>
        <Button variant="outline" size="xs" onClick={() => RenderQueueStore.getState().cancelJob(job.id)}>
          {translate('common.cancel')}
        </Button>
        {isHeld && (
          <Button
            size="xs"
            data-tooltip={translate('agentPanel.resumeAllExports')}
            onClick={() => RenderQueueStore.getState().setPaused(false)}
          >
            {translate('agentPanel.resumeQueue')}
          </Button>
        )}
      </div>
    </>
  )
}

function EndedJob({ job }: { job: RenderQueueJob }) {
  const translate = useTranslate()
  const isInBrowser = useStore(SessionConnectionStore, isInBrowserStorage)
  // Nobody could open or delete a film there once no list shows it.
  const unreachablePath = isInBrowser ? job.savedPath : undefined
  // The file goes first and the job after it. If deleting fails, the job stays in the list, and
  // with it the path needed to try again. Outside browser storage the file is left alone and just
  // the entry goes.
  const remove = async () => {
    if (unreachablePath) await removeEntry(currentWorkspaceRoot(), unreachablePath.split('/'))
    RenderQueueStore.getState().removeJob(job.id)
  }
  return (
    <>
      <p>{endedText(job, translate)}</p>
      <LeftOutItems job={job} />
      <div className="quobrix-export-job-line">
        <span />
        <Button variant="ghost" size="xs" onClick={remove}>
          {translate(unreachablePath ? 'common.delete' : 'export.dialog.remove')}
        </Button>
        {job.status === 'completed' ? (
          <Button size="xs" onClick={() => saveCopyOfExport(job)}>
            {translate('export.dialog.download')}
          </Button>
        ) : (
          job.snapshot && (
            <Button size="xs" variant="outline" onClick={() => exportAgain(job)}>
              {translate('common.retry')}
            </Button>
          )
        )}
      </div>
    </>
  )
}

function LeftOutItems({ job }: { job: RenderQueueJob }) {
  const translate = useTranslate()
  // An export can complete and still lack some items, so this is shown for each ended job that has
  // such lines.
  const lines = leftOutLines(job)
  if (lines.length === 0) return null
  return (
    <div className="quobrix-export-left-out" role="alert">
      {translate('export.dialog.leftOut')}
      <ul>
        {lines.map(({ label, reason }) => (
          <li key={`${label} ${reason}`}>
            <strong>{label}</strong>: {reason}
          </li>
        ))}
      </ul>
    </div>
  )
}

function endedText(job: RenderQueueJob, translate: ReturnType<typeof useTranslate>): string {
  if (job.status === 'cancelled') {
    return translate('export.dialog.cancelled')
  }
  // The advice on what to do next is given even when the job carries no error; `trim` then removes
  // the leading space.
  if (job.status === 'failed') {
    const next = translate('export.dialog.failedNext')
    return `${job.error ? errorText(job.error) : ''} ${next}`.trim()
  }
  return [formatDurationText(job.output?.durationSeconds ?? 0), fileSizeText(job.fileSize ?? 0)].join(' · ')
}

/** The same film, as the timeline was when it was first asked for. */
function exportAgain(job: RenderQueueJob): void {
  // Needs the snapshot that the job still holds, so the retry button is hidden without one.
  const { enqueue, removeJob } = RenderQueueStore.getState()
  // Takes the traces of the last run out of the copy. An old `startedAt` would make `secondsLeft`
  // count from the first attempt.
  const { error: _error, startedAt: _started, finishedAt: _finished, ...request } = job
  removeJob(job.id)
  // The spread comes first, so that the fresh id, status and progress win over the old values. The
  // new id keeps the retry apart from the job it replaces.
  enqueue({ ...request, id: newId(), status: 'queued', progress: 0, phase: '', createdAt: Date.now() })
}

/** Counts up while the phase lasts. */
function useTurn(phase: string): number {
  const [turn, setTurn] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each phase begins with its title.
  useEffect(() => {
    // A new phase may have fewer or other messages, so the count begins at the first again. The
    // cleanup stops the old timer, or two would count at once.
    setTurn(0)
    const timer = setInterval(() => setTurn((count) => count + 1), MESSAGE_MS)
    return () => clearInterval(timer)
  }, [phase])
  return turn
}

/**
 * Assumes that the rest goes as fast as the part already done. At 25 % after 30 s it gives 30,000
 * × 75 / 25 / 1000 = 90 seconds.
 */
function secondsLeft({ progress, startedAt }: RenderQueueJob): number | null {
  const elapsedMs = startedAt === undefined ? 0 : Date.now() - startedAt
  // Null means no estimate yet. A job without a start time has zero elapsed and ends here too, and
  // the lower bound on progress also keeps the division below from dividing by zero.
  if (progress < ESTIMATES_FROM.percent || elapsedMs < ESTIMATES_FROM.ms) return null
  return (elapsedMs * (100 - progress)) / progress / 1000
}
