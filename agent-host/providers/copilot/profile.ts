import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CommandLineAttachment } from '../contract'
import { desktopSession, providerEnvironment } from '../environment'

const SETTINGS = {
  disableAllHooks: true,
  memory: false,
  experimental: false,
  ide: { autoConnect: false },
  remote: false,
  remoteExport: false,
}

/** Of other providers, or of the person's own use of them. */
const WITHHELD = ['OPENAI_API_KEY', 'ANTHROPIC_API_KEY', 'CODEX_HOME', 'CLAUDE_CONFIG_DIR']

/** Keeps Copilot in a folder of the editor's, apart from the person's own settings and sessions. */
export function prepareCopilotProfile(
  executable: string,
  workingFolder: string,
  profile: string,
  attachment?: CommandLineAttachment,
): Record<string, string> {
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  writeFileSync(join(profile, 'settings.json'), JSON.stringify(SETTINGS), { mode: 0o600 })
  const passed = Object.entries(providerEnvironment(executable, attachment))
  return {
    ...Object.fromEntries(passed.filter(([name]) => !WITHHELD.includes(name))),
    // The sign-in lies in the person's secret storage.
    ...desktopSession(),
    COPILOT_HOME: profile,
    // Its program unpacks itself there, some 200 MB.
    COPILOT_CACHE_HOME: join(profile, 'cache'),
    COPILOT_AUTO_UPDATE: 'false',
    COPILOT_OTEL_ENABLED: 'false',
    COPILOT_MCP_TOOL_CACHE: 'false',
    COPILOT_ALLOW_ALL: 'false',
    // The person's shell would put its own folders before ours.
    COPILOT_DISABLE_LOGIN_SHELL_ENV: 'true',
    GH_CONFIG_DIR: join(workingFolder, 'github'),
  }
}
