/*
 * Lets the user choose between one described file and all of them, and tells the choice on the
 * button. The parent keeps the scope; the menu only reports a new one through onChange. Outside,
 * null means all files, while the radio group works with strings, so the value is translated on
 * the way in and back on the way out.
 */
import { ListFilter } from 'lucide'
import type { MediaMetadata } from '@/storage/records'
import { IconButton } from '@/ui/kit/button'
import {
  ButtonMenu,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const ScopeIcon = createIcon(ListFilter, 'ScopeIcon')

/**
 * Stands for null within the radio group, so no media id may be the same word.
 */
const ALL = 'all'

interface SceneScopeMenuProps {
  scope: string | null
  mediaWithCaptions: readonly MediaMetadata[]
  onChange(scope: string | null): void
}

/** Searches in one file or in all of them. */
export function SceneScopeMenu({ scope, mediaWithCaptions, onChange }: SceneScopeMenuProps) {
  const translate = useTranslate()
  // A scope that is not in the list counts as all files, alike in label, mark and chosen item.
  const scoped = mediaWithCaptions.find(({ id }) => id === scope)
  const label = scoped
    ? translate('sceneBrowser.scope.scopedTo', { name: scoped.fileName })
    : translate('sceneBrowser.scope.scopedToAll')
  // For data-scoped, false becomes undefined so that React leaves the attribute out. A false would
  // be written as text, and a style for [data-scoped] would still apply.
  return (
    <ButtonMenu
      button={
        <IconButton
          icon={ScopeIcon}
          className="quobrix-scene-scope"
          label={label}
          data-scoped={scoped !== undefined || undefined}
        />
      }
      align="end"
      className="quobrix-scene-scope-menu"
    >
      <DropdownMenuRadioGroup
        value={scoped?.id ?? ALL}
        onValueChange={(value) => onChange(value === ALL ? null : value)}
      >
        <DropdownMenuRadioItem value={ALL}>{translate('sceneBrowser.scope.allMedia')}</DropdownMenuRadioItem>
        {mediaWithCaptions.length > 0 && <DropdownMenuSeparator />}
        {mediaWithCaptions.map(({ id, fileName }) => (
          <DropdownMenuRadioItem key={id} value={id}>
            <span>{fileName}</span>
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
    </ButtonMenu>
  )
}
