import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { CommandLineAttachment } from '../contract'
import { providerEnvironment } from '../environment'

/** Of the person's own settings, the ones that a run follows. None of them may run a program. */
const CARRIED_SETTINGS = ['model']

/** Instead of a sign-in: set for every program, or in the settings of Claude Code. */
export const KEYS = ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_OAUTH_TOKEN']
/** How the person reaches their model. */
const ACCOUNT = [...KEYS, 'ANTHROPIC_BASE_URL']

/** What the person set up for Claude Code and a run takes over. */
export function readClaudeSettings(env: NodeJS.ProcessEnv): { settings: object; mcpServers: object } {
  const settings = readRecord(join(claudeConfigFolder(env), 'settings.json'))
  const { mcpServers } = readRecord(join(env.CLAUDE_CONFIG_DIR || env.HOME || homedir(), '.claude.json'))
  return {
    settings: Object.fromEntries(Object.entries(settings).filter(([key]) => CARRIED_SETTINGS.includes(key))),
    mcpServers: isRecord(mcpServers) ? mcpServers : {},
  }
}

export function claudeEnvironment(
  executable: string,
  attachment?: CommandLineAttachment,
  env: NodeJS.ProcessEnv = process.env,
): Record<string, string> {
  const { env: own } = readRecord(join(claudeConfigFolder(env), 'settings.json'))
  const account = ACCOUNT.flatMap((name): [string, string][] => {
    const value = (isRecord(own) && own[name]) || env[name]
    return typeof value === 'string' ? [[name, value]] : []
  })
  return {
    ...providerEnvironment(executable, attachment, env),
    ...Object.fromEntries(account),
    DISABLE_AUTOUPDATER: '1',
    // Nobody would hear what still runs when the turn is over.
    CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1',
    // What a command would do is judged from the project's folder, and as bash takes it.
    CLAUDE_BASH_MAINTAIN_PROJECT_WORKING_DIR: '1',
    CLAUDE_CODE_SHELL: '/bin/bash',
  }
}

export function claudeConfigFolder({ CLAUDE_CONFIG_DIR, HOME }: NodeJS.ProcessEnv): string {
  return CLAUDE_CONFIG_DIR || join(HOME || homedir(), '.claude')
}

function readRecord(file: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}
