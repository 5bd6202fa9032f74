import type { SavedPreset } from '@/animation/presets/records'
import type { Point } from '@/base/geometry'
import { notices } from '@/base/notices'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { RenameField } from '@/ui/timeline/rename-field'
import { SavedPresetStore } from '../presets/saved-preset-store'

interface SavedPresetMenuProps {
  request: { at: Point; preset: SavedPreset } | null
  onRename(preset: SavedPreset): void
  onClose(): void
}

/** What can be done with an animation that the person saved. */
export function SavedPresetMenu({ request, onRename, onClose }: SavedPresetMenuProps) {
  const translate = useTranslate()
  const remove = async ({ id }: SavedPreset) => {
    try {
      await SavedPresetStore.getState().remove(id)
    } catch (error) {
      notices.warning(translate('editor.animatePresets.saveFailed'), {
        description: (error as Error).message,
      })
    }
  }
  return (
    <ContextMenu at={request?.at ?? null} onClose={onClose}>
      {request && (
        <>
          <MenuRow label={translate('library.rename')} onSelect={() => onRename(request.preset)} />
          <MenuRow
            label={translate('common.delete')}
            variant="destructive"
            onSelect={() => void remove(request.preset)}
          />
        </>
      )}
    </ContextMenu>
  )
}

export function SavedPresetRenameField({ preset, onEnd }: { preset: SavedPreset; onEnd(): void }) {
  const translate = useTranslate()
  const rename = async (name: string) => {
    try {
      const isRenamed = await SavedPresetStore.getState().rename(preset.id, name)
      if (!isRenamed) notices.warning(translate('presets.saved.renameTaken'))
    } catch (error) {
      notices.warning(translate('editor.animatePresets.saveFailed'), {
        description: (error as Error).message,
      })
    }
  }
  return (
    <RenameField
      name={preset.name}
      label={translate('presets.saved.rename')}
      onRename={(name) => void rename(name)}
      onEnd={onEnd}
    />
  )
}
