/*
 * Gives SaveAsButton the wording for presets and turns the outcome of a save into notices. A taken
 * name brings a warning and a thrown error an error notice, and both end in false, which keeps the
 * dialog open.
 */
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useTranslate } from '@/ui/kit/use-translate'
import { SaveAsButton } from './save-as-button'

interface SavePresetButtonProps {
  description: string
  /** False when another preset has the name. */
  save(name: string): Promise<boolean>
}

/** Keeps settings of the person's own as a preset. */
export function SavePresetButton({ description, save }: SavePresetButtonProps) {
  const translate = useTranslate()
  // Catches what save throws, since SaveAsButton waits for a boolean before its button works
  // again.
  const saveOrTell = async (name: string) => {
    try {
      const isSaved = await save(name)
      if (!isSaved) notices.warning(translate('presets.saved.renameTaken'))
      return isSaved
    } catch (error) {
      notices.error(translate('editor.animatePresets.saveFailed'), { description: errorText(error as Error) })
      return false
    }
  }
  return (
    <SaveAsButton
      size="xs"
      label={translate('presets.saved.dialog.title')}
      title={translate('presets.saved.dialog.title')}
      description={description}
      fieldLabel={translate('presets.saved.rename')}
      saveLabel={translate('library.save')}
      onSave={saveOrTell}
    />
  )
}
