/*
 * Lets the user pick the active timeline tool from a dropdown whose trigger shows the icon of the
 * current one. The table of tools feeds both the trigger and the rows; a chosen row writes to
 * `SelectionStore`, and the subscriptions to `activeTool` then redraw the icon and the check mark.
 * Hotkeys pass through `activeHotkey` before they are shown.
 */
import { ArrowLeftRight, BetweenVerticalStart, Gauge, MousePointer2, MoveHorizontal, Scissors } from 'lucide'
import { type HotkeyCommand, KEYLESS_COMMANDS } from '@/base/hotkeys'
import { entryWhere } from '@/base/list-entries'
import type { TextIn, TextKey } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { SelectionStore, type TimelineTool } from '@/document/core/selection-store'
import { Button } from '@/ui/kit/button'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@/ui/kit/dropdown-menu'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { ChevronDownIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { useCommandWords } from '../hotkey-text'
import { MenuRow } from '../menu-row'

interface ToolEntry {
  id: TimelineTool
  labelKey: TextKey
  icon: IconComponent
  hotkey: HotkeyCommand
}

/**
 * The typed `key` completes the label's path, so 'rateStretch' becomes
 * `timeline.tools.rateStretch`, while `id` keeps the store's own spelling, 'rate-stretch'.
 */
const tool = (
  id: TimelineTool,
  key: TextIn<'timeline.tools'>,
  icon: IconComponent,
  hotkey: HotkeyCommand,
): ToolEntry => ({ id, labelKey: `timeline.tools.${key}`, icon, hotkey })

/**
 * The rows appear in this order. The icons are made once, at module level, because a component
 * created during a render would be a new type each time and make React remount it.
 */
const TIMELINE_TOOLS: readonly ToolEntry[] = [
  tool('select', 'select', createIcon(MousePointer2, 'SelectToolIcon'), 'SELECTION_TOOL'),
  tool('trim-edit', 'trimEdit', createIcon(BetweenVerticalStart, 'TrimToolIcon'), 'TRIM_EDIT_TOOL'),
  tool('razor', 'razor', createIcon(Scissors, 'RazorToolIcon'), 'RAZOR_TOOL'),
  tool('rate-stretch', 'rateStretch', createIcon(Gauge, 'StretchToolIcon'), 'RATE_STRETCH_TOOL'),
  tool('slip', 'slip', createIcon(ArrowLeftRight, 'SlipToolIcon'), 'SLIP_TOOL'),
  tool('slide', 'slide', createIcon(MoveHorizontal, 'SlideToolIcon'), 'SLIDE_TOOL'),
]

export function ToolMenu() {
  const translate = useTranslate()
  const activeTool = useStore(SelectionStore, (state) => state.activeTool)
  // A tool that can become active needs an entry in the table, as the trigger takes its words and
  // icon from there.
  const { labelKey, icon: Icon, hotkey } = entryWhere(TIMELINE_TOOLS, ({ id }) => id === activeTool)
  const { label, tooltip } = useCommandWords({ label: translate(labelKey), hotkey: activeHotkey(hotkey) })
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          className="quobrix-tool-button"
          aria-label={label}
          data-tooltip={tooltip}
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

/**
 * Kept apart from the trigger and exported, so another menu can hold the same rows.
 */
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
  // With `undefined`, the button and the row are given no key to show, though the tool can still
  // be chosen.
  return KEYLESS_COMMANDS.has(hotkey) ? undefined : hotkey
}

function chooseTool(id: TimelineTool): void {
  // No component is told directly; those subscribed to `activeTool` follow the store.
  SelectionStore.getState().setActiveTool(id)
}
