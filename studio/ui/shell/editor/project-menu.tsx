import { useStore } from '@/base/use-store'
import { MakeSeriesDialogStore } from '@/creation/series/make-series-dialog-store'
import { stepEditorHistory } from '@/document/core/history'
import { CurrentProjectStore } from '@/document/core/project-store'
import { Button } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { ProductMark } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { openPlanner } from '../home/planner-stage'
import { useCommandLabel } from './command-label'
import { DesktopRows } from './desktop-rows'
import { useHistoryStep } from './history-step'
import { EditorLayoutStore } from './layout-store'
import { saveOnCommand } from './save-project'

/** Behind the product's sign: what concerns the whole project or what of the editor is shown. */
interface ProjectMenuProps {
  onExport(): void
  onShowShortcuts(): void
}

export function ProjectMenu(props: ProjectMenuProps) {
  const translate = useTranslate()
  const label = translate('editor.shell.menu')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          className="quobrix-editor-menu"
          variant="ghost"
          size="icon-sm"
          aria-label={label}
          data-tooltip={label}
          data-tooltip-side="bottom"
        >
          <ProductMark />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <ProjectRows {...props} />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function ProjectRows({ onExport, onShowShortcuts }: ProjectMenuProps) {
  const translate = useTranslate()
  const focusMode = useStore(EditorLayoutStore, (state) => state.focusMode)
  const leftSideHidden = useStore(EditorLayoutStore, (state) => state.leftSideHidden)
  const undo = useHistoryStep('undo')
  const redo = useHistoryStep('redo')
  const { toggleFocusMode, toggleLeftSide, showPanelTab } = EditorLayoutStore.getState()
  return (
    <>
      <MenuRow label={useCommandLabel('SAVE').label} hotkey="SAVE" onSelect={() => void saveOnCommand()} />
      <MenuRow label={useCommandLabel('EXPORT').label} hotkey="EXPORT" onSelect={onExport} />
      <MenuRow label={translate('editor.canvasPanel.open')} onSelect={() => showPanelTab('canvas')} />
      <DropdownMenuSeparator />
      <MenuRow label={translate('planner.planViewLabel')} onSelect={() => forOpenProject(openPlanner)} />
      <MenuRow
        label={translate('series.make.action')}
        onSelect={() => forOpenProject(MakeSeriesDialogStore.getState().open)}
      />
      <DropdownMenuSeparator />
      <MenuRow
        label={undo.label}
        hotkey="UNDO"
        disabled={!undo.isPossible}
        onSelect={() => void stepEditorHistory('undo')}
      />
      <MenuRow
        label={redo.label}
        hotkey="REDO"
        disabled={!redo.isPossible}
        onSelect={() => void stepEditorHistory('redo')}
      />
      <DropdownMenuSeparator />
      <MenuRow
        label={translate(leftSideHidden ? 'editor.shell.showLeftSide' : 'editor.shell.hideLeftSide')}
        hotkey="TOGGLE_LEFT_SIDE"
        onSelect={toggleLeftSide}
      />
      <MenuRow
        label={translate(focusMode ? 'editor.shell.leaveFocus' : 'editor.shell.focus')}
        hotkey="TOGGLE_FOCUS_MODE"
        onSelect={toggleFocusMode}
      />
      <DropdownMenuSeparator />
      <MenuRow
        label={useCommandLabel('SHOW_SHORTCUTS').label}
        hotkey="SHOW_SHORTCUTS"
        onSelect={onShowShortcuts}
      />
      <DesktopRows />
    </>
  )
}

function forOpenProject(run: (projectId: string) => void): void {
  const { currentProject } = CurrentProjectStore.getState()
  if (currentProject) run(currentProject.id)
}
