/*
 * Shows one background task as a list row: an icon for its status, its title, a line on how it
 * stands and the actions it offers now. The row compares the task's project with the open one and
 * passes the outcome to both the status line and the actions. Work on a task goes through
 * `BackgroundTaskRegistry`, which is also asked which actions are possible.
 */
import { Ban, CircleAlert, CircleCheck, LoaderCircle } from 'lucide'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { BackgroundTaskRegistry, isTaskElsewhere } from '@/creation/generation/background-tasks'
import type { BackgroundTask } from '@/creation/records'
import { formatDurationText } from '@/document/values/timecode'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import './background-task-row.css'

/**
 * Created once at module level: a component made during rendering would be a new type each time,
 * and React would mount the icon anew.
 */
const STATUS_ICONS: Record<BackgroundTask['status'], IconComponent> = {
  active: createIcon(LoaderCircle, 'RunningIcon'),
  completed: createIcon(CircleCheck, 'ReadyIcon'),
  cancelled: createIcon(Ban, 'CancelledIcon'),
  failed: createIcon(CircleAlert, 'FailedIcon'),
}

/** `now` in milliseconds, for the time that it takes. */
export function BackgroundTaskRow({ task, now }: { task: BackgroundTask; now: number }) {
  const translate = useTranslate()
  // Subscribed rather than read once, so the row changes its text and actions when another project
  // is opened.
  const openProjectId = useStore(MediaLibraryStore, (state) => state.currentProjectId)
  const isElsewhere = isTaskElsewhere(task, openProjectId)
  const Icon = STATUS_ICONS[task.status]
  return (
    <li data-status={task.status}>
      <Icon size={16} className={task.status === 'active' ? 'quobrix-spinning' : undefined} />
      <div>
        <strong data-tooltip="">{task.title}</strong>
        <p data-tooltip="">{backgroundTaskStatusLine(task, isElsewhere, now, translate)}</p>
      </div>
      <BackgroundTaskActions task={task} isElsewhere={isElsewhere} />
    </li>
  )
}

/**
 * Takes the translate function as an argument, as a plain function cannot call the `useTranslate`
 * hook.
 */
function backgroundTaskStatusLine(
  { status, detail, startedAt, delivered, error }: BackgroundTask,
  isElsewhere: boolean,
  now: number,
  say: typeof translate,
): string {
  switch (status) {
    case 'active': {
      // Whole seconds: started at 10000 with `now` at 12900 gives 2. `now` comes from a clock that
      // ticks once a second, so a task just started can be later than it; the clamp shows 0 then.
      const seconds = Math.max(0, Math.floor((now - startedAt) / 1000))
      return `${detail || say('backgroundTasks.running')} · ${formatDurationText(seconds)}`
    }
    case 'completed':
      // Comes first, so a result of another project reads as elsewhere even if adding it had
      // failed.
      if (isElsewhere) return say('backgroundTasks.elsewhere')
      // Once delivered, an error left from an earlier try no longer counts. Only an undelivered
      // result with an error says why it was not added.
      if (delivered || !error) return say('backgroundTasks.ready')
      return say('backgroundTasks.notAdded', {
        reason: errorText(error),
      })
    case 'cancelled':
      return say('backgroundTasks.cancelled')
    case 'failed':
      return error ? errorText(error, say('backgroundTasks.failed')) : say('backgroundTasks.failed')
  }
}

function BackgroundTaskActions({ task, isElsewhere }: { task: BackgroundTask; isElsewhere: boolean }) {
  const translate = useTranslate()
  const { key, title, status } = task
  const { canCancel, cancel, canShow, show, canRetry, retry, dismiss } = BackgroundTaskRegistry
  // Built on each render, so what is offered follows the registry's present answer. Showing also
  // needs the task's project to be open.
  const actions = [
    { name: 'cancel', isOffered: canCancel(key), run: () => void cancel(key).catch(tell) },
    { name: 'show', isOffered: !isElsewhere && canShow(key), run: () => show(key) },
    { name: 'retry', isOffered: canRetry(key), run: () => void retry(key) },
  ] as const
  // Declared after `actions`, which refers to it; that works because `run` is called only on a
  // press, when this line has long run.
  const tell = (error: unknown) =>
    notices.error(title, { description: errorText(error as Error, translate('common.tryAgain')) })
  return (
    <div>
      {actions
        .filter(({ isOffered }) => isOffered)
        .map(({ name, run }) => (
          <Button key={name} variant="ghost" size="xs" onClick={run}>
            {translate(`backgroundTasks.${name}`)}
          </Button>
        ))}
      {status !== 'active' && (
        <IconButton
          icon={CloseIcon}
          label={translate('backgroundTasks.dismiss')}
          onClick={() => dismiss(key)}
        />
      )}
    </div>
  )
}
