import { forgetVisionFailure, visionJobState } from '@/local-ai/vision/vision-jobs'
import type { ResultPlace } from '@/storage/workspace/vision-format'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'

/** Begins work on a clip's pictures again that has failed or was stopped. */
export function VisionRetry({ job }: { job: ResultPlace }) {
  const translate = useTranslate()
  if (visionJobState(job)?.state !== 'failed') return null
  return (
    <Button variant="secondary" size="xs" onClick={() => forgetVisionFailure(job)}>
      {translate('backgroundTasks.retry')}
    </Button>
  )
}
