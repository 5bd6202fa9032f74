/*
 * Asks for a name in a dialog and saves the current look of the captions under it. The button
 * loads the saved styles before it opens the dialog, and the form inside checks the typed name
 * against them. A successful save closes the dialog; a failed one leaves it open with the name
 * still there.
 */
import { type FormEvent, useState } from 'react'
import { notices } from '@/base/notices'
import type { CaptionPresentation } from '@/document/records'
import { SavedCaptionStyleStore } from '@/text/captions/saved-styles'
import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'

export function SaveLookButton({ presentation }: { presentation: CaptionPresentation }) {
  const translate = useTranslate()
  const [isNaming, setNaming] = useState(false)
  const open = async () => {
    // Awaited before opening, because the form reads the styles without subscribing and would not
    // redraw when they arrive.
    await SavedCaptionStyleStore.getState().loadPresets()
    setNaming(true)
  }
  return (
    <>
      <Button variant="secondary" size="sm" onClick={open}>
        {translate('captionEditor.saveAsStyle')}
      </Button>
      <Dialog open={isNaming} onOpenChange={setNaming}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{translate('captionEditor.saveTitle')}</DialogTitle>
            <DialogDescription>{translate('captionEditor.saveDescription')}</DialogDescription>
          </DialogHeader>
          <NameForm presentation={presentation} onSaved={() => setNaming(false)} />
        </DialogContent>
      </Dialog>
    </>
  )
}

function NameForm({ presentation, onSaved }: { presentation: CaptionPresentation; onSaved(): void }) {
  const translate = useTranslate()
  const [name, setName] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Spaces around the name and the case of letters do not count: " Bold " is taken if there is a
  // "bold". This form is just for comparing; the name is saved as typed.
  const wanted = name.trim().toLowerCase()
  const isTaken = SavedCaptionStyleStore.getState().presets.some(
    (style) => style.name.toLowerCase() === wanted,
  )
  const save = async (event: FormEvent) => {
    // Keeps the browser from sending the form and loading a page.
    event.preventDefault()
    // React events bubble through the component tree, even out of a dialog drawn elsewhere in the
    // page, so a form further out could otherwise receive this submit.
    event.stopPropagation()
    // Disables the submit button until the answer is there, so a second press does not save twice.
    setSaving(true)
    const isSaved = await SavedCaptionStyleStore.getState().savePreset(name, presentation)
    setSaving(false)
    if (!isSaved) return notices.error(translate('captionEditor.saveFailed'))
    // The value of isTaken is from the render that was submitted, so the style just saved does not
    // count as taken.
    notices.success(translate(isTaken ? 'captionEditor.styleUpdated' : 'captionEditor.styleSaved'))
    onSaved()
  }
  return (
    <form onSubmit={save}>
      <Input
        aria-label={translate('captionEditor.styleName')}
        placeholder={translate('captionEditor.styleName')}
        value={name}
        maxLength={80}
        autoFocus
        onChange={({ target }) => setName(target.value)}
      />
      {isTaken && <p className="quobrix-caption-note">{translate('captionEditor.nameTaken')}</p>}
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="secondary">{translate('common.cancel')}</Button>
        </DialogClose>
        <Button type="submit" disabled={wanted === '' || isSaving}>
          {translate('captionEditor.saveStyle')}
        </Button>
      </DialogFooter>
    </form>
  )
}
