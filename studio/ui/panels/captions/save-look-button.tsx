/*
 * Saves the current look of the captions as a named style and reports the outcome as a notice. The
 * naming itself is left to the shared save button, which gets a note for names already in use.
 */
import { useEffect } from 'react'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import type { CaptionPresentation } from '@/document/records'
import { findNamed } from '@/storage/workspace/preset-store'
import { SavedCaptionStyleStore, saveCaptionStyle } from '@/text/captions/saved-styles'
import { useTranslate } from '@/ui/kit/use-translate'
import { SaveAsButton } from '../presets/save-as-button'

export function SaveLookButton({ presentation }: { presentation: CaptionPresentation }) {
  const translate = useTranslate()
  const styles = useStore(SavedCaptionStyleStore, ({ presets }) => presets)
  // Loads the saved styles on mounting, as the check for taken names relies on them. The void
  // keeps the promise from being returned, since React expects a cleanup function or nothing.
  useEffect(() => void SavedCaptionStyleStore.getState().load(), [])
  const save = async (name: string) => {
    // Looked up before saving, to tell an update from a new style.
    const isTaken = findNamed(styles, name)
    const isSaved = await saveCaptionStyle(name, presentation)
    if (isSaved) notices.success(translate(`captionEditor.${isTaken ? 'styleUpdated' : 'styleSaved'}`))
    else notices.error(translate('captionEditor.saveFailed'))
    return isSaved
  }
  return (
    <SaveAsButton
      size="sm"
      label={translate('captionEditor.saveAsStyle')}
      title={translate('captionEditor.saveTitle')}
      description={translate('captionEditor.saveDescription')}
      fieldLabel={translate('captionEditor.styleName')}
      saveLabel={translate('captionEditor.saveStyle')}
      noteOn={(name) => (findNamed(styles, name) ? translate('captionEditor.nameTaken') : null)}
      onSave={save}
    />
  )
}
