import { join } from 'node:path'
import type { RunContext } from '../contract'
import { INSTRUCTIONS } from '../editor-context'
import { PROTECTED } from './sandbox'

/** Without those that plan ahead or go on after a turn. Only by name does the agent get tools for its plan. */
const TOOLS = [
  ...['Bash', 'Read', 'Edit', 'Write', 'Glob', 'Grep', 'WebFetch', 'WebSearch', 'Skill'],
  ...['Task', 'TaskCreate', 'TaskUpdate', 'AskUserQuestion', 'ToolSearch'],
]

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
    ...(isLimited || isRoot()
      ? { permissionMode: 'default' }
      : { permissionMode: 'bypassPermissions', allowDangerouslySkipPermissions: true }),
    systemPrompt: { type: 'preset', preset: 'claude_code', append: INSTRUCTIONS, snapshot: true },
    settingSources: [],
    strictMcpConfig: true,
    plugins: skillPack ? [{ type: 'local', path: skillPack }] : [],
    skills: skills.map((skill) => `quobrix:${skill}`),
    tools: TOOLS,
    allowedTools: [
      ...(skillPack ? [below('Read', skillPack)] : []),
      ...(isLimited
        ? [
            ...workspace.writableRoots.map((root) => below('Edit', root)),
            ...workspace.readableRoots.map((root) => below('Read', root)),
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

/** Claude Code skips no permissions for the system's administrator; our own rules allow everything then. */
function isRoot(): boolean {
  return process.getuid?.() === 0
}
