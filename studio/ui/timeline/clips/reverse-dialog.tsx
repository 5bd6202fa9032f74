/*
 * Shows a dialog while reversed copies of the requested videos are made, and reverses the clips
 * once they are there. The request in the store opens it; finishing, cancelling or going on
 * without copies closes it through the same function. Unmounting aborts the work, so a late result
 * changes nothing.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { ReverseRequestStore, reverseItems } from '@/editing/clips/clip-modes'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'

type ReverseRequest = NonNullable<ReturnType<typeof ReverseRequestStore.getState>['request']>

const log = createLogger('ReverseDialog')

/** Videos are turned round with copies that play backward fluently; while these are made the person can stop it. */
export function ReverseDialog() {
  const { request, close } = useStore(ReverseRequestStore, (state) => state)
  // The inner component exists only while there is a request, so its effect starts the work on
  // mounting and stops it on unmounting.
  return request && <PreparedReverse request={request} onClose={close} />
}

function PreparedReverse({ request, onClose }: { request: ReverseRequest; onClose(): void }) {
  const translate = useTranslate()
  const [progress, setProgress] = useState(0)
  const [hasFailed, setHasFailed] = useState(false)
  useEffect(() => {
    const stop = new AbortController()
    makeCopies(request, stop.signal, setProgress).then(
      (copies) => {
        // A job may still finish after the abort; without this check clips would be reversed
        // although the person had cancelled.
        if (stop.signal.aborted) return
        reverseItems(request.items, copies)
        onClose()
      },
      (error) => {
        // Stopping can itself reject the promise, and that is not a failure to report.
        if (stop.signal.aborted) return
        log.error('The reversed copy could not be made', error)
        setHasFailed(true)
      },
    )
    // A new identity of either dependency aborts the run and starts another, so the close function
    // has to stay the same between renders.
    return () => stop.abort()
  }, [request, onClose])

  // Offered during the work and after a failure alike. The empty list means that no copies go with
  // the clips.
  const reverseWithoutCopies = () => {
    reverseItems(request.items, [])
    onClose()
  }
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent showCloseButton={false}>
        <DialogHeading
          title={translate('timeline.reverse.title', { count: request.videoItems.length })}
          description={translate(hasFailed ? 'timeline.reverse.failed' : 'timeline.reverse.preparing')}
        />
        {!hasFailed && <Progress value={progress} aria-label={translate('timeline.reverse.progress')} />}
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            {translate('common.cancel')}
          </Button>
          <Button variant="secondary" onClick={reverseWithoutCopies}>
            {translate('timeline.reverse.withoutCopy')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

async function makeCopies(
  { videoItems, timelineFps }: ReverseRequest,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
) {
  // Loaded only when a reversal is asked for. If loading fails, the promise rejects and the dialog
  // shows the failure as for a failed copy.
  const { reverseConformService } = await import('@/media/reverse/reverse-conform-service')
  return reverseConformService.conform({ videoItems, timelineFps, quality: 'preview', signal, onProgress })
}
