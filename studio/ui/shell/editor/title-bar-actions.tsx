/*
 * Draws the row of title bar controls, from the save state to the export button. The pieces read
 * their own state from stores and hooks; only the export is handed in, as onExport. HistoryButton
 * serves both undo and redo, and SaveState joins two stores into one message.
 */
import { Check, CircleAlert, Redo2, Undo2 } from 'lucide'
import type { HotkeyCommand } from '@/base/hotkeys'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { LoadedModelsButton } from '@/ui/panels/local-models/loaded-models-button'
import { useCommandWords } from '@/ui/timeline/hotkey-text'
import { PlanButton } from '../home/plan-button'
import { stepHistory, useHistoryStep } from './history-step'
import {
  ColorWorkspaceToggle,
  FocusModeToggle,
  LeftSideToggle,
  MotionWorkspaceToggle,
} from './layout-toggles'
import { useExportProgress } from './running-export'
import { ProjectSaveStore, saveOnCommand } from './save-project'
import { BackgroundTasksButton } from './tasks-button'
import './title-bar-actions.css'

const UndoIcon = createIcon(Undo2, 'UndoIcon')
const RedoIcon = createIcon(Redo2, 'RedoIcon')
const SavedIcon = createIcon(Check, 'SavedIcon')
const FailedIcon = createIcon(CircleAlert, 'FailedIcon')

export function TitleBarActions({ onExport }: { onExport(): void }) {
  const translate = useTranslate()
  const { label, tooltip } = useCommandWords({ hotkey: 'EXPORT' })
  // Null means that no export is running. 0 is already progress, so the button's text has to be
  // chosen by a test against null and not by truthiness.
  const progress = useExportProgress()
  return (
    <div className="quobrix-editor-titlebar-actions">
      <SaveState />
      <LoadedModelsButton />
      <BackgroundTasksButton />
      <PlanButton />
      <MotionWorkspaceToggle />
      <ColorWorkspaceToggle />
      <LeftSideToggle />
      <FocusModeToggle />
      <HistoryButton direction="undo" command="UNDO" Icon={UndoIcon} />
      <HistoryButton direction="redo" command="REDO" Icon={RedoIcon} />
      <Button size="xs" data-tooltip={tooltip} data-tooltip-side="bottom" onClick={onExport}>
        {progress === null ? label : translate('export.running', { percent: progress })}
      </Button>
    </div>
  )
}

interface HistoryButtonProps {
  direction: 'undo' | 'redo'
  command: HotkeyCommand
  Icon: IconComponent
}

/**
 * Unlike disabled, aria-disabled leaves the button focusable and open to hovering, so its tooltip
 * can still be read when there is no step to take. Clicks come through as well, so stepHistory is
 * called in that case too.
 */
function HistoryButton({ direction, command, Icon }: HistoryButtonProps) {
  // This label depends on the step at hand and is used for the tooltip, while the accessible name
  // comes from the command alone and stays the same from step to step.
  const { label, isPossible } = useHistoryStep(direction)
  const { label: name } = useCommandWords({ hotkey: command })
  const { tooltip } = useCommandWords({ label, hotkey: command })
  return (
    <Button
      variant="ghost"
      size="icon-xs"
      aria-label={name}
      aria-disabled={!isPossible}
      data-tooltip={tooltip}
      data-tooltip-side="bottom"
      onClick={() => stepHistory(direction)}
    >
      <Icon />
    </Button>
  )
}

/** Quiet while all is well. */
function SaveState() {
  const translate = useTranslate()
  const isDirty = useStore(useTimelineStore, (state) => state.isDirty)
  const hasFailed = useStore(ProjectSaveStore, (state) => state.hasFailed)
  // A failed save matters only while there are changes left to save: hasFailed with isDirty false
  // shows the saved state. With both true the quiet status gives way to a button that saves again.
  if (hasFailed && isDirty) {
    return (
      <Button variant="danger" size="xs" onClick={saveOnCommand}>
        <FailedIcon />
        {translate('editor.saveState.failed')}
      </Button>
    )
  }
  return (
    <span className="quobrix-save-state" role="status" data-saved={!isDirty}>
      {!isDirty && <SavedIcon size={12} />}
      {isDirty ? translate('editor.saveState.unsaved') : translate('editor.saveState.saved')}
    </span>
  )
}
