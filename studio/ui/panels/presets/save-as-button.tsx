/*
 * Shows a button that opens a dialog with a name field and gives the trimmed name to the caller.
 * SaveAsButton holds whether the dialog is open, and passes the props it doesn't use itself on to
 * NameForm, which holds the text and the saving state. Once onSave resolves to true, the form
 * calls onSaved and the dialog closes.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogCloseButton,
  DialogContent,
  DialogFooter,
  DialogHeading,
  DialogTrigger,
} from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'

interface SaveAsButtonProps {
  label: string
  size: 'xs' | 'sm'
  title: string
  description: string
  fieldLabel: string
  saveLabel: string
  /** Why the name can't be taken, or what becomes of it. */
  noteOn?(name: string): string | null
  /** False keeps the dialog open; it has told why. */
  onSave(name: string): Promise<boolean>
}

/** Keeps something under a name that the person gives it. */
export function SaveAsButton({ label, size, title, description, ...form }: SaveAsButtonProps) {
  const [isNaming, setNaming] = useState(false)
  return (
    <Dialog open={isNaming} onOpenChange={setNaming}>
      <DialogTrigger asChild>
        <Button variant="secondary" size={size}>
          {label}
        </Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeading title={title} description={description} />
        <NameForm {...form} onSaved={() => setNaming(false)} />
      </DialogContent>
    </Dialog>
  )
}

interface NameFormProps extends Pick<SaveAsButtonProps, 'fieldLabel' | 'saveLabel' | 'noteOn' | 'onSave'> {
  onSaved(): void
}

function NameForm({ fieldLabel, saveLabel, noteOn, onSave, onSaved }: NameFormProps) {
  const translate = useTranslate()
  const [name, setName] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Asked on every render with the name as typed, spaces at the ends included, whereas onSave gets
  // it trimmed.
  const note = noteOn?.(name)
  const save = async (event: FormEvent) => {
    event.preventDefault()
    // React events bubble along the component tree, even out of a portal, so a submit here would
    // otherwise reach a form around the button.
    event.stopPropagation()
    setSaving(true)
    // Has to resolve even when saving fails, because the button is enabled again only after it.
    const isSaved = await onSave(name.trim())
    setSaving(false)
    if (isSaved) onSaved()
  }
  return (
    <form onSubmit={save}>
      <Input
        aria-label={fieldLabel}
        placeholder={fieldLabel}
        value={name}
        maxLength={80}
        autoFocus
        onChange={({ target }) => setName(target.value)}
      />
      {note && <p className="quobrix-caption-note">{note}</p>}
      <DialogFooter>
        <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
        <Button type="submit" disabled={!name.trim() || isSaving}>
          {saveLabel}
        </Button>
      </DialogFooter>
    </form>
  )
}
