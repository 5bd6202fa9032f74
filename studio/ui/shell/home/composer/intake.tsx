/*
 * Shows what the person has given the composer to work with: single files, a folder being read, or
 * the result of such a reading. The components keep no files themselves; removal goes to the
 * parent through callbacks, and cancelling goes through the scan's AbortController. The only local
 * state is how many skipped entries are listed.
 */
import { File as FileSign, FolderSearch } from 'lucide'
import { useState } from 'react'
import type { FolderScan } from '@/storage/library/folder-scan'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import './intake.css'

const FileIcon = createIcon(FileSign, 'FileIcon')
const ScanIcon = createIcon(FolderSearch, 'ScanIcon')

/**
 * Both the first portion and the step of the button for more. With 100 skipped entries the list
 * shows 40, then 80, then all, and the button goes once shown has reached 120.
 */
const SHOWN_ENTRIES = 40

interface SelectedFilesProps {
  files: readonly { name: string }[]
  disabled: boolean
  /**
   * Gets the position in files, not the name, since two files may share a name.
   */
  onRemove(index: number): void
}

export function SelectedFiles({ files, disabled, onRemove }: SelectedFilesProps) {
  const translate = useTranslate()
  if (files.length === 0) return null
  return (
    <ul className="quobrix-selected-files" aria-label={translate('composer.intake.selected')}>
      {files.map(({ name }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two folders can hold files of one name.
        <li key={`${index} ${name}`}>
          <FileIcon size={14} />
          <span data-tooltip="">{name}</span>
          <button
            type="button"
            disabled={disabled}
            aria-label={translate('composer.intake.remove', { name })}
            onClick={() => onRemove(index)}
          >
            <CloseIcon size={12} />
          </button>
        </li>
      ))}
    </ul>
  )
}

/** A folder is being read; the button ends it. */
export function FolderScanStatus({ controller }: { controller: AbortController }) {
  // The button only sends the abort signal. Taking this status away is up to whoever renders it.
  const translate = useTranslate()
  return (
    <p className="quobrix-intake-status" role="status">
      <ScanIcon size={14} />
      {translate('composer.intake.reading')}
      <Button variant="ghost" size="xs" onClick={() => controller.abort()}>
        {translate('composer.intake.cancel')}
      </Button>
    </p>
  )
}

interface IntakeSummaryProps {
  /** Of the folder. */
  name: string
  /**
   * Its files are only counted here; the skipped entries are also listed, each with its path and
   * reason.
   */
  scan: FolderScan
  disabled: boolean
  onRemove(): void
}

/** What was found in a folder, and what was left out of it. */
export function IntakeSummary({ name, scan, disabled, onRemove }: IntakeSummaryProps) {
  const translate = useTranslate()
  const { files, skipped } = scan
  // Limits the rendered rows, as a large folder can have a great many skipped entries. It may grow
  // past the length of the list, where slice simply ends at the last entry.
  const [shown, setShown] = useState(SHOWN_ENTRIES)
  // Skipped entries alone are enough for a summary, so a folder in which nothing was usable still
  // tells why. Only a scan with neither files nor skipped entries shows nothing.
  if (files.length === 0 && skipped.length === 0) return null
  // Zero files are counted too. The status line joins the folder's name, this count and, only if
  // something was skipped, the skipped count.
  const count = translate('composer.intake.files', { count: files.length })
  return (
    <div className="quobrix-intake-summary">
      <p className="quobrix-intake-status" role="status">
        <ScanIcon size={14} />
        {[
          name,
          count,
          ...(skipped.length > 0 ? [translate('composer.intake.skipped', { count: skipped.length })] : []),
        ].join(' · ')}
        <IconButton
          icon={CloseIcon}
          disabled={disabled}
          label={translate('composer.intake.remove', { name })}
          onClick={onRemove}
        />
      </p>
      {skipped.length > 0 && (
        <details>
          <summary>{translate('composer.intake.skippedEntries')}</summary>
          <ul>
            {skipped.slice(0, shown).map(({ path, reason }) => (
              <li key={path.join('/')}>
                {path.join('/')} ({translate(`composer.intake.reasons.${reason}`)})
              </li>
            ))}
          </ul>
          {skipped.length > shown && (
            <Button variant="ghost" size="xs" onClick={() => setShown(shown + SHOWN_ENTRIES)}>
              {translate('composer.intake.showMore')}
            </Button>
          )}
        </details>
      )}
    </div>
  )
}
