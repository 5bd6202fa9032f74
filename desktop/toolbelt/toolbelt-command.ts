import { printJson } from '@quobrix/agent-core/wording/print-json'
import { ToolbeltError } from './errors'
import type { Toolbelt } from './toolbelt'
import { findTool } from './tools'

const USAGE = `quobrix toolbelt: the command-line tools Quobrix keeps on your PATH, pinned and checksum-verified.

  quobrix toolbelt check             each tool, its version, licence and whether it answers
  quobrix toolbelt install <tool>    install a tool now (fetched tools install on first use)
  quobrix toolbelt path <tool>       its path, installing it first
  quobrix toolbelt env               the PATH line that puts them in a shell of yours:
                                     eval "$(quobrix toolbelt env)"`

interface CommandAnswer {
  exit: number
  text: string
}

/** Answers the words after `quobrix toolbelt`. */
export async function runToolbeltCommand(
  toolbelt: Toolbelt,
  [verb, name]: readonly string[],
): Promise<CommandAnswer> {
  switch (verb) {
    case undefined:
    case 'help':
    case '--help':
    case '-h':
      return { exit: 0, text: USAGE }
    case 'check':
      return checkTools(toolbelt)
    case 'env':
      return { exit: 0, text: `export PATH="${toolbelt.bin.replace(/["\\$`]/g, '\\$&')}:$PATH"` }
    case 'install':
    case 'path':
      return takeTool(toolbelt, verb, name)
    default:
      return { exit: 2, text: `No toolbelt command "${verb}".\n\n${USAGE}` }
  }
}

async function checkTools(toolbelt: Toolbelt): Promise<CommandAnswer> {
  const tools = await toolbelt.check()
  const broken = tools.filter(({ state }) => state === 'broken').map(({ tool }) => tool)
  const ready = tools.filter(({ state }) => state === 'ready')
  const ok = broken.length === 0
  const summary = ok
    ? `${ready.length} of ${tools.length} tools ready; the rest install on first use or do not ship in this build.`
    : `${broken.join(', ')} did not answer. Run quobrix toolbelt install <tool> to install it again.`
  return answer({ ok, command: 'toolbelt check', summary, bin: toolbelt.bin, tools })
}

async function takeTool(
  toolbelt: Toolbelt,
  verb: 'install' | 'path',
  name: string | undefined,
): Promise<CommandAnswer> {
  const tool = name === undefined ? undefined : findTool(name, toolbelt.tools)
  if (name === undefined || !tool) {
    const names = toolbelt.tools.flatMap(({ executables }) => executables).join(', ')
    return { exit: 2, text: `quobrix toolbelt ${verb} takes one of: ${names}.` }
  }
  const command = `toolbelt ${verb}`
  try {
    const path = await toolbelt.executable(name)
    if (verb === 'path') return { exit: 0, text: path }
    const { id, licence, executables } = tool
    const version = await toolbelt.versionOf(name)
    const summary = `${id} ${version} is installed and on your PATH (${executables.join(', ')}).`
    return answer({ ok: true, command, summary, tool: id, version, licence, path })
  } catch (error) {
    if (!(error instanceof ToolbeltError)) throw error
    return answer({ ok: false, command, summary: error.message })
  }
}

function answer(output: { ok: boolean; [field: string]: unknown }): CommandAnswer {
  return { exit: output.ok ? 0 : 1, text: printJson(output) }
}
