import { Plus } from 'lucide'
import type { ReactNode } from 'react'
import type { ChipKind, RequestChips } from '@/creation/records'
import { loadEditorTexts } from '@/locales/runtime'
import { IconButton } from '@/ui/kit/button'
import {
  ButtonMenu,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { CHIP_ICONS, settingKinds } from './chip-kinds'

const AddIcon = createIcon(Plus, 'AddIcon')

interface ComposerAddMenuProps {
  chips: RequestChips
  disabled: boolean
  /** Rows above the settings. */
  children?: ReactNode
  onOpen(kind: ChipKind): void
}

/** Everything that a request can get beside its words. */
export function ComposerAddMenu({ chips, disabled, children, onOpen }: ComposerAddMenuProps) {
  const translate = useTranslate()
  // The chip's own menu opens once this one is gone; the names of the caption looks come with the editor's texts.
  const openChip = (kind: ChipKind) => void loadEditorTexts().finally(() => setTimeout(() => onOpen(kind)))
  const free = settingKinds().filter((kind) => chips[kind] === undefined)
  return (
    <ButtonMenu
      button={
        <IconButton icon={AddIcon} size="icon-sm" disabled={disabled} label={translate('composer.add')} />
      }
      align="start"
    >
      {children}
      {children && free.length > 0 && <DropdownMenuSeparator />}
      {free.length > 0 && <DropdownMenuLabel>{translate('composer.settings')}</DropdownMenuLabel>}
      {free.map((kind) => {
        const Icon = CHIP_ICONS[kind]
        return (
          <DropdownMenuItem key={kind} onSelect={() => openChip(kind)}>
            <Icon />
            {translate(`composer.chips.kinds.${kind}`)}
          </DropdownMenuItem>
        )
      })}
    </ButtonMenu>
  )
}
