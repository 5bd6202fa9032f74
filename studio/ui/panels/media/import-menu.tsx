/*
 * Offers the ways to bring media into the library, with the plain import as a button and the rest
 * in a menu beside it. The file entries call the import functions directly, while the entry for an
 * address opens a dialog that stays until its import succeeds or the person closes it. Adding a
 * folder and analyzing the library are disabled while either kind of work is under way.
 */
import { ChevronDown, Plus } from 'lucide'
import { type FormEvent, useState } from 'react'
import { errorText } from '@/base/text-error'
import { hasMediaFilePickerSupport } from '@/storage/library/file-picker'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { ButtonMenu, DropdownMenuItem, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { LocalAiMenuItem } from '../local-models/local-ai-menu-item'
import { analyzeLibrary, useHasVisualMedia } from './analysis-actions'
import { addMediaFolder, useIsPreparing } from './folder-intake'
import { importCopiedFiles, importFromAddress, importLinkedFiles } from './import-media'

const ImportIcon = createIcon(Plus, 'ImportIcon')
const WaysIcon = createIcon(ChevronDown, 'WaysIcon')

/** Imports at once; the ways to import stand beside it. */
export function ImportMenu() {
  const translate = useTranslate()
  // The dialog stands beside the menu and not in it, so it does not vanish when the menu closes.
  // It is mounted only while asked for, so each opening starts with an empty address and no error.
  const [isAskingAddress, setAskingAddress] = useState(false)
  // The button and the link entry share a handler but differ without picker support: the button
  // falls back to copying, the entry is disabled.
  return (
    <div className="quobrix-import-menu">
      <Button variant="secondary" size="xs" onClick={importLinkedFiles}>
        <ImportIcon />
        {translate('media.library.import')}
      </Button>
      <ButtonMenu
        button={
          <Button variant="secondary" size="icon-xs" aria-label={translate('media.library.importWays')}>
            <WaysIcon />
          </Button>
        }
        align="end"
      >
        <DropdownMenuItem onSelect={importCopiedFiles}>
          {translate('media.library.importCopyToWorkspace')}
        </DropdownMenuItem>
        <DropdownMenuItem disabled={!hasMediaFilePickerSupport()} onSelect={importLinkedFiles}>
          {translate('media.library.importLinkOriginal')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => setAskingAddress(true)}>
          {translate('media.library.importMediaFromUrl')}
        </DropdownMenuItem>
        <AddFolderMenuItem />
        <DropdownMenuSeparator />
        <AnalyzeMenuItem />
        <LocalAiMenuItem />
      </ButtonMenu>
      {isAskingAddress && <AddressDialog onClose={() => setAskingAddress(false)} />}
    </div>
  )
}

/**
 * A component of its own, so that a change in preparation redraws this entry and not the whole
 * menu.
 */
function AddFolderMenuItem() {
  const translate = useTranslate()
  return (
    <DropdownMenuItem disabled={useIsPreparing()} onSelect={addMediaFolder}>
      {translate('media.intake.folder')}
    </DropdownMenuItem>
  )
}

function AnalyzeMenuItem() {
  const translate = useTranslate()
  const hasVisualMedia = useHasVisualMedia()
  // Kept in a constant so that both hooks run on each render; called inside the condition below,
  // one could be skipped, which React does not allow.
  const isPreparing = useIsPreparing()
  return (
    <DropdownMenuItem disabled={isPreparing || !hasVisualMedia} onSelect={analyzeLibrary}>
      {translate('media.analysis.menu')}
    </DropdownMenuItem>
  )
}

/**
 * Asks for an address and imports the file behind it. A failure keeps the dialog open with the
 * address still in the field, so it can be corrected and sent again.
 */
function AddressDialog({ onClose }: { onClose(): void }) {
  const translate = useTranslate()
  const [address, setAddress] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [isLoading, setLoading] = useState(false)
  const load = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault()
    // Takes the last attempt's message away before the new one starts.
    setError(null)
    setLoading(true)
    try {
      await importFromAddress(address.trim())
      // Loading is not reset here, because closing removes the dialog and its state.
      onClose()
    } catch (failure) {
      // `importFromAddress` passes its failures on, and this is where they are shown.
      setError(errorText(failure as Error))
      setLoading(false)
    }
  }
  // The submit button is disabled during loading, which also keeps the Enter key from starting a
  // second import. An address of spaces alone is held back by the same trimming that `load`
  // applies.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeading title={translate('media.library.importMediaFromUrl')} />
        <form onSubmit={load}>
          <Input
            type="url"
            required
            aria-label={translate('media.library.address')}
            aria-invalid={error !== null}
            placeholder="https://"
            value={address}
            onChange={({ target }) => setAddress(target.value)}
          />
          {error && (
            <p role="alert" className="quobrix-media-import-error">
              {error}
            </p>
          )}
          <DialogFooter>
            <Button variant="secondary" onClick={onClose}>
              {translate('common.cancel')}
            </Button>
            <Button type="submit" disabled={isLoading || address.trim() === ''}>
              {isLoading ? translate('media.library.downloading') : translate('media.library.import')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
