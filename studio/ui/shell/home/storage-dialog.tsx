/*
 * Shows what caches, exported films and unpacked folders take up, and lets the person clear caches
 * and save or delete exports. Everything listed comes from one reading of the workspace, which is
 * repeated after each deletion so that sizes and rows match the disk. All file work runs through
 * one wrapper that turns a failure into a notice. Deleting an export first swaps the list for a
 * confirmation, while unpacked folders are only shown.
 */
import { useEffect, useState } from 'react'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { currentWorkspaceRoot } from '@/storage/session'
import { useProjectList } from '@/storage/workspace/project-list'
import {
  clearCaches,
  listExports,
  listUnpackedFolders,
  measureCaches,
  type StoredExport,
} from '@/storage/workspace/storage-use'
import { readWorkspaceFile, removeEntry } from '@/storage/workspace/workspace-files'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '../../panels/export/file-size'
import { saveFileCopy } from '../../panels/export/save-copy'
import { storageFailureText } from '../start/storage-failure'
import { closeProjectDialog } from './project-dialogs'
import './dialog-list.css'

interface StorageUse {
  cacheSize: number
  exports: readonly StoredExport[]
  /**
   * Takes its type from the function that reads the folders, so the two cannot drift apart.
   */
  unpacked: Awaited<ReturnType<typeof listUnpackedFolders>>
}

/** What the studio itself has stored beside the projects and their media. */
export default function StorageDialog() {
  const translate = useTranslate()
  const projects = useStore(useProjectList, (state) => state.projects)
  // Null until the first reading is done; the dialog then shows its heading without a list.
  const [use, setUse] = useState<StorageUse | null>(null)
  // The export waiting for confirmation; null means that the list is shown.
  const [doomed, setDoomed] = useState<StoredExport | null>(null)
  const load = async () => {
    // The three readings run side by side and count only together: if one fails, the state keeps
    // its earlier values and is not half updated.
    const [cacheSize, exports, unpacked] = await Promise.all([
      measureCaches(),
      listExports(),
      listUnpackedFolders(),
    ])
    setUse({ cacheSize, exports, unpacked })
  }
  // Catches the failure here, so the promise it returns does not reject and callers may ignore it.
  // The work has to return its promise, or a later failure would escape the catch.
  const attempt = async (work: () => Promise<void>) => {
    try {
      await work()
    } catch (error) {
      notices.error(translate('workspaces.storage.failed'), { description: storageFailureText(error) })
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: read as the dialog opens and after each change.
  useEffect(() => void attempt(load), [])

  // Gives undefined for an export without a project and for a project that is no longer in the
  // list.
  const nameOf = (projectId: string | null) => projects.find(({ id }) => id === projectId)?.name
  // An unknown project name is filtered out, which leaves the size alone without a trailing
  // separator.
  const factsOf = ({ size, projectId }: StoredExport) =>
    [fileSizeText(size), nameOf(projectId)].filter(Boolean).join(' · ')
  // Builds a click handler that does the work and then reads the storage again. If the work fails,
  // the reading is skipped and the list stays as it was; a failure of the reading itself is
  // reported in the same way.
  const free = (work: () => Promise<void>) => () => attempt(() => work().then(load))
  // Needs no new reading, since it changes nothing that the dialog lists. When no file comes back
  // for the path, nothing is saved.
  const saveCopy = ({ path, name }: StoredExport) =>
    attempt(async () => {
      const file = await readWorkspaceFile(currentWorkspaceRoot(), path)
      if (file) await saveFileCopy(file, name)
    })
  // Read from the store at the click, so clearCaches gets the ids of the media items present at
  // that moment.
  const mediaInUse = () => MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
  // The confirmation replaces the list dialog instead of lying on top of it. This component stays
  // mounted, so closing the confirmation brings the list back from the state without a new
  // reading.
  if (doomed) {
    return (
      <ConfirmDialog
        title={translate('projects.trash.confirm', { name: doomed.name })}
        description={factsOf(doomed)}
        action={translate('projects.trash.deleteForGood')}
        onConfirm={free(() => removeEntry(currentWorkspaceRoot(), doomed.path))}
        onOpenChange={(open) => !open && setDoomed(null)}
      />
    )
  }
  return (
    <Dialog open onOpenChange={(open) => !open && closeProjectDialog()}>
      <DialogContent>
        <DialogHeading
          title={translate('workspaces.storage.title')}
          description={translate('workspaces.storage.text')}
        />
        {use && (
          <ul className="quobrix-dialog-list">
            <li>
              <span>
                <strong>{translate('workspaces.storage.caches')}</strong>
                <small>
                  {fileSizeText(use.cacheSize)} · {translate('workspaces.storage.cachesText')}
                </small>
              </span>
              <Button
                variant="secondary"
                size="sm"
                disabled={use.cacheSize === 0}
                onClick={free(() => clearCaches(mediaInUse()))}
              >
                {translate('common.delete')}
              </Button>
            </li>
            {use.exports.map((film) => (
              <li key={film.path.join('/')}>
                <span>
                  <strong data-tooltip="">
                    <bdi>{film.name}</bdi>
                  </strong>
                  <small>{factsOf(film)}</small>
                </span>
                <Button variant="secondary" size="sm" onClick={() => saveCopy(film)}>
                  {translate('workspaces.storage.saveCopy')}
                </Button>
                <Button variant="danger" size="sm" onClick={() => setDoomed(film)}>
                  {translate('common.delete')}
                </Button>
              </li>
            ))}
            {use.unpacked.map(({ projectId, name, size }) => (
              <li key={projectId}>
                <span>
                  <strong data-tooltip="">
                    <bdi>{name}</bdi>
                  </strong>
                  <small>
                    {fileSizeText(size)} ·{' '}
                    {translate('workspaces.storage.unpacked', { name: nameOf(projectId) ?? name })}
                  </small>
                </span>
              </li>
            ))}
          </ul>
        )}
      </DialogContent>
    </Dialog>
  )
}
