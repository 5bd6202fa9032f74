/*
 * Holds the table of timeline tools, with a label, an icon and a hotkey for each, and the function
 * that makes one of them active in `SelectionStore`.
 */
import { ArrowLeftRight, BetweenVerticalStart, Gauge, MousePointer2, MoveHorizontal, Scissors } from 'lucide'
import type { HotkeyCommand } from '@/base/hotkeys'
import type { TextIn, TextKey } from '@/base/translate'
import { SelectionStore, type TimelineTool } from '@/document/core/selection-store'
import { createIcon, type IconComponent } from '@/ui/kit/icon'

interface ToolEntry {
  id: TimelineTool
  labelKey: TextKey
  icon: IconComponent
  hotkey: HotkeyCommand
}

/**
 * `key` is typed by the texts under `timeline.tools`, so a misspelt one does not compile. It is
 * apart from `id` because the two can differ, as in 'trim-edit' and 'trimEdit'.
 */
const tool = (
  id: TimelineTool,
  key: TextIn<'timeline.tools'>,
  icon: IconComponent,
  hotkey: HotkeyCommand,
): ToolEntry => ({ id, labelKey: `timeline.tools.${key}`, icon, hotkey })

export const TIMELINE_TOOLS: readonly ToolEntry[] = [
  tool('select', 'select', createIcon(MousePointer2, 'SelectToolIcon'), 'SELECTION_TOOL'),
  tool('trim-edit', 'trimEdit', createIcon(BetweenVerticalStart, 'TrimToolIcon'), 'TRIM_EDIT_TOOL'),
  tool('razor', 'razor', createIcon(Scissors, 'RazorToolIcon'), 'RAZOR_TOOL'),
  tool('rate-stretch', 'rateStretch', createIcon(Gauge, 'StretchToolIcon'), 'RATE_STRETCH_TOOL'),
  tool('slip', 'slip', createIcon(ArrowLeftRight, 'SlipToolIcon'), 'SLIP_TOOL'),
  tool('slide', 'slide', createIcon(MoveHorizontal, 'SlideToolIcon'), 'SLIDE_TOOL'),
]

/**
 * Reads the store at the time of the call, so it works outside a component too.
 */
export function chooseTool(id: TimelineTool): void {
  SelectionStore.getState().setActiveTool(id)
}
