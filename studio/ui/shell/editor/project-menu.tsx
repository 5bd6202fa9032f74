/*
 * Renders the menu behind the product's sign and passes each choice on to where it is carried out:
 * the layout store, the history, the planner, the series dialog or the callbacks of the caller.
 * Rows that depend on state read it from the stores while they are shown. Where the desktop bridge
 * has an `appMenu`, further rows follow that send it commands and show the state of the updater.
 */
import type { AppCommand, AppMenuState } from '@quobrix/desktop-bridge/app-menu'
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { MakeSeriesDialogStore } from '@/creation/series/make-series-dialog-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { ProductMark } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '@/ui/timeline/menu-row'
import { openPlanner } from '../home/planner-stage'
import { DesktopUpdateStore } from '../start/desktop-updates'
import { stepHistory, useHistoryStep } from './history-step'
import { EditorLayoutStore } from './layout-store'
import { saveOnCommand } from './save-project'
import { updaterMenuItems } from './updater-menu-items'

/** Behind the product's sign: what concerns the whole project or what of the editor is shown. */
interface ProjectMenuProps {
  onExport(): void
  onShowShortcuts(): void
}

/**
 * The rows are a component of their own, so a change in the history or layout renders them again
 * and not the button.
 */
export function ProjectMenu(props: ProjectMenuProps) {
  const translate = useTranslate()
  const label = translate('editor.shell.menu')
  return (
    <ButtonMenu
      button={
        <IconButton className="quobrix-editor-menu" size="icon-sm" label={label} data-tooltip-side="bottom">
          <ProductMark />
        </IconButton>
      }
      align="start"
    >
      <ProjectRows {...props} />
    </ButtonMenu>
  )
}

function ProjectRows({ onExport, onShowShortcuts }: ProjectMenuProps) {
  const translate = useTranslate()
  // Selecting single fields keeps other changes of the layout from rendering the rows again.
  const focusMode = useStore(EditorLayoutStore, (state) => state.focusMode)
  const leftSideHidden = useStore(EditorLayoutStore, (state) => state.leftSideHidden)
  const undo = useHistoryStep('undo')
  const redo = useHistoryStep('redo')
  // Taken from the store without subscribing, as these are its actions and not values to display.
  const { toggleFocusMode, toggleLeftSide, showPanelTab } = EditorLayoutStore.getState()
  // `DesktopRows` stays last: the menu's test expects the desktop's commands at the very end.
  return (
    <>
      <MenuRow hotkey="SAVE" onSelect={() => void saveOnCommand()} />
      <MenuRow hotkey="EXPORT" onSelect={onExport} />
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
        onSelect={() => stepHistory('undo')}
      />
      <MenuRow
        label={redo.label}
        hotkey="REDO"
        disabled={!redo.isPossible}
        onSelect={() => stepHistory('redo')}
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
      <MenuRow hotkey="SHOW_SHORTCUTS" onSelect={onShowShortcuts} />
      <DesktopRows />
    </>
  )
}

/**
 * Looks up the project at the moment of the choice, not at rendering, and does nothing when none
 * is open.
 */
function forOpenProject(run: (projectId: string) => void): void {
  const { currentProject } = CurrentProjectStore.getState()
  if (currentProject) run(currentProject.id)
}

/** What other programs keep in the system's menu, which the desktop window has none of. */
function DesktopRows() {
  const translate = useTranslate()
  // Null until the bridge has answered, and for good if it fails; the row for installing the
  // command is shown meanwhile.
  const [menu, setMenu] = useState<AppMenuState | null>(null)
  const update = useStore(DesktopUpdateStore, ({ state }) => state)
  const appMenu = getDesktopBridge()?.appMenu
  // `void` keeps the promise from being returned, since React would take a returned value for the
  // effect's cleanup. The empty second handler swallows a failed query, so the menu still opens
  // with its other rows.
  useEffect(() => void appMenu?.('state').then(setMenu, () => {}), [appMenu])
  // Comes after the hooks, which must run in the same order at every render, whether or not there
  // is a bridge.
  if (!appMenu) return null
  // For commands that need nothing but a label. The bridge answers later, when the menu may be
  // closed, so a failure is reported as a notice.
  const row = (label: TextIn<'editor.shell'>, command: AppCommand) => (
    <MenuRow
      label={translate(`editor.shell.${label}`)}
      onSelect={() => appMenu(command).catch((error: Error) => notices.error(errorText(error)))}
    />
  )
  // An updater item without a `command` just tells the state and is shown disabled. Labels serve
  // as keys, so two items at once must not share one. With a version of 2.1 ready, for instance,
  // the row reads "Restart to update to 2.1" and its command goes to the update store.
  return (
    <>
      <MenuRow label={translate('editor.shell.fullScreen')} onSelect={() => void toggleFullScreen()} />
      <DropdownMenuSeparator />
      {row('about', 'about')}
      {update &&
        updaterMenuItems(update).map(({ label, command }) => (
          <MenuRow
            key={label}
            label={label}
            disabled={!command}
            onSelect={() => command && void DesktopUpdateStore.getState().send(command)}
          />
        ))}
      {menu?.hasCommandLine
        ? row('uninstallCommandLine', 'uninstall-command-line')
        : row('installCommandLine', 'install-command-line')}
      {row('showAgentLogs', 'show-agent-logs')}
    </>
  )
}

/** A browser that can't leaves the window as it is. */
function toggleFullScreen(): Promise<void> {
  // The page's own state decides the direction, so leaving full screen with Escape is noticed,
  // too. Browsers grant full screen in answer to a user's action; the request is therefore made
  // directly from the choice, with nothing awaited before it.
  const toggled = document.fullscreenElement
    ? document.exitFullscreen()
    : document.documentElement.requestFullscreen()
  // A refusal rejects the promise, and the caller does not wait for it; without this it would
  // surface as an unhandled rejection.
  return toggled.catch(() => {})
}
