import type { HotkeyCommand } from '@/base/hotkeys'
import { entryWhere } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { timelineToolHotkeys } from '@/editing/interaction/timeline-keys'
import { Button } from '@/ui/kit/button'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@/ui/kit/dropdown-menu'
import { ChevronDownIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { tooltipWithKeys, useHotkeyText } from '../hotkey-text'
import { MenuRow } from '../menu-row'
import { chooseTool, TIMELINE_TOOLS } from './timeline-tools'

export function ToolMenu() {
  const translate = useTranslate()
  const activeTool = useStore(SelectionStore, (state) => state.activeTool)
  const { labelKey, icon: Icon, hotkey } = entryWhere(TIMELINE_TOOLS, ({ id }) => id === activeTool)
  const name = translate(labelKey)
  const keys = useHotkeyText(activeHotkey(hotkey))
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          className="quobrix-tool-button"
          aria-label={name}
          data-tooltip={tooltipWithKeys(name, keys)}
        >
          <Icon />
          <ChevronDownIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="end" sideOffset={8}>
        <ToolRows />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

export function ToolRows() {
  const translate = useTranslate()
  const activeTool = useStore(SelectionStore, (state) => state.activeTool)
  return TIMELINE_TOOLS.map(({ id, labelKey, icon, hotkey }) => (
    <MenuRow
      key={id}
      icon={icon}
      label={translate(labelKey)}
      hotkey={activeHotkey(hotkey)}
      isChecked={id === activeTool}
      onSelect={() => chooseTool(id)}
    />
  ))
}

/** Some tools have a key that is off. */
function activeHotkey(hotkey: HotkeyCommand): HotkeyCommand | undefined {
  return timelineToolHotkeys[hotkey]?.enabled === false ? undefined : hotkey
}
