/*
 * Shows the state of the background tasks as one icon button whose popover lists them. The tasks
 * come from useBackgroundTasks, and with an empty list nothing is drawn at all.
 */
import { CircleAlert, CircleCheck, LoaderCircle } from 'lucide'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { BackgroundTasksList, useBackgroundTasks } from '@/ui/panels/tasks/background-tasks-list'

const RunningIcon = createIcon(LoaderCircle, 'RunningIcon')
const ReadyIcon = createIcon(CircleCheck, 'ReadyIcon')
const FailedIcon = createIcon(CircleAlert, 'FailedIcon')

/** Opens the background work; there only while there is some. */
export function BackgroundTasksButton() {
  const translate = useTranslate()
  const tasks = useBackgroundTasks()
  if (tasks.length === 0) return null
  const isRunning = tasks.some(({ status }) => status === 'active')
  // Work in progress hides a failure: with one active and one failed task the spinner shows and
  // data-failed is absent. Once none is active a single failure decides, and the check mark is
  // what remains.
  const hasFailed = !isRunning && tasks.some(({ status }) => status === 'failed')
  const Icon = isRunning ? RunningIcon : hasFailed ? FailedIcon : ReadyIcon
  const label = translate('backgroundTasks.title')
  return (
    <Popover>
      <PopoverTrigger asChild>
        <IconButton label={label} data-failed={hasFailed || undefined} data-tooltip-side="bottom">
          <Icon className={isRunning ? 'quobrix-spinning' : undefined} />
        </IconButton>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={label}>
        <BackgroundTasksList />
      </PopoverContent>
    </Popover>
  )
}
