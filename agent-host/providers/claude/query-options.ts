import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { RunContext } from '../contract'
import { INSTRUCTIONS } from '../editor-context'
import { claudeConfigFolder } from './session-table'

/** The editor writes these itself; a second writer would lose the person's work. */
const PROTECTED = ['project.json', 'media-links.json', 'conversations', 'exports', 'fonts']

/** Of the person's own settings, the ones that a run follows. */
const CARRIED_SETTINGS = ['model']

export function claudeQueryOptions(
  { request, workspace, cwd, skillPack }: Pick<RunContext, 'request' | 'workspace' | 'cwd' | 'skillPack'>,
  skills: readonly string[],
): object {
  const { modelId, reasoningEffort, approvalMode = 'auto-edit' } = request
  const isLimited = approvalMode !== 'full-access'
  // A rule takes an absolute path behind a further slash.
  const below = (tool: string, folder: string) => `${tool}(/${folder}/**)`
  return {
    ...(modelId && { model: modelId }),
    ...(reasoningEffort && { effort: reasoningEffort }),
    thinking: { type: 'adaptive', display: 'summarized' },
    permissionMode: approvalMode,
    ...(!isLimited && { allowDangerouslySkipPermissions: true }),
    systemPrompt: { type: 'preset', preset: 'claude_code', append: INSTRUCTIONS, snapshot: true },
    settingSources: [],
    strictMcpConfig: true,
    plugins: skillPack ? [{ type: 'local', path: skillPack }] : [],
    skills: skills.map((skill) => `quobrix:${skill}`),
    allowedTools: [
      ...(skillPack ? [below('Read', skillPack)] : []),
      ...(isLimited
        ? [
            ...workspace.writableRoots.map((root) => below('Edit', root)),
            ...workspace.readableRoots.map((root) => below('Read', root)),
            'WebFetch',
            'WebSearch',
          ]
        : []),
    ],
    disallowedTools: isLimited
      ? PROTECTED.map((name) =>
          name.endsWith('.json') ? `Edit(/${join(cwd, name)})` : below('Edit', join(cwd, name)),
        )
      : [],
    includePartialMessages: true,
    verbatimPrompts: true,
  }
}

/** What the person set up for Claude Code and a run takes over. */
export function readClaudeSettings(env: NodeJS.ProcessEnv): { settings: object; mcpServers: object } {
  const settings = readRecord(join(claudeConfigFolder(env), 'settings.json'))
  const { mcpServers } = readRecord(join(env.CLAUDE_CONFIG_DIR || env.HOME || homedir(), '.claude.json'))
  return {
    settings: Object.fromEntries(Object.entries(settings).filter(([key]) => CARRIED_SETTINGS.includes(key))),
    mcpServers: isRecord(mcpServers) ? mcpServers : {},
  }
}

function readRecord(file: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
