import { ArrowLeftRight, BetweenVerticalStart, Gauge, MousePointer2, MoveHorizontal, Scissors } from 'lucide'
import type { HotkeyCommand } from '@/base/hotkeys'
import { SelectionStore, type TimelineTool } from '@/document/core/selection-store'
import { createIcon, type IconComponent } from '@/ui/kit/icon'

interface ToolEntry {
  id: TimelineTool
  labelKey: string
  /** In English. */
  label: string
  icon: IconComponent
  hotkey: HotkeyCommand
}

const tool = (
  id: TimelineTool,
  key: string,
  label: string,
  icon: IconComponent,
  hotkey: HotkeyCommand,
): ToolEntry => ({ id, labelKey: `timeline.tools.${key}`, label, icon, hotkey })

export const TIMELINE_TOOLS: readonly ToolEntry[] = [
  tool('select', 'select', 'Select', createIcon(MousePointer2, 'SelectToolIcon'), 'SELECTION_TOOL'),
  tool('trim-edit', 'trimEdit', 'Trim', createIcon(BetweenVerticalStart, 'TrimToolIcon'), 'TRIM_EDIT_TOOL'),
  tool('razor', 'razor', 'Razor', createIcon(Scissors, 'RazorToolIcon'), 'RAZOR_TOOL'),
  tool(
    'rate-stretch',
    'rateStretch',
    'Rate stretch',
    createIcon(Gauge, 'StretchToolIcon'),
    'RATE_STRETCH_TOOL',
  ),
  tool('slip', 'slip', 'Slip', createIcon(ArrowLeftRight, 'SlipToolIcon'), 'SLIP_TOOL'),
  tool('slide', 'slide', 'Slide', createIcon(MoveHorizontal, 'SlideToolIcon'), 'SLIDE_TOOL'),
]

export function chooseTool(id: TimelineTool): void {
  SelectionStore.getState().setActiveTool(id)
}
