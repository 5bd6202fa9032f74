/*
 * Offers upkeep actions for the media of the library and reports how each one went. A click runs
 * one action over the items present at that moment, its progress is shown in its own button, and
 * the result ends up below the buttons or, if the section has gone meanwhile, in a toast.
 */
import { useEffect, useRef, useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertySection } from '@/ui/panels/inspector/property-rows'
import {
  clearMediaCaches,
  clearMediaProxies,
  type MaintenanceSummary,
  maintenanceOutcomeMessage,
  regenerateThumbnails,
  showMaintenanceToast,
} from '@/ui/panels/media/media-maintenance'

/**
 * The id names the translated texts as well as the action, so a new action needs its entries under
 * settings.maintenance too.
 */
interface UpkeepAction {
  id: 'clearCaches' | 'clearProxies' | 'regenerateThumbnails'
  run(
    items: readonly MediaMetadata[],
    onProgress: (done: number, total: number) => void,
  ): Promise<MaintenanceSummary>
}

/**
 * Proxies are cleared only for items that have a finished one, so the totals in progress and
 * summary leave out the others.
 */
const ACTIONS: readonly UpkeepAction[] = [
  { id: 'clearCaches', run: clearMediaCaches },
  { id: 'clearProxies', run: (items) => clearMediaProxies(items.filter(hasProxy)) },
  { id: 'regenerateThumbnails', run: regenerateThumbnails },
]

/** What can be made anew of the project's media, for when a picture or a sound is not as it should be. */
export function MediaUpkeepSection() {
  const translate = useTranslate()
  const [running, setRunning] = useState<{ id: string; progress: string } | null>(null)
  const [outcome, setOutcome] = useState<ReturnType<typeof maintenanceOutcomeMessage> | null>(null)
  // A ref and not state: the running action has to read the present value after its wait, where a
  // state variable would still hold the one from the click.
  const isShown = useRef(false)
  useEffect(() => {
    // Set here and not just as the initial value, because React's strict mode runs the cleanup and
    // then the effect again on mounting in development.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const start = async ({ id, run }: UpkeepAction) => {
    const action = translate(`settings.maintenance.${id}`)
    const showProgress = (done: number, total: number) => setRunning({ id, progress: `${done} / ${total}` })
    setOutcome(null)
    // Disables all the buttons until the end; the dots stand in until the first progress arrives.
    setRunning({ id, progress: '…' })
    try {
      const summary = await run(MediaLibraryStore.getState().mediaItems, showProgress)
      if (isShown.current) setOutcome(maintenanceOutcomeMessage(action, summary))
      else {
        const say = (result: TextIn<'settings.maintenance'>) =>
          translate(`settings.maintenance.${result}`, { action })
        // All three texts are prepared, as the toast picks by the summary whether the action
        // succeeded, failed or did so in part.
        const texts = { success: say('success'), failure: say('failure'), partial: say('partial') }
        showMaintenanceToast(texts, summary)
      }
    } catch (error) {
      notices.error(translate('settings.maintenance.failure', { action }), {
        description: errorText(error as Error, translate('common.tryAgain')),
      })
    } finally {
      // Runs after a failure too, otherwise the buttons would stay disabled.
      setRunning(null)
    }
  }
  return (
    <PropertySection title={translate('settings.maintenance.title')} defaultOpen={false}>
      <div className="quobrix-upkeep-actions">
        {ACTIONS.map((action) => (
          <Button
            key={action.id}
            variant="secondary"
            size="xs"
            disabled={running !== null}
            onClick={() => void start(action)}
          >
            {translate(`settings.maintenance.${action.id}`)}
            {running?.id === action.id && <span>{running.progress}</span>}
          </Button>
        ))}
      </div>
      {outcome && (
        <p className="quobrix-upkeep-outcome" role="status" data-tone={outcome.tone}>
          {outcome.message}
        </p>
      )}
    </PropertySection>
  )
}

/**
 * Reads the store when the action starts, not when the section was drawn.
 */
function hasProxy({ id }: MediaMetadata): boolean {
  return MediaLibraryStore.getState().proxyStatus[id] === 'ready'
}
