/*
 * Shows a form that puts the chosen media into a folder, names a single one and adds or removes
 * tags. All fields live in one `OrganizeChoice`, which is only turned into operations when the
 * form is submitted. `organizeOperations` builds them and the organization view's store carries
 * them out. The dialog closes if that succeeds, and otherwise stays open with the reason.
 */
import { type ComponentProps, type FormEvent, useId, useMemo, useState } from 'react'
import { firstOf } from '@/base/known-entries'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { DialogChoice } from '../speech/dialog-choice'
import { LibraryOrganizationView, useLibraryOrganization } from './library-organization-view'
import './organize-dialog.css'
import {
  KEEP_FOLDER,
  NEW_FOLDER,
  NO_FOLDER,
  type OrganizeChoice,
  organizeOperations,
} from './organize-operations'

/**
 * There is no `open` flag: the dialog is open for as long as it is mounted, so `onClose` must make
 * the caller remove it.
 */
interface OrganizeDialogProps {
  media: readonly MediaMetadata[]
  onClose(): void
  returnFocus(event: Event): void
}

/** At most 20 names of 80 characters. */
const TAG_LIST = '([^,]{0,80},){0,19}[^,]{0,80}'
/** Slashes alone name no folder. */
const FOLDER_PATH = '.*[^\\s\\/].*'
const LONGEST_LABEL = 160

/** Files assets into folders, and names and tags them; no file moves on disk. */
export function OrganizeDialog({ media, onClose, returnFocus }: OrganizeDialogProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'media.organization'>) => translate(`media.organization.${name}`)
  const { organization, folders } = useLibraryOrganization()
  // Read once on mounting, so later changes to the library do not overwrite what is being typed.
  // The present label has to be filled in, because a single asset gets a label operation on every
  // submit: an empty field would erase its name even if only tags were changed.
  const [choice, setChoice] = useState<OrganizeChoice>(() => ({
    assetIds: media.map(({ id }) => id),
    folder: KEEP_FOLDER,
    newFolder: '',
    label: organization.assets.find(({ assetId }) => assetId === media[0]?.id)?.label ?? '',
    addTags: '',
    removeTags: '',
  }))
  const [error, setError] = useState<string | null>(null)
  const folderId = useId()
  // Joins the tags of the chosen assets without repeats: "raw, dusk" on one and "dusk" on another
  // give "raw, dusk". They serve as the example in the field for removing tags, which is hidden
  // when there are none.
  const presentTags = useMemo(() => {
    const chosen = new Set(media.map(({ id }) => id))
    return [...new Set(organization.assets.flatMap(({ assetId, tags }) => (chosen.has(assetId) ? tags : [])))]
  }, [media, organization])
  // Merges into the choice of the current render, so fields that the patch does not name keep
  // their values.
  const change = (patch: Partial<OrganizeChoice>) => setChoice({ ...choice, ...patch })
  // The browser submits only when the required field and the patterns are satisfied, so this runs
  // on input that has passed them. The check of the folder path matters because a path of slashes
  // alone would be split into no names.
  const apply = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    try {
      LibraryOrganizationView.getState().organize(organizeOperations(choice, organization))
      onClose()
    } catch (refusal) {
      // `onClose` is skipped when `organize` throws, so the entries stay and can be corrected. The
      // message remains until a later error replaces it or the dialog closes.
      setError(errorText(refusal as Error))
    }
  }
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined} onCloseAutoFocus={returnFocus}>
        <DialogHeading
          title={translate('media.organization.title', { count: media.length, name: media[0]?.fileName })}
        />
        <form className="quobrix-organize" onSubmit={apply}>
          <DialogChoice
            id={folderId}
            label={text('folder')}
            value={choice.folder}
            options={[
              [KEEP_FOLDER, text('keepFolder')],
              [NO_FOLDER, text('noFolder')],
              ...folders.map(({ id, label }) => [id, label] as const),
              [NEW_FOLDER, text('newFolder')],
            ]}
            onChange={(folder) => change({ folder })}
          />
          {choice.folder === NEW_FOLDER && (
            <TextRow
              label={text('newFolderName')}
              required
              pattern={FOLDER_PATH}
              placeholder={text('newFolderExample')}
              value={choice.newFolder}
              onChange={(newFolder) => change({ newFolder })}
            />
          )}
          {media.length === 1 && (
            <TextRow
              label={text('label')}
              maxLength={LONGEST_LABEL}
              placeholder={firstOf(media).fileName}
              value={choice.label}
              onChange={(label) => change({ label })}
            />
          )}
          <TextRow
            label={text('addTags')}
            pattern={TAG_LIST}
            title={text('tagLimit')}
            placeholder={text('tagExample')}
            value={choice.addTags}
            onChange={(addTags) => change({ addTags })}
          />
          {presentTags.length > 0 && (
            <TextRow
              label={text('removeTags')}
              pattern={TAG_LIST}
              title={text('tagLimit')}
              placeholder={presentTags.join(', ')}
              value={choice.removeTags}
              onChange={(removeTags) => change({ removeTags })}
            />
          )}
          {error && <p role="alert">{error}</p>}
          <DialogFooter>
            <Button variant="secondary" onClick={onClose}>
              {translate('common.cancel')}
            </Button>
            <Button type="submit">{translate('common.apply')}</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The native `onChange` is left out because this one hands over the text itself, not the event.
 */
interface TextRowProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: string
  onChange(value: string): void
}

/**
 * The generated id ties the label to its input. The other props are spread last and would win over
 * it, so an `id` passed in here would break that tie.
 */
function TextRow({ label, onChange, ...rest }: TextRowProps) {
  const id = useId()
  return (
    <div className="quobrix-dialog-choice">
      <label htmlFor={id}>{label}</label>
      <CompactInput id={id} onChange={({ target }) => onChange(target.value)} {...rest} />
    </div>
  )
}
