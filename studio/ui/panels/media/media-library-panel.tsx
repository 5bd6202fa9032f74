/*
 * Shows the project's media under the source monitor, as a searchable list of cards or, in its
 * place, the scene browser, and imports files dropped on either. The library, the import queue and
 * the chosen folder and tag live in shared stores. The bars defined here take no props: each reads
 * its stores and shows nothing while there is nothing to tell, so they come and go by themselves.
 */
import { ScanSearch, Search, X } from 'lucide'
import { type DragEvent, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { SceneBrowserStore } from '@/local-ai/search/scene-browser'
import { filterAndSortAssets } from '@/storage/library/asset-organization'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useBrokenMediaIds } from '@/storage/library/media-lookup'
import { Button, IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { CompactInput } from '@/ui/kit/input'
import { lazyPart } from '@/ui/kit/lazy-part'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { SourceMonitor } from '../source/source-monitor'
import { AnalysisBar } from './analysis-bar'
import { FolderIntakeBar } from './folder-intake-bar'
import { importDropToLibrary, importLinkedFiles } from './import-media'
import { ImportMenu } from './import-menu'
import { ImportQueueStore, stopImport } from './import-queue'
import { LibraryOrganizationView, useLibraryOrganization } from './library-organization-view'
import { type LibraryView, LibraryViewMenu } from './library-view-menu'
import { MediaGrid } from './media-grid'
import './media-library-panel.css'
import { allowAccess, locateInFiles, locateInFolder, needsPermission } from './relink'
import { useOrphanedClips } from './use-orphaned-clips'

const SearchIcon = createIcon(Search, 'SearchIcon')
const ScenesIcon = createIcon(ScanSearch, 'ScenesIcon')
const ClearIcon = createIcon(X, 'ClearIcon')

const SceneBrowserPanel = lazyPart(async () => (await import('../scenes/scene-browser')).SceneBrowserPanel)

/** The project's assets, or the scenes in them: found, imported, dragged onto the timeline and worked on. */
export function MediaLibraryPanel() {
  const translate = useTranslate()
  const areScenesOpen = useStore(SceneBrowserStore, (state) => state.isOpen)
  // The handlers sit on the section, so a drop works over scenes and cards alike. When isOver is
  // false, data-drop becomes undefined and React leaves it out; false would be written as text and
  // still match an attribute selector.
  const { isOver, dropHandlers } = useFileDrop()
  return (
    <div className="quobrix-media-panel">
      <SourceMonitor />
      <section
        className="quobrix-media-library"
        aria-label={translate('editor.panels.media')}
        data-drop={isOver || undefined}
        {...dropHandlers}
      >
        {areScenesOpen ? (
          <>
            <SceneBrowserPanel />
            <section
              className="quobrix-media-preparation"
              aria-label={translate('media.library.preparation')}
            >
              <AnalysisBar />
            </section>
          </>
        ) : (
          <AssetList />
        )}
      </section>
    </div>
  )
}

function AssetList() {
  const translate = useTranslate()
  // Opening the scenes unmounts this list, so query, kind and sort order start anew afterwards,
  // while folder and tag outlast it in their store.
  const [view, setView] = useState<LibraryView>({ query: '', sort: 'date' })
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const isLoading = useStore(MediaLibraryStore, (state) => state.isLoading)
  const { organization, folder, tag } = useLibraryOrganization()
  const filters = { query: view.query, folderId: folder?.id, tag }
  // An empty result has two meanings below: with assets in the library nothing matched, without
  // them an import is offered. While the library loads, neither is said.
  const shown = filterAndSortAssets(mediaItems, organization, filters, view.kind, view.sort)
  // The grid gets the queue only under the date order, where coming files stand together before
  // the older ones and room can be kept for them; under other orders it gets null.
  const awaited = useStore(ImportQueueStore, (state) => state)
  return (
    <>
      <header>
        <div className="quobrix-media-search">
          <SearchIcon size={14} />
          <CompactInput
            type="search"
            aria-label={translate('media.searchMedia')}
            placeholder={translate('media.searchShort')}
            value={view.query}
            onChange={({ target }) => setView({ ...view, query: target.value })}
          />
        </div>
        <IconButton
          icon={ScenesIcon}
          label={translate('sceneBrowser.open')}
          onClick={SceneBrowserStore.getState().toggleBrowser}
        />
        <LibraryViewMenu view={view} onChange={setView} />
        <ImportMenu />
      </header>
      <OrganizationBar />
      <MissingMediaBar />
      <MediaGrid media={shown} organization={organization} awaited={view.sort === 'date' ? awaited : null} />
      {!isLoading && shown.length === 0 && (
        <div className="quobrix-media-empty">
          <p>
            {mediaItems.length > 0
              ? translate('media.picker.noSearchResults')
              : translate('media.library.empty')}
          </p>
          {mediaItems.length === 0 && (
            <Button variant="secondary" size="xs" onClick={importLinkedFiles}>
              {translate('media.library.import')}
            </Button>
          )}
        </div>
      )}
      {/* Below the cards, which stay in their places while work comes and goes. */}
      <ImportBar />
      <section className="quobrix-media-preparation" aria-label={translate('media.library.preparation')}>
        <FolderIntakeBar />
        <AnalysisBar />
      </section>
    </>
  )
}

/** The folder and the tag that are shown, and the way back to all. */
function OrganizationBar() {
  const translate = useTranslate()
  const { folder, tag } = useLibraryOrganization()
  if (!folder && !tag) return null
  // filter(Boolean) drops the part that is not set: folder and tag give 'Shoot / Day 1 · #night',
  // the tag alone '#night'.
  const shown = [folder?.label, tag && `#${tag}`].filter(Boolean).join(' · ')
  const showAll = () => {
    LibraryOrganizationView.setState({ folderFilter: null, tagFilter: null })
    MediaLibraryStore.getState().clearSelection()
  }
  return (
    <div className="quobrix-media-bar quobrix-organization-bar" role="status">
      <span data-tooltip="">{shown}</span>
      <IconButton icon={ClearIcon} label={translate('media.organization.showAll')} onClick={showAll} />
    </div>
  )
}

/** How many files are still to come. */
function ImportBar() {
  const translate = useTranslate()
  const { done, total } = useStore(ImportQueueStore, (state) => state)
  if (total === 0) return null
  // done counts finished files, so the one in work is done + 1: with 0 of 3 finished the text says
  // 1 of 3. Math.min keeps it at 3 when the last is finished, where the sum would be 4.
  const text = translate('media.import.progress', {
    number: Math.min(done + 1, total),
    total,
  })
  // Stopping lets the file in work finish, so it has no effect on the last one and the button is
  // disabled from there on: with 3 files from done = 2, with a single file from the start.
  return (
    <div className="quobrix-media-bar quobrix-media-import-bar" role="status">
      <span>{text}</span>
      <Progress value={(100 * done) / total} aria-label={text} />
      <Button variant="ghost" size="xs" disabled={done + 1 >= total} onClick={stopImport}>
        {translate('media.import.stop')}
      </Button>
    </div>
  )
}

/** All lost files can be shown at once, all that wait for permission allowed, and clips without media are listed. */
function MissingMediaBar() {
  const translate = useTranslate()
  const missingIds = useBrokenMediaIds()
  const mediaById = useStore(MediaLibraryStore, (state) => state.mediaById)
  const broken = missingIds.flatMap((id) => mediaById[id] ?? [])
  const locked = broken.filter(needsPermission)
  // The exact opposite of the test for locked, so a broken medium is counted in one of the two
  // bars and not in both.
  const missing = broken.filter((media) => !needsPermission(media))
  const orphans = useOrphanedClips()
  return (
    <>
      {locked.length > 0 && (
        <div className="quobrix-media-bar quobrix-media-missing-bar" role="status">
          <span>{translate('media.relink.locked', { count: locked.length })}</span>
          <Button variant="secondary" size="xs" onClick={() => allowAccess(locked)}>
            {translate('media.relink.allowAll')}
          </Button>
        </div>
      )}
      {missing.length > 0 && (
        <div className="quobrix-media-bar quobrix-media-missing-bar" role="status">
          <span>{translate('media.relink.missing', { count: missing.length })}</span>
          <ButtonMenu
            button={
              <Button variant="secondary" size="xs">
                {translate('media.relink.locateAll')}
              </Button>
            }
            align="end"
          >
            <DropdownMenuItem onSelect={locateInFolder}>
              {translate('media.relink.inFolder')}
            </DropdownMenuItem>
            <DropdownMenuItem onSelect={locateInFiles}>{translate('media.relink.inFiles')}</DropdownMenuItem>
          </ButtonMenu>
        </div>
      )}
      {orphans.length > 0 && (
        <div className="quobrix-media-bar quobrix-media-missing-bar" role="status">
          <span>{translate('media.orphans.notice', { count: orphans.length })}</span>
          <Button
            variant="secondary"
            size="xs"
            onClick={MediaLibraryStore.getState().openOrphanedClipsDialog}
          >
            {translate('media.orphans.show')}
          </Button>
        </div>
      )}
    </>
  )
}

/** Files from outside light the panel up; what is dragged within the page does not. */
function useFileDrop() {
  const [isOver, setOver] = useState(false)
  /** Each element inside is entered and left by itself. */
  const entered = useRef(0)
  // A drop ends the drag without a dragleave, so the count is set back by hand; else the next drag
  // would begin at 2 and the panel stay dark.
  const leave = () => {
    entered.current = 0
    setOver(false)
  }
  return {
    isOver,
    dropHandlers: {
      onDragEnter({ dataTransfer }: DragEvent) {
        entered.current++
        // During a drag the page may read the types but not the data. The library's own cards
        // carry application/json, which is how they are told from files.
        if (entered.current === 1 && !dataTransfer.types.includes('application/json')) setOver(true)
      },
      onDragLeave() {
        entered.current--
        if (entered.current <= 0) leave()
      },
      onDragOver(event: DragEvent) {
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
      },
      onDrop(event: DragEvent) {
        event.preventDefault()
        leave()
        // The browser empties the DataTransfer after the event, so the import has to take the
        // items out before it first waits. Drags out of the library arrive here too and are turned
        // away there, not here.
        void importDropToLibrary(event.dataTransfer)
      },
    },
  }
}
