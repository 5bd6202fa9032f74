/*
 * Runs the export dialog, which switches between a form for a new export and the list of this
 * project's jobs. The form reads the project once, joins it with the remembered choices into a
 * request, and has that request checked while the person edits. Submitting builds a job from the
 * same request, puts it in the render queue and turns to the list. Choices and queue live in
 * stores outside the components, so both outlast a closed dialog.
 */
import { useState } from 'react'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { buildRenderJob, RenderQueueStore } from '@/media/export/render-queue'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { isInBrowserStorage, SessionConnectionStore } from '@/ui/shell/start/session-connection'
import { ExportChecks } from './export-checks'
import { choicesFor, type ExportChoices, FIRST_CHOICES, needsMatte, toExportSettings } from './export-choices'
import { ExportForm } from './export-form'
import { ExportJobCard } from './export-job-card'
import { readExportSource } from './export-source'
import { type JobRequest, usePreparedExport } from './prepared-export'
import { saveSubtitles } from './save-subtitles'
import './export-dialog.css'

/**
 * The parent owns `open`; the dialog asks for a change through `onOpenChange`.
 */
interface ExportDialogProps {
  open: boolean
  /** What was exported, rather than the settings of a new one; also while one runs. */
  showsJobs?: boolean
  onOpenChange(open: boolean): void
}

/** The last choices stay for the next film. */
const ExportChoicesStore = createStore<ExportChoices>(() => FIRST_CHOICES)

/** Makes a file of the open timeline. Exports run on while the dialog is closed. */
export function ExportDialog({ open, showsJobs = false, onOpenChange }: ExportDialogProps) {
  const translate = useTranslate()
  const jobs = useProjectJobs()
  // Both states count, as a queued job is still to come even if nothing renders yet.
  const isBusy = jobs.some(({ status }) => status === 'queued' || status === 'rendering')
  const isInBrowser = useStore(SessionConnectionStore, isInBrowserStorage)
  // The props and the queue decide just the first view. Later changes of `showsJobs` or `isBusy`
  // don't move a mounted dialog; the buttons do. Once the last job is removed, the form returns
  // whatever this flag says.
  const [isChoosing, setIsChoosing] = useState(!isBusy && !showsJobs)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="quobrix-export">
        <DialogHeading
          title={translate('export.dialog.title')}
          description={
            isChoosing
              ? translate('export.dialog.hint')
              : translate(isInBrowser ? 'export.dialog.whereBrowser' : 'export.dialog.where')
          }
        />
        {isChoosing || jobs.length === 0 ? (
          <NewExport hasJobs={jobs.length > 0} onShowJobs={() => setIsChoosing(false)} />
        ) : (
          <>
            <ul className="quobrix-export-jobs">
              {jobs.toReversed().map((job) => (
                <ExportJobCard key={job.id} job={job} />
              ))}
            </ul>
            <DialogFooter>
              <Button variant="secondary" onClick={() => setIsChoosing(true)}>
                {translate('export.dialog.another')}
              </Button>
              <Button onClick={() => onOpenChange(false)}>
                {isBusy ? translate('export.dialog.keepEditing') : translate('common.close')}
              </Button>
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * Mounted anew each time the dialog turns back to the form, so file name and span start again from
 * the project, while the choices come from the store.
 */
function NewExport({ hasJobs, onShowJobs }: { hasJobs: boolean; onShowJobs(): void }) {
  const translate = useTranslate()
  // Passed as an initializer, so the project is read on the first render alone. The form then
  // works on one steady picture of it.
  const [source] = useState(readExportSource)
  // Adapts the stored choices on reading and doesn't write them back. Display P3 thus survives a
  // look at an sRGB project, until a change in the form stores the adapted set.
  const choices = choicesFor(
    source,
    useStore(ExportChoicesStore, (state) => state),
  )
  const [fileName, setFileName] = useState(source.name)
  // A marked span is exported by default; without one the whole timeline is.
  const [isSpanOnly, setIsSpanOnly] = useState(source.span !== null)
  // Rebuilt on each render from choices, name and span. A name of blanks falls back to the
  // project's name. The matte colour is added just where the canvas is transparent and the format
  // can't keep that. Without a span, or with the switch off, both points are null.
  const request: JobRequest = {
    settings: toExportSettings(choices, source),
    fileName: fileName.trim() || source.name,
    ...(source.isTransparent && needsMatte(choices) && { matteColor: choices.matteColor }),
    ...((isSpanOnly && source.span) || { inPoint: null, outPoint: null }),
  }
  const prepared = usePreparedExport(request)

  const start = async () => {
    // The check of the request runs on its own time, so the state is tested again here as well as
    // on the button.
    if (prepared.status !== 'ready') return
    // The job has to be in the queue before the view changes: with an empty list the dialog would
    // go on showing the form.
    RenderQueueStore.getState().enqueue(await buildRenderJob(request))
    onShowJobs()
  }
  return (
    <form className="quobrix-export-new" action={start}>
      <ExportForm
        source={source}
        choices={choices}
        fileName={fileName}
        isSpanOnly={isSpanOnly}
        onChange={ExportChoicesStore.setState}
        onFileNameChange={setFileName}
        onSpanOnlyChange={setIsSpanOnly}
        onSaveSubtitles={(choice) => saveSubtitles(choice, request)}
      />
      <ExportChecks prepared={prepared} />
      <DialogFooter>
        {hasJobs && (
          <Button variant="ghost" onClick={onShowJobs}>
            {translate('export.dialog.showJobs')}
          </Button>
        )}
        <Button type="submit" disabled={prepared.status !== 'ready' || !prepared.preflight.canExport}>
          {translate('export.dialog.start')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/**
 * The queue holds jobs of other projects too, so they are filtered out by id. The filter runs
 * outside the selector, as a selector that returns a new array each time could make the store hook
 * see a change on each read.
 */
function useProjectJobs() {
  const projectId = useStore(CurrentProjectStore, (state) => state.currentProject?.id)
  const jobs = useStore(RenderQueueStore, (state) => state.jobs)
  return jobs.filter((job) => job.projectId === projectId)
}
