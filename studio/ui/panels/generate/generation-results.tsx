/*
 * Lists a mode's generation jobs with their progress, and lets the person cancel or reuse a job
 * and take its outputs into the project. Jobs come in as props, while the catalogue and the media
 * library are read from their stores, so a card changes from an icon to a preview once its output
 * has been imported. Adding, saving and dragging all obtain the file through one function in the
 * card, which reports its own failures. What is imported or being imported is recorded on the job,
 * not in the components.
 */
import { AudioLines, Film, Image, LoaderCircle, Plus, RotateCcw, Save, X } from 'lucide'
import { type ReactNode, useRef } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { importOutput, reuseJob } from '@/creation/generation/generation-controller'
import { cancelGenerationJob, isActive, jobStatusText } from '@/creation/generation/generation-jobs'
import { GenerationStore } from '@/creation/generation/generation-store'
import type { GenerationJob, GenerationOutput } from '@/creation/generation/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { startRemoteDrag } from '../media/media-drag-out'
import { placeAtPlayhead, toDroppedMedia } from '../media/place-at-playhead'
import { useMediaUrl } from '../source/use-media-url'
import { useSeconds } from '../tasks/background-tasks-list'

const AddIcon = createIcon(Plus, 'AddIcon')
const SaveIcon = createIcon(Save, 'SaveIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')
const CancelIcon = createIcon(X, 'CancelIcon')
const ReuseIcon = createIcon(RotateCcw, 'ReuseIcon')
const KIND_ICONS = {
  image: createIcon(Image, 'ImageIcon'),
  video: createIcon(Film, 'VideoIcon'),
  audio: createIcon(AudioLines, 'AudioIcon'),
}

const USUAL_SECONDS = 60
/** The end is told by the result, not by the bar. */
const MOST_PROGRESS = 0.95

/** What the account has generated, newest first. */
export function GenerationResults({ jobs }: { jobs: readonly GenerationJob[] }) {
  const translate = useTranslate()
  // Called before the early return because hooks must run in the same order on each render. The
  // flag tells it whether any job is still active, as elapsed time matters to those alone. The
  // value is in milliseconds, hence the division by 1000 below.
  const now = useSeconds(jobs.some(isActive))
  if (jobs.length === 0) return null
  return (
    <section className="quobrix-generate-results" aria-label={translate('editor.generate.results')}>
      <h3>{translate('editor.generate.results')}</h3>
      <ul>
        {jobs.map((job) => (
          <GenerationJobRow key={job.id} job={job} elapsed={(now - job.createdAt) / 1000} />
        ))}
      </ul>
    </section>
  )
}

/** `elapsed` in seconds. */
function GenerationJobRow({ job, elapsed }: { job: GenerationJob; elapsed: number }) {
  const { modelId, prompt, status, view } = job
  // The catalogue may not be loaded yet or may no longer hold the model. The row's title then
  // falls back to the model's id if the job has no prompt either.
  const model = useStore(GenerationStore, ({ catalog }) => catalog.find(({ id }) => id === modelId))
  // A failed job shows the service's own message if there is one; any other unfinished state, or a
  // failure without a message, gets the general status text.
  return (
    <li data-status={status}>
      <div className="quobrix-generate-job">
        <p data-tooltip={prompt}>{prompt || model?.name || modelId}</p>
        <GenerationJobAction job={job} />
      </div>
      {isActive(job) && <GenerationProgressBar job={job} elapsed={elapsed} />}
      {status !== 'completed' && (
        <p>{(status === 'failed' && view.error?.message) || jobStatusText(status, view)}</p>
      )}
      {status === 'completed' && (
        <div className="quobrix-generate-outputs">
          {view.outputs.map((output) => (
            <GeneratedOutputCard key={output.index} job={job} output={output} />
          ))}
        </div>
      )}
    </li>
  )
}

function GenerationJobAction({ job }: { job: GenerationJob }) {
  const translate = useTranslate()
  const { status } = job
  // A running job has no button: cancelling is offered while it is queued, reuse after it has
  // ended.
  if (status === 'running') return null
  const isQueued = status === 'queued'
  const isOver = status === 'failed' || status === 'cancelled'
  // 'Retry' and 'reuse' differ in their label alone; both lead to `reuseJob`.
  const label = translate(`editor.generate.${isQueued ? 'cancel' : isOver ? 'retry' : 'reuse'}`)
  const act = async () => {
    try {
      // The `await` matters: returning the bare promise would let a rejection slip past the
      // `catch` and leave the person without a notice.
      if (isQueued) return await cancelGenerationJob(job)
      const issues = await reuseJob(job)
      if (issues.length > 0) notices.warning(issues.join('\n'))
    } catch (error) {
      notices.error(errorText(error as Error, translate('editor.generate.cancelFailed')))
    }
  }
  return <IconButton icon={isQueued ? CancelIcon : ReuseIcon} label={label} onClick={act} />
}

