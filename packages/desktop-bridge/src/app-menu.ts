/** What programs keep in the system's menu. A window without one offers it in the studio's own. */
export const APP_COMMANDS = [
  'about',
  'show-agent-logs',
  'install-command-line',
  'uninstall-command-line',
] as const
export type AppCommand = (typeof APP_COMMANDS)[number]

export interface AppMenuState {
  /** Whether terminals know the command `quobrix`. */
  hasCommandLine: boolean
}
