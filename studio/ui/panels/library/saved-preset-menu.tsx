/*
 * Lets the person rename or delete what they saved. The menu deletes by itself but only reports
 * the id for a rename; SavedPresetRenameField then asks for the name and stores it through the
 * entry's own list. If the list throws, the person gets a warning with the error's text.
 */
import type { Point } from '@/base/geometry'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { PresetList } from '@/storage/workspace/preset-store'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { RenameField } from '@/ui/timeline/rename-field'

/** What the person keeps under a name, and the list in which it stands. */
export interface SavedEntry {
  id: string
  name: string
  /**
   * Only the two functions used here, so that lists of different kinds of preset can be passed.
   */
  list: Pick<PresetList<never>, 'rename' | 'remove'>
}

interface SavedPresetMenuProps {
  /**
   * Null keeps the menu closed.
   */
  request: { at: Point; saved: SavedEntry } | null
  onRename(id: string): void
  onClose(): void
}

export function SavedPresetMenu({ request, onRename, onClose }: SavedPresetMenuProps) {
  const translate = useTranslate()
  // Errors are caught here because the menu row does not wait for the promise; otherwise a failed
  // delete would end as an unhandled rejection.
  const remove = async ({ id, list }: SavedEntry) => {
    try {
      await list.remove(id)
    } catch (error) {
      notices.warning(translate('editor.animatePresets.saveFailed'), {
        description: errorText(error as Error),
      })
    }
  }
  return (
    <ContextMenu at={request?.at ?? null} onClose={onClose}>
      {request && (
        <>
          <MenuRow label={translate('library.rename')} onSelect={() => onRename(request.saved.id)} />
          <MenuRow
            label={translate('common.delete')}
            variant="destructive"
            onSelect={() => void remove(request.saved)}
          />
        </>
      )}
    </ContextMenu>
  )
}

export function SavedPresetRenameField({ saved, onEnd }: { saved: SavedEntry; onEnd(): void }) {
  const translate = useTranslate()
  const rename = async (name: string) => {
    try {
      // There are two ways to fail: false brings the notice about a taken name, a thrown error the
      // one about a failed save.
      const isRenamed = await saved.list.rename(saved.id, name)
      if (!isRenamed) notices.warning(translate('presets.saved.renameTaken'))
    } catch (error) {
      notices.warning(translate('editor.animatePresets.saveFailed'), {
        description: errorText(error as Error),
      })
    }
  }
  return (
    <RenameField
      name={saved.name}
      label={translate('presets.saved.rename')}
      onRename={(name) => void rename(name)}
      onEnd={onEnd}
    />
  )
}
