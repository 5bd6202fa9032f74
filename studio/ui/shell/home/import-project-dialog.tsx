/*
 * Takes a zip file and a destination folder from the person, imports the bundle and goes to the
 * editor with the new project. `progress` doubles as the sign that an import runs: while it is
 * set, the choices and the submit button are disabled, and a failure clears it again. The
 * controller in `running` links `close` to the import under way, so closing stops it without an
 * error message. Other failures, in choosing the folder or in importing, end up in `error` and
 * show in the form.
 */
import { useNavigate } from '@tanstack/react-router'
import { useId, useRef, useState } from 'react'
import { createLogger } from '@/base/logger'
import { errorText, newReason, TextError } from '@/base/text-error'
import type { BundleProgress } from '@/storage/library/project-bundle'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { storageFailureText } from '../start/storage-failure'
import { chooseFolder } from '../start/workspace-access'
import { closeProjectDialog } from './project-dialogs'
import { loadEditingCore } from './project-launch'
import './import-project-dialog.css'

/**
 * Made inside the chosen folder when the box is ticked, and named in the label of that box.
 */
const PROJECTS_FOLDER = 'QuobrixStudioProjects'

const log = createLogger('ProjectImport')

/** Unpacks an exported project into a folder of the person's choice and opens it. Closing the dialog stops that. */
export default function ImportProjectDialog() {
  const translate = useTranslate()
  const navigate = useNavigate()
  const checkboxId = useId()
  const fileInput = useRef<HTMLInputElement>(null)
  // A ref, as nothing drawn depends on it and `close` must reach the controller of the latest run.
  const running = useRef<AbortController>(null)
  const [file, setFile] = useState<File | null>(null)
  const [folder, setFolder] = useState<FileSystemDirectoryHandle | null>(null)
  const [isInProjectsFolder, setIsInProjectsFolder] = useState(false)
  const [progress, setProgress] = useState<BundleProgress | null>(null)
  const [error, setError] = useState<string | null>(null)

  const chooseDestination = async () => {
    try {
      const chosen = await chooseFolder('import')
      // When no folder comes back, the earlier choice and any error stay as they are.
      if (!chosen) return
      setFolder(chosen)
      setError(null)
    } catch (failure) {
      // The log gets the cause, while the person reads the text made from the error itself.
      log.error('Failed to select directory:', (failure as Error).cause)
      setError(errorText(failure as Error))
    }
  }

  const importProject = async () => {
    // The submit button is disabled in this case too; the check also tells the compiler that both
    // are set from here on.
    if (!file || !folder) return
    running.current = new AbortController()
    const { signal } = running.current
    setError(null)
    setProgress({ percent: 0, stage: 'validating' })
    try {
      // Comes first, so that a folder that cannot be made ends the attempt before the bundle is
      // touched.
      const target = isInProjectsFolder ? await openProjectsFolder(folder) : folder
      // Both are fetched side by side, and the import begins once both are there.
      const [{ importProjectBundle }] = await Promise.all([
        import('@/storage/library/project-bundle'),
        loadEditingCore(), // it reads the media
      ])
      const { project } = await importProjectBundle(file, target, { signal }, setProgress)
      // The project is there: another try would import it twice.
      await useProjectList
        .getState()
        .loadProjects()
        .catch((failure) => log.error('The list of projects could not be read again:', failure))
      // Not `close`, which would also abort the controller of this run.
      closeProjectDialog()
      await navigate({ to: '/editor/$projectId', params: { projectId: project.id } })
    } catch (failure) {
      // The signal is aborted by `close`, which has taken the dialog away already, so no error
      // needs to be shown.
      if (signal.aborted) return
      log.error('Import failed:', failure)
      // The general text stands in when `storageFailureText` has nothing to say about the failure.
      setError(storageFailureText(failure) || translate('projects.import.importFailed'))
      // Unlocks the form. The file and the folder are still chosen, so the person can try again at
      // once.
      setProgress(null)
    }
  }

  // Before the first import there is no controller, and only the dialog is closed.
  const close = () => {
    running.current?.abort()
    closeProjectDialog()
  }

  return (
    <Dialog open onOpenChange={(open) => !open && close()}>
      <DialogContent>
        <form action={importProject} className="quobrix-form">
          <DialogHeading
            title={translate('projects.import.title')}
            description={translate('projects.import.hint')}
          />
          <div className="quobrix-import-choice">
            <input
              ref={fileInput}
              type="file"
              accept=".zip"
              hidden
              aria-label={translate('projects.import.file')}
              onChange={({ currentTarget }) => {
                // A selection that comes back empty keeps the file chosen before.
                setFile(currentTarget.files?.[0] ?? file)
                setError(null)
              }}
            />
            <Button variant="secondary" disabled={!!progress} onClick={() => fileInput.current?.click()}>
              {translate('projects.import.chooseFile')}
            </Button>
            <span data-tooltip="">{file?.name}</span>
          </div>
          <div className="quobrix-import-choice">
            <Button variant="secondary" disabled={!!progress} onClick={chooseDestination}>
              {translate('projects.import.chooseFolder')}
            </Button>
            <span data-tooltip="">{folder?.name}</span>
          </div>
          <label className="quobrix-import-folder" htmlFor={checkboxId}>
            <Checkbox
              id={checkboxId}
              checked={isInProjectsFolder}
              disabled={!!progress}
              onCheckedChange={(checked) => setIsInProjectsFolder(checked === true)}
            />
            {translate('projects.import.projectsFolder', { folder: PROJECTS_FOLDER })}
          </label>
          {progress && (
            <div className="quobrix-import-progress" role="status">
              <span>{translate(`projects.import.stages.${progress.stage}`)}</span>
              <Progress value={progress.percent} />
            </div>
          )}
          {error && (
            <p className="quobrix-import-error" role="alert">
              {error}
            </p>
          )}
          <DialogFooter>
            <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
            <Button type="submit" disabled={!file || !folder || !!progress}>
              {translate('projects.import.start')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

/**
 * With `create: true` a folder that exists already is simply opened, so later imports share it. A
 * failure is logged in full and thrown on as a text that names the folder, for `importProject` to
 * show.
 */
async function openProjectsFolder(folder: FileSystemDirectoryHandle): Promise<FileSystemDirectoryHandle> {
  try {
    return await folder.getDirectoryHandle(PROJECTS_FOLDER, { create: true })
  } catch (error) {
    log.error(`Failed to create ${PROJECTS_FOLDER} folder:`, error)
    throw new TextError(newReason('errors.folderNotMade', { folder: PROJECTS_FOLDER }))
  }
}
