/*
 * Shows one bar at most about the analysis of media, chosen from two stores. A run in progress
 * comes first, then an error, then a suggestion, then a paused job; the last two appear only in
 * the project they belong to. The buttons start, resume or stop work through the analysis actions,
 * while closing a bar clears the field of MediaAnalysisStore that made it appear, which lets the
 * next in rank show.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { MediaAnalysisStore } from '@/local-ai/media-analysis'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaAnalysisJob } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '../export/file-size'
import { analyzeSuggested, dismissSuggestion, resumeAnalysis, stopAnalysis } from './analysis-actions'
import { useIsPreparing } from './folder-intake'

/** Footage that is described, waits for it, or could be. */
export function AnalysisBar() {
  const projectId = useStore(MediaLibraryStore, (state) => state.currentProjectId)
  const run = useStore(MediaLibraryStore, (state) => state.analysisProgress)
  const { progress, error, suggested, job } = useStore(MediaAnalysisStore, (state) => state)
  // The share runs from 0 to 1: 3 of 12 files give 0.25, which the bar draws as 25.
  if (run) return <RunningBar text={progress} share={run.completed / run.total} />
  if (error)
    return <FailureBar error={error} onDismiss={() => MediaAnalysisStore.setState({ error: null })} />
  // Without a suggestion the left side compares undefined with the project, so the second test is
  // what guarantees an object to spread.
  if (suggested?.projectId === projectId && suggested) return <SuggestionBar {...suggested} />
  return job?.phase === 'paused' && job.projectId === projectId ? <PausedBar job={job} /> : null
}

function RunningBar({ text, share }: { text: string; share: number }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-media-bar quobrix-analysis-bar" role="status">
      <span data-tooltip="">{text}</span>
      <Button variant="ghost" size="xs" onClick={stopAnalysis}>
        {translate('media.import.stop')}
      </Button>
      <Progress value={100 * share} aria-label={text} />
    </div>
  )
}

/**
 * Counts ready entries against all entries, but tells only of the first failure found. With a
 * failure the button offers a retry, otherwise to resume; both run resumeAnalysis.
 */
function PausedBar({ job }: { job: MediaAnalysisJob }) {
  const translate = useTranslate()
  const { entries } = job
  const done = entries.filter(({ status }) => status === 'ready').length
  const failed = entries.find(({ status }) => status === 'failed')
  // An entry may lack a message, which errorText is given as an empty string instead.
  const failure = failed && errorText({ ...failed, message: failed.message ?? '' })
  // The hook useIsPreparing is called among the button's props below. That button is rendered
  // unconditionally, which keeps the order of hooks stable; it must not move behind a condition.
  return (
    <div className="quobrix-media-bar quobrix-analysis-bar" role="status">
      <span data-tooltip={failure ?? ''}>
        {translate('media.analysis.result', { done, total: entries.length })}
        {failure && <small>{failure}</small>}
      </span>
      <Button variant="secondary" size="xs" disabled={useIsPreparing()} onClick={resumeAnalysis}>
        {translate(failure ? 'media.analysis.retry' : 'media.analysis.resume')}
      </Button>
      <DismissButton onClick={() => MediaAnalysisStore.setState({ job: null })} />
    </div>
  )
}

/**
 * Choosing later only clears the suggestion, while starting clears it and analyses its files.
 */
function SuggestionBar({
  assetIds,
  bytes,
  durationSeconds,
}: {
  assetIds: readonly string[]
  bytes: number
  durationSeconds: number
}) {
  const translate = useTranslate()
  const size = fileSizeText(bytes)
  // Rounded up, so 61 seconds read as 2 minutes and a clip of one second as 1, not 0.
  const minutes = Math.ceil(durationSeconds / 60)
  return (
    <div className="quobrix-media-bar quobrix-analysis-bar" data-asks role="status">
      <span>{translate('media.analysis.suggestion', { count: assetIds.length, size, minutes })}</span>
      <Button variant="secondary" size="xs" disabled={useIsPreparing()} onClick={analyzeSuggested}>
        {translate('media.analysis.start')}
      </Button>
      <Button variant="ghost" size="xs" onClick={dismissSuggestion}>
        {translate('media.analysis.later')}
      </Button>
    </div>
  )
}

/**
 * Has the role alert, unlike the other bars, so that a screen reader speaks it at once.
 */
export function FailureBar({ error, onDismiss }: { error: Reason; onDismiss(): void }) {
  return (
    <div className="quobrix-media-bar quobrix-analysis-bar" data-failed role="alert">
      <span>{errorText(error)}</span>
      <DismissButton onClick={onDismiss} />
    </div>
  )
}

/**
 * The button holds nothing but an icon, so the label is its only name for a screen reader.
 */
export function DismissButton({ onClick }: { onClick(): void }) {
  const translate = useTranslate()
  return (
    <Button variant="ghost" size="icon-xs" aria-label={translate('common.close')} onClick={onClick}>
      <CloseIcon />
    </Button>
  )
}
