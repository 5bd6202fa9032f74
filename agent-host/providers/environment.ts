import { homedir } from 'node:os'
import { delimiter, dirname, isAbsolute, join } from 'node:path'
import type { CommandLineAttachment } from './contract'

/** All that a provider's process learns of this process's own environment. */
const PASSED = [
  'HOME',
  'USER',
  'LOGNAME',
  'TMPDIR',
  'LANG',
  'LC_ALL',
  'SystemRoot',
  'WINDIR',
  'OPENAI_API_KEY',
  'ANTHROPIC_API_KEY',
  'CODEX_HOME',
  'CLAUDE_CONFIG_DIR',
  'HTTPS_PROXY',
  'HTTP_PROXY',
  'NO_PROXY',
  'SSL_CERT_FILE',
]

const QUIET = {
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
  CLAUDE_CODE_DISABLE_AUTO_UPDATE: '1',
  // Each look would ask the person whether a command may reach the registry.
  npm_config_update_notifier: 'false',
}

/** Where people install programs for themselves and for everybody. */
export function programFolders(home: string): string[] {
  return [join(home, '.local', 'bin'), '/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin']
}

export function providerEnvironment(
  executable: string,
  attachment?: CommandLineAttachment,
  env: NodeJS.ProcessEnv = process.env,
): Record<string, string> {
  const passed = Object.fromEntries(
    PASSED.flatMap((name): [string, string][] => (env[name] ? [[name, env[name]]] : [])),
  )
  const home = passed.HOME ?? homedir()
  const toolbelt = attachment?.toolbelt?.bin
  const common = programFolders(home)
  // The command `quobrix` needs a Node.js as new as this one.
  const node = dirname(process.execPath)
  const own = common.includes(node) ? [] : [node]
  const folders = [toolbelt, attachment?.bin, dirname(executable), ...(attachment ? own : []), ...common]
  return {
    ...passed,
    HOME: home,
    PATH: folders.filter((folder) => folder && isAbsolute(folder)).join(delimiter),
    ...QUIET,
    ...(attachment && { QUOBRIX_SOCKET: attachment.socket, QUOBRIX_TOKEN: attachment.token }),
    ...(toolbelt && { QUOBRIX_TOOLBELT: toolbelt }),
  }
}

const SESSION = [
  ...['DISPLAY', 'WAYLAND_DISPLAY', 'XAUTHORITY', 'BROWSER'],
  ...['XDG_RUNTIME_DIR', 'DBUS_SESSION_BUS_ADDRESS'],
]

/** Without it no program opens a browser on Linux, or reaches the person's secret storage. */
export function desktopSession(env: NodeJS.ProcessEnv = process.env): Record<string, string> {
  return Object.fromEntries(SESSION.flatMap((name) => (env[name] ? [[name, env[name]]] : [])))
}