function GenerationProgressBar({ job, elapsed }: { job: GenerationJob; elapsed: number }) {
  // The lower bound of 1 prevents a division by zero when the service expects 0 seconds.
  const expected = Math.max(job.view.expectedSeconds ?? USUAL_SECONDS, 1)
  // With 60 expected seconds, 30 elapsed give 0.5 and a bar at 50; 90 would give 1.5 and are held
  // at 95. A negative time, possible when the job's clock runs ahead of this one, counts as 0.
  const share = Math.min(MOST_PROGRESS, Math.max(0, elapsed) / expected)
  return <Progress value={Math.round(share * 100)} />
}

function GeneratedOutputCard({ job, output }: { job: GenerationJob; output: GenerationOutput }) {
  const translate = useTranslate()
  const { index, kind } = output
  // An output imported into another project is treated as not imported here: the card shows the
  // icon and still offers to save.
  const asset = useStore(MediaLibraryStore, ({ currentProjectId, mediaById }) =>
    job.projectId === currentProjectId ? mediaById[job.imported[index] ?? ''] : undefined,
  )
  // Holds the function that ends the current drag. It is a ref so that renders during the drag do
  // not lose it, and it starts as a no-op so that `onDragEnd` can always call it.
  const endDrag = useRef(() => {})
  const isImporting = job.importing[index] === true
  // Resolves to an empty list on failure instead of rejecting, after telling the person. Callers
  // therefore need no error handling, just a check whether anything came.
  const fetchMedia = async () => {
    try {
      return toDroppedMedia([await importOutput(job, output)])
    } catch (error) {
      notices.error(errorText(error as Error, translate('editor.generate.addFailed')))
      return []
    }
  }
  const take = async (place: boolean) => {
    // The promise is passed on unawaited, so `placeAtPlayhead` is called at the press of the
    // button and not after the import. When saving, an empty list means the import failed and has
    // been reported, so no success notice follows.
    const media = fetchMedia()
    const isTaken = place ? await placeAtPlayhead(media) : (await media).length > 0
    if (isTaken) notices.success(translate(`editor.generate.${place ? 'added' : 'saved'}`))
  }
  const Icon = KIND_ICONS[kind]
  // Dragging is off while the output is being imported, as are the buttons. Once it is in the
  // library the save button goes, while adding stays possible.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button does the same for the keyboard
    <div
      className="quobrix-generate-output"
      data-kind={kind}
      draggable={!isImporting}
      onDragStart={(event) => {
        // Before the import there is no file name or duration, so the drag carries the prompt as
        // its label and leaves the duration undefined.
        const { fileName: label = job.prompt, duration } = asset ?? {}
        const medium = { id: `${job.id}-${index}`, kind, label, duration }
        // `fetchMedia` is handed over uncalled, so starting a drag does not in itself import the
        // output.
        endDrag.current = startRemoteDrag(event, medium, fetchMedia)
      }}
      onDragEnd={() => endDrag.current()}
    >
      <div>{asset ? <OutputPreview kind={kind} assetId={asset.id} /> : <Icon size={20} />}</div>
      <footer>
        <TakeButton
          label={translate('editor.generate.add')}
          tooltip={translate('media.card.place')}
          isBusy={isImporting}
          onTake={() => take(true)}
        >
          {isImporting ? <BusyIcon className="quobrix-spinning" /> : <AddIcon />}
        </TakeButton>
        {!asset && (
          <TakeButton
            label={translate('editor.generate.save')}
            isBusy={isImporting}
            onTake={() => take(false)}
          >
            <SaveIcon />
          </TakeButton>
        )}
      </footer>
    </div>
  )
}

interface TakeButtonProps {
  label: string
  tooltip?: string
  isBusy: boolean
  onTake(): void
  children: ReactNode
}

function TakeButton({ label, tooltip, isBusy, onTake, children }: TakeButtonProps) {
  return (
    <Button variant="secondary" size="xs" data-tooltip={tooltip} disabled={isBusy} onClick={onTake}>
      {children}
      {label}
    </Button>
  )
}

function OutputPreview({ kind, assetId }: { kind: GenerationOutput['kind']; assetId: string }) {
  const url = useMediaUrl(assetId)
  if (!url) return null
  // Browsers make images draggable by default; switching that off leaves the drag to the card
  // around it.
  if (kind === 'image') return <img src={url} alt="" draggable={false} />
  // biome-ignore lint/a11y/useMediaCaption: made without any.
  if (kind === 'audio') return <audio src={url} controls preload="none" />
  // The video plays while the pointer is over it. `play()` rejects when `pause()` comes before
  // playback has begun, as on a quick pass of the pointer, and that rejection is ignored. Being
  // muted, it may start without a click under the browsers' autoplay rules.
  return (
    <video
      src={url}
      muted
      loop
      playsInline
      onPointerEnter={({ currentTarget }) => void currentTarget.play().catch(() => {})}
      onPointerLeave={({ currentTarget }) => currentTarget.pause()}
    />
  )
}
