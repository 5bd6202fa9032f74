/*
 * Runs the commands of the studio's menu and answers each with the state that the menu shows. A
 * name is matched against APP_COMMANDS, its command runs to the end, boxes included, and only then
 * is the link looked up, so the answer holds what is true afterwards. The name 'state' runs
 * nothing and just gets that answer.
 */
import { existsSync } from 'node:fs'
import { APP_COMMANDS, type AppCommand, type AppMenuState } from '@quobrix/desktop-bridge/app-menu'
import { QUOBRIX_PROGRAM } from '@/headless/paths'
import { commandFolder, isCommandLinked, linkCommand, unlinkCommand } from '../../cli/command-link'
import { openAgentLogFolder } from '../diagnostics/agent-logs'
import type { DesktopShell, MessageBox } from '../shell/desktop-shell'
import { tellPerson } from '../shell/tell'

interface AppMenuPlaces {
  /**
   * Called anew for each opening of the box.
   */
  about(): MessageBox
  /** Holds the agent's run logs. */
  logsFolder: string
  /** Of the command line; the person's own program folder unless given. */
  binFolder?: string
  /**
   * Only checked for being there before an install; linkCommand gets the folder alone.
   */
  commandLine?: string
}

type MenuShell = Pick<DesktopShell, 'ask' | 'showPath'>

/**
 * The place of 'Install' among the buttons below, which is how the shell reports the choice. Both
 * have to change together.
 */
const INSTALL = 0

/** Serves the commands that the window, which has no system menu, offers in the studio's own. */
export function buildAppMenu(
  shell: MenuShell,
  { about, logsFolder, binFolder = commandFolder(), commandLine = QUOBRIX_PROGRAM }: AppMenuPlaces,
): (command: unknown) => Promise<AppMenuState> {
  const runByCommand: Record<AppCommand, () => Promise<unknown>> = {
    about: () => shell.ask(about()),
    'show-agent-logs': () => openAgentLogFolder(logsFolder, shell),
    'install-command-line': () => promptInstallCommandLine(shell, binFolder, commandLine),
    // Asks nothing beforehand, unlike installing. A nonzero exit is told to the person as a
    // warning and not thrown.
    async 'uninstall-command-line'() {
      const { exit, text } = unlinkCommand(binFolder)
      const message = exit === 0 ? 'The quobrix command line is uninstalled.' : 'quobrix was not uninstalled.'
      await tellPerson(shell, exit === 0 ? 'info' : 'warning', message, text)
    },
  }
  return async (command) => {
    // The name comes in as unknown. Taking it from the list gives it its type and keeps inherited
    // keys such as 'constructor' away from the table.
    const known = APP_COMMANDS.find((name) => name === command)
    if (known) await runByCommand[known]()
    else if (command !== 'state') throw new Error('Unknown menu command')
    return { hasCommandLine: isCommandLinked(binFolder) }
  }
}

async function promptInstallCommandLine(
  shell: MenuShell,
  folder: string,
  commandLine: string,
): Promise<void> {
  // Comes before the question, so nobody agrees to an install that can't be done.
  if (!existsSync(commandLine)) {
    return tellPerson(shell, 'warning', 'This build has no quobrix command line to install.')
  }
  const { button } = await shell.ask({
    type: 'question',
    message: 'Install the quobrix command line?',
    detail: `This links quobrix in ${folder} to Quobrix Studio, so terminals and agents outside the app can run it: on the project open here, or on a project file with --project. Uninstall it from the same menu.`,
    buttons: ['Install', 'Cancel'],
    defaultButton: INSTALL,
    cancelButton: 1,
  })
  // Cancelling is no failure: no further box appears, and the menu still gets its state.
  if (button !== INSTALL) return
  const { exit, text } = linkCommand(folder)
  if (exit === 0) await tellPerson(shell, 'info', 'The quobrix command line is installed.', text)
  else await tellPerson(shell, 'warning', 'quobrix was not installed.', text)
}
